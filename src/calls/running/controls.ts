/** What the buttons of a running call do. */
import { requestCallPermissions } from '#/calls/current/callPermissions';
import type { CallContext } from './callContext';
import { showCallService } from './deviceDuties';

export function createControls(call: CallContext, onMicTouched: () => void) {
  const { session, prefs, now, update } = call;
  let hasAccepted = false;
  let isAskingForCamera = false;

  /** Without a local participant the choice is kept for the media that is about to connect. */
  function toggle(device: 'mic' | 'cam'): void {
    const transport = call.transport();
    if (now().local) void (device === 'mic' ? transport.toggleMic() : transport.toggleCam());
    else prefs[device] = !prefs[device];
    update({});
  }

  async function accept(): Promise<void> {
    if (hasAccepted) return;
    hasAccepted = true;
    if (!now().isDemo) await requestCallPermissions(now().isVideo);
    // The caller may have given up, or the user declined, while the question was open.
    if (now().phase !== 'incoming' || call.isStopped()) return;
    void session.accept();
    update({ isMediaAllowed: true, phase: 'connecting' });
  }

  async function toggleCam(): Promise<void> {
    const { layout, isCameraOn, isDemo } = now();
    if (layout === 'voice') update({ requestedLayout: 'video' });
    if (isCameraOn || isDemo) return toggle('cam');
    if (isAskingForCamera) return;
    isAskingForCamera = true;
    await requestCallPermissions(true);
    isAskingForCamera = false;
    if (!now().isOngoing || call.isStopped()) return;
    // The service may claim the camera only now that the permission is there.
    showCallService(true);
    toggle('cam');
  }

  return {
    accept,
    decline() {
      void session.decline();
      call.host.close();
    },
    hangUp({ isFromBar = false } = {}) {
      void session.end();
      call.finish({ isFromBar });
    },
    toggleMic() {
      onMicTouched();
      toggle('mic');
    },
    toggleCam,
    flipCamera: () => void call.transport().flipCamera(),
    reloadVideo() {
      void call.transport().reloadMedia();
      update({ returnCount: now().returnCount + 1 });
    },
  };
}
