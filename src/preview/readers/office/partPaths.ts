/**
 * Finds a file's main part and the parts that serve all of it, such as its styles, by the kinds of
 * their relationships. Most programs use the same paths, which also serve where one is missing.
 */
import type { OfficePackage } from './officePackage';
import { partsByKind } from './relations';

type PartKind =
  'styles' | 'theme' | 'sharedStrings' | 'numbering' | 'footnotes' | 'endnotes' | 'comments';

export interface PartPaths {
  main: string;
  of(kind: PartKind): string;
}

/** `usualMain` is where most programs put the main part. */
export function partPaths(office: OfficePackage, usualMain: string): PartPaths {
  const existing = (path: string | undefined, usual: string) =>
    path !== undefined && office.has(path) ? path : usual;
  const main = existing(partsByKind(office, '').get('officeDocument'), usualMain);
  const folder = usualMain.slice(0, usualMain.indexOf('/'));
  const parts = partsByKind(office, main);
  return {
    main,
    of: (kind) =>
      existing(parts.get(kind), `${folder}/${kind === 'theme' ? 'theme/theme1' : kind}.xml`),
  };
}
