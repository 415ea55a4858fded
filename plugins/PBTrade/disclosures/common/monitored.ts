import { bsFlagConst, isRecord, recordsIn, type TradeRow, textOf } from '@ob/trade';

// Securities that the exchanges watch: who orders them signs that he knows.

/** An agreement, and the securities of an order that it is about. */
export interface Disclosure {
  readonly agree_id: string;
  readonly codeStr: string;
}

const { YXB, DJB, DZJYB, MQHQ, ZXMQHQ, ZQMR, RZMR, SPGJMR } = bsFlagConst;
const { BONDB, ZQMC, BONDS, MQHK, RQMC, ZXRQMC, ZHG, NHG } = bsFlagConst;
const buying = new Set<unknown>([YXB, DJB, DZJYB, MQHQ, ZXMQHQ, ZQMR, RZMR, SPGJMR]);
const ofDayTraders = new Set<unknown>([...buying, BONDB, ZQMC, BONDS, MQHK, RQMC, ZXRQMC, ZHG, NHG]);

export const isPurchase = ({ bsflag }: TradeRow): boolean => buying.has(bsflag);

export const keyOf = (row: TradeRow) => `${textOf(row['code'] ?? row['stkcode'])}-${textOf(row['market'])}`;

/** Which agreements an order needs. `config`: agreements by their ids, each with the kinds of security it is for. */
export function disclosuresOf(
  rows: readonly TradeRow[],
  monitored: readonly TradeRow[],
  config: unknown,
  isSupportT0 = false,
): Disclosure[] {
  const flags = isSupportT0 ? ofDayTraders : buying;
  const ordered = new Set(rows.filter((row) => flags.has(row['bsFlag'] ?? row['bsflag'])).map(keyOf));
  const found = monitored.filter(({ stock_code, market }) => ordered.has(`${stock_code}-${market}`));
  if (!found.length || !isRecord(config)) return [];
  const kindOf = (row: TradeRow) => `${row['exchange_type']}-${row['key_monitor_stock_type']}`;
  const disclosures = Object.entries(config).flatMap(([agree_id, kinds]) => {
    const wanted = recordsIn(kinds).map(kindOf);
    const names = wanted.flatMap((kind) =>
      found.filter((row) => kindOf(row) === kind).map(({ stock_name, stock_code }) => `“${stock_name}”(${stock_code})`),
    );
    return names.length ? [{ agree_id, codeStr: names.join('、') }] : [];
  });
  return disclosures.reverse();
}

/** The ordered securities that are in the list, each once. */
export function listedStocks(stocks: readonly TradeRow[], list: readonly TradeRow[]): TradeRow[] {
  const listed = new Set(list.map(({ stock_code, market }) => `${stock_code}-${market}`));
  return [...new Map(stocks.map((stock) => [keyOf(stock), stock])).entries()].flatMap(([key, stock]) =>
    listed.has(key) ? [stock] : [],
  );
}

/** Agreements have places like "##股票名称##" for what they are about. */
export const filled = (text: string, about: string) => text.replace(/##.*?##/g, () => about);

export function reitsNames(stocks: readonly TradeRow[]): string {
  return stocks
    .map((stock) => {
      const known = isRecord(stock['verbose']) ? stock['verbose'] : {};
      const [name, code] = ['stkname', 'stkcode'].map((field) => textOf(stock[field] ?? known[field]));
      return `“${name}”（代码：${code}）`;
    })
    .join('、');
}
