/** Lets the forms inside the modules sheet tell it that they hold input, so that it asks first. */
import { createContext, useCallback, useContext, useEffect, useState } from 'react';

/** Counts one more form with unsaved input, and returns the undo of that. */
type ReportUnsaved = () => () => void;

export const UnsavedInputContext = createContext<ReportUnsaved | undefined>(undefined);

export function useUnsavedForms() {
  const [count, setCount] = useState(0);
  const reportUnsaved = useCallback(() => {
    setCount((now) => now + 1);
    return () => setCount((now) => now - 1);
  }, []);
  return { hasUnsaved: count > 0, reportUnsaved };
}

export function useUnsavedInput(isUnsaved: boolean): void {
  const report = useContext(UnsavedInputContext);
  useEffect(() => (isUnsaved ? report?.() : undefined), [isUnsaved, report]);
}
