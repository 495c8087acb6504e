/*
 * Checks how the indent at a paragraph's end shrinks when the room is narrow. Each case renders
 * `Paragraph` to static markup and reads the margins from its inline styles, so no layout is
 * needed.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { DocParagraph } from '#/preview/readers/word/blocks';
import { Paragraph } from './Paragraph';

const how = { size: 15, ground: '#ffffff', locked: false, jump() {} };
const tabs = { at: [100] };

/** The paragraph's margins at the left and the right, of which a list mark takes 22 more px. */
function marginsOf(room: number, fields: Partial<DocParagraph>) {
  const block: DocParagraph = { t: 'p', runs: [{ text: 'a\tb' }], ...fields };
  const html = renderToStaticMarkup(<Paragraph block={block} room={room} how={how} />);
  // The first match belongs to the outermost element with that margin. A missing margin gives NaN,
  // which fails the comparison instead of passing as 0.
  return ['left', 'right'].map((side) => Number(html.match(`margin-${side}:([\\d.]+)px`)?.[1]));
}

// Half of 328 is 164, so a start of 96 leaves 68 for the end. The deep item starts at 110 + 190 /
// 4 - 22 = 135.5, and with its mark of 22 only 6.5 remains.
test.each<[string, number, Partial<DocParagraph>, number[]]>([
  ['a quotation', 328, { indent: 96, right: 96 }, [96, 68]],
  ['a quotation in a wide window', 760, { indent: 96, right: 96 }, [96, 96]],
  ['a right-to-left quotation', 328, { indent: 96, right: 96, rtl: true }, [68, 96]],
  ['a line with tab stops', 328, { indent: 96, right: 96, tabs }, [96, 68]],
  ['a narrow text without an indent', 328, { right: 500 }, [0, 110]],
  ['a list item', 328, { indent: 96, right: 96, list: { level: 1, mark: '•' } }, [74, 68]],
  [
    'a deep list item',
    328,
    { indent: 300, right: 96, list: { level: 8, mark: '•' } },
    [135.5, 6.5],
  ],
])('the indent at the end of %s leaves the text half the width', (_, room, fields, margins) => {
  expect(marginsOf(room, fields)).toEqual(margins);
});
