/**
 * How the regions of a conversation reach its view and its props. The view never changes, so
 * reading it causes no render; the props change with every render of the screen.
 */
import { type Context, createContext, type ReactNode, useContext } from 'react';
import { useStorePart } from '#/base/store';
import type { ChatState } from './chatState';
import type { ChatView } from './chatView';
import type { ChatScreenProps } from './types';

const ViewContext = createContext<ChatView | undefined>(undefined);
const PropsContext = createContext<ChatScreenProps | undefined>(undefined);

interface ChatProviderProps {
  view: ChatView;
  inputs: ChatScreenProps;
  children: ReactNode;
}

export const ChatProvider = ({ view, inputs, children }: ChatProviderProps) => (
  <ViewContext value={view}>
    <PropsContext value={inputs}>{children}</PropsContext>
  </ViewContext>
);

function useProvided<V>(context: Context<V | undefined>): V {
  const value = useContext(context);
  if (!value) throw new Error('This component must be rendered inside ChatScreen.');
  return value;
}

export const useChatView = () => useProvided(ViewContext);

/** Not for message rows, which would then all render again on every change of the chat. */
export const useChatProps = () => useProvided(PropsContext);

/** Renders again only when the selected part changes. `select` must not build a new object. */
export const useChatState = <V,>(select: (state: ChatState) => V): V =>
  useStorePart(useChatView().state, select);
