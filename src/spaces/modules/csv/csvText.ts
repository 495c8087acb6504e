/** What the CSV files of entries and of dashboards share. */
import type { ModuleEntry, ModuleField } from '#/net/types';
import { csvCell } from '#/spaces/core/values/csvCell';
import { isPlainNumber } from '#/spaces/modules/dashboards/figures/decimals';
import { getModuleAnswer } from '#/spaces/modules/fields/moduleAnswers';

/** A number is written bare, because the formula guard would turn a negative one into text. */
export const moduleCsvValue = (value: string, isNumeric = false) =>
  isNumeric && isPlainNumber(value) ? value : csvCell(value);

export const answerCells = ({ answers }: ModuleEntry, fields: readonly ModuleField[]) =>
  fields.map(({ id, kind }) =>
    moduleCsvValue(getModuleAnswer(answers, id) ?? '', kind === 'number'),
  );

/** The cells must be escaped already. The byte order mark tells spreadsheets that it is UTF-8. */
export const csvText = (rows: readonly string[][]) =>
  `\uFEFF${rows.map((cells) => `${cells.join(',')}\r\n`).join('')}`;
