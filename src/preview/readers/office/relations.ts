/** Resolves the relationship ids by which a part refers to other parts and to web addresses. */
import { type ParsedLink, parseLink } from '#/model/text/links';
import { type OfficePackage, read } from './officePackage';

export type RelationMap = ReadonlyMap<string, string>;
export type LinkMap = ReadonlyMap<string, ParsedLink>;

const MAX_RELATIONS = 2000;
const MAX_LINK_LENGTH = 2000;

/** Only web addresses become links. */
export function linkOf(text: string): ParsedLink | undefined {
  return text.length <= MAX_LINK_LENGTH && /^https?:\/\//i.test(text) ? parseLink(text) : undefined;
}

/** The paths of the parts that a part refers to. */
export function relations(office: OfficePackage, path: string): RelationMap {
  const folder = path.slice(0, path.lastIndexOf('/'));
  return readTargets(office, path, false, (target) => pathIn(folder, target));
}

export const externalLinks = (office: OfficePackage, path: string): LinkMap =>
  readTargets(office, path, true, linkOf);

/** The distinct targets in lower case, for finding parts by their names. */
export const relatedParts = (targets: RelationMap): string[] => [
  ...new Set(Array.from(targets.values(), (path) => path.toLowerCase())),
];

function readTargets<Target>(
  office: OfficePackage,
  path: string,
  isExternal: boolean,
  resolve: (target: string) => Target | undefined,
): Map<string, Target> {
  const targets = new Map<string, Target>();
  const slash = path.lastIndexOf('/');
  if (slash < 0) return targets;
  // Replaced ids count too, or one id could be resolved a hundred thousand times.
  let taken = 0;
  read(office, `${path.slice(0, slash)}/_rels/${path.slice(slash + 1)}.rels`, {
    open(name, attributes) {
      if (name !== 'Relationship') return;
      if ((attributes.get('TargetMode') === 'External') !== isExternal) return;
      const target = resolve(attributes.get('Target') ?? '');
      if (target === undefined) return;
      targets.set(attributes.get('Id') ?? '', target);
      taken++;
    },
    done: () => taken >= MAX_RELATIONS,
  });
  return targets;
}

function pathIn(folder: string, target: string): string {
  const segments: string[] = [];
  for (const segment of (target.startsWith('/') ? target : `${folder}/${target}`).split('/')) {
    if (segment === '..') segments.pop();
    else if (segment !== '' && segment !== '.') segments.push(segment);
  }
  return segments.join('/');
}
