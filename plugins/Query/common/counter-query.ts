import { type Ask, accountsOf, type KeptAccount, numberOf, type TradeRow, textOf } from '@ob/trade';
import type { QueryFormHost, QueryValues } from './query-form';

/** What lists stand on that ask the counters of accounts. */
export interface CounterHost extends QueryFormHost {
  readonly ask: Ask;
  assets(): readonly KeptAccount[];
}

/** The chosen accounts by their products. */
export function chosenAccounts({ funds }: Pick<QueryValues, 'funds'>, host: Pick<CounterHost, 'assets'>) {
  const assets = host.assets();
  const chosen = new Set(accountsOf(funds, 'projectid', assets));
  const place = (asset: TradeRow, field: string) => numberOf(asset[field]) || 0;
  return assets
    .filter(({ projectid }) => chosen.has(textOf(projectid)))
    .sort((a, b) => place(a, 'fundid') - place(b, 'fundid') || place(a, 'projectid') - place(b, 'projectid'));
}

/** Of what counters tell of all securities, the rows that were asked for. Several markets have a security of the same code. */
export function isAsked({ market: markets, input_stock }: Pick<QueryValues, 'market' | 'input_stock'>) {
  return ({ market, stkcode }: TradeRow): boolean =>
    (!markets.length || markets.includes(textOf(market))) &&
    (!input_stock || (stkcode === input_stock.stkcode && market === input_stock.market));
}
