/** The content of one table cell: its text or rich runs, data bar, icon and link. */
import { createElement } from 'react';
import { StyleSheet, Text, type TextStyle, View, type ViewStyle } from 'react-native';
import { type CellLook, readableInk } from '#/model/tables/cellLook';
import { type CellRun, cellLinks, cellRuns, type Row } from '#/model/tables/tableCells';
import { decorationOf, PLACEMENT, pressableText } from '#/preview/textStyles';
import { openLink } from '#/ui/links/links';
import { useTheme } from '#/ui/theme/theme';
import { alpha, space } from '#/ui/theme/tokens';

interface SheetCellProps {
  row: Row;
  column: number;
  look: CellLook;
  locked: boolean;
}

const TEXT_SIZE = 13;
/**
 * In px for each level of indent, on the side where the text is aligned.
 */
const INDENT_STEP = 10;

/** Spreadsheets put text at the bottom of a cell unless told otherwise. */
export const verticalPlacement = ({ valign }: CellLook, isSheet: boolean): ViewStyle =>
  PLACEMENT[valign ?? (isSheet ? 'bottom' : 'top')];

/** The grid has right and bottom lines everywhere, so those only change their colour. */
export const edgesOf = ({ border = '' }: CellLook, color: string): ViewStyle => ({
  ...(border.includes('t') && { borderTopWidth: 1, borderTopColor: color }),
  ...(border.includes('l') && { borderLeftWidth: 1, borderLeftColor: color }),
  ...(border.includes('r') && { borderRightColor: color }),
  ...(border.includes('b') && { borderBottomColor: color }),
});

/**
 * Sets only what the run itself asks for. Everything else, such as the font size, comes from the
 * `Text` around it, as nested texts inherit in React Native. `ground` is the colour behind the
 * run, against which its own colour is adjusted.
 */
function richRun({ text, bold, italic, underline, strike, color }: CellRun, ground: string) {
  const style: TextStyle = {
    ...(bold && { fontWeight: '700' }),
    ...(italic && { fontStyle: 'italic' }),
    ...((underline || strike) && { textDecorationLine: decorationOf(underline, strike) }),
    ...(color && { color: readableInk(color, ground) }),
  };
  return createElement(Text, { style }, text);
}

/**
 * Returns the content without a frame. The bar is placed absolutely, so it measures itself against
 * the cell that the caller draws around it, and it comes first so that the text lies on top.
 */
export function SheetCell({ row, column, look, locked }: SheetCellProps) {
  const { c } = useTheme();
  const { bar, icon, align = 'left' } = look;
  const text = row[column] ?? '';
  // A row may be shorter than the table, which counts as an empty cell. A bar or an icon is still
  // drawn without any text.
  if (!text && !bar && !icon) return null;
  // Links and runs are looked up by the row object, so a copied row would lose them.
  const link = locked ? undefined : cellLinks.get(row)?.[column];
  const runs = cellRuns.get(row)?.[column];
  // The runs of a shortened cell no longer add up to its text.
  const isRich = runs?.map((run) => run.text).join('') === text;
  // `size` is a factor: 1.5 gives a font size of 19.5. An indent of 2 on a right-aligned cell
  // gives a right margin of 20. The cell's own colour goes before the link colour, but the link's
  // underline stays.
  const style: TextStyle = {
    fontSize: TEXT_SIZE * (look.size ?? 1),
    fontWeight: look.bold ? '700' : '400',
    fontStyle: look.italic ? 'italic' : 'normal',
    textDecorationLine: decorationOf(look.underline || !!link, look.strike),
    textAlign: align,
    color: look.color ?? (link ? c.accent : c.fg),
    [align === 'right' ? 'marginRight' : 'marginLeft']: (look.indent ?? 0) * INDENT_STEP,
  };
  // A bar size of 0.25 fills a quarter of the cell. The runs are passed as separate arguments
  // instead of an array, so React asks for no keys.
  return (
    <>
      {bar && (
        <View
          style={[
            styles.bar,
            { width: `${bar.size * 100}%`, backgroundColor: alpha(bar.color, 0.4) },
          ]}
        />
      )}
      {createElement(
        Text,
        { style, selectable: false, ...(link && pressableText(() => void openLink(link))) },
        icon && <Text style={{ color: icon.color }}>{`${icon.char} `}</Text>,
        ...(runs && isRich ? runs.map((run) => richRun(run, look.fill ?? c.surface)) : [text]),
      )}
    </>
  );
}

const styles = StyleSheet.create({
  bar: { position: 'absolute', left: 0, top: space.xxs, bottom: space.xxs },
});
