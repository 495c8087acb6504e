/** A person search that lives as long as the calling component. */
import { useEffect, useState } from 'react';
import { useStore } from '#/base/store';
import { createPersonSearch } from './personSearch';

export function usePersonSearch() {
  const [search] = useState(createPersonSearch);
  useEffect(() => search.leave, [search]);
  return { search, ...useStore(search.state) };
}
