import {
  accountsOf,
  buildStkid,
  Dict,
  PBDicts as F,
  getCombStkKeyID,
  instrSource,
  type ListDescription,
  type NamedOption,
  numberOf,
  type pagedQuery,
  type RowHost,
  type RowPage,
  standardBonds,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RuleKey } from '../../common/query-checks';
import type { QueryConnectorRequest } from '../../common/query-connector';
import { askedQuery, choiceOf, type QueryFormHost, type QueryValues, securitiesOf } from '../../common/query-form';
import type { PagesHost } from '../../common/query-pages';

// What accounts hold on a day. The firm tells it all at once.

export interface HoldingHost extends RowHost, QueryFormHost, PagesHost {
  /** What a security is called now. */
  stockName(market: string, stkcode: string): string;
  option(market: string, stkcode: string): NamedOption | undefined;
  /** Some users have none loaded at their login. */
  loadOptions(): Promise<void>;
  isCredit(projectid: string): boolean;
  askSystem(request: QueryConnectorRequest): Promise<TradeRow>;
  /** Something that users have to know, and that is no fault of the rows. */
  hint(text: string): void;
}

/** In which way holdings are counted. */
export const HoldingView = { total: '4', schemes: '5' } as const;
type HoldingView = (typeof HoldingView)[keyof typeof HoldingView];

const holdQueryValidation: readonly RuleKey[] = [
  ...(['持仓日期格式', '查询日期小于当天', '持仓日期为交易日'] as const),
  ...(['资金账户不为空', '客户编号不为空', '持仓账户不超过100'] as const),
];

type Fields = Parameters<typeof askedQuery>[1]['fields'];

const captions: Readonly<Record<string, string>> = Dict.MarketCn;

export const dayColumn = { title: F.FN_BUSIDATE, label: '查询日期', dataType: 'date', width: 90 } as const;

/** These lists stand as they were answered. */
export const unsorted = (columns: ListDescription['columns']) =>
  columns.map((column) => ({ ...column, sortable: false }));

/** Some of the markets, none of which stands for all. */
export const marketsField = (isMeant: (market: string) => boolean): Fields[number] =>
  choiceOf('market', '交易市场', Object.fromEntries(Object.entries(captions).filter(([market]) => isMeant(market))));

/** A list of holdings with the form above it. Its rows come on one page. */
export function holdingQuery(
  host: HoldingHost,
  fields: Fields,
  ask: (values: QueryValues, accounts: readonly string[]) => Promise<RowPage<never>>,
): ReturnType<typeof pagedQuery> {
  return askedQuery<never>(host, {
    fields: ['funds', 'date', 'intraday', ...fields],
    rules: holdQueryValidation,
    question: (values) => async () => {
      const page = await ask(values, accountsOf(values.funds, 'projectid', host.assets()));
      return { ...page, rows: toldApart(page.rows) };
    },
  });
}

/** Some are held in several parts that nothing here tells apart, as funds are by how their fees are paid. Each of them counts. */
export function toldApart(rows: readonly TradeRow[]): TradeRow[] {
  const counts = new Map<unknown, number>();
  return rows.map((row) => {
    const kid = row[F.FN_KID];
    const count = counts.get(kid) ?? 0;
    counts.set(kid, count + 1);
    return count ? { ...row, [F.FN_KID]: `${textOf(kid)}_${count}` } : row;
  });
}

/** What the firm answers, as its counters name it. */
export async function askHoldings(
  host: HoldingHost,
  funcid: number,
  view: HoldingView,
  values: QueryValues,
  accounts: readonly string[],
  more: TradeRow = {},
): Promise<readonly TradeRow[]> {
  const day = values.intraday ? 0 : Number(values.date);
  const [rows = []] = await host.askTables(funcid, {
    ...{ instrsource: instrSource.ob, instrtype: view, querytype: 1, accounts: accounts.join() },
    conditions: {
      ...{ begin_date: day, end_date: day, ...securitiesOf(values) },
      ...{ schemeid: -1, stat: -1, current_page: 0, page_size: 0, ...more },
    },
  });
  return rows;
}

/** With the names that lists of holdings have for it. A holding is known by its account and all that tells it from others there. */
export function heldRow(row: TradeRow, isOfSchemes = false): TradeRow {
  const amount = (field: string) => numberOf(row[field]) || 0;
  const held = {
    ...row,
    ...{ [F.FN_FUNDID]: amount('fundid'), [F.FN_PROJECTID]: amount('projectid') },
    ...{ [F.FN_STKHOLDQTY]: amount('holdqty'), [F.FN_T0STKAVL]: amount('calcavlqty') },
    ...{ [F.FN_TARGETQTY]: amount('targetqty'), [F.FN_COSTPRICE]: amount('costprice') },
    ...{ [F.FN_COST_S]: amount('cost'), [F.FN_STKMKTVALUE_S]: amount('mktvalue'), [F.FN_FTMARGIN]: row['ft_margin'] },
    [F.FN_STKID]: buildStkid(textOf(row['market']), textOf(row['stkcode'])),
  };
  return { ...held, [F.FN_KID]: `${getCombStkKeyID(held, !isOfSchemes)}_${textOf(row[F.FN_SECUID])}` };
}

/** As it is called now, or was then. */
export const securityName = (host: HoldingHost) => (row: TradeRow) => {
  const stkcode = textOf(row[F.FN_STKCODE]);
  return host.stockName(textOf(row[F.FN_MARKET]), stkcode) || textOf(row[F.FN_STKNAME]) || stkcode;
};

/** Of a part of an account that stands for itself. */
export const schemeName = (row: TradeRow) => (numberOf(row[F.FN_SCHEMEID]) > 0 ? row[F.FN_SCHEMENAME] : '无组合');

type Values = ListDescription['values'];

/** What columns come to, by caption: below the list, and in the row of each group, which also names what its members share. */
export function summed(
  values: Values,
  columns: Readonly<Record<string, string>>,
): Required<Pick<ListDescription, 'sums' | 'totals' | 'groupValues'>> {
  const shownIn = (field: string) => values[field] ?? ((row: TradeRow) => row[field]);
  const named = [F.FN_FUNDNAME_PROJECTNAME, F.FN_SCHEMENAME].map((field) => [field, shownIn(field)] as const);
  const entries = Object.entries(columns);
  // they stand for bonds in pledge, which are counted themselves
  const isCounted = (row: TradeRow) => !standardBonds.has(textOf(row[F.FN_STKCODE]));
  return {
    sums: Object.fromEntries(
      entries.map(([label, field]) => [label, (row) => (isCounted(row) ? shownIn(field)(row) : 0)]),
    ),
    totals: entries.map(([label]) => ({ label, sum: label, decimals: 2 })),
    groupValues: ([first = {}, ...others], sums) => ({
      ...Object.fromEntries(
        named.map(([field, of]) => [field, others.every((row) => of(row) === of(first)) ? of(first) : '']),
      ),
      ...Object.fromEntries(entries.map(([label, field]) => [field, sums[label]])),
    }),
  };
}

export const groupedBy = (field: string): Pick<ListDescription, 'group'> => ({
  group: (row) => ({ group: true, id: textOf(row[field]) }),
});
