/*
 * Builds the descriptions of three lists: what accounts hold, what of it belongs to schemes, and
 * what was sold short. Rows pass a test, get their cells from holdingValues and their sort figures
 * from orders, and are added up into sums that groupValues turns into the row of a group. The
 * first two lists share holdings() and add columns, filters and grouping; the short list puts its
 * own together from the same helpers. Worths are asked of the host whenever a cell, an order or a
 * sum is computed, so a description holds no figures itself. A figure that isn't known yet shows
 * as UNPRICED, in single rows and in groups.
 */
import { isSuspended } from '../../backend/common/quote/order-quote';
import { round } from '../../core/common/decimal';
import { formatPercent } from '../../core/common/format';
import type { Security } from '../../core/common/trade/cache';
import { isFtMarket } from '../../core/common/trade/markets';
import { getStkName } from '../../core/common/trade/record-display';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { standardBonds } from '../../core/common/trade/security-kinds';
import { Dict } from '../../core/common/vocabulary/captions';
import { marketType } from '../../core/common/vocabulary/codes/markets';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { columnsOf } from '../../lists/common/column-table';
import { holdCellClass, holdColumns, shortColumns } from '../../lists/common/hold-columns';
import type { ListAction, ListDescription, ListSource } from '../../lists/common/list';
import { cardOrder, codeOrder, nameOrder, schemeOrder, targetOrder } from '../../lists/common/list-orders';
import { accountOrders, accountValues, type RowHost } from '../../lists/common/row-host';
import { type HoldingWorth, profitRateOf, ratioOf } from './hold-data';
import { holdingTest } from './holding-test';

// What accounts hold, and what that is worth, as lists.

export type HoldingFilterKey = 'stFunds' | 'stkType' | 'stock' | 'schemeInputName';

/**
 * What the lists need from their surroundings. The worth of a row is asked for again by many
 * cells, orders and sums, so its answers have to agree with each other for a row to be shown and
 * sorted alike.
 */
export interface HoldingsHost extends RowHost {
  stock(market: string, stkcode: string): Security | undefined;
  worth(row: TradeRow): HoldingWorth;
  /**
   * May be 0: the ratio of a group is then shown as 0 and not divided.
   */
  netAsset(projectid: unknown): number;
  source: ListSource;
  actions: readonly ListAction[];
  /**
   * Taken over by the lists of accounts and schemes; the short list has no such entry.
   */
  readonly open: NonNullable<ListDescription['open']>;
  /** Some account has several shareholder cards at an exchange, and the same security on each. */
  hasSeveralCards?(): boolean;
}

/** Funds over the counter have lists of their own, as futures do. */
const isOfStocks = (row: TradeRow) =>
  !isFtMarket(textOf(row[F.FN_MARKET])) && textOf(row[F.FN_MARKET]) !== marketType.CW;

const hidden = (title: string) => ({ title, hide: true });
const quantities = [
  { title: F.FN_STKHOLDQTY, width: 92, minWidth: 78 },
  { title: F.FN_T0STKAVL, width: 92, minWidth: 78 },
];
/**
 * The cost price has to stay first: the short list leaves it out with slice(1).
 */
const prices = [
  { title: F.FN_COSTPRICE_S, width: 84, minWidth: 72 },
  { title: F.FN_LASTPRICE, width: 84, minWidth: 72 },
  { title: F.FN_RISEDOWNRATE, width: 76, minWidth: 68 },
];
const byOffice = { tooltipProps: { title: '债券的市值和浮动盈亏按每日估值计算，不随最新价变动' } };
/**
 * The ratio has to stay last: the list of schemes cuts it off with slice(0, -1) and adds it again
 * as a hidden column.
 */
const amounts = [
  { title: F.FN_STKMKTVALUE_S, ...byOffice },
  F.FN_EX_FLOATPROFIT_S,
  ...[
    { title: F.FN_PROFITRATE, width: 84, minWidth: 72 },
    { title: F.FN_EX_HOLDQRY_RATIO_S, width: 84, minWidth: 72 },
  ],
];
/**
 * The account has to stay first: the list of schemes puts the scheme's name between it and the
 * code.
 */
