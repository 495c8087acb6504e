/** Keeps at most one of a form's pickers open. Spread `picker(name)` onto each of them. */
import { useState } from 'react';

export type PickerProps = (name: string) => { open: boolean; onToggle(): void };

export function useOpenPicker(): { picker: PickerProps; closePicker(): void } {
  const [openName, setOpenName] = useState<string>();
  return {
    picker: (name) => ({
      open: name === openName,
      onToggle: () => setOpenName((now) => (now === name ? undefined : name)),
    }),
    closePicker: () => setOpenName(undefined),
  };
}
