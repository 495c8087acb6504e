/**
 * The app's logic without its screens: it follows the session and runs one account at a time.
 * Nothing here renders. A change of language makes a new shell.
 */
import { type Account, startAccount } from '#/app/account/account';
import { goBack } from '#/app/account/backOrder';
import { forgetLastTab } from '#/app/account/navigation';
import type { Feature } from '#/app/feature';
import { whenPainted } from '#/app/start/firstPaint';
import { type Off, offAll } from '#/base/listeners';
import { createStore, type Store, whileKey } from '#/base/store';
import { forgetSeenMarks } from '#/chat/list/seenMarks';
import { drafts } from '#/model/chats/drafts';
import { forgetPeople } from '#/model/people/people';
import { onPushTap } from '#/net/clients';
import { appLife } from '#/platform/appLife';
import { dialogs } from '#/ui/overlays/dialogs';
import { createDeviceSession } from './deviceSession';
import type { Session, SessionState } from './session';
import { createTaps, type Taps } from './taps';

export interface Shell {
  features: readonly Feature[];
  session: Session;
  /** The signed-in account or the demo. Undefined while loading and while signing in. */
  account: Store<Account | undefined>;
  taps: Taps;
  start(): Off;
}

const DEMO = 'demo';
const accountKey = ({ phase, userId }: SessionState) =>
  phase === 'ready' ? (userId ?? DEMO) : undefined;

export function createShell(features: readonly Feature[]): Shell {
  const account = createStore<Account | undefined>(undefined);
  const taps = createTaps({ account, onPushTap });
  const session = createDeviceSession(() => {
    // These are kept outside the account, because they must survive a change of language.
    forgetLastTab();
    drafts.clear();
    forgetSeenMarks();
    forgetPeople();
    dialogs.dismissAll();
    taps.forget();
  });

  function runAccount(): Off {
    const controller = new AbortController();
    const { userId } = session.state.get();
    account.set(startAccount({ userId, session, features, signal: controller.signal }));
    return () => {
      controller.abort();
      account.set(undefined);
    };
  }

  function back() {
    const running = account.get();
    return running !== undefined && goBack(running);
  }

  const shell: Shell = {
    features,
    session,
    account,
    taps,
    start: () =>
      offAll(
        whenPainted(shell, appLife.splash.hide),
        appLife.onBack(back),
        ...features.map((feature) => feature.startShell?.(shell)),
        whileKey(session.state, accountKey, runAccount),
        taps.start(),
        session.start(),
      ),
  };
  return shell;
}
