/** Lets a video call shrink into a floating window, and notices when it has. */
import { type Off, offAll } from '#/base/listeners';
import { appLife } from '#/platform/appLife';
import { floatingWindow } from '#/platform/calls/floatingWindow';
import { setLeftoverWindow } from '#/ui/overlays/leftoverWindow';
import { after, type CallContext, during, every } from './callContext';
import { isOnCamera } from './deviceDuties';

/** The system's answer lags behind its animation, so it is asked several times. */
const ASK_AFTER_MS = [400, 1000, 2200];
const LEAVE_CHECK_MS = 500;
const ALLOW_AGAIN_MS = 1000;
const LARGEST_WINDOW = { width: 280, height: 520 };

const isFloating = () => floatingWindow?.isInPip() ?? false;

function setInPip(call: CallContext, isInPip = isFloating()): void {
  if (isInPip !== call.now().isInPip) call.update({ isInPip });
}

/** The window's size shows the change before the system reports it. */
export function noteWindowSize(call: CallContext, width: number, height: number): void {
  const isTiny = width < LARGEST_WINDOW.width && height < LARGEST_WINDOW.height;
  setInPip(call, isTiny || undefined);
}

/** Set again and again, because a recreated activity loses it, and the video player switches it off. */
function allowPip(): Off | undefined {
  if (!floatingWindow) return undefined;
  const { setPipEnabled } = floatingWindow;
  setPipEnabled(true);
  return offAll(
    every(ALLOW_AGAIN_MS, () => setPipEnabled(true)),
    () => setPipEnabled(false),
  );
}

function askAfterStateChanges(call: CallContext): Off {
  let cancel: Off | undefined;
  const unsubscribe = appLife.onState(() => {
    cancel?.();
    cancel = offAll(...ASK_AFTER_MS.map((ms) => after(ms, () => setInPip(call))));
  });
  return offAll(unsubscribe, () => cancel?.());
}

function whileFloating(call: CallContext): Off | undefined {
  call.host.restore();
  return floatingWindow ? every(LEAVE_CHECK_MS, () => setInPip(call)) : undefined;
}

export function followPictureInPicture(call: CallContext): Off {
  setLeftoverWindow(false);
  return offAll(
    () => setLeftoverWindow(call.now().isInPip || isFloating()),
    during(call, isOnCamera, allowPip),
    during(
      call,
      (view) => isOnCamera(view) || view.isInPip,
      () => askAfterStateChanges(call),
    ),
    during(
      call,
      (view) => view.isInPip,
      () => whileFloating(call),
    ),
  );
}
