/** Mutes the call while another call has the microphone, and ends it when that lasts too long. */
import { type Off, offAll } from '#/base/listeners';
import { t } from '#/i18n/t';
import { callAudio } from '#/platform/calls/callAudio';
import { after, type CallContext, during } from './callContext';

const SILENCED_AFTER_MS = 1500;
const RELEASED_AFTER_MS = 2000;
const LONGEST_HOLD_MS = 300_000;

function watchMicrophone({ update }: CallContext): Off {
  let cancel: Off | undefined;
  const unsubscribe = callAudio.onMicSilenced?.((isSilenced) => {
    cancel?.();
    cancel = after(isSilenced ? SILENCED_AFTER_MS : RELEASED_AFTER_MS, () =>
      update({ isSilenced }),
    );
  });
  return offAll(
    unsubscribe,
    () => cancel?.(),
    () => update({ isSilenced: false }),
  );
}

export function createMicHold(call: CallContext) {
  let hasMuted = false;

  function hold(): Off {
    hasMuted = call.now().local?.micOn === true;
    if (hasMuted) void call.transport().toggleMic();
    const cancel = after(LONGEST_HOLD_MS, () => {
      void call.session.end();
      call.finish({ text: t('mob.call.heldTooLong') });
    });
    return () => {
      cancel();
      const { isMuted, isOngoing } = call.now();
      if (hasMuted && isMuted && isOngoing && !call.isStopped()) void call.transport().toggleMic();
    };
  }

  return {
    start: (): Off =>
      offAll(
        during(
          call,
          (view) => view.isOngoing && view.phase === 'active',
          () => watchMicrophone(call),
        ),
        during(call, (view) => view.isSilenced, hold),
      ),
    /** A microphone that the user touched during the hold stays as the user set it. */
    leaveToUser() {
      hasMuted = false;
    },
  };
}
