/** Who is in the call, who is being rung and who hasn't joined, and whom the user can add. */
import { useState } from 'react';
import { SectionList, StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { inviteError, ROSTER_GROUPS, type RosterEntry, unansweredNote } from '#/calls/rules/roster';
import { t } from '#/i18n/t';
import { nameHas } from '#/model/people/nameHas';
import type { Person } from '#/model/people/person';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { ErrorText } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { SearchField } from '#/ui/fields/SearchField';
import { PageModal } from '#/ui/frame/Page';
import { PersonRow } from '#/ui/layout/PersonRow';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';

/**
 * The `me` flag changes only the title of the row. The real name stays in place, so a search for
 * it still finds the user.
 */
export type RosterMember = Person & RosterEntry & { me: boolean };

export interface ParticipantsSheetProps {
  members: readonly RosterMember[];
  /**
   * Must not contain anybody from `members`, because the rows of all sections use the person's id
   * as their key.
   */
  candidates: readonly Person[];
  /**
   * Serves both a first invitation and ringing somebody again.
   */
  onRing(userId: UserId): Promise<unknown>;
  onClose(): void;
}

/** A member, or without a `group` somebody who can be added. */
type Listed = Person & Partial<RosterMember>;

/**
 * Needs a title for each group in ROSTER_GROUPS. The order of the sections comes from that list,
 * not from here.
 */
const TITLES = {
  joined: 'shared.call.sectionIn',
  ringing: 'shared.call.sectionRinging',
  notJoined: 'shared.call.sectionNotJoined',
} as const;

/**
 * The search is applied before the counting, so a heading counts the rows below it: five people
 * who joined, of whom two match, give "· 2". Sections left without rows are dropped, so that no
 * heading stands alone.
 */
function sectionsOf({ members, candidates }: ParticipantsSheetProps, query: string) {
  const matches = nameHas(query);
  const sections = ROSTER_GROUPS.map((key) => {
    const data: Listed[] = members.filter((member) => member.group === key && matches(member));
    // The key is widened to a string because the section pushed below has a key that isn't a
    // roster group.
    return { key: key as string, title: `${t(TITLES[key])} · ${data.length}`, data };
  });
  // Comes last and has no count in its title.
  sections.push({
    key: 'add',
    title: t('shared.call.sectionAdd'),
    data: candidates.filter(matches),
  });
  return sections.filter(({ data }) => data.length > 0);
}

/**
 * With a search text, the note appears only when no row matches. Without one, it appears when
 * nobody can be rung: no candidates, and no member who hasn't joined. It can therefore stand below
 * a list of people who are all in the call.
 */
function emptyNote(
  { members, candidates }: ParticipantsSheetProps,
  query: string,
  hasRows: boolean,
) {
  // A search of nothing but spaces counts as no search here.
  if (query.trim()) return hasRows ? undefined : t('shared.call.noMatch');
  const canRing = candidates.length > 0 || members.some(({ group }) => group === 'notJoined');
  return canRing ? undefined : t('shared.call.addEmpty');
}

/**
 * Search text and ringing state live here, while the people come from the parent. Ringing somebody
 * doesn't move their row. It moves once the parent passes new members and candidates.
 */
export function ParticipantsSheet(props: ParticipantsSheetProps) {
  const [query, setQuery] = useState('');
  // One action is shared by all rows, so there is a single error text below the search field and a
  // single busy key.
  const ringing = useAction();
  const sections = sectionsOf(props, query);
  const note = emptyNote(props, query, sections.length > 0);
  // The person's id is the key of the action, and the rows compare it with their own id to find
  // out which of them is busy.
  const ring = ({ id, name }: Person) =>
    ringing.run(() => props.onRing(id), {
      key: id,
      onDone: () => toast(t('shared.call.addCalling', { name })),
      errorText: (error) => inviteError(error, name),
    });
  return (
    <PageModal
      title={t('shared.call.participantsTitle')}
      backLabel={t('shared.call.addClose')}
      onBack={props.onClose}
    >
      <View style={styles.search}>
        <SearchField value={query} onChange={setQuery} placeholder={t('shared.call.addSearch')} />
        <ErrorText>{ringing.error}</ErrorText>
      </View>
      <SectionList
        sections={sections}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        renderSectionHeader={({ section }) => (
          <AppText heading={2} size="small" weight="600" tone="fg-2" style={styles.heading}>
            {section.title}
          </AppText>
        )}
        renderItem={({ item }) => (
          <ListedRow person={item} busyId={ringing.busyKey} onRing={() => ring(item)} />
        )}
        ListFooterComponent={note ? <EmptyText>{note}</EmptyText> : null}
      />
    </PageModal>
  );
}

/**
 * A row with a group is a member, and one without is a candidate. Only candidates and members who
 * haven't joined get a button. While one person is being rung, that row shows it and the buttons
 * of the other rows are disabled.
 */
function ListedRow({
  person,
  busyId,
  onRing,
}: {
  person: Listed;
  busyId?: string;
  onRing(): void;
}) {
  const { c } = useTheme();
  // For a candidate `group`, `state` and `me` are undefined, which gives the plain name and no
  // subtitle.
  const { id, name, group, state, me } = person;
  const button = group
    ? ({ icon: 'phone', label: t('shared.call.ringAgainLabel', { name }) } as const)
    : ({ icon: 'personPlus', label: `${t('shared.call.addPerson')}: ${name}` } as const);
  return (
    <PersonRow
      numberOfLines={0}
      person={person}
      title={me ? t('shared.call.you') : name}
      subtitle={group === 'ringing' ? t('shared.call.ringingTile') : state && unansweredNote(state)}
      actions={
        (!group || group === 'notJoined') && (
          <IconButton
            {...button}
            color={c.accent}
            busy={busyId === id}
            disabled={busyId !== undefined && busyId !== id}
            onPress={onRing}
          />
        )
      }
    />
  );
}

const styles = StyleSheet.create({
  search: { gap: space.sm, paddingHorizontal: GUTTER, paddingTop: space.md },
  heading: { paddingHorizontal: GUTTER, paddingTop: space.lg, paddingBottom: space.xs },
});
