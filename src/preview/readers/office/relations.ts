/** Resolves the relationship ids by which a part refers to other parts and to web addresses. */
import { type ParsedLink, parseLink } from '#/model/text/links';
import { type OfficePackage, read } from './officePackage';
import type { Attributes } from './scanXml';

export type RelationMap = ReadonlyMap<string, string>;
export type LinkMap = ReadonlyMap<string, ParsedLink>;

const MAX_RELATIONS = 2000;
const MAX_LINK_LENGTH = 2000;

/** Only web addresses become links. */
export function linkOf(text: string): ParsedLink | undefined {
  return text.length <= MAX_LINK_LENGTH && /^https?:\/\//i.test(text) ? parseLink(text) : undefined;
}

const idOf = (attributes: Attributes) => attributes.get('Id') ?? '';

/** The strict form of the format has other addresses, but the same last words. */
const kindOf = (attributes: Attributes) => attributes.get('Type')?.split('/').pop() ?? '';

const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/') + 1);

/** The paths of the parts that a part refers to. */
export const relations = (office: OfficePackage, path: string): RelationMap =>
  readTargets(office, path, false, idOf, (target) => pathIn(folderOf(path), target));

/** The same by the kind of relationship, such as "styles". The empty path is the file itself. */
export const partsByKind = (office: OfficePackage, path: string): RelationMap =>
  readTargets(office, path, false, kindOf, (target) => pathIn(folderOf(path), target));

export const externalLinks = (office: OfficePackage, path: string): LinkMap =>
  readTargets(office, path, true, idOf, linkOf);

/** The distinct targets in lower case, for finding parts by their names. */
export const relatedParts = (targets: RelationMap): string[] => [
  ...new Set(Array.from(targets.values(), (path) => path.toLowerCase())),
];

function readTargets<Target>(
  office: OfficePackage,
  path: string,
  isExternal: boolean,
  keyOf: (attributes: Attributes) => string,
  resolve: (target: string) => Target | undefined,
): Map<string, Target> {
  const targets = new Map<string, Target>();
  // Replaced ids count too, or one id could be resolved a hundred thousand times.
  let taken = 0;
  const folder = folderOf(path);
  read(office, `${folder}_rels/${path.slice(folder.length)}.rels`, {
    open(name, attributes) {
      if (name !== 'Relationship') return;
      if ((attributes.get('TargetMode') === 'External') !== isExternal) return;
      const target = resolve(attributes.get('Target') ?? '');
      if (target === undefined) return;
      targets.set(keyOf(attributes), target);
      taken++;
    },
    done: () => taken >= MAX_RELATIONS,
  });
  return targets;
}

function pathIn(folder: string, target: string): string {
  const segments: string[] = [];
  const written = target.replaceAll('\\', '/');
  for (const segment of (written.startsWith('/') ? written : folder + written).split('/')) {
    if (segment === '..') segments.pop();
    else if (segment !== '' && segment !== '.') segments.push(segment);
  }
  return segments.join('/');
}
