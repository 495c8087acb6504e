/**
 * State for the content of an overlay. That content is unmounted while the app lock or a call hides
 * the overlay, and `useState` would forget what was typed there.
 */
import {
  createContext,
  type Dispatch,
  type SetStateAction,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';

interface KeptValues {
  values: Map<string, unknown>;
  /** The content is about to come back, so what unmounts now leaves its value here. */
  isCovered: boolean;
}

const createKeptValues = (): KeptValues => ({ values: new Map(), isCovered: false });

export const KeptState = createContext(createKeptValues());

/** For the overlay itself: open is what its owner asked for, covered that something hides it. */
export function useKeptValues(isOpen: boolean, isCovered: boolean): KeptValues {
  const [kept] = useState(createKeptValues);
  const isKeeping = isOpen && isCovered;
  // A layout effect, because it must run before the effects of the content are undone.
  useLayoutEffect(() => {
    kept.isCovered = isKeeping;
  }, [kept, isKeeping]);
  // By now the content is back and has taken its values. What is left belongs to a page that ended
  // meanwhile, and must not turn up in the next one.
  useEffect(() => {
    if (!isKeeping) kept.values.clear();
  }, [kept, isKeeping]);
  return kept;
}

/** The name must be unique within the overlay. Elsewhere this is a plain `useState`. */
export function useKeptState<Value>(
  name: string,
  first: () => Value,
): [Value, Dispatch<SetStateAction<Value>>] {
  const kept = useContext(KeptState);
  const [value, setValue] = useState(() =>
    kept.values.has(name) ? (kept.values.get(name) as Value) : first(),
  );
  const latest = useRef(value);
  latest.current = value;
  useEffect(
    () => () => {
      if (kept.isCovered) kept.values.set(name, latest.current);
    },
    [kept, name],
  );
  return [value, setValue];
}
