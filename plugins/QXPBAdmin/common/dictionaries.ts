import { type TradeRow, textOf } from '@ob/trade';
import type { SelectOption } from '../forms/common/definitions';

// Where what is chosen from comes from, and what codes are called. It is named by a text: the number of a dictionary of the
// firm, "@fund" for one of its tables, or a list of its own, "1|是;2|否".
//
// A table may say more: "@user#creator|userid|username" looks for what the field `creator` holds, in `userid`, and shows
// `username`. One that only a function of the firm knows is "!108010|userid|username", behind a list of its own if there is
// something to choose besides: "0|无:!108010|userid|username".

export interface DictEntry {
  readonly subitem: string;
  readonly subitemname: string;
  /** The row of a table. */
  readonly raw?: TradeRow;
}

export interface DictHost {
  /** Of a dictionary by its number. */
  items(dictitem: string): readonly DictEntry[];
  /** Of a table by its name, as far as it was loaded. */
  rows(cachename: string): readonly TradeRow[] | undefined;
  stock(market: string, stkcode: string): TradeRow | undefined;
}

/** What a table is known by, and what it is called. */
const columns: Readonly<Record<string, readonly [key: string, name: string]>> = {
  '@org': ['orgid', 'orgname'],
  '@user': ['userid', 'username'],
  '@fund': ['fundid', 'fundname'],
  '@asset': ['projectid', 'projectname'],
  '@comb': ['combid', 'combname'],
  '@fundacct': ['fundacct', 'fundacctname'],
  '@fundacctlink': ['fundacct', 'fundacctname'],
  '@broker': ['brokerid', 'brokername'],
  '@brokerorg': ['brokerorgid', 'brokerorgname'],
  '@role': ['roleid', 'rolename'],
  '@job': ['jobid', 'jobname'],
  '@sysparam': ['paramid', 'paramname'],
  '@stock': ['market;stkcode', 'stkname'],
};

export interface CacheDictitem {
  readonly sysCacheName: string;
  /** Of the row that is shown, where its column has another name than the table's. */
  readonly field: string;
  readonly keyfields: readonly string[];
  readonly lookupvaluefield: string;
}

/** Reads "@user#creator|userid|username". */
export function parseCacheDictitem(dictitem: string): CacheDictitem {
  const [head = '', keys, value] = dictitem.split('|');
  const [sysCacheName = '', field = ''] = head.split('#');
  const [key, name] = columns[sysCacheName] ?? ['', ''];
  return { sysCacheName, field, keyfields: (keys || key).split(';'), lookupvaluefield: value || name };
}

/** Reads "0|无:!108010|userid|username". */
export function asyncDictitem(
  dictitem: string,
): { readonly first: string; readonly funcid: number; readonly key: string; readonly name: string } | undefined {
  const [, first = '', funcid, key = '', name = ''] = /^(?:(.*):)?!(\d+)\|(\w+)\|(\w+)$/.exec(dictitem) ?? [];
  return funcid === undefined ? undefined : { first, funcid: Number(funcid), key, name };
}

export const checkIsAsyncDict = (dictitem: unknown): boolean => asyncDictitem(textOf(dictitem)) !== undefined;

const isTable = (dictitem: string) => dictitem.startsWith('@') && dictitem !== '@if';

/** Which tables have to be there before these can be shown. */
export const cachesOf = (dictitems: readonly unknown[]): string[] => [
  ...new Set(
    dictitems
      .map(textOf)
      .filter(isTable)
      .map((dictitem) => parseCacheDictitem(dictitem).sysCacheName)
      .filter((name) => name !== '@stock' && name !== '@dict'),
  ),
];

export interface OptionColumns {
  /** Of a table: what is chosen, and what is read. */
  readonly keyfield?: string;
  readonly valuefield?: string;
}

export class Dictionaries {
  /** Entries of tables, and where each stands: lists of thousands look up their codes there, cell by cell. */
  private readonly entries = new WeakMap<readonly TradeRow[], Map<string, readonly DictEntry[]>>();
  private readonly places = new WeakMap<readonly DictEntry[], ReadonlyMap<string, DictEntry>>();

  constructor(private readonly host: DictHost) {}

