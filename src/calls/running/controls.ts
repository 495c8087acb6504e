/** What the buttons of a running call do. */
import { requestCallPermissions } from '#/calls/current/callPermissions';
import type { CallContext } from './callContext';
import { showCallService } from './deviceDuties';

export function createControls(call: CallContext, onMicTouched: () => void) {
  const { session, now, update } = call;
  let hasAccepted = false;
  let isAskingForCamera = false;
  let ending: Promise<void> | undefined;

  /** A transport that has not connected yet keeps the choice in `prefs`, which the view reads. */
  function toggle(device: 'mic' | 'cam'): void {
    const transport = call.transport();
    void (device === 'mic' ? transport.toggleMic() : transport.toggleCam());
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

  function hangUp({ isFromBar = false } = {}): void {
    ending = session.end();
    call.finish({ isFromBar });
  }

  return {
    accept,
    decline() {
      void session.decline();
      call.host.close();
    },
    hangUp,
    /** Hangs up and waits until the server knows. A call on another device goes on. */
    async leave(): Promise<void> {
      if (now().isUnderWay) hangUp();
      await ending;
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
