/** Asks for the name of a new draw and its number of winners. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { LIMITS } from '#/spaces/core/ops/limits';
import { ItemPage } from '#/spaces/kit/ItemPage';
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Body } from '#/ui/frame/Body';
import { WinnersStepper } from './WinnersStepper';

export interface NewDrawProps {
  error?: string;
  onCancel(): void;
  /**
   * Gets a trimmed title that isn't empty, and a number of winners that the stepper keeps from 1
   * to `LIMITS.winners`.
   */
  onCreate(title: string, winners: number): void;
}

/**
 * Keeps the input to itself until the button is pressed. It doesn't close after that: the caller
 * decides what comes next and passes an error back in.
 */
export function NewDraw({ error, onCancel, onCreate }: NewDrawProps) {
  const t = useT();
  const [typed, setTyped] = useState('');
  // The test for `dirty` compares with this same 1. If only one of them changed, an untouched form
  // would count as edited.
  const [winners, setWinners] = useState(1);
  // Blanks alone count as no title: they neither enable the button nor make the form dirty.
  const title = typed.trim();
  return (
    <ItemPage
      title={t('mob.draw.new')}
      cancel={t('mob.common.cancel')}
      dirty={title !== '' || winners !== 1}
      onBack={onCancel}
      footer={
        <Button
          label={t('mob.draw.create')}
          disabled={!title}
          onPress={() => onCreate(title, winners)}
        />
      }
    >
      <Body>
        <Field
          autoFocus
          label={t('mob.draw.titlePlaceholder')}
          value={typed}
          onChangeText={setTyped}
          maxLength={LIMITS.title}
        />
        <WinnersStepper value={winners} onChange={setWinners} />
        <ErrorText>{error}</ErrorText>
      </Body>
    </ItemPage>
  );
}
