/** The form for a new poll. It starts empty each time it opens. */
import { useState } from 'react';
import { useChatProps, useChatView } from '#/chat/chatContext';
import type { SheetHostProps } from '#/chat/sheets/chatSheet';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { encodePoll, MAX_POLL_QUESTION } from '#/model/bodies/pollBody';
import { codePointCount } from '#/model/chats/limits';
import { pollPrivacyKey } from '#/model/messages/polls';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Sheet } from '#/ui/overlays/Sheet';
import { OptionFields } from './OptionFields';
import { pollProblemKey } from './pollProblem';

/**
 * Collects a question, options and the choice between one and many answers, and shares them as one
 * encoded message body. The host mounts the form only while it is visible, which is what discards
 * the old fields and the old problem. Pressing send encodes the fields; if that fails,
 * `pollProblemKey` finds the text to show, and if it succeeds, the body goes to the composer's
 * `share`. The sheet closes only after the body has been accepted.
 */
export function PollHost({ visible, onClose }: SheetHostProps<'poll'>) {
  const { composing } = useChatView();
  const { chat } = useChatProps();
  if (!visible) return null;
  return <PollSheet privacy={pollPrivacyKey(chat)} onShare={composing.share} onClose={onClose} />;
}

interface PollSheetProps {
  /** The key of the text that says who can see the votes. */
  privacy: TextKey;
  /** False when it was refused, and the poll must stay. */
  onShare(body: string): boolean;
  onClose(): void;
}

function PollSheet({ privacy, onShare, onClose }: PollSheetProps) {
  const t = useT();
  // The two empty strings make two option fields appear at the start. `OptionFields` adds no
  // fields by itself to reach its minimum.
  const [poll, setPoll] = useState({ question: '', options: ['', ''], multiple: false });
  const [problem, setProblem] = useState<TextKey>();
  // Merges the changed part into the fields, so that a change of the question keeps the options.
  // It also clears the problem, which described the fields as they were at the last attempt.
  function change(part: Partial<typeof poll>) {
    setPoll({ ...poll, ...part });
    setProblem(undefined);
  }
  // The checks run only here, not while typing, so an unfinished form shows no error before the
  // first attempt.
  function send() {
    const body = encodePoll(poll);
    // `pollProblemKey` gets the same fields that were just encoded. For the question "Lunch?" with
    // the options "Yes" and " yes ", it trims and lowercases both, finds one distinct text among
    // two, and reports a duplicate.
    if (!body) return setProblem(pollProblemKey(poll.question, poll.options));
    // On false the sheet stays open with all its fields, and no problem is set here.
    if (onShare(body)) onClose();
  }
  // The form counts as dirty once one of its texts has more than white space. The switch for
  // multiple answers alone doesn't make it so.
  return (
    <Sheet
      dirty={[poll.question, ...poll.options].some((text) => text.trim())}
      title={t('shared.poll.new')}
      onClose={onClose}
      footer={
        <>
          <ErrorText>{problem && t(problem)}</ErrorText>
          <ButtonRow>
            <Button variant="secondary" label={t('mob.common.cancel')} onPress={onClose} />
            <Button label={t('shared.poll.send')} onPress={send} />
          </ButtonRow>
        </>
      }
    >
      <Field
        label={t('shared.poll.question')}
        placeholder={t('shared.poll.question')}
        value={poll.question}
        onChangeText={(question) => change({ question })}
        maxLength={MAX_POLL_QUESTION}
        count={codePointCount(poll.question)}
      />
      <OptionFields options={poll.options} onChange={(options) => change({ options })} />
      <SettingSwitchRow
        label={t('shared.poll.multiple')}
        value={poll.multiple}
        onChange={(multiple) => change({ multiple })}
      />
      <Muted>{t(privacy)}</Muted>
    </Sheet>
  );
}
