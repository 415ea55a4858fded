import { numberOf, type TradeRow, textOf } from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';

// What a grid with pages shows: a part of the rows that are here, or what is asked for page by page.

export interface SortOrder {
  readonly sortKey: string;
  readonly asc: boolean;
}

export interface PageQuestion {
  readonly currentPage: number;
  readonly pageSize: number;
  readonly tableSortMap: readonly SortOrder[];
}

export interface PagedOptions {
  /** All rows, or with `isDataPaged` those of the page that its owner has asked for. */
  readonly data?: readonly TradeRow[] | undefined;
  readonly isDataPaged?: boolean | undefined;
  /** What the rows that are here answer. Those of another question are seen from their first page on. */
  readonly question?: string | undefined;
  getData?(question: PageQuestion): Promise<{ readonly data?: unknown; readonly total?: number }>;
  readonly total?: number | undefined;
  readonly currentPage?: number | undefined;
  readonly currentPageSize?: number | undefined;
}

export const PAGE_SIZE = 30;

export class PagedRows {
  currentPage: number;
  currentPageSize: number;
  gridData: readonly TradeRow[] = [];
  total = 0;
  isLoading = false;
  /** Why the page that was asked for isn't there. */
  fault = '';
  private rows: readonly TradeRow[] = [];
  private tableSortMap: readonly SortOrder[] = [];
  private asked = 0;

  constructor(private options: PagedOptions) {
    this.currentPage = options.currentPage ?? 1;
    this.currentPageSize = options.currentPageSize || PAGE_SIZE;
    makeObservable(this, {
      ...{ currentPage: observableRef, currentPageSize: observableRef, gridData: observableRef, total: observableRef },
      ...{ isLoading: observableRef, fault: observableRef, describe: action, updateData: action },
    });
    this.describe(options, true);
  }

  /** What its owner gives it now. */
  describe(options: PagedOptions, isNew = options.data !== this.options.data): void {
    const page = options.currentPage;
    if (page !== undefined && page !== this.options.currentPage) this.currentPage = page;
    const isOther = options.question !== this.options.question;
    if (isOther) this.currentPage = 1;
    const size = options.currentPageSize;
    if (size && size !== this.options.currentPageSize) this.currentPageSize = size;
    this.options = options;
    if (isNew) this.rows = options.data ?? [];
    if ((isNew || isOther) && !options.getData) this.cut();
    else if (options.total !== undefined && options.isDataPaged) this.total = options.total;
  }

  /** Asks for the page again, or shows the rows that are there. */
  async getTableData(): Promise<void> {
    const { getData } = this.options;
    if (!getData) return runInAction(() => this.cut());
    const turn = ++this.asked;
    runInAction(() => {
      this.isLoading = true;
    });
    const { currentPage, currentPageSize: pageSize, tableSortMap } = this;
    const answer = await getData({ currentPage, pageSize, tableSortMap }).catch((error: unknown) => ({ error }));
    // a late answer is one to another question
    if (turn !== this.asked) return;
    runInAction(() => {
      this.isLoading = false;
      if ('error' in answer) {
        this.fault = answer.error instanceof Error ? answer.error.message : textOf(answer.error) || '查询失败';
        return;
      }
      this.fault = '';
      this.rows = Array.isArray(answer.data) ? (answer.data as TradeRow[]) : [];
      this.total = answer.total ?? this.rows.length;
      this.gridData = keyed(this.rows, this.start);
    });
  }

  go(page: number): Promise<void> {
    runInAction(() => {
      this.currentPage = page;
    });
    return this.getTableData();
  }

  /** Another size begins at the first page: what stood on this one may be anywhere. */
  resize(size: number): Promise<void> {
    runInAction(() => {
      this.currentPageSize = size;
      this.currentPage = 1;
    });
    return this.getTableData();
  }

  /** By all rows, not by those of a page. */
  sortBy(orders: readonly SortOrder[]): Promise<void> {
    this.tableSortMap = orders;
    return this.getTableData();
  }

  /** The record with this key, and its place among all that are here. */
  recordOf(kid: string | null | undefined): { row: TradeRow; index: number; kid: string } | undefined {
    const at = this.gridData.findIndex((row) => row['kid'] === kid);
    if (at < 0 || !kid) return undefined;
    return { row: { ...this.gridData[at]! }, index: (this.isCut ? this.start : 0) + at, kid };
  }

  kidAt(index: number): string | undefined {
    return textOf(this.gridData[index - (this.isCut ? this.start : 0)]?.['kid']) || undefined;
  }

  /** Records that changed, in their places; others come behind them. */
  updateData(changed: readonly TradeRow[]): void {
    const byKid = new Map(changed.map((row) => [row['kid'], row]));
    const merge = (rows: readonly TradeRow[]) => rows.map((row) => ({ ...row, ...byKid.get(row['kid']) }));
    const known = new Set(this.gridData.map(({ kid }) => kid));
    const added = changed.filter(({ kid }) => kid === undefined || !known.has(kid));
    this.gridData = keyed([...merge(this.gridData), ...added], this.start);
    // those of other pages have no keys yet
    const shown = this.gridData;
    const from = this.isCut ? this.start : 0;
    this.rows = [...this.rows.slice(0, from), ...shown, ...this.rows.slice(from + shown.length - added.length)];
    this.total += added.length;
  }

  /** All rows that are here, in their order. */
  get all(): readonly TradeRow[] {
    return this.isCut ? this.sorted : this.gridData;
  }

  /** Brings the page that has this row. */
  async show(index: number): Promise<string | undefined> {
    const page = Math.floor(index / this.currentPageSize) + 1;
    if (this.isCut && page !== this.currentPage) await this.go(page);
    return this.isCut ? this.kidAt(index) : textOf(this.gridData[index]?.['kid']);
  }

  private get start(): number {
    return (this.currentPage - 1) * this.currentPageSize;
  }

  private get isCut(): boolean {
    return !this.options.getData && !this.options.isDataPaged;
  }

  private cut(): void {
    const { isDataPaged, total } = this.options;
    const rows = this.sorted;
    this.total = (isDataPaged ? total : undefined) ?? rows.length;
    if (!isDataPaged) this.currentPage = Math.min(this.currentPage, Math.ceil(rows.length / this.currentPageSize) || 1);
    const shown = isDataPaged ? rows : rows.slice(this.start, this.start + this.currentPageSize);
    this.gridData = keyed(shown, this.start);
  }

  private get sorted(): readonly TradeRow[] {
    if (!this.tableSortMap.length) return this.rows;
    return this.rows.toSorted((one, other) => {
      for (const { sortKey, asc } of this.tableSortMap) {
        const order = compare(one[sortKey], other[sortKey]);
        if (order) return asc ? order : -order;
      }
      return 0;
    });
  }
}

const isNumber = (value: unknown) => textOf(value) !== '' && Number.isFinite(Number(value));

const compare = (one: unknown, other: unknown): number =>
  isNumber(one) && isNumber(other) ? numberOf(one) - numberOf(other) : textOf(one).localeCompare(textOf(other), 'zh');

/** A record that brings no key is known by its place among all. */
function keyed(rows: readonly TradeRow[], start: number): TradeRow[] {
  return rows.map((row, index) => {
    const kid = textOf(row['kid'] ?? row['keyid']);
    return { ...row, kid: kid && !kid.startsWith('kid-') ? kid : `kid-${start + index}` };
  });
}
