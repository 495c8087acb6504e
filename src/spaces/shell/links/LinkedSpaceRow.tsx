/** One space in a group's list, with the user's own access to it and its dashboards. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { hueOf } from '#/model/people/hue';
import type { GroupSpace } from '#/net/records';
import { IconButton } from '#/ui/controls/IconButton';
import { Muted } from '#/ui/controls/texts';
import { ListRow } from '#/ui/layout/ListRow';
import { SpaceAvatar } from '#/ui/pictures/SpaceAvatar';
import { space as spacing } from '#/ui/theme/tokens';
import type { GroupModules } from './useGroupModules';

/**
 * Draws the row of a space and, indented below it, a row for each of its dashboards. The space
 * record says what the user may do: role decides whether the row opens and whether the owner's
 * buttons show, canUnlink whether it can be unlinked. The dashboards, and the calls that open or
 * configure them, come from the modules object that the rows of the list share.
 */
export interface LinkedSpaceRowProps {
  space: GroupSpace;
  busy: boolean;
  modules: GroupModules;
  onOpen(): void;
  onUnlink(): void;
}

export function LinkedSpaceRow(props: LinkedSpaceRowProps) {
  const { space, modules } = props;
  const t = useT();
  // The shared list covers the whole group, so each row keeps only the dashboards of its own
  // space.
  const dashboards = modules.dashboards.filter(({ spaceId }) => spaceId === space.id);
  // A press opens the dashboard for owners and others alike. Owners get a settings button for that
  // one module instead of the chevron.
  return (
    <View>
      <SpaceRow {...props} />
      {dashboards.map(({ moduleId, title }) => (
        <View key={moduleId} style={styles.indented}>
          <ListRow
            icon="chart"
            title={title}
            chevron={space.role !== 'owner'}
            onPress={() => modules.openDashboard(moduleId)}
            actions={
              space.role === 'owner' && (
                <IconButton
                  icon="sliders"
                  label={t('shared.modules.configureNamed', { title })}
                  onPress={() => modules.manage(space.id, moduleId)}
                />
              )
            }
          />
        </View>
      ))}
    </View>
  );
}

/**
 * Without a role the user is not in the space: the row names only the type and the missing access,
 * and gets no press handler. The chevron is left to those who have no button at the end of the
 * row. An editor who may not unlink sees it, but one who may unlink sees the unlink button
 * instead.
 */
function SpaceRow({ space, busy, modules, onOpen, onUnlink }: LinkedSpaceRowProps) {
  const t = useT();
  const { id, title, spaceType, role, memberRole, canUnlink } = space;
  const type = t(`shared.space.type.${spaceType}`);
  return (
    <ListRow
      left={<SpaceAvatar type={spaceType} hue={hueOf(id)} size={40} />}
      title={title}
      subtitle={
        <>
          <Muted cap="ui">{role ? `${type} · ${t(`shared.space.role.${role}`)}` : type}</Muted>
          <Muted cap="ui" tone={role ? 'fg-3' : 'fg-2'}>
            {t(role ? `shared.space.link.members.${memberRole}` : 'shared.space.link.noAccess')}
          </Muted>
        </>
      }
      label={t('mob.space.links.open', { name: title })}
      chevron={!!role && role !== 'owner' && !canUnlink}
      onPress={role && onOpen}
      actions={
        <>
          {role === 'owner' && (
            <IconButton
              icon="grid"
              label={t('shared.modules.manageNamed', { title })}
              onPress={() => modules.manage(id)}
            />
          )}
          {canUnlink && (
            <IconButton
              danger
              icon="unlink"
              label={t('shared.space.link.unlinkNamed', { name: title })}
              disabled={busy}
              onPress={onUnlink}
            />
          )}
        </>
      }
    />
  );
}

const styles = StyleSheet.create({ indented: { marginLeft: spacing.xxl } });
