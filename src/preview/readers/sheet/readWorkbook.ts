/** Opens an .xlsx file: its sheet list, styles and texts. A sheet is read only when it is asked for. */
import { separatorsOf } from '#/preview/readers/formats/separators';
import { type OfficePackage, open, read } from '#/preview/readers/office/officePackage';
import { partPaths } from '#/preview/readers/office/partPaths';
import { relations } from '#/preview/readers/office/relations';
import { scanXml } from '#/preview/readers/office/scanXml';
import { clip, isTrue } from '#/preview/readers/office/values';
import { readSheet } from './readSheet';
import { readSharedStrings } from './sharedStrings';
import type { ColorResolver } from './styles/colors';
import { readStyles } from './styles/readStyles';
import { MAX_SHEETS, type Workbook } from './workbook';

const USUAL_MAIN_PART = 'xl/workbook.xml';
const MAX_SHEET_NAME = 100;
/** A sheet's tab colour stands at its very beginning. */
const TAB_COLOR_BYTES = 4096;

/**
 * Null when the bytes are not a readable workbook or it has no visible sheet.
 * `locale` is the app's language; it decides the decimal mark and how dates are written.
 */
export function readWorkbook(bytes: Uint8Array, locale = 'en'): Workbook | null {
  const office = open(bytes);
  if (!office) return null;
  const parts = partPaths(office, USUAL_MAIN_PART);
  const { sheets, is1904 } = readSheetList(office, parts.main);
  if (sheets.length === 0) return null;
  const targets = relations(office, parts.main);
  const paths = sheets.map(({ id }) => targets.get(id));
  const styles = readStyles(office, parts, locale);
  const strings = readSharedStrings(office, parts.of('sharedStrings'), styles.colorOf);
  const book = { styles, strings, is1904, separators: separatorsOf(locale) };
  const colors = paths.map((path) => path && tabColor(office, path, styles.colorOf));
  return {
    names: sheets.map(({ name }) => name),
    ...(colors.some(Boolean) && { colors: colors.map((color) => color || undefined) }),
    sheet(index) {
      const path = paths[index];
      return path ? readSheet(office.reopen(), path, book) : null;
    },
  };
}

function readSheetList(office: OfficePackage, path: string) {
  const sheets: { name: string; id: string }[] = [];
  let is1904 = false;
  read(office, path, {
    open(name, attributes) {
      if (name === 'workbookPr' && isTrue(attributes.get('date1904'))) is1904 = true;
      if (name !== 'sheet' || sheets.length >= MAX_SHEETS) return;
      const state = attributes.get('state');
      if (state === 'hidden' || state === 'veryHidden') return;
      sheets.push({
        name: clip(attributes.get('name') ?? '', MAX_SHEET_NAME),
        id: attributes.get('id') ?? '',
      });
    },
  });
  return { sheets, is1904 };
}

function tabColor(office: OfficePackage, path: string, colorOf: ColorResolver): string | undefined {
  let color: string | undefined;
  scanXml(office.head(path, TAB_COLOR_BYTES), {
    open(name, attributes) {
      if (name === 'tabColor') color = colorOf(attributes);
    },
  });
  return color;
}
