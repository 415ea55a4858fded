import {
  type Account,
  type Ask,
  answerRows,
  type Clock,
  type ListAction,
  type ListDescription,
  numberOf,
  Refreshing,
  type RowHost,
  type Security,
  type TradeRow,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import type { Quote } from './quote-answer';

// What the platforms' lists of quotes have alike.

export interface QuoteHost extends Pick<RowHost, 'dict'> {
  readonly ask: Ask;
  readonly clock: Clock;
  /** Those that the user can trade bonds with. */
  accounts(): readonly QuoteAccount[];
  search(text: string, admits: (security: Security) => boolean): Found | Promise<Found>;
  /** Asks the user about his answer, and sends it. */
  answer(quote: Quote): void;
  /** The user wants to answer, and has chosen nothing. */
  lacksRow(): void;
}
type Found = readonly ChosenSecurity[];

export type QuoteAccount = Account & TradeRow & { readonly pathtype?: string; isCreditAsset(): boolean };

export interface QuoteTab {
  readonly id: string;
  readonly label: string;
  /** Has the list and what it says. */
  describe(host: QuoteHost): ListDescription<SearchFilterKey>;
}

/** Others change their quotes all the time. */
const EVERY = 5000;
export const refreshingQuotes = ({ clock }: Pick<QuoteHost, 'clock'>) =>
  new Refreshing({ clock, every: EVERY, isAutomatic: true });

/** How many accounts are asked at a time. */
export const AT_ONCE = 10;

/** What the firm says, or its refusal thrown. */
export async function told(host: Pick<QuoteHost, 'ask'>, funcid: number, params: TradeRow = {}) {
  return answerRows(await host.ask(funcid, params));
}

/** A button that answers the quote with the focus. */
export const answerAction = (
  host: QuoteHost,
  [id, caption]: readonly [id: string, caption: string],
  answer: (row: TradeRow) => void,
): ListAction => ({
  ...{ id, caption, action: id, takesCurrent: true, log: ['固收平台行情', caption] },
  async run([row]) {
    if (row) answer(row);
    else host.lacksRow();
    return undefined;
  },
});

/** Shanghai tells some quantities in units of ten bonds, and shows all of them so. Part of a unit is none. */
export const inTens = (bonds: unknown): number | '' => (bonds === '' ? '' : Math.trunc(numberOf(bonds) / 10));

/** As lists know a security: counters call it otherwise. */
export const withSecurity = (row: TradeRow, market: string): TradeRow => ({
  ...{ ...row, market, stkcode: row['stock_code'], stkname: row['stock_name_long'] || row['stock_name'] },
});

/** Whether others buy or sell, in its colour. */
export const sideClass = (host: QuoteHost, plain: (field: string) => string) => (field: string, row: TradeRow) => {
  if (field !== 'entrust_bs') return plain(field);
  return row[field] === host.dict(field, '1') ? 'red text-left' : 'green text-left';
};
