/** The rows of chips under the header: views, sheets, lists of records and log levels. */
import { StyleSheet, View } from 'react-native';
import { t, useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { PreviewView } from '#/model/files/previewViews';
import type { Choose, PreviewState } from '#/preview/previewState';
import { LOG_LEVELS } from '#/preview/records/logLevels';
import type { PreviewContent } from '#/preview/usePreviewContent';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

/**
 * Builds up to four rows of chips from the content and shows those that offer a choice. Each row
 * function returns undefined where its row makes no sense. A chip carries a part of the preview's
 * state: pressing it hands that part to `choose`, and comparing the part with the current state
 * tells whether the chip is on. So a new row needs only a function that returns such parts.
 */
interface ChipsProps {
  content: PreviewContent;
  state: PreviewState;
  choose: Choose;
}

interface Choice {
  label: string;
  /** What pressing the chip chooses. It is on while that is the state. */
  part: Partial<PreviewState>;
  /** A sheet's tab colour. */
  color?: string;
}

interface ChoiceRow {
  label?: string;
  choices: Choice[];
}

const VIEW_LABELS: Record<PreviewView, TextKey> = {
  raw: 'shared.preview.raw',
  pretty: 'shared.preview.pretty',
  compact: 'shared.preview.compact',
  table: 'shared.preview.table',
  formatted: 'shared.preview.formatted',
  image: 'shared.preview.image',
  formula: 'shared.preview.formula',
  diagram: 'shared.md.diagram',
};

/**
 * This row has no label, so it gets the key 'views' below.
 */
function viewRow({ views, kind, file }: PreviewContent): ChoiceRow | undefined {
  // Half of a JSON or XML file can't be formatted.
  if (views.length < 2 || (file.truncated && (kind === 'json' || kind === 'xml'))) return undefined;
  // For a document, 'raw' is named plain text.
  const labelOf = (view: PreviewView) =>
    t(view === 'raw' && file.doc ? 'shared.preview.plainText' : VIEW_LABELS[view]);
  return { choices: views.map((view) => ({ label: labelOf(view), part: { view } })) };
}

/**
 * A sheet is chosen by its position, so `names` and `colors` must be in the same order. Sheets
 * without a colour get no strip.
 */
function sheetRow({ file: { book } }: PreviewContent): ChoiceRow | undefined {
  if (!book || book.names.length < 2) return undefined;
  return {
    label: t('shared.preview.sheets'),
    choices: book.names.map((label, sheet) => ({
      label,
      part: { sheet },
      color: book.colors?.[sheet],
    })),
  };
}

/**
 * Shown only in the table view. The number leaves out one row, so a table of 11 rows reads "(10)".
 */
function listRow({ records, state }: PreviewContent): ChoiceRow | undefined {
  if (state.view !== 'table' || !records?.lists) return undefined;
  return {
    label: t('shared.preview.lists'),
    choices: records.lists.map(({ name, table }, list) => ({
      label: `${name} (${table.rows.length - 1})`,
      part: { list },
    })),
  };
}

function levelRow({ levels }: PreviewContent): ChoiceRow | undefined {
  // Levels that are missing or have a count of 0 are dropped, and `LOG_LEVELS` sets the order of
  // the rest.
  const choices = LOG_LEVELS.flatMap(({ level, label }) => {
    const count = levels?.counts[level];
    return count ? [{ label: `${label} ${count}`, part: { level } }] : [];
  });
  // Checked before the chip for all levels is added, which would otherwise stand alone.
  if (choices.length === 0) return undefined;
  // The key `level` must be present although its value is undefined: `Object.entries` still lists
  // it, so the chip is on only while no level is chosen. An empty part would always count as on.
  const all = { label: t('shared.preview.logAll'), part: { level: undefined } };
  return { label: t('shared.preview.logLevels'), choices: [all, ...choices] };
}

export function PreviewChips({ content, state, choose }: ChipsProps) {
  // The result is not used here, as the row functions call the imported `t`.
  useT();
  const { c } = useTheme();
  if (content.load.status !== 'ready') return null;
  // The order of the functions is the order on the screen. `?? []` makes `flatMap` skip a missing
  // row.
  const rows = [viewRow, sheetRow, listRow, levelRow].flatMap((rowOf) => rowOf(content) ?? []);
  if (rows.length === 0) return null;
  // Compares only the keys that the part names: `{ sheet: 2 }` is on whenever `state.sheet` is 2,
  // whatever the view.
  const isOn = ({ part }: Choice) =>
    Object.entries(part).every(([key, value]) => state[key as keyof PreviewState] === value);
  // Chips are keyed by their part and not by their label, so equal labels do no harm.
  return (
    <View style={[styles.rows, { borderBottomColor: c.divider }]}>
      {rows.map(({ label, choices }) => (
        <ChipRow key={label ?? 'views'} scroll role="group" label={label}>
          {choices.map((choice) => (
            <View key={JSON.stringify(choice.part)} style={styles.chip}>
              <Chip label={choice.label} on={isOn(choice)} onPress={() => choose(choice.part)} />
              {!!choice.color && <View style={[styles.tab, { backgroundColor: choice.color }]} />}
            </View>
          ))}
        </ChipRow>
      ))}
    </View>
  );
}

/**
 * `tab` lies over the lower edge of its chip and takes up no room, so chips with and without a
 * colour are equally high.
 */
const styles = StyleSheet.create({
  rows: { paddingVertical: space.xs, borderBottomWidth: 1 },
  chip: { maxWidth: 280 },
  tab: {
    position: 'absolute',
    bottom: 0,
    left: space.md,
    right: space.md,
    height: 3,
    borderRadius: radius.pill,
  },
});
