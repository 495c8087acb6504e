/** The description of a group or channel, which its admins can edit. */

import type { SettingsView } from '#/chatSettings/sheet/settingsState';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { RevealBlock } from '#/ui/frame/reveal';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { GUTTER } from '#/ui/theme/tokens';
import { TextEditor } from './TextEditor';

/**
 * Shows a chat's bio as selectable text and, for an admin with a save handler, swaps it for a
 * TextEditor while state.editedAbout is defined. The draft lives in the view's state rather than
 * here, so updates to that one field open, change and close the editor. An empty draft still
 * counts as open.
 */
const ABOUT_MAX = 200;

export function Description({ view }: { view: SettingsView }) {
  const t = useT();
  const { chat, settings, state, reveal, update } = view;
  const about = chat.bio ?? '';
  // Doubles as the permission check: it is undefined for a non-admin, which hides the edit row and
  // keeps the editor closed even if a draft exists.
  const onAbout = settings.isAdmin ? settings.onAbout : undefined;
  // Without a bio, an admin still gets the row that adds one.
  if (!about && !onAbout) return null;
  const isChannel = chat.type === 'channel';
  const title = t(isChannel ? 'shared.channel.description' : 'shared.group.about');

  function edit() {
    // Starts from the saved text. For an empty bio that is '', which differs from undefined and so
    // opens the editor.
    update({ editedAbout: about });
    // The id must match the one on the RevealBlock below.
    reveal.ask('about');
  }

  return (
    <RevealBlock reveal={reveal} id="about">
      {onAbout && state.editedAbout !== undefined ? (
        <RowGroup bare title={title}>
          <Card>
            <TextEditor
              view={view}
              field="editedAbout"
              label={t(
                isChannel ? 'shared.channel.aboutPlaceholder' : 'shared.group.aboutPlaceholder',
              )}
              saved={about}
              maxLength={ABOUT_MAX}
              onSave={onAbout}
            />
          </Card>
        </RowGroup>
      ) : (
        <RowGroup title={title}>
          {!!about && (
            <AppText selectable cap="none" style={{ padding: GUTTER }}>
              {about}
            </AppText>
          )}
          {onAbout && (
            <ListRow
              tone="accent"
              icon={about ? 'edit' : 'plus'}
              title={t(about ? 'shared.group.aboutEdit' : 'shared.group.aboutAdd')}
              onPress={edit}
            />
          )}
        </RowGroup>
      )}
    </RevealBlock>
  );
}
