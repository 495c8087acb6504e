/** All entries of a module as CSV, for its owner. */
import type { UserId } from '#/base/ids';
import { storedText } from '#/i18n/t';
import type { SpaceModule } from '#/net/types';
import { csvCell } from '#/spaces/core/values/csvCell';
import { entriesOf, fieldsOf, isAttached } from '#/spaces/modules/moduleParts';
import { answerCells, csvText } from './csvText';

export const ENTRIES_CSV_NAME = 'quelmor-space-module.csv';

/** The empty text for somebody who is not in the space. */
type NameOf = (userId: UserId) => string;

export const canExportModuleEntries = (module: SpaceModule) =>
  module.role === 'owner' &&
  isAttached(module) &&
  (module.kind === 'form' || module.kind === 'approval') &&
  entriesOf(module).length > 0;

export function moduleEntriesCsv(module: SpaceModule, nameOf: NameOf): string | undefined {
  if (!canExportModuleEntries(module)) return undefined;
  const fields = fieldsOf(module);
  const hasFields = fields.length > 0;
  const header = [
    storedText('shared.modules.csv.author'),
    storedText('shared.modules.csv.date'),
    storedText('shared.modules.csv.status'),
    ...(hasFields ? fields.map(({ label }) => label) : [storedText('shared.modules.entry')]),
  ];
  const rows = entriesOf(module).map((entry) => [
    csvCell(nameOf(entry.authorId) || storedText('shared.modules.csv.unknownAuthor')),
    csvCell(entry.createdAt),
    csvCell(storedText(`shared.modules.${entry.status}`)),
    ...(hasFields ? answerCells(entry, fields) : [csvCell(entry.body ?? '')]),
  ]);
  return csvText([header.map(csvCell), ...rows]);
}

/** Undefined when the freshly read module would give another file than the one on screen. */
export function verifiedModuleEntriesCsv(held: SpaceModule, fresh: SpaceModule, nameOf: NameOf) {
  if (fresh.id !== held.id || fresh.kind !== held.kind) return undefined;
  const csv = moduleEntriesCsv(fresh, nameOf);
  return fresh === held || csv === moduleEntriesCsv(held, nameOf) ? csv : undefined;
}