const security = [
  { title: F.FN_FUNDNAME_PROJECTNAME, width: 190, minWidth: 172 },
  { title: F.FN_STKCODE, width: 76, minWidth: 64 },
  { title: F.FN_STKNAME, width: 96, minWidth: 88 },
];
/**
 * Whether the column is hidden is settled when the description is built. A host that can't tell
 * counts as having no account with several cards.
 */
const card = (host: HoldingsHost) => ({ title: F.FN_SECUID, minWidth: 112, hide: !host.hasSeveralCards?.() });
const more = [F.FN_COST_S, F.FN_STOP_S, F.FN_EX_TRADE_MARKET, F.FN_CUSTID_S, F.FN_EX_FUNDACCT].map(hidden);

/**
 * Both keys have an entry in orders(): accounts compare as numbers, codes by codeOrder.
 */
const byAccount = { sortKey: F.FN_PROJECTID, leafSortKey: F.FN_STKCODE, asc: false };

/**
 * In percent points, as percent() expects them: a quarter of the net asset is 25, not 0.25.
 */
const ratioIn = (host: HoldingsHost) => (row: TradeRow) => ratioOf(host.worth(row), host.netAsset(row[F.FN_PROJECTID]));

/** Stands for what isn't known before there is a price. */
export const UNPRICED = '--';

/** For sums of what holdings are worth: how many have a price, and how many may still get one. */
export const priceCounts = ({ worth }: Pick<HoldingsHost, 'worth'>) => ({
  // Numbers rather than booleans, so that adding them up over a group gives counts. A worth that
  // says nothing of being awaited counts as 0.
  priced: (row: TradeRow) => Number(worth(row).isPriced),
  awaited: (row: TradeRow) => Number(worth(row).isAwaited ?? false),
});

/** A part isn't told as the whole. What never gets a price keeps no sum back. */
export const isSumKnown = ({ priced = 0, awaited = 0 }: Readonly<Record<string, number>>): boolean =>
  priced > 0 && !awaited;

/**
 * The cells of a holding. The account's own values come first, so an entry here wins over one of
 * the same key. What depends on a price goes through priced(); the cost price, the cost and the
 * trading state don't, and show before any quote has come.
 */
export function holdingValues(host: HoldingsHost) {
  const { worth } = host;
  // Asks for the worth once and passes it on, so the check and the figure are from the same one.
  const priced = (value: (worth: HoldingWorth, row: TradeRow) => unknown) => (row: TradeRow) => {
    const known = worth(row);
    return known.isPriced ? value(known, row) : UNPRICED;
  };
  const ratio = ratioIn(host);
  return {
    ...accountValues(host),
    [F.FN_STKNAME]: (row: TradeRow) => (isStandard(row) ? '标准券' : getStkName(row)),
    // An empty name counts as none, too.
    [F.FN_SCHEMENAME]: (row: TradeRow) => row[F.FN_SCHEMENAME] || '无组合',
    [F.FN_COSTPRICE_S]: (row: TradeRow) => worth(row).costPrice,
    // bonds that an office values are worth something before they have a price
    [F.FN_LASTPRICE]: priced(({ last }) => last || UNPRICED),
    [F.FN_RISEDOWNRATE]: priced(({ last, change }) => (last ? change : UNPRICED)),
    // The cost needs no price, but it does need an exchange rate: without one it can't be told in
    // the account's own currency.
    [F.FN_COST_S]: (row: TradeRow) => (worth(row).isUnrated ? UNPRICED : worth(row).cost),
    [F.FN_STKMKTVALUE_S]: priced(({ value }) => value),
    [F.FN_EX_FLOATPROFIT_S]: priced(({ profit }) => profit),
    [F.FN_PROFITRATE]: priced((known) => percent(profitRateOf(known))),
    [F.FN_EX_HOLDQRY_RATIO_S]: priced((_known, row) => percent(ratio(row))),
    [F.FN_STOP_S]: (row: TradeRow) => (isStopped(host, row) ? '停牌' : '正常'),
    // A market without a caption gives an empty cell.
    [F.FN_EX_TRADE_MARKET]: (row: TradeRow) =>
      (Dict.MarketCn as Readonly<Record<string, string>>)[textOf(row[F.FN_MARKET])] ?? '',
  };
}

