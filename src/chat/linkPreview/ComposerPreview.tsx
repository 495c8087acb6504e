/** The preview that will be sent with the text in the composer. */
import { useEffect, useMemo } from 'react';
import { StyleSheet } from 'react-native';
import { useStore } from '#/base/store';
import { useChatProps, useChatState, useChatView } from '#/chat/chatContext';
import { previewTarget } from '#/model/bodies/linkPreview';
import { WhileRoomy } from '#/ui/frame/WhileRoomy';
import { useLinkPreviewPref } from '#/ui/prefs/linkPreviewPref';
import { space } from '#/ui/theme/tokens';
import { LinkPreviewCard, LinkPreviewLoading } from './LinkPreviewCard';

function useLinkPreview(text: string, enabled: boolean) {
  const { previewer } = useChatView().composing;
  // The link is a string, so typing on after it yields an equal value. The effect below then
  // doesn't run again, and the previewer's pause isn't restarted.
  const link = useMemo(() => (enabled ? previewTarget(text) : undefined), [text, enabled]);
  // The cleanup runs on unmounting as well as before each new link, and so ends a waiting timer or
  // a running request.
  useEffect(() => {
    previewer.follow(link);
    return () => previewer.follow(undefined);
  }, [previewer, link]);
  return { ...useStore(previewer.shown), dismiss: previewer.dismiss };
}

export function ComposerPreview() {
  const { chat } = useChatProps();
  // An edited message counts as no text, so editing gets no preview.
  const text = useChatState((now) => (now.editing ? '' : now.text));
  const isOn = useLinkPreviewPref();
  // Passing `false` instead of skipping the hook makes the previewer let go of its link when the
  // setting is turned off.
  const { preview, loading, dismiss } = useLinkPreview(text, isOn && Boolean(chat.live));
  // Also the case during the typing pause and after a dismissal.
  if (!preview && !loading) return null;
  return (
    <WhileRoomy style={styles.inset}>
      {preview ? <LinkPreviewCard card={preview} onRemove={dismiss} /> : <LinkPreviewLoading />}
    </WhileRoomy>
  );
}

const styles = StyleSheet.create({ inset: { paddingHorizontal: space.sm, paddingTop: space.sm } });
