import type { Account } from '#/app/account/account';
import { type Off, offAll } from '#/base/listeners';
import { type Store, whileKey } from '#/base/store';

/** Notifies when an account starts, and whenever its chat list or its connection changes. */
export const onChatsChange = (account: Store<Account | undefined>, listener: () => void): Off =>
  whileKey(
    account,
    (running) => running,
    ({ chats, engine }) => {
      const off = offAll(chats.subscribe(listener), engine.subscribe(listener));
      listener();
      return off;
    },
  );
