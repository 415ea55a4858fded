// The dictionaries that the server sends: captions of codes, and the choices of selects. The terminal starts with a few
// rows of its own and uses the server's as soon as its configuration is loaded.

export interface DictRow {
  readonly dictitem: string | number;
  readonly subitem: string;
  readonly subitemname: string;
  readonly raw?: unknown;
}

export interface DictSource {
  /** The item number of a dictionary that is known by a name. */
  itemOf(name: string): string | undefined;
  /** All rows of the loaded configuration, none before. The same list comes back until it changes. */
  loaded(): readonly DictRow[] | undefined;
  builtIn(item: string): readonly DictRow[];
}

export interface DictOption {
  value: string;
  label: string;
  raw?: unknown;
}

/** A dictionary by name or item number, or its rows themselves. */
export type DictRef = string | readonly DictRow[];

export class ServerDicts {
  private indexed: readonly DictRow[] | undefined;
  private index = new Map<string, DictRow[]>();

  constructor(private readonly source: DictSource) {}

  getDictSubItems(dict: DictRef): readonly DictRow[] {
    if (typeof dict !== 'string') return dict;
    const item = this.source.itemOf(dict) ?? dict;
    const rows = this.source.loaded();
    if (!rows) return this.source.builtIn(item);
    if (rows !== this.indexed) this.reindex(rows);
    return this.index.get(item) ?? [];
  }

  findDictSubItem(dict: DictRef, value: unknown): DictRow | undefined {
    const code = String(value);
    return this.getDictSubItems(dict).find((row) => String(row.subitem) === code);
  }

  /** The caption of a code. Before the configuration is loaded an unknown code stands for itself, later it has none. */
  getDictSubItemName(dict: DictRef, value: unknown): string {
    const unknown = this.source.loaded() || value === undefined || value === null ? '' : String(value);
    return this.findDictSubItem(dict, value)?.subitemname ?? unknown;
  }

  /** "1,2" as "沪市,深市" */
  joinDictSubItemNames(dict: DictRef, values: string): string {
    return values
      .split(',')
      .map((value) => this.getDictSubItemName(dict, value))
      .join(',');
  }

  getCalendarSubBusiTypeName(value: unknown): string {
    return this.getDictSubItemName('investment_calendar_sub_busi_type', value);
  }

  /** The choices of a select, in the order of their codes. `first` stands before them, once. */
  toDictOptions(dict: DictRef, first?: DictOption, nameOnly = false): DictOption[] {
    const options = [...this.getDictSubItems(dict)]
      .sort((a, b) => (a.subitem < b.subitem ? -1 : Number(a.subitem > b.subitem)))
      .map(({ subitem, subitemname, raw }) => ({
        value: subitem,
        label: nameOnly ? subitemname : `${subitem} - ${subitemname}`,
        raw,
      }));
    return first ? [first, ...options.filter(({ label }) => label !== first.label)] : options;
  }

  private reindex(rows: readonly DictRow[]): void {
    this.indexed = rows;
    this.index = new Map();
    for (const row of rows) {
      const item = String(row.dictitem);
      const own = this.index.get(item);
      if (own) own.push(row);
      else this.index.set(item, [row]);
    }
  }
}
