/**
 * The signed-in user's record: the stored one at once, then the server's. The sign-in client
 * reports every later change, so the cards don't have to hand their answers back.
 */
import { useEffect, useState } from 'react';
import { auth } from '#/net/clients';
import type { AccountUser } from '#/net/types';

export function useAccountUser(isSignedIn: boolean): AccountUser | undefined {
  const [user, setUser] = useState<AccountUser>();
  useEffect(() => {
    if (!isSignedIn) return;
    const off = auth.onChange((changed) => setUser(changed ?? undefined));
    void auth.user().then((stored) => setUser((newer) => newer ?? stored ?? undefined));
    auth.me().catch(() => {
      // Without a connection the stored record stays on screen.
    });
    return off;
  }, [isSignedIn]);
  return user;
}
