/** The search of one field, for as long as the field is there. */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { createPersonSearch } from './personSearch';

export function usePersonSearch() {
  const [search] = useState(createPersonSearch);
  useEffect(() => search.leave, [search]);
  return { search, ...useSyncExternalStore(search.subscribe, search.state, search.state) };
}
