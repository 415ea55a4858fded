import type { OrderBy } from '../../backend/common/sqlite/filter';
import type { Disposable } from '../../core/common/lifecycle';
import type { TradeRow } from '../../core/common/trade/row';
import type { Form } from '../../ui/common/form/form';
import type { GridData } from '../../ui/common/grid/row-store';
import type { Measures, Sums } from '../../ui/common/grid/row-tally';
import type { ColumnStyles, GridColumn, GroupOfRow, SortEntry } from '../../ui/common/grid/types';
import type { Condition } from './list-filter';
import type { ValueOf } from './list-look';
import type { OrderOf } from './list-orders';
import type { Refreshing } from './refreshing';
import type { SearchItem } from './search-conditions';

// A list of a screen is a description: tables and small pure functions. `ListPage` keeps its rows, `ListPanel` draws it.

export interface SourceTarget {
  readonly rows: GridData;
  /** The rows that belong to the list, whatever its filters say. */
  accepts(row: TradeRow): boolean;
  /**
   * What users have to know of the rows as a whole: that they are loading, incomplete or old. '' for nothing. `again` is
   * what they can try. Rows that are true as far as they go (`isTrue`) look so.
   */
  tell(note: string, again?: () => void, isTrue?: boolean): void;
  /** How many records there are, where the list has only some of them. */
  total?(count: number | undefined): void;
  progress?(state: ReadingState): void;
}

/** How far a list has got whose rows come by and by. */
export interface ReadingState {
  /** What is on its way behind the rows that are there. '' for nothing. */
  readonly reading: string;
  readonly hasMore: boolean;
  /** When the rows were told. */
  readonly at: number | undefined;
}

/** What users ask of a source that finds its rows elsewhere. */
export interface Question {
  readonly condition: Condition;
  /** By stored fields. */
  readonly sort: readonly { readonly column: string; readonly asc: boolean }[];
  /** What the list's form was sent with. */
  readonly values?: object | undefined;
}

/** Where rows come from. It puts them into the target and keeps them as they are there. */
export interface ListSource {
  open(target: SourceTarget): OpenSource;
}

export interface OpenSource extends Disposable {
  /** An answer is on its way. */
  readonly isReading?: boolean;
  /** Nobody looks at the list, or somebody does again. */
  see?(isSeen: boolean): void;
  reload?(): void;
  ask?(question: Question): void;
  /** The end of the rows is on show. Answers whether others are on their way now. */
  more?(): boolean;
  /** The first of all rows under one more condition. */
  first?(condition: Condition, orders: readonly OrderBy[]): Promise<TradeRow | undefined>;
  /** All rows, those too that the list doesn't have. Nothing where it has them all. */
  all?(): AsyncIterable<readonly TradeRow[]> | undefined;
}

/** Something that can be done with the rows of a list. */
export interface ListAction {
  /** Of its button, and what the button is for: others find it by these. */
  readonly id: string;
  readonly action: string;
  /** The text or its key. */
  readonly caption: string;
  /** What it does, where the caption doesn't tell. */
  readonly tip?: string;
  /** What users have to know before they press it: a sign behind the button tells it. */
  readonly help?: string;
  /** The key that does the same, as the user has set it. */
  key?(): string;
  isShown?(): boolean;
  /** Without a tick it takes the row with the focus, or all of a group that has it. */
  readonly takesCurrent?: boolean;
  /** Its button can't be pressed before a row is ticked. */
  readonly needsTicks?: boolean;
  /** Its button says how many rows are ticked. */
  readonly isCounted?: boolean;
  /** What the log calls it. */
  readonly log: readonly [tag: string, caption: string];
  /**
   * Gets the ticked rows, or the one with the focus in a list without boxes. They hold values. Those that come back lose
   * their ticks: the others, which were refused, stay in hand. `source` finds rows that the list doesn't have.
   * `isAsked`: whatever questions the user has turned off, as he has ticked nothing, or may not have hit what he meant.
   */
  run(
    rows: TradeRow[],
    source?: Pick<OpenSource, 'first'>,
    isAsked?: boolean,
  ): Promise<readonly TradeRow[] | undefined>;
}

