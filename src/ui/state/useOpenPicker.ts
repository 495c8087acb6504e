/** Keeps at most one of a form's lists and calendars open. Spread `picker(name)` onto each. */
import { useState } from 'react';

export type Picker = (name: string) => { open: boolean; onToggle(): void };

export function useOpenPicker(): Picker {
  const [openName, setOpenName] = useState<string>();
  return (name) => ({
    open: name === openName,
    onToggle: () => setOpenName((now) => (now === name ? undefined : name)),
  });
}
