/*
 * Describes the basket preview as data for a list: columns, cell texts, colours, groups and
 * totals. Rows come from the host's source with raw fields on them; the description turns those
 * into text, and the measures give a number per row whose sums feed the group heads and the
 * totals. Keys tie the parts together, so a column, its text and its measure have to go by the
 * same name. The account and the form's price are asked of the host when a cell is worked out,
 * while the margin flag is read once, when the description is built.
 */
import {
  accountNameOf,
  businessProps,
  captionText,
  codeOrder,
  Dict,
  PBDicts as F,
  formatMoneyDefault,
  isSuspended,
  type ListDescription,
  type ListSource,
  numberOf,
  PriceMode,
  price_diff_type,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import type { TemplatePrice } from '../../order-entry/common/template-prices';
import { flagOf, sideOf } from '../../rules/common/basket-quantities';
import { SENT } from './basket-preview';

// The preview of a basket as a list: each account is a group with what the basket comes to there.

type Column = ListDescription['columns'][number];

const column = (title: string, label: string, width: number, more: Partial<Column> = {}): Column => ({
  ...{ title, label, width, sortable: true, ...more },
});
const count = { dataType: 'number', dataTypeParam: 0 } as const;
const RISE_LIMIT = 'upAndDown';
const TARGET = 'isMarginText';
const REPLACED = 'isReplaceflag';
/**
 * Keyed by text, since the row's `limit` is read through `textOf`: 1 and '1' both find the upper
 * limit. A row at neither limit finds no entry, and its cell stays empty.
 */
const limits: Readonly<Record<string, string>> = { '1': '涨停', '-1': '跌停' };

/**
 * Columns that show a translated text name the raw field as their `sortMapping`, so that sorting
 * goes by the code and not by the caption. Margin adds three columns: one after the amount, two
 * after the suspension.
 */
const columnsOf = (isMargin: boolean): Column[] => [
  column(F.FN_FUNDNAME_PROJECTNAME, '产品/账户', 170, { brief: true }),
  column(F.FN_SCHEMENAME, '组合', 70),
  column(F.FN_STKCODE, '代码', 76, { brief: true }),
  column(F.FN_STKNAME, '名称', 88, { brief: true }),
  column(F.FN_MARKET_S, '市场', 64, { sortMapping: F.FN_MARKET, hide: true }),
  column(F.FN_BSFLAG_S, '业务', 76, { sortMapping: F.FN_BSFLAG }),
  column(F.FN_LASTPRICE, '最新价', 72, { dataType: 'price' }),
  column(F.FN_RISE, '涨幅', 68),
  column(F.FN_EX_PRICEMODE_S, '价格模式', 72, { sortMapping: F.FN_PRICEMODE, hide: true }),
  column(F.FN_EX_PRICETYPE_S, '价格盘口', 84, { sortMapping: F.FN_PRICETYPE }),
  column(F.FN_INSTRPRICE, '价格', 84, { dataType: 'price' }),
  column(F.FN_INSTRQTY, '数量', 92, count),
  column(F.FN_INSTRAMT, '金额', 112, { dataType: 'money' }),
  ...(isMargin ? [column(F.FN_PREMARGIN, '保证金', 104, { dataType: 'money' })] : []),
  // why something stays behind has to be in sight
  column(F.FN_REMARK, '备注', 220, { minWidth: 160 }),
  column(RISE_LIMIT, '涨跌停', 58, { sortable: false }),
  column(F.FN_STOP, '停牌', 50),
  ...(isMargin
    ? [
        column(F.FN_EX_CLTRL_S, '是否担保品', 80, { sortable: false }),
        column(TARGET, '是否融资标的', 92, { sortable: false }),
      ]
    : []),
  column(REPLACED, '替代标志', 80, { sortable: false }),
];

const sums = [F.FN_INSTRQTY, F.FN_INSTRAMT] as const;
/**
 * An unticked row counts as 0, and so does a field that is no number. With 100 and 300 ticked and
 * 200 unticked, the sum is 400.
 */
const ifChosen = (field: string) => (row: TradeRow) => (row[F.FN_EX_INSTR_CHECKED] ? numberOf(row[field]) || 0 : 0);
const measures = {
  ...Object.fromEntries(sums.map((field) => [field, ifChosen(field)])),
  chosen: (row: TradeRow) => Number(Boolean(row[F.FN_EX_INSTR_CHECKED])),
  // Whatever is not a 'Sale' goes to this side, so a ticked row is in either `bought` or `sold`
  // and never in both.
  bought: (row: TradeRow) => (sideOf(row) === 'Sale' ? 0 : ifChosen(F.FN_INSTRAMT)(row)),
  sold: (row: TradeRow) => (sideOf(row) === 'Sale' ? ifChosen(F.FN_INSTRAMT)(row) : 0),
  // Counts suspended rows whether ticked or not, unlike the measures of money and quantity.
  stopped: (row: TradeRow) => Number(isSuspended(row)),
};

const yellow = new Set<string>([F.FN_STKNAME, F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_INSTRAMT]);
const byCode = codeOrder(F.FN_STKCODE);
const data = new Set<string>([
  F.FN_LASTPRICE,
  F.FN_RISE,
  F.FN_INSTRPRICE,
  F.FN_INSTRQTY,
  F.FN_INSTRAMT,
  F.FN_PREMARGIN,
]);

export interface PreviewListHost {
  readonly source: ListSource;
  readonly isMargin: boolean;
  readonly drawings: NonNullable<ListDescription['drawings']>;
  readonly actions: NonNullable<ListDescription['actions']>;
  account: RowHost['account'];
  /**
   * A function and not a value: it is called anew for each price text, so a change in the form
   * shows without building the description again.
   */
  price(): TemplatePrice;
}

export function basketPreview(host: PreviewListHost): ListDescription<SearchFilterKey> {
  const account = (row: TradeRow) => accountNameOf(host.account(row[F.FN_PROJECTID]));
  return {
    ...{
      name: `MinstrPreview_${host.isMargin ? 'margin' : 'trade'}`,
      source: host.source,
      columns: columnsOf(host.isMargin),
    },
    values: {
      [F.FN_FUNDNAME_PROJECTNAME]: account,
      [F.FN_MARKET_S]: (row) => captionText(Dict.MarketCn, row[F.FN_MARKET]),
      [F.FN_BSFLAG_S]: (row) => businessProps[flagOf(row)]?.text ?? '',
      [F.FN_EX_PRICEMODE_S]: (row) => captionText(Dict.price_mode, row[F.FN_PRICEMODE]),
      [F.FN_EX_PRICETYPE_S]: (row) => priceTypeText(row, host.price()),
      [F.FN_STOP]: (row) => (isSuspended(row) ? '停牌' : ''),
      [RISE_LIMIT]: (row) => limits[textOf(row['limit'])] ?? '',
      // Only an explicit false is told. Where the field is not set, nothing is known against the
      // security and the cell stays empty; a plain falsy check would mark those rows too.
      [F.FN_EX_CLTRL_S]: (row) => (row[F.FN_EX_CLTRL] === false ? '非担保品' : ''),
      [TARGET]: (row) => (row[F.FN_EX_FILTER_FINANCING] === false ? '非融资标的' : ''),
      [REPLACED]: ({ replaceflag }) =>
        Number(replaceflag) > 1 ? captionText(Dict.replaceflagCons_cn, replaceflag) : '',
    },
    // accounts stay in their places: how many of its securities are ticked stands where others have their code
    orders: { [F.FN_STKCODE]: (row) => (row[F.FN_MARKET] === undefined ? 0 : byCode(row)) },
    // The three special columns are decided first, then come the general colour and alignment. The
    // price is in both sets and gets 'yellow1 data'; the name is in `yellow` alone and gets
    // 'yellow1 text-left'.
    cellClass(field, row) {
      const side = data.has(field) ? 'data' : 'text-left';
      if (field === F.FN_BSFLAG_S) return `${businessProps[flagOf(row)]?.color || 'white'} text-left`;
      // Goes by the leading minus of the text, so zero and an empty rise are red as well.
      if (field === F.FN_RISE) return `${textOf(row[field]).startsWith('-') ? 'green' : 'red'} data`;
      if (field === F.FN_REMARK) return row[F.FN_REMARK] === SENT ? 'green text-left' : 'red text-left';
      return `${yellow.has(field) ? 'yellow1' : 'white'} ${side}`;
    },
    drawings: host.drawings,
    filters: [],
    sort: { sortKey: F.FN_STKCODE, asc: true },
    group: (row) => ({ group: true, id: textOf(row['tab']) }),
    // The head of a group takes its account, scheme and business from the first row, so these must
    // be the same throughout a `tab`. The first row is split off, hence the + 1: five rows with
    // three ticked read '3/5只'. No market is set here, and the order by code relies on that to
    // tell a head from a security. A shortage of money is read from the first row alone.
    groupValues: ([first = {}, ...others], sum) => ({
      ...{ [F.FN_PROJECTID]: first[F.FN_PROJECTID], [F.FN_FUNDNAME_PROJECTNAME]: account(first) },
      ...{ [F.FN_SCHEMENAME]: first[F.FN_SCHEMENAME], [F.FN_BSFLAG]: first[F.FN_BSFLAG] },
      [F.FN_STKCODE]: `${sum['chosen'] ?? 0}/${others.length + 1}只`,
      ...Object.fromEntries(sums.map((field) => [field, sum[field] ?? 0])),
      [F.FN_REMARK]: first['lacking'] ? `可用资金不足，尚缺${formatMoneyDefault(numberOf(first['lacking']))}元` : '',
    }),
    sums: measures,
    totals: [
      { label: '将下达', sum: 'chosen', decimals: 0 },
      { label: '停牌', sum: 'stopped', decimals: 0, needs: 'stopped' },
      { label: '买入金额', sum: 'bought', decimals: 2, colour: 'up', needs: 'bought' },
      { label: '卖出金额', sum: 'sold', decimals: 2, colour: 'down', needs: 'sold' },
    ],
    actions: host.actions,
    ...{ empty: '选择篮子、填写数量并勾选账户或组合后，在此逐笔预览指令', exportName: '篮子指令预览' },
  };
}

/**
 * Widened to plain string keys, so that a price type without a caption gives undefined and falls
 * back to ''.
 */
const places: Readonly<Record<string, string>> = Dict.price_type;

/** What the price follows, and how far from it. */
export function priceTypeText(row: TradeRow, { priceType = '', priceDiff, priceDiffType }: TemplatePrice): string {
  const mode = textOf(row[F.FN_PRICEMODE]);
  // A market order shows the price type of the row itself, since the form's price type and offset
  // have no part in it.
  if (mode === PriceMode.MARKET_PRICE) return places[textOf(row[F.FN_PRICETYPE])] ?? '';
  const text = places[priceType] ?? '';
  if (mode === PriceMode.ANY_PRICE) return '';
  const diff = numberOf(priceDiff) || 0;
  if (!diff) return text;
  // The offset is turned round for a sale, so the sign tells where the price moves. With a
  // `priceDiff` of 0.5 in money, a purchase reads '(偏移+0.5元)' and a sale '(偏移-0.5元)'; with -0.5 it
  // is the other way about.
  const sign = (sideOf(row) === 'Sale' ? -1 : 1) * diff >= 0 ? '+' : '-';
  return `${text}(偏移${sign}${Math.abs(diff)}${priceDiffType === price_diff_type.Price ? '元' : '%'})`;
}
