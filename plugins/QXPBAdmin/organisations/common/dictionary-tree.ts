import { type TradeRow, textOf } from '@ob/trade';

/** The row of a dictionary itself, beside its entries. */
const OWN_ROW = ' ';

export interface FirmDictionary {
  readonly dictitem: string;
  readonly title: string;
  /** Its own record. */
  readonly record: TradeRow;
  readonly entries: readonly TradeRow[];
}

/** One for each that appears, in that order; with a group only its own. */
export function dictionariesOf(rows: readonly TradeRow[], groupid: unknown): readonly FirmDictionary[] {
  const group = textOf(groupid);
  const wanted = group && group !== '0' ? rows.filter((row) => textOf(row['dictgroupid']) === group) : rows;
  const byItem = new Map<string, TradeRow[]>();
  for (const row of wanted) {
    const dictitem = textOf(row['dictitem']);
    const own = byItem.get(dictitem);
    if (own) own.push(row);
    else byItem.set(dictitem, [row]);
  }
  return [...byItem].map(([dictitem, own]) => ({
    ...{ dictitem, title: `${textOf(own[0]!['itemname'])}(${dictitem})`, record: own[0]! },
    entries: own.filter((row) => row['subitem'] !== OWN_ROW),
  }));
}
