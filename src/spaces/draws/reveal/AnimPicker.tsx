/** Chooses the style of the reveal. */
import { useT } from '#/i18n/t';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { Label } from '#/ui/controls/texts';
import { Stack } from '#/ui/layout/stacks';
import { DRAW_ANIMS, type DrawAnim } from './drawAnim';

export interface AnimPickerProps {
  value: DrawAnim;
  onChange(anim: DrawAnim): void;
}

export function AnimPicker({ value, onChange }: AnimPickerProps) {
  const t = useT();
  return (
    <Stack gap="xs">
      <Label>{t('mob.draw.anim')}</Label>
      <ChipRow role="radiogroup" label={t('mob.draw.anim')}>
        {DRAW_ANIMS.map((anim) => (
          <Chip
            key={anim}
            role="radio"
            label={t(`mob.draw.anim.${anim}`)}
            on={anim === value}
            onPress={() => onChange(anim)}
          />
        ))}
      </ChipRow>
    </Stack>
  );
}