/**
 * Goes by the code alone, whatever the market.
 */
const isStandard = (row: TradeRow) => standardBonds.has(textOf(row[F.FN_STKCODE]));

/**
 * The security is read as a plain row to get at its stopflag. One that the host doesn't know hands
 * on undefined.
 */
function isStopped(host: HoldingsHost, row: TradeRow): boolean {
  const stock = host.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])) as TradeRow | undefined;
  return isSuspended({ stop: stock?.['stopflag'] });
}

/**
 * Takes percent points and hands on a fraction: 12.5 becomes 0.125, shown with two decimals.
 */
const percent = (value: number) => formatPercent(value / 100, 2);

/** The figure of a holding. A group has no price of its own, and stands where the sum puts it that its row shows. */
export const summedOrder =
  (field: string, of: (row: TradeRow) => number) =>
  (row: TradeRow): number =>
    row[F.FN_MARKET] === undefined ? Number.parseFloat(textOf(row[field])) || 0 : of(row);

/**
 * Sorts by the raw figures, not by the cells, which may read '--' or carry a percent sign. Columns
 * that a group sums up use summedOrder, which reads the group's own cell back: '25.00%' gives 25,
 * the same unit as the ratio of a row, and '--' gives 0.
 */
function orders(host: HoldingsHost) {
  const { worth } = host;
  const ratio = ratioIn(host);
  return {
    ...accountOrders(host),
    // Anything that is no number becomes 0, since NaN would leave the order undefined.
    [F.FN_PROJECTID]: (row: TradeRow) => Number(row[F.FN_PROJECTID]) || 0,
    [F.FN_STKCODE]: codeOrder(F.FN_STKCODE),
    [F.FN_MARKET]: codeOrder(F.FN_MARKET),
    [F.FN_SECUID]: cardOrder,
    [F.FN_STKNAME]: nameOrder(F.FN_STKNAME),
    [F.FN_SCHEMENAME]: nameOrder(F.FN_SCHEMENAME),
    [F.FN_SCHEMEID]: schemeOrder,
    [F.FN_TARGETQTY]: targetOrder,
    [F.FN_COSTPRICE]: (row: TradeRow) => worth(row).costPrice,
    [F.FN_LASTPRICE]: (row: TradeRow) => worth(row).last,
    // The change is text, so its leading number is taken; where there is none, the row sorts as 0.
    [F.FN_RISEDOWNRATE]: (row: TradeRow) => Number.parseFloat(worth(row).change) || 0,
    [F.FN_COST_S]: summedOrder(F.FN_COST_S, (row) => worth(row).cost),
    [F.FN_STKMKTVALUE_S]: summedOrder(F.FN_STKMKTVALUE_S, (row) => worth(row).value),
    [F.FN_EX_FLOATPROFIT_S]: summedOrder(F.FN_EX_FLOATPROFIT_S, (row) => worth(row).profit),
    [F.FN_PROFITRATE]: (row: TradeRow) => profitRateOf(worth(row)),
    [F.FN_EX_HOLDQRY_RATIO_S]: summedOrder(F.FN_EX_HOLDQRY_RATIO_S, ratio),
    // 0 or 1, which puts the suspended ones together.
    [F.FN_STOP_S]: (row: TradeRow) => Number(isStopped(host, row)),
  };
}

/**
 * The common part of the lists of accounts and schemes. isCombine picks the rows in holdingTest
 * and decides whether a group carries its scheme. Passing isOfStocks is also what lets rows
 * through at all, since holdingTest shows nothing without a filter. With satisfies, the object is
 * checked and still keeps its exact type for the lists that spread it.
 */
