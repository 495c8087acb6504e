/** Chooses the style of the reveal. */
import { useT } from '#/i18n/t';
import { ChipChoice } from '#/ui/choices/ChipChoice';
import { DRAW_ANIMS, type DrawAnim } from './drawAnim';

/**
 * Offers a chip for each entry of `DRAW_ANIMS`, whose label key ends in the entry itself, and
 * leaves the selected value to the caller.
 */
export interface AnimPickerProps {
  value: DrawAnim;
  onChange(anim: DrawAnim): void;
}

export function AnimPicker({ value, onChange }: AnimPickerProps) {
  const t = useT();
  return (
    <ChipChoice
      label={t('mob.draw.anim')}
      options={DRAW_ANIMS.map((anim) => ({ value: anim, label: t(`mob.draw.anim.${anim}`) }))}
      value={value}
      onChange={onChange}
    />
  );
}
