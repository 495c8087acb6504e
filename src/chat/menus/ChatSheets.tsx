/** Every sheet that a conversation opens. Each shows while its part of the view state is set. */
import { useRef } from 'react';
import { useChatState } from '#/chat/chatState';
import type { ChatView } from '#/chat/chatView';
import type { ChatScreenProps } from '#/chat/types';
import { useT } from '#/i18n/t';
import { isProtected } from '#/model/chats/protection';
import { MessageSheet } from '#/ui/overlays/MessageSheet';
import { chatMenuActions } from './chatMenu';
import { ForwardSheet } from './ForwardSheet';
import { canReact, messageActions } from './messageActions';
import { sendForward } from './sendForward';

/**
 * `view` brings the store and the actions, `inputs` the props of the chat screen.
 */
interface SheetProps {
  view: ChatView;
  inputs: ChatScreenProps;
}

/** A closing sheet keeps its content until it has gone. */
function useLast<V>(value: V | undefined): V | undefined {
  // Gives the current value while there is one, and after that the last one: A, undefined,
  // undefined gives A each time. Before the first value it gives undefined. The ref is written
  // during the render, so the same render already returns the new value.
  const last = useRef(value);
  if (value !== undefined) last.current = value;
  return last.current;
}

/**
 * The forward sheet is mounted only if the screen can forward. The other two are always mounted
 * and decide by the state what to show.
 */
export const ChatSheets = (props: SheetProps) => (
  <>
    <MessageMenu {...props} />
    <ChatMenu {...props} />
    {props.inputs.onForward && <Forwarding {...props} />}
  </>
);

/**
 * Renders nothing until a menu is first opened. From then on `shown` stays set, so the sheet
 * remains mounted and only `visible` changes, which lets it close with its content in place.
 */
function MessageMenu({ view, inputs }: SheetProps) {
  const { state, composing, act } = view;
  const menu = useChatState(state, (now) => now.menu);
  const shown = useLast(menu);
  if (!shown) return null;
  const { href } = shown;
  // It may have been sent, or deleted, since the menu opened.
  const message = inputs.chat.messages.find(({ id }) => id === shown.message.id) ?? shown.message;
  // Made anew in each render, so the actions follow the current props and the chat's current
  // protection.
  const context = { props: inputs, isProtected: isProtected(inputs.chat), state, composing };
  return (
    <MessageSheet
      visible={menu !== undefined}
      onClose={() => state.patch({ menu: undefined })}
      showReactions={canReact(inputs, message)}
      onReact={(emoji) => act.react(message, emoji)}
      actions={messageActions(context, message, href)}
    />
  );
}

/**
 * Needs no `useLast`, because the title comes from the chat itself. The actions are built only
 * while the menu is open.
 */
function ChatMenu({ view: { state }, inputs }: SheetProps) {
  const t = useT();
  const isOpen = useChatState(state, (now) => now.isChatMenuOpen);
  return (
    <MessageSheet
      visible={isOpen}
      onClose={() => state.patch({ isChatMenuOpen: false })}
      title={inputs.chat.name}
      showReactions={false}
      closeLabel={t('mob.chat.menuClose')}
      actions={isOpen ? chatMenuActions(inputs) : []}
    />
  );
}

/**
 * `messages` decides whether the sheet is visible and what is sent. `shown` only supplies the
 * count, so that the number doesn't vanish while the sheet closes.
 */
function Forwarding({ view: { state }, inputs }: SheetProps) {
  const messages = useChatState(state, (now) => now.forwarding);
  const shown = useLast(messages);
  return (
    <ForwardSheet
      visible={messages !== undefined}
      chats={inputs.forwardTo ?? []}
      count={shown?.length}
      onClose={() => state.patch({ forwarding: undefined })}
      onPick={(target) => {
        // Closes the sheet and ends the selection at once, without waiting for the sending.
        // `messages` still holds this render's value after the patch, so it can be sent on the
        // next line. Once the closing sheet has rendered again it is undefined, and another pick
        // sends nothing.
        state.patch({ forwarding: undefined, picked: undefined });
        if (messages) void sendForward(inputs, messages, target);
      }}
    />
  );
}
