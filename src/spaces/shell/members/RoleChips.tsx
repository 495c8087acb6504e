/** A choice between roles. Screen readers also hear what each role allows. */
import { keyIn, useT } from '#/i18n/t';
import type { SpaceRole } from '#/model/records';
import { Chip, ChipRow } from '#/ui/choices/Chip';

/**
 * Draws a chip for each role as a radio group, marks the one equal to value and reports a press
 * through onPick. It keeps no state, so the mark moves only when the caller passes a new value,
 * and without a value no chip is marked. The type parameter ties onPick to the roles offered.
 */
export interface RoleChipsProps<Role extends SpaceRole> {
  label: string;
  roles: readonly Role[];
  value?: Role;
  disabled?: boolean;
  onPick(role: Role): void;
}

export function RoleChips<Role extends SpaceRole>(props: RoleChipsProps<Role>) {
  const { label, roles, value, disabled, onPick } = props;
  const t = useT();
  return (
    <ChipRow role="radiogroup" label={label}>
      {roles.map((role) => (
        <Chip
          key={role}
          role="radio"
          label={t(keyIn('shared.space.role', role))}
          hint={t(keyIn('shared.space.roleHelp', role))}
          on={role === value}
          disabled={disabled}
          onPress={() => onPick(role)}
        />
      ))}
    </ChipRow>
  );
}
