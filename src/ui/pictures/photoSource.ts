/**
 * Where the pictures of people and groups come from: the active server, with the signed-in user's
 * token. The last token is kept, so that later pictures load without waiting for one.
 */
import { useEffect, useMemo, useState } from 'react';
import { API_URL } from '#/base/serverList';
import type { PhotoRef } from '#/model/records';
import { auth } from '#/net/clients';
import { avatarUrl } from '#/net/media/avatarUrl';
import type { AccountUser, MediaSource } from '#/net/types';

let lastToken: string | null = null;
auth.onSessionEnd(() => {
  lastToken = null;
});

export function usePhotoSource(photo: PhotoRef | undefined): MediaSource | undefined {
  const [token, setToken] = useState(lastToken);
  const id = photo?.id;
  useEffect(() => {
    if (!id) return;
    let wanted = true;
    const take = (fresh: string | null) => {
      if (fresh) lastToken = fresh;
      if (fresh && wanted) setToken(fresh);
    };
    // If no new token is available, the old one may still be valid.
    auth.getAccessToken().then(take, () => {});
    return () => {
      wanted = false;
    };
  }, [id]);
  const uri = photo && avatarUrl(API_URL, photo);
  return useMemo(
    () => (uri && token ? { uri, headers: { Authorization: `Bearer ${token}` } } : undefined),
    [uri, token],
  );
}

/** The signed-in user's own picture. */
export function useMyPhoto(): PhotoRef | undefined {
  const [user, setUser] = useState<AccountUser | null>(null);
  useEffect(() => {
    let changed = false;
    const off = auth.onChange((next) => {
      changed = true;
      setUser(next);
    });
    auth.user().then(
      (stored) => {
        if (!changed) setUser(stored);
      },
      // If the stored user is unreadable, the initials stay in place of the picture.
      () => {},
    );
    return off;
  }, []);
  const id = user?.id;
  const avatar = user?.avatar;
  return useMemo(() => (id && avatar ? { user: id, id: avatar } : undefined), [id, avatar]);
}
