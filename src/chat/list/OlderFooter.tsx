/** The top of a list that has older messages: a spinner, a retry button or blank space. */

import { StyleSheet, View } from 'react-native';
import { useChatProps } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { Spinner } from '#/ui/controls/Spinner';
import { TextButton } from '#/ui/controls/TextButton';
import { useIsLate } from '#/ui/state/useIsLate';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { isHistoryMissing, MissingHistory } from './MissingHistory';

export interface OlderFooterProps {
  loading: boolean;
  needsRetry: boolean;
  onRetry(): void;
}

export function OlderFooter({ loading, needsRetry, onRetry }: OlderFooterProps) {
  const t = useT();
  useRetryOnResume(needsRetry ? onRetry : undefined);
  return (
    <View style={styles.footer}>
      {needsRetry && <TextButton label={t('shared.historySend.retry')} onPress={onRetry} />}
      {loading && !needsRetry && (
        <View accessible role="progressbar" aria-label={t('mob.chat.loadingOlder')}>
          <Spinner />
        </View>
      )}
    </View>
  );
}

/** Shown until the first page arrives, or the last message would look like the whole conversation. */
export function FirstPageFooter() {
  const isMissing = isHistoryMissing(useChatProps());
  const isLate = useIsLate();
  if (isMissing) return <MissingHistory />;
  return <OlderFooter loading={isLate} needsRetry={false} onRetry={() => {}} />;
}

const styles = StyleSheet.create({
  footer: { height: 44, alignItems: 'center', justifyContent: 'center' },
});
