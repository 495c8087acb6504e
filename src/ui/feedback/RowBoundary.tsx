/** Replaces a row that fails to render, so that the rest of its list can still be used. */

import { Component, type ReactNode } from 'react';

interface RowBoundaryProps {
  /** What the row shows. The row is tried again when this changes. */
  item: unknown;
  failed(): ReactNode;
  children: ReactNode;
}

interface RowState {
  item?: unknown;
  hasFailed: boolean;
}

export class RowBoundary extends Component<RowBoundaryProps, RowState> {
  override state: RowState = { hasFailed: false };

  static getDerivedStateFromProps({ item }: RowBoundaryProps, state: RowState): RowState | null {
    return item === state.item ? null : { item, hasFailed: false };
  }

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    console.error('a row failed to render', error);
  }

  override render() {
    return this.state.hasFailed ? this.props.failed() : this.props.children;
  }
}
