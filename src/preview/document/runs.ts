/** Draws the formatted runs of a line of a document. */
import { createElement, type ReactNode } from 'react';
import { type StyleProp, Text, type TextProps, type TextStyle } from 'react-native';
import { inkOn, readableInk } from '#/model/tables/cellLook';
import type { DocRun } from '#/preview/readers/word/blocks';
import { scriptChars } from '#/preview/readers/word/text/scriptChars';
import { decorationOf, pressableText } from '#/preview/textStyles';
import { openLink } from '#/ui/links/links';

export interface RunSetting {
  /** The font size that relative sizes refer to. */
  size: number;
  /** The colour of outside links. Without it they are ordinary text. */
  links?: string;
  /** The colour behind the text. */
  ground: string;
  /** Nothing can be selected. */
  locked: boolean;
  jump(bookmark: string): void;
}

/** For raised or lowered text that has no such characters. */
const SCRIPT_SIZE = 10;

function colorOf({ color, mark, link }: DocRun, how: RunSetting): string | undefined {
  if (color) return readableInk(color, mark ?? how.ground);
  return mark ? inkOn(mark) : link && how.links;
}

function drawRun(run: DocRun, how: RunSetting): ReactNode {
  const { text, b, i, u, s, v, mark, size, to } = run;
  if (Object.keys(run).length === 1) return text;
  const script = v && scriptChars(text, v);
  const link = how.links ? run.link : undefined;
  const color = colorOf(run, how);
  const fontSize = v && !script ? SCRIPT_SIZE : size && how.size * size;
  const style: TextStyle = {
    textDecorationLine: decorationOf(u || !!link, s),
    ...(color && { color }),
    ...(mark && { backgroundColor: mark }),
    ...(b && { fontWeight: '700' }),
    ...(i && { fontStyle: 'italic' }),
    ...(fontSize && { fontSize }),
    ...(v === 'sup' && !script && { verticalAlign: 'top' }),
  };
  const onPress = link ? () => void openLink(link) : to && (() => how.jump(to));
  return createElement(Text, { style, ...(onPress && pressableText(onPress)) }, script ?? text);
}

/** A text of runs. `lead` stands before them: a list mark or an indent. */
export function runsText(
  runs: readonly DocRun[],
  style: StyleProp<TextStyle>,
  how: RunSetting,
  { lead, ...props }: TextProps & { lead?: ReactNode } = {},
) {
  // An empty line keeps its height.
  const content = runs.length > 0 ? runs.map((run) => drawRun(run, how)) : [' '];
  return createElement(Text, { style, selectable: !how.locked, ...props }, lead, ...content);
}
