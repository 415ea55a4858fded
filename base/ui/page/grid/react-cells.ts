/*
 * Keeps one keyed React node for each host element, with a version that rises on changes so that
 * they can be noticed.
 */
import type { ReactNode } from 'react';

/** What React draws inside cells that it doesn't own. */
export class ReactCells {
  private readonly nodes = new Map<HTMLElement, { key: string; node: ReactNode }>();
  /** Counts the changes. */
  version = 0;

  set(host: HTMLElement, key: string, node: ReactNode): void {
    this.nodes.set(host, { key, node });
    this.version++;
  }

  delete(host: HTMLElement): void {
    // A host that was not held leaves the version as it is.
    if (this.nodes.delete(host)) this.version++;
  }

  get size(): number {
    return this.nodes.size;
  }

  get all(): { host: HTMLElement; key: string; node: ReactNode }[] {
    return [...this.nodes].map(([host, drawn]) => ({ host, ...drawn }));
  }
}