  getDict(dictitem: unknown, { keyfield, valuefield }: OptionColumns = {}): readonly DictEntry[] {
    const name = textOf(dictitem);
    if (!name || name === '0') return [];
    if (isTable(name)) {
      const { sysCacheName, keyfields, lookupvaluefield } = parseCacheDictitem(name);
      return this.entriesOf(sysCacheName, keyfield || keyfields.at(-1)!, valuefield || lookupvaluefield);
    }
    if (!name.includes('|')) return this.host.items(name);
    return name.split(';').flatMap((part) => {
      const [subitem = '', subitemname = ''] = part.split('|').map((one) => one.trim());
      return subitem || subitemname ? [{ subitem, subitemname }] : [];
    });
  }

  /** A table that was loaded anew has other rows. */
  private entriesOf(cachename: string, key: string, name: string): readonly DictEntry[] {
    const rows = this.host.rows(cachename);
    if (!rows) return [];
    const known = this.entries.get(rows) ?? new Map<string, readonly DictEntry[]>();
    this.entries.set(rows, known);
    const columns = `${key} ${name}`;
    const made =
      known.get(columns) ?? rows.map((raw) => ({ subitem: textOf(raw[key]), subitemname: textOf(raw[name]), raw }));
    known.set(columns, made);
    return made;
  }

  /** What a dictionary has under a code; of several the first. */
  entryOf(dictitem: unknown, value: unknown, columns: OptionColumns = {}): DictEntry | undefined {
    const [code, all] = [textOf(value), this.getDict(dictitem, columns)];
    return isTable(textOf(dictitem)) ? this.placed(all, code) : all.find(({ subitem }) => subitem === code);
  }

  private placed(all: readonly DictEntry[], code: string): DictEntry | undefined {
    const places = this.places.get(all) ?? new Map(all.toReversed().map((entry) => [entry.subitem, entry]));
    this.places.set(all, places);
    return places.get(code);
  }

  /** "" for a code that is unknown there. */
  getDictSubItemName(dictitem: unknown, value: unknown): string {
    return this.entryOf(dictitem, value)?.subitemname ?? '';
  }

  /** Of several, as far as they have names. */
  getMultiSubItemName(dictitem: unknown, codes: unknown): string {
    return textOf(codes)
      .split(',')
      .map((code) => this.getDictSubItemName(dictitem, code.trim()) || code.trim())
      .filter(Boolean)
      .join(', ');
  }

  /** To choose from: with their codes before their names unless `onlyNames`, and with what stands before them all. */
  getSelectOptions(
    dictitem: unknown,
    {
      topitem,
      onlyNames,
      ...columns
    }: OptionColumns & { topitem?: SelectOption | undefined; onlyNames?: boolean } = {},
  ): SelectOption[] {
    const options = this.getDict(dictitem, columns).map(({ subitem: value, subitemname, raw }) => ({
      ...{ value, label: onlyNames || !subitemname ? subitemname || value : `${value} - ${subitemname}` },
      ...(raw && { raw }),
    }));
    return topitem ? [topitem, ...options] : options;
  }

  /** What a table says of a row: the column that its description names, or nothing. */
  lookUp(dictitem: string, row: TradeRow, fieldname: string): unknown {
    const { sysCacheName, field, keyfields, lookupvaluefield } = parseCacheDictitem(dictitem);
    if (sysCacheName === '@stock') {
      const stock = this.host.stock(textOf(row['market']), textOf(row['stkcode']));
      return stock?.[lookupvaluefield === 'stkname' ? 'name' : lookupvaluefield];
    }
    const [key = '', ...others] = keyfields;
    if (others.length) {
      const isMeant = (one: TradeRow) => keyfields.every((name) => textOf(one[name]) === textOf(row[name]));
      return this.host.rows(sysCacheName)?.find(isMeant)?.[lookupvaluefield];
    }
    const all = this.entriesOf(sysCacheName, key, lookupvaluefield);
    // a row may call the one column by which a table is known as it likes; whoever has no parent isn't his own
    const own = textOf(row[fieldname]).trim();
    const isOwn = own !== '' && !dictitem.includes('|');
    for (const code of [row[field], row[fieldname], isOwn ? '' : row[key]].map(textOf)) {
      const found = code && this.placed(all, code);
      if (found) return found.raw?.[lookupvaluefield];
    }
    return undefined;
  }
}
