/** The sign-in of one screen, on the app's own auth client. */
import { useEffect, useRef, useState } from 'react';
import { auth, rememberPref } from '#/net/clients';
import { createSignIn, type SignIn } from './signIn';
import type { SignInStep } from './signInState';

export function useSignIn(onDone: (name: string) => void, initialStep?: SignInStep): SignIn {
  // `createSignIn` runs once and would keep the `onDone` of the first render, so it gets a wrapper
  // that reads the current one. A later change of `initialStep` has no effect.
  const latest = useRef(onDone);
  latest.current = onDone;
  const [signIn] = useState(() =>
    createSignIn({
      auth,
      remember: rememberPref,
      onDone: (name) => latest.current(name),
      initialStep,
    }),
  );
  // What `start` returns becomes the effect's clean-up.
  useEffect(() => signIn.start(), [signIn]);
  return signIn;
}
