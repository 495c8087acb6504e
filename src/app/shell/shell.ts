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
import { forgetFileKeys } from '#/crypto/fileKeys';
import { drafts } from '#/model/chats/drafts';
import { forgetPeople } from '#/model/people/people';
import { onPushTap } from '#/net/clients';
import { appLife } from '#/platform/appLife';
import { dialogs } from '#/ui/overlays/dialogs';
import { dismissToasts } from '#/ui/overlays/toast';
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

/** Dialogs and toasts are shown outside the account's screens, and may name its chats. */
function dismissNotices() {
  dialogs.dismissAll();
  dismissToasts();
}

/** A change of language must not end the demo. */
let wasInDemo = false;

export function createShell(features: readonly Feature[]): Shell {
  const account = createStore<Account | undefined>(undefined);
  const taps = createTaps({ account, onPushTap });
  const session = createDeviceSession(() => {
    // These are kept outside the account, because they must survive a change of language.
    forgetLastTab();
    drafts.clear();
    forgetSeenMarks();
    forgetPeople();
    forgetFileKeys();
    // Work that the account's end cancelled may have reported its failure since then.
    dismissNotices();
    taps.forget();
  });

  function runAccount(): Off {
    const controller = new AbortController();
    const { userId } = session.state.get();
    account.set(startAccount({ userId, session, features, signal: controller.signal }));
    return () => {
      controller.abort();
      dismissNotices();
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
        session.start(wasInDemo),
        () => {
          wasInDemo = session.state.get().isDemo;
        },
      ),
  };
  return shell;
}
