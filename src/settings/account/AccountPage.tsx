/** The own profile, the ways to sign in, the data export and the deletion of the account. */
import { View } from 'react-native';
import { useT } from '#/i18n/t';
import { formatPhone } from '#/model/people/contactInput';
import type { PageProps } from '#/settings/types';
import { AppText } from '#/ui/controls/AppText';
import { DeleteAccountCard } from './DeleteAccountCard';
import { ExportDataCard } from './ExportDataCard';
import { FIELD_LABELS, ProfileForm } from './ProfileForm';
import { ProfileLine } from './ProfileLine';
import { ProfilePhoto } from './ProfilePhoto';
import type { ProfileField } from './profileEditor';
import { SignInMethods } from './SignInMethods';

/**
 * The profile is shown as lines that can be edited, followed by the form and the account cards.
 * The name comes from `profile`, username and bio from `me`. An edit opens the field in the shared
 * `editor`, which `ProfileForm` receives too, along with the same saved values. Without `me`
 * nothing can be edited, the phone number takes the place of username and bio, and the form and
 * cards are left out. A new name goes up through `onProfile`, merged into the rest of the profile.
 */
export function AccountPage(props: PageProps) {
  const { profile, onProfile, phone = '', me, editor, reveal, onDeleteAccount } = props;
  const t = useT();
  const saved = { name: profile.name, username: me?.username ?? '', bio: me?.bio ?? '' };
  // `onEdit` is a function only when `me` exists. Otherwise an edit could start from the empty
  // strings that stand in for a username and bio not yet known.
  const line = (field: ProfileField) => ({
    label: t(FIELD_LABELS[field]),
    text: saved[field],
    onEdit: me && (() => editor.open(field, saved[field])),
  });
  return (
    <>
      <View>
        <ProfilePhoto profile={profile} me={me} />
        <ProfileLine
          {...line('name')}
          empty={t('mob.settings.emptyName')}
          size="heading"
          weight="600"
        />
        {me ? (
          <>
            <ProfileLine
              {...line('username')}
              text={saved.username && `@${saved.username}`}
              empty={t('mob.settings.emptyUsername')}
              size="input"
              tone="fg-2"
            />
            <ProfileLine
              {...line('bio')}
              empty={t('shared.profile.bioPlaceholder')}
              size="ui"
              tone="fg-2"
            />
          </>
        ) : (
          <AppText tone="fg-2" style={{ textAlign: 'center' }}>
            {formatPhone(phone)}
          </AppText>
        )}
      </View>
      {me && (
        <>
          <ProfileForm
            editor={editor}
            reveal={reveal}
            saved={saved}
            onName={(name) => onProfile({ ...profile, name })}
          />
          <SignInMethods me={me} reveal={reveal} />
          <ExportDataCard />
          <DeleteAccountCard twoStep={!!me.twoStep} reveal={reveal} onDelete={onDeleteAccount} />
        </>
      )}
    </>
  );
}
