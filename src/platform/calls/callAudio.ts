/** The phone's audio routes, ringtones and ongoing-call service. */
import { type AudioPlayer, createAudioPlayer } from 'expo-audio';
import InCallManager from 'react-native-incall-manager';
import {
  AndroidCategory,
  AndroidForegroundServiceType,
  AndroidImportance,
} from 'react-native-notify-kit';
import { NOTIFICATION_ICON, notifyKit, startService, stopService } from '#/platform/notifyKit';
import { permissions } from '#/platform/permissions';
import type { CallAudio, CallAudioSession } from './callAudio.types';
import { AndroidAudioTypePresets, AudioSession } from './callKit';

const ONGOING = 'calls_ongoing';
/** The library plays its pattern once, so the pattern is longer than any ringing. */
const RING_VIBRATION = Array.from({ length: 60 }, (_, index) => (index % 2 ? 800 : 1200));
const { FOREGROUND_SERVICE_TYPE_MICROPHONE, FOREGROUND_SERVICE_TYPE_CAMERA } =
  AndroidForegroundServiceType;

export const audioSession: CallAudioSession = {
  async start({ preferredOutputList }) {
    const audioTypeOptions = AndroidAudioTypePresets.communication;
    await AudioSession.configureAudio({ android: { preferredOutputList, audioTypeOptions } });
    await AudioSession.startAudioSession();
  },
  stop: () => AudioSession.stopAudioSession(),
  outputs: () => AudioSession.getAudioOutputs(),
  select: (output) => AudioSession.selectAudioOutput(output),
};

let steps: Promise<unknown> = Promise.resolve();

/** Runs in order, so that a stop can't overtake a start that still reads the permissions. */
function enqueue(step: () => unknown): void {
  // The call works without its tones and its notification, so their failures are dropped.
  steps = steps.then(step).catch(() => undefined);
}

async function showService(title: string, body: string, video: boolean): Promise<void> {
  // The system kills an app that starts a service type without holding its permission.
  const types: AndroidForegroundServiceType[] = [];
  if ((await permissions.read('microphone')) === 'granted')
    types.push(FOREGROUND_SERVICE_TYPE_MICROPHONE);
  if (video && (await permissions.read('camera')) === 'granted')
    types.push(FOREGROUND_SERVICE_TYPE_CAMERA);
  if (types.length === 0) return;
  await notifyKit.createChannel({ id: ONGOING, name: title, importance: AndroidImportance.LOW });
  await startService({
    id: ONGOING,
    title,
    body,
    android: {
      channelId: ONGOING,
      category: AndroidCategory.CALL,
      smallIcon: NOTIFICATION_ICON,
      ongoing: true,
      asForegroundService: true,
      foregroundServiceTypes: types,
      pressAction: { id: 'default' },
    },
  });
}

let ringback: AudioPlayer | undefined;

/**
 * The ringtone library's own ringback turns the loudspeaker on and leaves the phone in its call
 * mode for good, and so does its `setSpeakerphoneOn`. Only the audio session may change either.
 */
function startRingback(): void {
  ringback = createAudioPlayer(require('../../../assets/ringback.wav'));
  ringback.loop = true;
  ringback.play();
}

function stopRingback(): void {
  ringback?.pause();
  // The library keeps every player that was only released.
  ringback?.remove();
  ringback?.release();
  ringback = undefined;
}

export const callAudio: CallAudio = {
  startRinging: () =>
    enqueue(() => InCallManager.startRingtone('_DEFAULT_', RING_VIBRATION, 'default', -1)),
  startRingback: () => enqueue(startRingback),
  stopRinging: () =>
    enqueue(() => {
      InCallManager.stopRingtone();
      stopRingback();
    }),
  startCallService: (title, body, video) => enqueue(() => showService(title, body, video)),
  stopCallService: () => enqueue(stopService),
};
