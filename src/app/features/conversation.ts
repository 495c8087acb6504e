/** The screen of an open conversation. */
import { DemoChat } from '#/app/chats/DemoChat';
import { LiveChat } from '#/app/chats/LiveChat';
import type { Feature } from '#/app/feature';
import { initLinkPreviewPref } from '#/ui/prefs/linkPreviewPref';
import { initVoicePlayedPref } from '#/ui/prefs/voicePlayedPref';

/**
 * Picks the component for an open chat from its row: LiveChat for a live one, DemoChat for any
 * other, and undefined for a space, live or not.
 */
export const conversation: Feature = {
  readAtStart: [initVoicePlayedPref, initLinkPreviewPref],
  screenFor({ type, live }) {
    if (type === 'space') return undefined;
    return live ? LiveChat : DemoChat;
  },
};
