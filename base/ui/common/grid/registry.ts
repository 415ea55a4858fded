import { observable } from 'mobx';
import { GridSelected } from './selected';
import { GridTable } from './table';

/** What is left of a grid while it isn't shown. */
export interface GridState {
  readonly selected: GridSelected;
  /** Collapse states by group. */
  readonly group: Map<string, boolean>;
  readonly table: GridTable;
}

const grids = new Map<string, GridState>();
const TEMPORARY = '__temporary__';

/** The state of the grid of that name, from its first use on. */
export function gridState(name: string): GridState {
  let state = grids.get(name);
  if (!state) {
    const group = observable.map<string, boolean>([], { name: `Grid.Group.${name}` });
    state = { selected: new GridSelected(), group, table: new GridTable() };
    grids.set(name, state);
  }
  return state;
}

/** For a grid without a name: it leaves nothing behind. */
export function temporaryName(now: number): string {
  let time = now;
  while (grids.has(TEMPORARY + time)) time++;
  return TEMPORARY + time;
}

export function isTemporary(name: string): boolean {
  return name.startsWith(TEMPORARY);
}

export function forgetGrid(name: string): void {
  grids.delete(name);
}
