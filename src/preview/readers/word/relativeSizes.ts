/** Replaces the runs' font sizes by factors of the body text's size, which the view chooses. */
import { isNearBodySize, sizeFactor } from '#/preview/readers/office/values';
import type { DocBlock, DocRun } from './blocks';

/** Ten points, in half-points. */
const DEFAULT_SIZE = 20;

/** The body text's size is the one that most characters have. */
export function sizeRuns(blocks: DocBlock[], charsBySize: ReadonlyMap<number, number>): void {
  let base = DEFAULT_SIZE;
  let most = 0;
  for (const [size, chars] of charsBySize) if (chars > most) [base, most] = [size, chars];

  function resize(runs: DocRun[], isHeading: boolean): void {
    for (const run of runs) {
      if (run.size === undefined) continue;
      run.size = sizeFactor(run.size, base);
      if (run.v || (!isHeading && isNearBodySize(run.size))) delete run.size;
    }
  }

  function visit(block: DocBlock): void {
    if (block.t === 'p') resize(block.runs, block.heading !== undefined);
    if (block.t === 'zone') block.blocks.forEach(visit);
    if (block.t !== 'table') return;
    for (const line of block.rows.flat().flatMap(({ lines }) => lines)) {
      if (line.table) visit(line.table);
      else resize(line.runs, false);
    }
  }

  blocks.forEach(visit);
}
