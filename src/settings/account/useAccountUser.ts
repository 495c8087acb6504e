/**
 * The signed-in user's record: the stored one at once, then the server's. The sign-in client
 * reports every later change, so the cards don't have to hand their answers back.
 */
import { useEffect, useState } from 'react';
import { auth } from '#/net/clients';
import type { AccountUser } from '#/net/types';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';

export interface OwnAccount {
  /** Missing until it has been read, and in the demo. */
  me?: AccountUser;
  /** Until it is "done", `me` may lack what was changed on another device. */
  meRead: 'running' | 'failed' | 'done';
  readMeAgain(): void;
}

export function useAccountUser(isSignedIn: boolean): OwnAccount {
  const [user, setUser] = useState<AccountUser>();
  const [meRead, setMeRead] = useState<OwnAccount['meRead']>('running');
  const readMeAgain = () => setMeRead('running');
  useRetryOnResume(meRead === 'failed' ? readMeAgain : undefined);
  useEffect(() => {
    if (!isSignedIn) return;
    const off = auth.onChange((changed) => setUser(changed ?? undefined));
    void auth.user().then((stored) => setUser((newer) => newer ?? stored ?? undefined));
    return off;
  }, [isSignedIn]);
  useEffect(() => {
    if (!isSignedIn || meRead !== 'running') return;
    let isWanted = true;
    const end = (how: OwnAccount['meRead']) => isWanted && setMeRead(how);
    auth.me().then(
      () => end('done'),
      () => end('failed'),
    );
    return () => {
      isWanted = false;
    };
  }, [isSignedIn, meRead]);
  return { me: user, meRead, readMeAgain };
}
