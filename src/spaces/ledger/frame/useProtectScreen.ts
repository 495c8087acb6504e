/** Blocks screenshots while a cash book is open. The choice is kept per book, on this phone only. */
import { useEffect, useState } from 'react';
import { createSerial } from '#/base/serial';
import { scoped, secureNamePart } from '#/base/serverList';
import { holdSecure } from '#/lock/appLock';
import { secureStore } from '#/platform/secureStore';

/** The books that have an entry. The store can't list entries, so signing out reads this. */
const INDEX = 'qm-ledger-secure-index';

const entryOf = (ledgerId: string) => scoped(`qm-ledger-secure-${secureNamePart(ledgerId)}`);

/** Keeps quick toggles in order. */
const inTurn = createSerial();

async function saveChoice(ledgerId: string, isOn: boolean) {
  const ids: string[] = JSON.parse((await secureStore.get(scoped(INDEX))) ?? '[]');
  if (!ids.includes(ledgerId))
    await secureStore.set(scoped(INDEX), JSON.stringify([...ids, ledgerId]));
  await secureStore.set(entryOf(ledgerId), isOn ? 'on' : 'off');
}

/** The caller is mounted anew for each book. */
export function useProtectScreen(ledgerId: string): [boolean, (isOn: boolean) => void] {
  const [stored, setStored] = useState(false);
  const [chosen, setChosen] = useState<boolean>();
  const isOn = chosen ?? stored;
  useEffect(() => {
    inTurn(() => secureStore.get(entryOf(ledgerId))).then(
      (value) => setStored(value === 'on'),
      // An unreadable choice counts as off, which the menu shows.
      () => {},
    );
  }, [ledgerId]);
  useEffect(() => (isOn ? holdSecure() : undefined), [isOn]);

  function choose(next: boolean) {
    setChosen(next);
    // A choice that can't be saved still holds until the book is closed.
    inTurn(() => saveChoice(ledgerId, next)).catch(() => {});
  }
  return [isOn, choose];
}