function holdings(host: HoldingsHost, isCombine: boolean) {
  const { worth } = host;
  // Also names the group, so that its row reads like the rows below it.
  const names = accountValues(host)[F.FN_FUNDNAME_PROJECTNAME]!;
  return {
    source: host.source,
    accepts: holdingTest({ stock: (market, code) => host.stock(market, code), filter: isOfStocks }, isCombine),
    values: holdingValues(host),
    orders: orders(host),
    cellClass: holdCellClass,
    sums: {
      // standard bonds stand for bonds in pledge, which are counted themselves
      cost: (row) => (isStandard(row) ? 0 : worth(row).cost),
      // Left out for the same reason as the cost: the bonds in pledge would count twice.
      value: (row) => (isStandard(row) ? 0 : worth(row).value),
      profit: (row) => worth(row).profit,
      // Tells whether a rate is missing: one such row is enough to show '--' for the cost of its
      // group.
      unrated: (row) => worth(row).isUnrated,
      ...priceCounts(host),
    },
    // The row of a group, from its first record and its sums. With a value of 50000 and a net
    // asset of 200000 the ratio is 25 and reads 25.00%. With three rows priced and one still
    // awaited, value, profit and ratio all read '--'; the cost depends on rates alone. An empty
    // group falls back to an empty record and zeros.
    groupValues([first = {}], { cost = 0, value = 0, profit = 0, unrated, ...counts }) {
      const isKnown = isSumKnown(counts);
      const netAsset = host.netAsset(first[F.FN_PROJECTID]);
      // Copied from the first record, as the rows of a group have these in common. The market must
      // not be added: summedOrder knows a group by its missing market and would otherwise ask for
      // the worth of the group row.
      const keys = [F.FN_FUNDID, F.FN_PROJECTID, ...(isCombine ? [F.FN_SCHEMEID, F.FN_SCHEMENAME] : [])];
      return {
        ...Object.fromEntries(keys.map((key) => [key, first[key]])),
        ...{ [F.FN_FUNDNAME_PROJECTNAME]: names(first), [F.FN_COST_S]: unrated ? UNPRICED : cost },
        [F.FN_STKMKTVALUE_S]: isKnown ? value : UNPRICED,
        [F.FN_EX_FLOATPROFIT_S]: isKnown ? profit : UNPRICED,
        [F.FN_EX_HOLDQRY_RATIO_S]: isKnown ? percent(netAsset ? (value / netAsset) * 100 : 0) : UNPRICED,
      };
    },
    totals: [
      { label: '成本', sum: 'cost', decimals: 2, awaited: 'unrated' },
      { label: '市值', sum: 'value', decimals: 2, awaited: 'awaited' },
      { label: '浮动盈亏', sum: 'profit', decimals: 2, awaited: 'awaited' },
    ],
    actions: host.actions,
    open: host.open,
  } satisfies Partial<ListDescription<HoldingFilterKey>>;
}

