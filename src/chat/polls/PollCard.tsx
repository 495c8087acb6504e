/** A poll in its bubble: the question, the options with their shares, and the button that closes it. */
import { StyleSheet, View } from 'react-native';
import { CardButton } from '#/chat/cards/CardButton';
import type { CardProps, MessageCard } from '#/chat/cards/messageCard';
import type { BubblePoll } from '#/chat/types';
import { t, useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { pollPercent, pollPrivacyKey } from '#/model/messages/polls';
import type { MessageRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { space } from '#/ui/theme/tokens';
import { PollOption } from './PollOption';

/**
 * Renders a poll message from two sources. The message row holds the question and the options,
 * while the bubble's `poll` holds the results and the callbacks and may be absent, in which case
 * the card is shown without results and can't be used to vote. `statusKey` picks the line under
 * the question, and each option gets its share from the counts and the number of voters. Votes
 * leave through `onToggle`, and closing goes through `askClose` first.
 */
function statusKey(m: MessageRow, poll?: BubblePoll): TextKey | undefined {
  // This comes first because a poll that is gone must say so even if results for it are still
  // held.
  if (poll?.gone) return 'shared.poll.gone';
  // Loading is announced only for a message that has both a poll record and a `seq`; otherwise no
  // status line appears.
  if (!poll?.state) return poll && m.seq ? 'shared.poll.loading' : undefined;
  if (poll.state.closed) return 'shared.poll.closed';
  return m.poll?.multiple ? 'shared.poll.many' : 'shared.poll.one';
}

/**
 * Runs from a press and not during rendering, so it uses the imported `t` instead of the hook.
 * Unless the user confirms, nothing is called.
 */
async function askClose(poll: BubblePoll) {
  const title = t('shared.poll.close');
  const body = t('shared.poll.closeConfirm');
  if (await confirmAsk(title, body, title, { destructive: true })) poll.onClose();
}

/**
 * The `t` from `useT` hides the imported one here. The hook stands before the early return, since
 * hooks must run in the same order in each render.
 */
function PollCard({ bubble: { m, chat, poll }, look, onMenu, a11y }: CardProps) {
  const t = useT();
  if (!m.poll) return null;
  const { question, options, multiple } = m.poll;
  const state = poll?.state;
  const status = statusKey(m, poll);
  // When this is falsy, the options get no `onPress`, which is how `PollOption` knows that it is
  // disabled. A vote that is still under way blocks the next one through `busy`.
  const canVote = poll && state && !state.closed && !poll.busy;
  // The blank line keeps the card's height from changing when the results arrive.
  const footer = state
    ? `${t('shared.poll.voters', { n: state.voters })} · ${t(pollPrivacyKey(chat))}`
    : poll && m.seq && '\u00a0';
  // Shares are taken of the voters, not of the votes, so with multiple choice they can add up to
  // more than 100. A missing count is treated as 0. The `!!` before the footer matters: a `seq` of
  // 0 would otherwise be rendered as a bare number, which React Native refuses outside a text.
  return (
    <View style={styles.card}>
      <View>
        <View {...a11y} style={styles.question}>
          <Icon name="checklist" size={20} color={look.accent} />
          <AppText size="input" weight="600" style={[styles.fill, { color: look.ink }]}>
            {question}
          </AppText>
        </View>
        {status && (
          <AppText size="meta" style={{ color: look.metaInk }}>
            {t(status)}
          </AppText>
        )}
      </View>
      {options.map((option, index) => (
        <PollOption
          // biome-ignore lint/suspicious/noArrayIndexKey: an option is identified by its index.
          key={index}
          text={option}
          look={look}
          multiple={multiple}
          isChosen={state?.mine.includes(index) ?? false}
          percent={state && pollPercent(state.counts[index] ?? 0, state.voters)}
          onPress={canVote ? () => poll.onToggle(index) : undefined}
          onLongPress={onMenu}
        />
      ))}
      {!!footer && (
        <AppText size="meta" style={{ color: look.metaInk }}>
          {footer}
        </AppText>
      )}
      {poll && state?.canClose && (
        <CardButton
          look={look}
          text={t('shared.poll.close')}
          disabled={poll.busy}
          onPress={() => void askClose(poll)}
          onLongPress={onMenu}
        />
      )}
    </View>
  );
}

/**
 * The card spreads the accessibility props on its question row itself, so that the options and the
 * close button stay separate controls.
 */
export const pollCard: MessageCard = { Content: PollCard, ownsAccessibility: true };

const styles = StyleSheet.create({
  card: { width: 250, maxWidth: '100%', gap: space.sm, paddingTop: space.xs },
  question: { flexDirection: 'row', gap: space.sm },
  fill: { flex: 1 },
});
