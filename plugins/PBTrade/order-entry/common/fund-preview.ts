/*
 * Turns the orders of a fund form into the rows, columns and cell colours of a preview grid.
 * `previewRows` takes `orderData` from the model and makes one row for each order, or, where there
 * is a basket, one for each order and share. Holdings, quotes and account names come through
 * `PreviewHost`, so nothing here reads a store itself. One list of columns serves both kinds of
 * preview, and `columnsForShowType` picks and sorts those of one kind. Rows and columns meet in
 * the field names of `PBDicts`, which `previewCellClass` goes by as well.
 */
import type { CachedQuote } from '@ob/trade';
import {
  add,
  businessProps,
  captionText,
  type columnsOf,
  Dict,
  div,
  PBDicts as F,
  formatPercent,
  isSuspended,
  LangUtil,
  mul,
  numberOf,
  opTypeConst,
  PriceMode,
  replaceflagConst,
  round,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { OrderRow } from '../../rules/common/order-form';
import { basketOf, hasBasket, wayOf } from './fund-issue';
import type { OrderModel } from './order-model';

// What a fund's order comes to before it is sent: a row for each account, or for each share of an ETF's basket.

type Kind = 'fundInstr' | 'etf';
type GridColumn = ReturnType<typeof columnsOf>[number];
interface PreviewColumn extends GridColumn {
  /** Its place in each kind of preview that has it. */
  readonly showType: Readonly<Partial<Record<Kind, number>>>;
}

const { Lang } = LangUtil;
/**
 * Leaves out the kind that has no place instead of storing undefined for it. `at(4)` gives a place
 * among fund orders alone, `at(undefined, 3)` one in the basket preview alone.
 */
const at = (fundInstr: number | undefined, etf?: number) => ({
  showType: { ...(fundInstr === undefined ? {} : { fundInstr }), ...(etf === undefined ? {} : { etf }) },
});
/**
 * Spread first in each column, so that what follows can overrule it, as the remark does with
 * `sortable`.
 */
const named = (title: string, label = Lang(title)) => ({ title, label, sortable: true });
const count = { dataType: 'number', dataTypeParam: 0, minWidth: 90 } as const;
const price = { dataType: 'price', minWidth: 76 } as const;
const money = { dataType: 'money', minWidth: 110 } as const;

/**
 * The order of this list doesn't matter: the numbers in `at` do. Within one kind they should
 * differ, or two columns share a place and the order of the list decides between them.
 */
export const fundPreviewColumns: readonly PreviewColumn[] = [
  { ...named(F.FN_FUNDNAME_PROJECTNAME), minWidth: 150, ...at(0, 0) },
  { ...named(F.FN_STKCODE), minWidth: 76, ...at(1, 1) },
  { ...named(F.FN_STKNAME), minWidth: 96, ...at(2, 2) },
  { ...named(F.FN_MARKET_S), sortMapping: F.FN_MARKET, minWidth: 66, ...at(undefined, 3) },
  { ...named(F.FN_BSFLAG_S), minWidth: 76, ...at(3, 4) },
  { ...named(F.FN_LASTPRICE, '最新价'), ...price, ...at(undefined, 5) },
  { ...named(F.FN_EX_RISEPERCENT_S, '涨跌幅'), minWidth: 76, ...at(undefined, 6) },
  { ...named(F.FN_CLOSEPRICE, '昨收价'), ...price, ...at(undefined, 7) },
  { ...named(F.FN_REDEMPTION_QTY, '申赎可用量'), ...count, ...at(undefined, 8) },
  { ...named(F.FN_REDEMPTION_NUM, '申赎数量'), ...count, ...at(undefined, 9) },
  { ...named(F.FN_REDEMPTION_REPLACE_QTY, '所需替代量'), ...count, ...at(undefined, 10) },
  { ...named(F.FN_PREMIUM_RATIO, '溢价比例'), minWidth: 76, ...at(undefined, 11) },
  { ...named(F.FN_REDEMPTION_REPLACEAMT, '所需替代金额'), ...money, ...at(undefined, 12) },
  { ...named(F.FN_REDEMPTION_UNIT_NUM, '单位申赎数量'), ...count, ...at(undefined, 13) },
  { ...named(F.FN_REPLACEFLAG, '替代标志'), minWidth: 120, ...at(undefined, 14) },
  { ...named(F.FN_STOP_S, '是否停牌'), minWidth: 76, ...at(undefined, 15) },
  { ...named(F.FN_EX_PRICEMODE_S), minWidth: 76, ...at(4) },
  { ...named(F.FN_EX_PRICETYPE_S, Lang('价格盘口')), minWidth: 76, ...at(5) },
  { ...named(F.FN_INSTRPRICE), ...price, ...at(6) },
  { ...named(F.FN_INSTRQTY), ...count, ...at(7) },
  { ...named(F.FN_EX_INSTRAMOUNT, Lang(F.FN_INSTRAMT)), ...money, sortMapping: 'money', ...at(8) },
  { ...named(F.FN_REMARK, '指令备注'), sortable: false, minWidth: 200, ...at(9, 16) },
];

/**
 * How many columns, counted from the left, are marked `brief`: account, code and name for fund
 * orders, everything up to the wanted quantity for a basket.
 */
const BRIEF: Readonly<Record<Kind, number>> = { fundInstr: 3, etf: 10 };

/** The columns of a preview, each in its place. */
export function columnsForShowType(kind: Kind): GridColumn[] {
  // The filter compares with undefined because 0 is a valid place. `toSorted` returns a new array,
  // which leaves the shared list as it is, and `place` counts after sorting, so the mark goes by
  // what is seen.
  return fundPreviewColumns
    .filter(({ showType }) => showType[kind] !== undefined)
    .toSorted((one, other) => one.showType[kind]! - other.showType[kind]!)
    .map(({ showType: _, ...column }, place) => ({ ...column, ...(place < BRIEF[kind] && { brief: true }) }));
}

export interface PreviewHost {
  /** "Product/unit" of an account. */
  accountName(projectid: unknown): string;
  /** What it could give away of a share. */
  available(projectid: unknown, market: string, stkcode: string): number;
  quote(market: string, stkcode: string): CachedQuote | undefined;
}

export function previewRows(order: OrderModel, host: PreviewHost): TradeRow[] {
  if (!hasBasket(order)) return order.orderData.map((row, index) => orderRow(row, index, host));
  // The number of baskets is the quantity divided by the unit of the chosen way: 2000 at a unit of
  // 1000 are 2. Without a usable unit it is 0, and the rows still appear, with nothing wanted.
  const unit = numberOf(wayOf(order)?.['tradeunit']) || 0;
  return order.orderData.flatMap((row) =>
    basketOf(order).map((share) => shareRow(row, share, unit ? div(row.qty, unit) : 0, host)),
  );
}

/**
 * The index is part of `kid` because one account can have several rows, one for each of its
 * shareholder cards, and the id alone would repeat.
 */
function orderRow(row: OrderRow, index: number, host: PreviewHost): TradeRow {
  return {
    ...{ kid: `${row.projectid}_${index}`, money: row.money, bsflag: row.bsflag },
    [F.FN_FUNDNAME_PROJECTNAME]: host.accountName(row.projectid),
    ...{ [F.FN_STKCODE]: row.stkcode, [F.FN_STKNAME]: row['stkName'], [F.FN_MARKET]: row.market },
    [F.FN_BSFLAG_S]: businessProps[row.bsflag]?.text ?? '',
    [F.FN_EX_PRICEMODE_S]: row['isHasError'] === undefined ? captionText(Dict.price_mode, row.pricemode) : '',
    [F.FN_EX_PRICETYPE_S]: row.pricemode === PriceMode.FOLLOW_PRICE ? captionText(Dict.price_type, row.pricetype) : '',
    ...{ [F.FN_INSTRPRICE]: row.price, [F.FN_INSTRQTY]: row.qty, [F.FN_EX_INSTRAMOUNT]: row.money },
    [F.FN_REMARK]: row.remark,
  };
}

const { BanCashRepl, AllowCashRepl } = replaceflagConst;

/** A share of the basket: how much of it goes or comes, and what of it is paid in money. */
function shareRow(row: OrderRow, share: TradeRow, baskets: number, host: PreviewHost): TradeRow {
  const [market, stkcode] = [textOf(share['market']), textOf(share['stkcode'])];
  // The direction comes from the order's flag. It decides below which fields of the share are
  // read: discount and redemption sum when giving back, premium and application sum otherwise.
  const isRedeemed = businessProps[row.bsflag]?.opType === opTypeConst.Sale;
  const flag = textOf(share['replaceflag']);
  const isReplaceable = flag === AllowCashRepl;
  // Whatever is neither of the two known flags counts as paid in money, an empty flag included.
  const isMoney = flag !== BanCashRepl && !isReplaceable;
  const amount = numberOf(share['amount']) || 0;
  const wanted = round(mul(amount, baskets), 0);
  const available = host.available(row.projectid, market, stkcode);
  // Who redeems receives the shares, so none can be lacking. Otherwise 600 wanted with 100 at hand
  // lack 500, and a surplus counts as 0, not as a negative gap.
  const lacking = isRedeemed ? 0 : Math.max(0, wanted - available);
  // All of a share that is paid in money, just the gap of one that may be replaced, nothing of one
  // that may not. The gap of the last kind shows in `isLacking` and the remark instead.
  const replaced = isMoney ? wanted : isReplaceable ? lacking : 0;
  const quote = host.quote(market, stkcode);
  // A last price of 0 or none at all gives way to the close. If that is missing too, `last` is 0,
  // and a sum that depends on it stays blank instead of reading as free of charge.
  const last = numberOf(quote?.lastprice) || numberOf(quote?.closeprice) || 0;
  const premium = numberOf(share[isRedeemed ? 'dispricerate' : 'overpricerate']) || 0;
  const fixed = numberOf(share[isRedeemed ? 'redeemreplaceamt' : 'applyreplaceamt']) || 0;
  return {
    ...{
      kid: `${row.projectid}_${market}_${stkcode}`,
      bsflag: row.bsflag,
      isLacking: flag === BanCashRepl && lacking > 0,
    },
    [F.FN_FUNDNAME_PROJECTNAME]: host.accountName(row.projectid),
    ...{ [F.FN_STKCODE]: stkcode, [F.FN_STKNAME]: share['stkname'], [F.FN_MARKET]: market },
    ...{ [F.FN_MARKET_S]: captionText(Dict.MarketCn, market), [F.FN_BSFLAG_S]: businessProps[row.bsflag]?.text ?? '' },
    ...{ [F.FN_LASTPRICE]: last, [F.FN_CLOSEPRICE]: quote?.closeprice },
    [F.FN_EX_RISEPERCENT_S]:
      quote?.closeprice && last ? formatPercent(div(last - quote.closeprice, quote.closeprice), 2) : '',
    ...{ [F.FN_REDEMPTION_QTY]: available, [F.FN_REDEMPTION_NUM]: wanted, [F.FN_REDEMPTION_REPLACE_QTY]: replaced },
    [F.FN_PREMIUM_RATIO]: isReplaceable ? formatPercent(premium, 2) : '',
    // a sum that is fixed for a basket, or what the missing shares cost now with the premium
    [F.FN_REDEMPTION_REPLACEAMT]: isMoney
      ? round(mul(fixed, baskets), 2)
      : replaced && !last
        ? ''
        : round(mul(replaced, last, add(1, premium)), 2),
    ...{ [F.FN_REDEMPTION_UNIT_NUM]: amount, [F.FN_REPLACEFLAG]: captionText(Dict.replaceflagCons_cn, flag) },
    [F.FN_STOP_S]: isSuspended(quote) ? '停牌' : '',
    [F.FN_REMARK]: flag === BanCashRepl && lacking > 0 ? `缺少${lacking}股，且不能以现金替代` : row.remark,
  };
}

const yellow = new Set<string>([F.FN_STKNAME, F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_EX_INSTRAMOUNT]);
/**
 * Taken from the columns themselves, so a new column with a `dataType` is aligned as a number
 * without a change here.
 */
const numeric = new Set<string>(fundPreviewColumns.flatMap(({ title, dataType }) => (dataType ? [title] : [])));

/**
 * The rise and the premium are named one by one because they are formatted texts without a
 * `dataType`. `trim` removes the leading space where there is no colour.
 */
export function previewCellClass(field: string, row: TradeRow): string {
  const side =
    numeric.has(field) || field === F.FN_EX_RISEPERCENT_S || field === F.FN_PREMIUM_RATIO ? 'data' : 'text-left';
  return `${colourOf(field, row)} ${side}`.trim();
}

/**
 * The first match wins, so a field belongs in one branch, and a shortage has to be tested before
 * the colours by field.
 */
function colourOf(field: string, row: TradeRow): string {
  if (field === F.FN_REDEMPTION_QTY && row['isLacking']) return 'red';
  if (yellow.has(field)) return 'yellow1';
  if (field === F.FN_STKCODE) return 'white';
  if (field === F.FN_BSFLAG_S) return businessProps[textOf(row['bsflag'])]?.color || 'white';
  if (field === F.FN_REMARK || field === F.FN_STOP_S) return row[field] ? 'red' : '';
  if (field !== F.FN_LASTPRICE && field !== F.FN_EX_RISEPERCENT_S) return '';
  // The last price borrows its colour from the sign of the formatted rise, which keeps the two
  // cells alike. A leading minus is green; a rise, a zero or an empty text is red.
  return textOf(row[F.FN_EX_RISEPERCENT_S]).startsWith('-') ? 'green' : 'red';
}
