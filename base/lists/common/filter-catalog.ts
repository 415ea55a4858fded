import { type Clock, systemClock } from '../../core/common/clock';
import type { TradeRow } from '../../core/common/trade/row';
import { NamedEvents } from '../../ui/common/grid/events';
import type { Condition, ListFilter, RowTest, Search } from './list-filter';

/** Where the choices of a page are kept between two runs. */
export interface ChoiceStore {
  get(key: string): unknown;
  set(key: string, value: unknown): unknown;
  save(): void;
}

/** The page and the tab in it whose lists share their choices. */
export interface CatalogPlace {
  tradeType?: string;
  tabIndex?: string | number;
}

/** The name under which the choices of a place are stored, '' for a place without a name. */
export function storeNameOf({ tradeType = '', tabIndex }: CatalogPlace): string {
  if (!tradeType && tabIndex === undefined) return '';
  return `${tradeType}${tabIndex === undefined ? '' : `_${tabIndex}`}_NewSearch`;
}

/** The bar of one list, and what it lets through. */
export interface PageSearch {
  readonly keys: readonly string[];
  /** Users may show and hide its filters. */
  readonly isConfigurable: boolean;
  /** The filters that are on the bar. */
  readonly shown: readonly string[];
  /** What the list shows: hidden filters don't count. */
  onFilter(row: TradeRow): boolean;
  /** All filters, hidden ones too. */
  filter(row: TradeRow): boolean;
  isUpdate: boolean;
  readonly lastUpdateTime: number;
  readonly event: NamedEvents<{ update: Condition | undefined }>;
  /** What others read of a filter, '' for those that tell nothing. */
  getValue(key: string): unknown;
  /** Runs once for each change of a choice. */
  update(run: () => void): void;
}

const CHOICES = 'searchFilter';
const SHOWN = 'searchConfShow';
/** A bar with fewer filters always shows them all. */
const LEAST_TO_CHOOSE = 3;

/** The filters of a page with what the user has chosen. The lists of a page may share it, and with it the choices. */
export class FilterCatalog<Key extends string = string> {
  readonly search: Search;
  searchConfShow: Record<string, boolean>;
  readonly event = new NamedEvents<{ update: Condition | undefined }>();
  isUpdate = false;
  lastUpdateTime: number;
  private tests = new Map<string, RowTest | undefined>();

  constructor(
    readonly filters: Readonly<Record<Key, ListFilter>>,
    private readonly store?: ChoiceStore,
    private readonly clock: Pick<Clock, 'now'> = systemClock,
  ) {
    const all = Object.entries<ListFilter>(filters);
    this.search = Object.assign({}, ...all.map(([, { defaults }]) => defaults), store?.get(CHOICES));
    for (const [, filter] of all) if (filter.isForgotten && 'field' in filter) delete this.search[filter.field];
    this.searchConfShow = {
      ...Object.fromEntries(all.map(([key, { isShown = false }]) => [key, isShown])),
      ...(store?.get(SHOWN) as Record<string, boolean> | undefined),
    };
    this.lastUpdateTime = clock.now();
  }

  /** The user has chosen something. Choosing the same again changes nothing. */
  choose(choice: Search, condition?: Condition): void {
    const isSame = Object.entries(choice).every(([field, value]) => isEqual(value, this.search[field]));
    if (isSame) return;
    Object.assign(this.search, choice);
    this.saveSearchConfig();
    this.pageUpdate(condition);
  }

  /** Also for who has changed something that a filter reads. */
  pageUpdate(condition?: Condition): void {
    this.isUpdate = true;
    this.lastUpdateTime = this.clock.now();
    this.tests = new Map();
    this.event.emit('update', condition);
  }

  saveSearchConfig(): void {
    this.store?.set(CHOICES, this.search);
    this.store?.set(SHOWN, this.searchConfShow);
    this.store?.save();
  }

  changeSearchConfShow(shown: Record<string, boolean>): void {
    this.searchConfShow = shown;
    this.saveSearchConfig();
    this.pageUpdate();
  }

  getPageSearch(keys: readonly Key[], mayConfigure = true): PageSearch {
    const catalog = this;
    const isConfigurable = mayConfigure && keys.length >= LEAST_TO_CHOOSE;
    let made: { of?: unknown; shown: readonly RowTest[]; all: readonly RowTest[] } = { shown: [], all: [] };
    const tests = () => {
      if (made.of === catalog.tests) return made;
      const testsOf = (some: readonly Key[]) => some.flatMap((key) => catalog.testOf(key) ?? []);
      made = { of: catalog.tests, shown: testsOf(shownKeys()), all: testsOf(keys) };
      return made;
    };
    const shownKeys = () => (isConfigurable ? keys.filter((key) => catalog.searchConfShow[key]) : keys);
    const passes = (row: TradeRow, wanted: readonly RowTest[]) => {
      catalog.isUpdate = false;
      for (const test of wanted) if (!test(row)) return false;
      return true;
    };
    return {
      ...{ keys, isConfigurable, event: catalog.event },
      get shown() {
        return shownKeys();
      },
      // the filters are about the members of a group, never about the group itself
      onFilter: (row) => row['children'] !== undefined || passes(row, tests().shown),
      filter: (row) => passes(row, tests().all),
      get isUpdate() {
        return catalog.isUpdate;
      },
      set isUpdate(value) {
        catalog.isUpdate = value;
      },
      get lastUpdateTime() {
        return catalog.lastUpdateTime;
      },
      getValue: (key) => {
        const { exported } = catalog.filters[key as Key] ?? {};
        return exported ? (catalog.search[exported] ?? '') : '';
      },
      update(run) {
        if (!catalog.isUpdate) return;
        catalog.isUpdate = false;
        run();
      },
    };
  }

  private testOf(key: Key): RowTest | undefined {
    if (!this.tests.has(key)) this.tests.set(key, this.filters[key]?.test(this.search));
    return this.tests.get(key);
  }
}

function isEqual(a: unknown, b: unknown): boolean {
  if (!Array.isArray(a) || !Array.isArray(b)) return a === b;
  return a.length === b.length && a.every((value, at) => value === b[at]);
}