/** What credit accounts have sold without having it. */
export function shortHoldings(host: HoldingsHost): ListDescription<HoldingFilterKey> {
  const { worth } = host;
  const ratio = ratioIn(host);
  const names = accountValues(host)[F.FN_FUNDNAME_PROJECTNAME]!;
  // Spread after holdingValues below. The value is rounded here as it is in the group, so both
  // show two decimals at most.
  const shown = {
    [F.FN_EX_SHORT_STKMKTVALUE]: (row: TradeRow) => (worth(row).isPriced ? round(worth(row).value, 2) : UNPRICED),
    [F.FN_EX_SHOTR_HOLDQRY_RATIO_S]: (row: TradeRow) => (worth(row).isPriced ? percent(ratio(row)) : UNPRICED),
  };
  // Doesn't start from holdings(): neither holdingTest nor its rule for standard bonds applies
  // here.
  return {
    name: 'hold.query.InstrHoldQry_short',
    source: host.source,
    // A row without the flag is shown.
    accepts: (row) => !row['isEnded'],
    columns: columnsOf(
      [shortColumns],
      [
        ...security,
        ...[F.FN_EX_SHORT_HOLD_QTY, F.FN_EX_STK_HOLD_QTY, F.FN_EX_SHORT_EXPIRE_QTY, F.FN_EX_CONTRACT_EXPIRE_QTY],
        ...[F.FN_SHORT_AMOUNT, ...prices.slice(1), F.FN_EX_SHORT_STKMKTVALUE],
        { title: F.FN_EX_SHOTR_HOLDQRY_RATIO_S, width: 84 },
        ...[F.FN_EX_TRADE_MARKET, F.FN_CUSTID_S, F.FN_EX_FUNDACCT].map(hidden),
      ],
    ),
    values: { ...holdingValues(host), ...shown },
    orders: {
      ...orders(host),
      [F.FN_EX_SHORT_STKMKTVALUE]: summedOrder(F.FN_EX_SHORT_STKMKTVALUE, (row) => worth(row).value),
      [F.FN_EX_SHOTR_HOLDQRY_RATIO_S]: (row) => ratio(row),
    },
    cellClass: holdCellClass,
    filters: ['stFunds', 'stock'],
    sort: byAccount,
    group: (row) => ({ group: true, id: textOf(row[F.FN_PROJECTID]) }),
    sums: { value: (row) => worth(row).value, ...priceCounts(host) },
    // Of the sums, only the value is shown; the counts just decide whether it is known. The
    // account's number is copied so that groups can be sorted by it.
    groupValues: ([first = {}], { value = 0, ...counts }) => ({
      ...{ [F.FN_PROJECTID]: first[F.FN_PROJECTID], [F.FN_FUNDNAME_PROJECTNAME]: names(first) },
      [F.FN_EX_SHORT_STKMKTVALUE]: isSumKnown(counts) ? round(value, 2) : UNPRICED,
    }),
    totals: [{ label: '空头市值', sum: 'value', decimals: 2, awaited: 'awaited' }],
    actions: host.actions,
    empty: '没有空头持仓',
    exportName: '持仓空头仓',
  };
}

/** All that each account has. */
export function allHoldings(host: HoldingsHost): ListDescription<HoldingFilterKey> {
  // The shared part comes first, and the entries after it complete it. With false, holdingTest
  // accepts only rows without a scheme.
  return {
    ...holdings(host, false),
    name: 'hold.query.InstrHoldQry_all',
    columns: columnsOf([holdColumns], [...security, ...quantities, ...prices, ...amounts, card(host), ...more]),
    filters: ['stFunds', 'stkType', 'stock'],
    sort: byAccount,
    group: (row) => ({ group: true, id: textOf(row[F.FN_PROJECTID]) }),
    empty: '没有持仓',
    exportName: '持仓总仓',
  };
}

/**
 * What of it belongs to schemes. Each scheme is a group, also where an account has several: a group is what is renamed and
 * deleted.
 */
export function schemeHoldings(host: HoldingsHost): ListDescription<HoldingFilterKey> {
  // With true, holdingTest accepts only rows that have a scheme, and drops those whose scheme is
  // marked as deleted.
  return {
    ...holdings(host, true),
    name: 'hold.query.InstrHoldQry_combine',
    columns: columnsOf(
      [holdColumns],
      [
        security[0]!,
        { title: F.FN_SCHEMENAME, width: 96, minWidth: 84 },
        ...security.slice(1),
        ...quantities,
        { title: F.FN_TARGETQTY, width: 92, minWidth: 78 },
        ...prices,
        ...amounts.slice(0, -1),
        ...[F.FN_EX_HOLDQRY_RATIO_S, F.FN_SCHEMEID].map(hidden),
        card(host),
        ...more,
      ],
    ),
    filters: ['stFunds', 'stkType', 'stock', 'schemeInputName'],
    sort: { sortKey: F.FN_SCHEMEID, leafSortKey: F.FN_STKCODE, asc: false },
    // Joins account and scheme: scheme 7 gives 1_7 in account 1 and 2_7 in account 2, so the same
    // number in two accounts makes two groups.
    group: (row) => ({ group: true, id: `${row[F.FN_PROJECTID]}_${row[F.FN_SCHEMEID]}` }),
    empty: '没有组合持仓',
    exportName: '持仓组合仓',
  };
}
