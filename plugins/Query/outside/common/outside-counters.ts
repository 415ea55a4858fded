import {
  type Ask,
  type AskPage,
  type AtpKind,
  asset_path_type,
  atpLooks,
  atpPages,
  captionText,
  Dict,
  PBDicts as F,
  type KeptAccount,
  type ListAction,
  type ListDescription,
  marketType,
  numberOf,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { askedQuery, choiceOf, type QueryField, type QueryValues } from '../../common/query-form';
import { asking, only } from '../../common/query-pages';
import type { FlowHost } from '../../flows/common/flow-pages';
import { htsLooks, htsPages } from './hts-day';

// Accounts that a counter outside of the firm keeps: it is asked about one of them at a time, and has names of its own for
// everything.

export interface OutsideHost extends FlowHost {
  assets(): readonly KeptAccount[];
  /** Asks a counter outside of the firm. */
  readonly askOutside: Ask;
  stockName(market: string, stkcode: string): string;
}

export type OutsideCounter = 'ATP' | 'HTS';
/** Where a page begins: ATP counts its rows, HTS tells a number that may have 64 bits. */
export type Place = number | string;
export const counted =
  (ask: AskPage<number>): AskPage<Place> =>
  (from) =>
    ask(from === undefined ? from : Number(from));
export const pathOf = { ATP: asset_path_type.ATP, HTS: asset_path_type.hts } as const;

/** The account that is asked about, among those of a counter. */
export function accountField(counter: OutsideCounter, isOnCredit = false): QueryField {
  const onFilter = (account: KeptAccount) =>
    account.pathtype === pathOf[counter] && (!isOnCredit || account.isCreditAsset());
  return {
    ...{ name: 'projectid', label: '账户', kind: 'account', value: undefined },
    props: { onFilter, autoFocus: true, placeholder: `${counter}柜台的账户` },
  };
}

export const marketField = choiceOf('market', '市场', {
  [marketType.sh]: captionText(Dict.MarketCn, marketType.sh),
  [marketType.sz]: captionText(Dict.MarketCn, marketType.sz),
});

/** Throws where the account has gone since its list was opened. */
export function accountOf({ assets }: Pick<OutsideHost, 'assets'>, { projectid }: Pick<QueryValues, 'projectid'>) {
  const account = assets().find((one) => textOf(one['projectid']) === textOf(projectid));
  if (!account) throw new Error('所选账户已不可用，请重新选择');
  return account;
}

/** Both of them, or none, are all. */
export const onlyOne = (chosen: readonly string[]): string => (chosen.length === 1 ? chosen[0]! : '');

/** What is asked about, in the words that the counters have in common. */
export function askedOf({ market, input_stock, entrust_no = '', order_query_condition = false }: QueryValues) {
  const { market: ofStock = '', stkcode = '' } = input_stock || {};
  return { market: onlyOne(market) || ofStock, stkcode, entrust_no, isOpen: order_query_condition };
}

export const texts = { orders: '委托', matches: '成交' } as const;

/** Today's orders or trades. What can be done with orders is handed in. */
export function outsideDay(
  host: OutsideHost,
  counter: OutsideCounter,
  kind: AtpKind,
  actions: readonly ListAction[] = [],
): ListDescription<SharedFilterKey> {
  const looks = counter === 'ATP' ? atpLooks(kind, host) : htsLooks(kind, host);
  const asked = askedQuery<Place>(host, {
    fields: [
      accountField(counter),
      ...([marketField, 'input_stock', 'entrust_no'] as const),
      ...(kind === 'orders' ? (['order_query_condition'] as const) : []),
    ],
    rules: ['账户不为空'],
    question: (values: OfToday) => asking(() => ofItsDay(host, values, dayPages(host, counter, kind, values))),
  });
  return {
    name: `query.outside.${counter}.${kind}`,
    ...asked,
    // who leaves the list overnight still sees which day it is of
    query: (ask) => asked.query((values) => ask({ ...values, today: host.businessDate() })),
    askedFor: (values) => `当日 ${(values as OfToday).today}`,
    ...looks,
    // some of the rows are with the counter
    columns: arranged(looks.columns).map((column) => ({ ...column, sortable: false })),
    ...{ filters: [], actions, title: `${counter}当日${texts[kind]}`, empty: `没有${texts[kind]}记录` },
  };
}

/** With the day that was today when it was asked. */
type OfToday = QueryValues & { readonly today?: string };

/** Counters may number their orders anew each day: rows of one day are never taken for those of another. */
function ofItsDay(host: OutsideHost, { today }: OfToday, ask: AskPage<Place>): AskPage<Place> {
  return async (from) => {
    if (today !== host.businessDate()) throw new Error(`${today}已经过去，请重新查询`);
    const page = await ask(from);
    return { ...page, rows: page.rows.map((row) => ({ ...row, [ASKED_ON]: today })) };
  };
}
const ASKED_ON = 'asked_on';

/** The day of rows that aren't of today any more, or nothing. */
export const pastDayOf = (rows: readonly TradeRow[], today: string): string | undefined =>
  rows.map((row) => textOf(row[ASKED_ON])).find((day) => day !== today);

const ofAccount = new Set<string>([F.FN_FUNDNAME_PROJECTNAME, F.FN_EX_FUNDACCT, F.FN_CLIENTID_S]);

/** An order is known by its number; whose it is stands in the form already. */
function arranged(columns: ListDescription['columns']): ListDescription['columns'] {
  const rankOf = (title: string) => (ofAccount.has(title) ? 1 : title === F.FN_ORDERLOCALID ? -1 : 0);
  const [time, ...others] = columns;
  return [time!, ...others.toSorted((one, other) => rankOf(one.title) - rankOf(other.title))];
}

function dayPages(host: OutsideHost, counter: OutsideCounter, kind: AtpKind, values: QueryValues): AskPage<Place> {
  const account = accountOf(host, values);
  const asked = askedOf(values);
  const { projectid, fundacct } = account;
  const pages: AskPage<Place> =
    counter === 'HTS'
      ? htsPages(kind, account, { ...asked, chosen: onlyOne(values.market) }, host.askOutside)
      : counted(atpPages(kind, { projectid, fundacct: textOf(fundacct), ...asked }, host.askOutside));
  // whoever takes all of them back has to see all of them
  return asked.isOpen ? only(isOpen, pages, Number.POSITIVE_INFINITY) : pages;
}

/** It can be taken back, as far as the counter knows. */
export const isOpen = (row: TradeRow): boolean => numberOf(row['order_flag']) !== 1;
