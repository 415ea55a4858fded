/*
 * Catches what its children throw while rendering, shows a short label with the error as its
 * tooltip, and hands the error to `failed`.
 */
import { Component, type ReactNode } from 'react';

interface CellBoundaryProps {
  failed(error: unknown): void;
  children: ReactNode;
}

/** A drawing that fails takes nothing but its own cell, until the row is drawn again. */
export class CellBoundary extends Component<CellBoundaryProps, { error: unknown }> {
  override readonly state = { error: undefined as unknown };

  static getDerivedStateFromError(error: unknown): { error: unknown } {
    // Undefined stands for no failure, so a thrown undefined or null is kept as an empty string
    // and still shows the label.
    return { error: error ?? '' };
  }

  override componentDidCatch(error: unknown): void {
    this.props.failed(error);
  }

  override componentDidUpdate(before: CellBoundaryProps): void {
    // Only changed children are tried again: clearing the error for the same ones would fail and
    // retry without end.
    if (this.state.error !== undefined && before.children !== this.props.children) this.setState({ error: undefined });
  }

  override render(): ReactNode {
    const { error } = this.state;
    if (error === undefined) return this.props.children;
    return (
      <span className="error-info" title={String(error)}>
        出错
      </span>
    );
  }
}