export interface ListTotal {
  readonly label: string;
  /** Its name among the `sums`. */
  readonly sum: string;
  /** The sum that counts the rows for which it isn't known yet: while there are any, it isn't told. */
  readonly awaited?: string;
  readonly decimals?: number;
  readonly colour?: 'up' | 'down';
  /** Shown only while this sum isn't 0. */
  readonly needs?: string;
  /** What isn't counted in it. */
  readonly tip?: string;
}

export interface ListDescription<Key extends string = string> {
  /** Its rows, choices and column settings are kept under this name. */
  readonly name: string;
  readonly source: ListSource;
  accepts?(row: TradeRow): boolean;
  readonly columns: readonly GridColumn[];
  /** Those of them that say something about what was asked, where that differs. The same ones each time. */
  columnsFor?(asked: object | undefined): readonly GridColumn[];
  /** What columns show that no stored field holds, by field. */
  readonly values: Readonly<Record<string, ValueOf>>;
  /** What follows from several fields at once: the fields that change. */
  adjust?(view: TradeRow): TradeRow;
  /** Columns whose usual width doesn't fit. */
  readonly widths?: ColumnStyles;
  /** What a column is sorted by, where its stored field or that of its `sortMapping` won't do. */
  readonly orders?: Readonly<Record<string, OrderOf>>;
  /** Class words of a cell; the row has its values. */
  cellClass?(field: string, row: TradeRow): string;
  /** What only a drawing can show, by field. Where it gives nothing, the value is shown. */
  readonly drawings?: Readonly<Record<string, (row: TradeRow) => object | undefined>>;
  readonly filters: readonly Key[];
  /** A form above the list, whose values the firm is asked for when it is sent: `pagedQuery` makes both. */
  query?(ask: (values: object) => void): Form;
  /** The field of that form in which whoever opens the page begins. */
  readonly beginsIn?: string;
  /** All that such a form asks for, for who shows no list of it. */
  everyRow?(values: object): AsyncIterable<readonly TradeRow[]>;
  /** Asks its source again, by itself or by hand. It has wrapped that source. */
  readonly refreshing?: Refreshing;
  /** What its source is asked for, instead of filters of the rows. */
  readonly searchList?: readonly SearchItem[];
  readonly sort: SortEntry | readonly SortEntry[];
  group?(row: TradeRow): GroupOfRow;
  /** The values of a group's row, from its members and their sums. */
  groupValues?(members: readonly TradeRow[], sums: Sums): TradeRow;
  /** What is added up, by name. */
  readonly sums?: Measures;
  /** Sums below the list, of the rows that the filters let through. */
  readonly totals?: readonly ListTotal[];
  /** Those are of the ticked rows then. */
  readonly areTotalsTicked?: boolean;
  /** Figures of all rows, whatever the filters say: each by the key of its caption. */
  counts?(all: Sums): readonly (readonly [string, number])[];
  readonly actions?: readonly ListAction[];
  /** A double click on a row, or Enter (`isKey`). `isMoved`: it had just come there, and may not be the one that was meant. */
  open?(row: TradeRow, isKey?: boolean, isMoved?: boolean): void;
  /** The same on a group, which folds it otherwise. */
  openGroup?(members: readonly TradeRow[], isKey?: boolean, isMoved?: boolean): void;
  /** What one says that nobody has asked for anything yet. */
  readonly unasked?: string;
  /** What an empty list says. */
  readonly empty?: string;
  /** Of one with a form, unless its file is called the same. */
  readonly title?: string;
  /** Which days its rows are of, say: what that form was sent with, in short. */
  askedFor?(values: object): string;
  /** What the file of an export is called. Without it the list isn't exported. */
  readonly exportName?: string;
  /** The file ends with the totals. */
  readonly areTotalsExported?: boolean;
  /** It has the rows of the groups too, each before its members. */
  readonly areGroupsExported?: boolean;
  /** What only the file tells: more columns, and their values in rows that have those of the others. */
  exportMore?(columns: readonly GridColumn[], rows: readonly TradeRow[]): [GridColumn[], TradeRow[]];
}
