/**
 * Copies the sender's choices from a message that is passed on. A choice that is missing here doesn't
 * compile, so a new one can't be forgotten.
 */
import type { SenderChoices } from '#/engine/liveChats.types';

type AllChoices = { [Name in keyof Required<SenderChoices>]: SenderChoices[Name] };

export const choicesOf = ({ replyTo, forwarded }: SenderChoices): AllChoices => ({
  replyTo,
  forwarded,
});
