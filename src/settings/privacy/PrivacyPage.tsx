/** What others may see and do, what this device sends along, blocked people, and the wipe. */
import { t } from '#/i18n/t';
import type { PageProps } from '#/settings/types';
import { OptionList } from '#/ui/choices/OptionList';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { setLinkPreviewPref, useLinkPreviewPref } from '#/ui/prefs/linkPreviewPref';
import { setPhotoPref, usePhotoPref } from '#/ui/prefs/photoPref';
import { BlockedUsers } from './BlockedUsers';
import { PolicySections, type SectionProps } from './PolicySections';
import { WipeHistoryCard } from './WipeHistoryCard';

/** Each field is either its default, `open`, or "nobody". Texts are keys. */
const AUDIENCES = {
  presence: {
    open: 'contacts',
    title: 'mob.settings.presence',
    help: 'mob.settings.presenceHelp',
    on: 'mob.settings.presenceContacts',
    off: 'mob.settings.presenceNobody',
  },
  calls: {
    open: 'contacts',
    title: 'mob.settings.callsIn',
    help: 'web.onb.set.priv.callsDesc',
    on: 'web.onb.set.priv.callsOn',
    off: 'web.onb.set.priv.callsOff',
  },
  photo: {
    open: 'contacts',
    title: 'web.onb.set.priv.photo',
    help: 'web.onb.set.priv.photoDesc',
    on: 'web.onb.set.priv.photoOn',
    off: 'web.onb.set.priv.photoOff',
  },
  find: {
    open: 'everyone',
    title: 'mob.settings.find',
    help: 'mob.settings.findHelp',
    on: 'mob.settings.findEveryone',
    off: 'mob.settings.findNobody',
  },
} as const;

/**
 * Only the five sections inside `PolicySections` wait for the policy, and `count` matches them so
 * that the placeholders take a similar shape. Link previews, sent photos and blocked people stand
 * outside, so they remain usable while the policy loads or after its read has failed. The wipe
 * appears only where the caller can perform it.
 */
export function PrivacyPage({ policy, onUnblock, onWipe }: PageProps) {
  return (
    <>
      <PolicySections policy={policy} count={5}>
        {(section) => (
          <>
            <Audience {...section} field="presence" />
            <ReadReceipts {...section} />
            <Audience {...section} field="calls" />
            <Audience {...section} field="photo" />
            <Audience {...section} field="find" />
          </>
        )}
      </PolicySections>
      <LinkPreviews />
      <SentPhotos />
      <BlockedUsers onUnblock={onUnblock} />
      {onWipe && <WipeHistoryCard onWipe={onWipe} />}
    </>
  );
}

/**
 * One component serves four fields of the policy, because they differ only in their texts and in
 * the value that stands for "open". A new field of this kind needs an entry in `AUDIENCES` and a
 * line in the page.
 */
function Audience({ field, shown, save }: SectionProps & { field: keyof typeof AUDIENCES }) {
  // `open` is both the first option and the fallback for a field the policy lacks. With no `find`
  // in it, "everyone" is selected; with no `calls`, "contacts". Choosing the second option for
  // calls saves { calls: 'nobody' } and no other field.
  const { open, title, help, on, off } = AUDIENCES[field];
  return (
    <RowGroup title={t(title)} help={t(help)}>
      <OptionList
        label={t(title)}
        options={[
          { value: open, label: t(on) },
          { value: 'nobody', label: t(off) },
        ]}
        value={shown[field] ?? open}
        onChange={(value) => save({ [field]: value })}
      />
    </RowGroup>
  );
}

/**
 * A missing field counts as on; only an explicit false turns the switch off. Comparing with true
 * instead would show receipts as off for an account that has never set them.
 */
function ReadReceipts({ shown, save }: SectionProps) {
  const title = t('mob.settings.receipts');
  return (
    <RowGroup title={title} help={t('web.onb.set.priv.receiptsDesc')}>
      <SettingSwitchRow
        label={title}
        value={shown.readReceipts !== false}
        onChange={(readReceipts) => save({ readReceipts })}
      />
    </RowGroup>
  );
}

/**
 * Uses a preference with its own hook and setter, apart from the policy, so it needs neither
 * `shown` nor `save`. The hook is called inside the JSX, which is allowed because it runs on every
 * render.
 */
function LinkPreviews() {
  return (
    <RowGroup title={t('mob.settings.linkPreview')} help={t('mob.settings.linkPreviewHelp')}>
      <SettingSwitchRow
        label={t('mob.settings.linkPreviewRow')}
        value={useLinkPreviewPref()}
        onChange={setLinkPreviewPref}
      />
    </RowGroup>
  );
}

/**
 * Also a preference apart from the policy. Each switch hands over only its own field, so
 * `setPhotoPref` has to accept a partial change.
 */
function SentPhotos() {
  const prefs = usePhotoPref();
  return (
    <RowGroup title={t('shared.photo.title')}>
      <SettingSwitchRow
        label={t('shared.photo.compress')}
        help={t('shared.photo.compressDesc')}
        value={prefs.compress}
        onChange={(compress) => setPhotoPref({ compress })}
      />
      <SettingSwitchRow
        label={t('shared.photo.location')}
        help={t('shared.photo.locationDesc')}
        value={prefs.location}
        onChange={(location) => setPhotoPref({ location })}
      />
    </RowGroup>
  );
}
