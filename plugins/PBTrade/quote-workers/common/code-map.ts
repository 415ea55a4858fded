import type { MarketCodes } from '@ob/quotes';
import { Exchange, ExchangeToMarket, formatDate, isRecord, safeJSONParse, textOf } from '@ob/trade';

/** By trading market and code: options have an exchange of their own, which their market alone doesn't tell. */
export type CodeMap = ReadonlyMap<string, { exchange: number }>;

export const listedExchanges: readonly number[] = [
  ...[Exchange.SSE, Exchange.SZSE, Exchange.SHGT, Exchange.SZGT, Exchange.SECT],
  ...[Exchange.SSEOPT, Exchange.SZEOPT, Exchange.NEEQSECT],
];

export function codeMapOf(lists: readonly MarketCodes[]): CodeMap {
  return new Map(
    lists.flatMap(({ exchange, codes }) => {
      const market = ExchangeToMarket[exchange];
      return market === undefined ? [] : codes.map((code) => [`${market}:${code}`, { exchange }] as const);
    }),
  );
}

/** A file that this or an earlier run has written; nothing when it is none. */
export function readCodeMap(text: string): CodeMap | undefined {
  const file = safeJSONParse(text);
  const data = isRecord(file) ? file['data'] : undefined;
  if (!isRecord(data)) return undefined;
  const entries = Object.entries(data).flatMap(([key, value]) => {
    const exchange = isRecord(value) ? Number(value['exchange']) : 0;
    return ExchangeToMarket[exchange] === undefined ? [] : [[key, { exchange }] as const];
  });
  return new Map(entries);
}

export function writeCodeMap(map: CodeMap): string {
  return JSON.stringify({ data: Object.fromEntries(map) });
}

export function isSameDay(one: number, other: number): boolean {
  return formatDate('yyyyMMdd', new Date(one)) === formatDate('yyyyMMdd', new Date(other));
}

const optionCode = /^\d{8}$/;
/** Windows know options by the exchange of their underlying, or as searches name them. */
const optionExchanges: Readonly<Record<number, number>> = {
  [Exchange.SSE]: Exchange.SSEOPT,
  [Exchange.SHGT]: Exchange.SSEOPT,
  [Exchange.SZSE]: Exchange.SZEOPT,
};

/** The exchange that a security is really quoted at. Options that were listed since the list came aren't in it. */
export function exchangeIn(map: CodeMap | undefined, exchange: unknown, code: unknown): unknown {
  const listed = map?.get(`${ExchangeToMarket[Number(exchange)]}:${code}`);
  return listed?.exchange ?? ((optionCode.test(textOf(code)) && optionExchanges[Number(exchange)]) || exchange);
}
