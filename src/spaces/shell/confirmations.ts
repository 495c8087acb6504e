/** Leaving, deleting and unlinking a space: each is confirmed first. */
import { isAbortError } from '#/base/errors';
import { t } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { spaceErrorText } from '#/spaces/core/spaceTexts';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import type { SheetAction } from '#/ui/overlays/MessageSheet';
import type { SpaceActions } from './types';

/**
 * Asks before each step that can't be taken lightly, and reports a failure in an alert. exitAction
 * picks the question and the request by role and joins them into one menu entry. Unlinking has
 * only its question here, and the caller sends the request.
 */
const DESTRUCTIVE = { destructive: true };

export const askToLeave = ({ name }: ChatRow) =>
  confirmAsk(
    t('mob.space.members.leaveTitle'),
    t('mob.space.members.leaveBody', { name }),
    t('mob.space.members.leave'),
    DESTRUCTIVE,
  );

/**
 * The body text depends on the type, and a row without one is treated as notes.
 */
const askToDelete = ({ name, spaceType = 'notes' }: ChatRow) =>
  confirmAsk(
    t('mob.space.delete.title', { name }),
    t(`mob.space.delete.body.${spaceType}`),
    t('mob.space.delete.ok'),
    DESTRUCTIVE,
  );

export const askToUnlink = (name: string) =>
  confirmAsk(
    t('shared.space.link.unlinkTitle', { name }),
    t('shared.space.link.unlinkBody'),
    t('shared.space.link.unlink'),
    DESTRUCTIVE,
  );

/** Says nothing when the account ended meanwhile. */
export function alertFailure(error: unknown, text = spaceErrorText(error)): void {
  if (isAbortError(error)) return;
  // An undefined text from the caller is replaced by the one from spaceErrorText. If that gives
  // nothing either, the general text is shown.
  Alert.alert(t('mob.rowMenu.failedTitle'), text ?? t('shared.space.err.failed'));
}

/** The last entry of a space's menus: the owner deletes it, and everybody else leaves it. */
export function exitAction(chat: ChatRow, { remove, leave }: SpaceActions): SheetAction {
  const { label, icon, ask, request } =
    chat.role === 'owner'
      ? ({ label: 'mob.space.delete', icon: 'trash', ask: askToDelete, request: remove } as const)
      : ({
          label: 'mob.space.members.leave',
          icon: 'logout',
          ask: askToLeave,
          request: leave,
        } as const);
  async function onPress() {
    // The request starts only after a yes. Its failure ends here in an alert, so the menu needn't
    // handle it.
    if (await ask(chat)) await request().catch((error) => alertFailure(error));
  }
  return { label: t(label), icon, group: 1, danger: true, onPress };
}
