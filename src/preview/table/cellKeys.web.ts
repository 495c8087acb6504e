/** The arrow keys move between a table's cells, and Enter does what a long press does. */
import type { KeyboardEvent } from 'react';

const ROW = '[data-cell-row]';
const CELL = '[data-cell]';
const STEPS: Record<string, [down: number, across: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/** `isMirrored` when the first cell stands at the right. */
export const cellRow = (isMirrored: boolean): object => ({
  dataSet: { cellRow: isMirrored ? 'mirrored' : '' },
});

const cellsOf = (row: Element | undefined) => [...(row?.querySelectorAll<HTMLElement>(CELL) ?? [])];

function neighbour(cell: HTMLElement, down: number, across: number): HTMLElement | undefined {
  const row = cell.closest<HTMLElement>(ROW)!;
  const rows = [...(cell.closest('[role=dialog]') ?? document).querySelectorAll(ROW)];
  const cells = cellsOf(rows[rows.indexOf(row) + down]);
  const forwards = row.dataset.cellRow === 'mirrored' ? -across : across;
  // A row with merged cells has fewer of them.
  return cells[Math.min(cellsOf(row).indexOf(cell) + forwards, cells.length - 1)];
}

function moveFocus(cell: HTMLElement, down: number, across: number): void {
  const next = neighbour(cell, down, across);
  next?.focus();
  // At the left edge, the first column would cover the cell.
  if (across !== 0) next?.scrollIntoView({ block: 'nearest', inline: 'center' });
}

export const cellKeys = (onEnter: (() => void) | undefined): object => ({
  dataSet: { cell: '' },
  onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (event.altKey || event.target !== event.currentTarget) return;
    const step = STEPS[event.key];
    const action = step
      ? () => moveFocus(event.currentTarget, ...step)
      : event.key === 'Enter' && onEnter;
    if (!action) return;
    event.preventDefault();
    action();
  },
});
