import type { Disposable } from '@ob/trade';
import type { QuoteRow } from './quote-rows';
import type { Shown } from './row-steps';
import type { SortKey } from './sort-memory';

/** What a list shows: so many rows from a place on, in an order. Without a key they stand as they come. */
export interface Wish {
  readonly offset: number;
  readonly limit: number;
  readonly sortKey: SortKey | undefined;
  readonly asc: boolean;
}

/** Rows from a place on, perhaps more than were wished for. */
export interface RowPage extends Shown {
  readonly total: number;
}

export interface RowTarget {
  tell(page: RowPage): void;
  /** Why no newer ones come; '' when they do again. */
  fail(reason: string): void;
}

export interface OpenRows extends Disposable {
  /** Tells these rows from now on, and whatever changes of them. Of none: rests until it is asked again. */
  ask(wish: Wish): void;
  /** The user has put a row at another place. */
  move?(row: QuoteRow, to: number): void;
}

/** Where the rows of a list come from. */
export interface DataProvider {
  open(target: RowTarget): OpenRows;
}
