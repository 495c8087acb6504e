/** The audio session, which must be set up before any media starts, and the choice of the output. */
import { type Off, offAll } from '#/base/listeners';
import { createSerial } from '#/base/serial';
import { whileKey } from '#/base/store';
import { callAudioConfig, routeIsSpeaker, speakerOutput } from '#/calls/rules/devices';
import { audioSession } from '#/platform/calls/callAudio';
import { type CallContext, during, every } from './callContext';
import type { CallView } from './callView';

const ROUTE_CHECK_MS = 3000;

/** Shared by all calls, so that a redial's start can't overtake the stop of the call before. */
const inTurn = createSerial();

/** When the session fails, the call goes on with the system's default route. */
const enqueue = (step: () => Promise<void>) => inTurn(step).catch(() => undefined);

/** An outgoing call has it from the start, so that the ringback tone uses the call's output. */
const needsAudioSession = ({ isMediaWanted, phase, isDemo }: CallView) =>
  isMediaWanted || (phase === 'calling' && !isDemo);

function holdAudioSession({ now, update }: CallContext): Off {
  const config = callAudioConfig(now().isVideo);
  void enqueue(() => audioSession.start(config)).then(() => update({ isAudioReady: true }));
  return () => void enqueue(() => audioSession.stop());
}

/** Resolves to whether the output was selected. */
const select = (output: string): Promise<boolean> =>
  audioSession.select(output).then(
    () => true,
    () => false,
  );

export function createAudioRoute(call: CallContext) {
  let isUsersChoice = false;
  let hasForcedSpeaker = false;

  /** A failed read leaves the outputs as they were last seen. */
  const readOutputs = () => audioSession.outputs().catch(() => call.now().outputs);

  async function checkRoute(): Promise<void> {
    const outputs = await readOutputs();
    const view = call.now();
    if (view.phase !== 'active' || call.isStopped()) return;
    if (outputs.join() !== view.outputs.join()) call.update({ outputs });
    if (isUsersChoice) return;
    const isSpeakerOn = routeIsSpeaker(view.prefersSpeaker, outputs);
    if (isSpeakerOn !== view.isSpeakerOn) call.update({ isSpeakerOn });
    // A selected speaker stays selected when earphones are connected, so they are selected then.
    const output = speakerOutput(outputs, isSpeakerOn);
    if (!view.prefersSpeaker || isSpeakerOn === hasForcedSpeaker || !output) return;
    hasForcedSpeaker = isSpeakerOn;
    if (!(await select(output))) hasForcedSpeaker = !isSpeakerOn;
  }

  function watchRoute(): Off {
    void checkRoute();
    return every(ROUTE_CHECK_MS, checkRoute);
  }

  return {
    start: (): Off =>
      offAll(
        during(call, needsAudioSession, () => holdAudioSession(call)),
        whileKey(
          call.view,
          (view) =>
            view.phase === 'active' && !view.isDemo ? `${view.prefersSpeaker}` : undefined,
          watchRoute,
        ),
      ),
    async toggleSpeaker(): Promise<void> {
      const isSpeakerOn = !call.now().isSpeakerOn;
      const output = speakerOutput(await readOutputs(), isSpeakerOn);
      if (!output || !(await select(output))) return;
      isUsersChoice = true;
      call.update({ isSpeakerOn });
    },
  };
}
