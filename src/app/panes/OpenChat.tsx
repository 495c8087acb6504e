/** The screen of the open row, which one of the features gives. */
import { useAccount } from '#/app/account/useAccount';
import type { ChatRow } from '#/model/records';

export function OpenChat({ chat }: { chat: ChatRow }) {
  const { features } = useAccount();
  const Screen = features.map((feature) => feature.screenFor?.(chat)).find(Boolean);
  return Screen && <Screen chat={chat} />;
}
