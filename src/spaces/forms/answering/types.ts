/** What the input of every kind of question gets. */
import type { FormField } from '#/spaces/core/types';
import type { Entry } from './answerSheet';

export interface InputProps {
  field: FormField;
  entry: Entry;
  invalid: boolean;
  onChange(entry: Entry): void;
  /** Whether its calendar or list is open. The sheet keeps one open at a time. */
  open: boolean;
  onToggle(): void;
}
