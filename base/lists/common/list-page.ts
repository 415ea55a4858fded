import { makeAutoObservable, observable } from 'mobx';
import type { TradeRow } from '../../core/common/trade/row';
import { GridData } from '../../ui/common/grid/row-store';
import type { FilterCatalog, PageSearch } from './filter-catalog';
import type { ListDescription, OpenSource } from './list';

/**
 * A list of the window with its rows. It lives as long as the window, so that a panel which comes back finds them as they
 * are now, and its source begins when the list is first seen.
 */
export class ListPage {
  readonly rows: GridData;
  readonly search: PageSearch;
  /** What users have to know of the rows as a whole. Observable. */
  note = '';
  private source: OpenSource | undefined;

  constructor(
    readonly list: ListDescription,
    readonly catalog: FilterCatalog,
    { isLightMode = false } = {},
  ) {
    this.rows = new GridData(undefined, { isLightMode });
    this.search = catalog.getPageSearch(list.filters);
    makeAutoObservable<this, 'source'>(this, {
      ...{
        list: false,
        catalog: false,
        rows: false,
        search: false,
        source: false,
        see: false,
        reload: false,
        dispose: false,
      },
      note: observable,
    });
  }

  see(isSeen: boolean): void {
    if (this.source) this.source.see?.(isSeen);
    else if (isSeen) this.open();
  }

  reload(): void {
    this.source?.reload?.();
  }

  dispose(): void {
    this.source?.dispose();
    this.source = undefined;
  }

  private open(): void {
    const { list, rows } = this;
    const accepts = (row: TradeRow) => list.accepts?.(row) ?? true;
    this.source = list.source.open({ rows, accepts, tell: (note) => this.setNote(note) });
  }

  private setNote(note: string): void {
    this.note = note;
  }
}

/** The one page of each name. Another user's lists are new ones. */
export class ListPages {
  private readonly pages = new Map<string, ListPage>();
  private owner: unknown;

  get(name: string, owner: unknown, make: () => ListPage): ListPage {
    if (owner !== this.owner) {
      for (const page of this.pages.values()) page.dispose();
      this.pages.clear();
      this.owner = owner;
    }
    const known = this.pages.get(name) ?? make();
    this.pages.set(name, known);
    return known;
  }
}
