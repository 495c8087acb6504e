/** The composer's logic, put together from its field, its reply and edit targets and its sending. */
import { patch } from '#/base/store';
import type { ChatStore } from '#/chat/chatState';
import type { ListPosition } from '#/chat/list/listPosition';
import type { ChatScreenProps } from '#/chat/types';
import { createComposerField, suggestionsFor } from './composerField';
import { createComposerSending } from './composerSending';
import { createComposerTargets } from './composerTargets';

export type Composing = ReturnType<typeof createComposing>;

export function createComposing(
  state: ChatStore,
  props: () => ChatScreenProps,
  position: ListPosition,
) {
  const field = createComposerField(state, props);
  const targets = createComposerTargets(state, props, field.focus);
  return {
    ...field,
    ...targets,
    ...createComposerSending(state, props, position.toBottom, targets.saveEdit),
    /** The Escape key: closes the mention list, or else cancels the reply. */
    dismiss(): boolean {
      const now = state.get();
      // Moving the cursor away from the "@" hides the list until the user types again.
      if (suggestionsFor(props().chat, now).length > 0) patch(state, { cursor: 0 });
      else if (now.replyTo) targets.cancelReply();
      else return false;
      return true;
    },
  };
}
