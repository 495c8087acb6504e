/**
 * Replaces a row, screen or sheet that fails to render, so that the rest of the app can still be
 * used.
 */

import { Component, type ReactNode } from 'react';

interface BoundaryProps {
  /** What is shown. Rendering is tried again when this changes. */
  item: unknown;
  failed(): ReactNode;
  children: ReactNode;
}

interface BoundaryState {
  item?: unknown;
  hasFailed: boolean;
}

export class RenderBoundary extends Component<BoundaryProps, BoundaryState> {
  override state: BoundaryState = { hasFailed: false };

  static getDerivedStateFromProps(
    { item }: BoundaryProps,
    state: BoundaryState,
  ): BoundaryState | null {
    return item === state.item ? null : { item, hasFailed: false };
  }

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    console.error('part of the app failed to render', error);
  }

  override render() {
    return this.state.hasFailed ? this.props.failed() : this.props.children;
  }
}
