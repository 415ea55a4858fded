/*
 * Describes how ETFs and LOFs look in a list: columns, cell values, cell classes, the first sort,
 * and the words for an empty list and an export. Both functions take a lookup for the firm's
 * dictionaries and return everything but the name, source and filters, which the list adds itself.
 * A value is worked out from the row under the title of its column, while the colour of a state
 * comes from the code in the row and not from the text shown. The ETF part maps titles to
 * differently named row fields; the LOF part reads rows by the dictionary names and builds its
 * number columns from two tables.
 */
import { toFixed } from '../../core/common/decimal';
import { formatMoneyDefault, formatPercent } from '../../core/common/format';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { captionText, Dict } from '../../core/common/vocabulary/captions';
import { FundTradeStateCn } from '../../core/common/vocabulary/codes/accounts';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import type { GridColumn } from '../../ui/common/grid/types';
import type { ListDescription } from './list';

// All ETFs and LOFs, with the terms on which their issuers make shares of them and take them back.

/** The firm's dictionaries for funds have numbers: in which way an ETF changes hands, and how a LOF stands. */
export const fundDicts = { channels: '900001', lofStates: '203017' } as const;

/** What a list shows of its rows. Where they come from, and what they are searched for, is the list's own. */
export type ListContent = Omit<ListDescription<never>, 'name' | 'source' | 'filters'>;
/** What the firm's dictionaries call a code. */
export type CodeName = (item: string, code: string) => string;

type Names = Readonly<Record<string, string>>;
const marketOf = (row: TradeRow) => captionText(Dict.MarketCn, row['market']);
/**
 * A state that the table doesn't have gives undefined, so callers read it with `?.` and fall back
 * to ''.
 */
const stateOf = (row: TradeRow) =>
  (FundTradeStateCn as Readonly<Record<string, { text: string; color: string }>>)[textOf(row['tradestate'])];
/**
 * What `more` holds wins over the defaults because it is spread last: `{ minWidth: 110 }` replaces
 * 84, and the column stays sortable.
 */
const column = (title: string, label: string, more: Partial<GridColumn> = {}): GridColumn => ({
  ...{ title, label, sortable: true, minWidth: 84, ...more },
});
/**
 * Spread before a column's own settings, so that a column can still overrule it: 成分股数量 goes back
 * from 104 to 84.
 */
const quantity = { dataType: 'number', dataTypeParam: 0, minWidth: 104 } as const;

export function etfInfo(dict: CodeName): ListContent {
  // Titles of the columns that show a field of the row unchanged, with the name that the field has
  // in the row.
  const fields: Readonly<Record<string, string>> = {
    [F.FN_EFTCODE0]: 'etfcode0',
    [F.FN_OFNAME]: 'ofname',
    [F.FN_TOTALRECORDNUM]: 'totalrecordnum',
    [F.FN_REDEMPTIONLIMIT]: 'redemptionlimit',
    [F.FN_CREATIONLIMIT]: 'creationlimit',
    [F.FN_NAV]: 'nav',
  };
  // `as const` keeps each pair a tuple; without it the functions would lose their type on the way
  // through Object.fromEntries.
  const raw = Object.entries(fields).map(([title, field]) => [title, (row: TradeRow) => row[field]] as const);
  return {
    columns: [
      column(F.FN_MARKET, '交易市场', { brief: true }),
      column(F.FN_EFTCODE0, '基金代码', { brief: true, sortMapping: 'etfcode0' }),
      column(F.FN_EFTCODE3, '基金认购代码', { brief: true, minWidth: 104 }),
      column(F.FN_OFNAME, '基金名称', { brief: true, sortMapping: 'ofname', minWidth: 110 }),
      column(F.ETFChannelType, '通道类型', { brief: true }),
      column(F.FN_TRADESTATE_S, '申赎状态', { brief: true, sortMapping: 'tradestate', minWidth: 130 }),
      column(F.PRETRADINGDAY, 'T-1日期', { brief: true, dataType: 'date' }),
      column(F.FN_NAV, 'T-1日净值', { dataType: 'price', dataTypeParam: 4, sortMapping: 'nav' }),
      column(F.FN_MAXCASHRATIO, '现金替代比例', { sortMapping: 'maxcashratio', minWidth: 104 }),
      column(F.FN_ETFTYPE, '成分股类别', { sortMapping: 'etftype' }),
      column(F.FN_TOTALRECORDNUM, '成分股数量', { ...quantity, minWidth: 84, sortMapping: 'totalrecordnum' }),
      column(F.FN_CREATIONLIMIT, '申购份额上限', { ...quantity, sortMapping: 'creationlimit' }),
      column(F.FN_REDEMPTIONLIMIT, '赎回份额上限', { ...quantity, sortMapping: 'redemptionlimit' }),
    ],
    values: {
      ...Object.fromEntries(raw),
      [F.FN_MARKET]: marketOf,
      [F.ETFChannelType]: (row) => dict(fundDicts.channels, textOf(row['chaneltype'])),
      [F.FN_TRADESTATE_S]: (row) => stateOf(row)?.text ?? '',
      // Anything falsy, NaN included, becomes 0 before it is formatted, so a missing ratio is
      // written as zero percent.
      [F.FN_MAXCASHRATIO]: (row) => formatPercent(numberOf(row['maxcashratio']) || 0, 2),
      [F.FN_ETFTYPE]: (row) => captionText(Dict.ETFType, row['etftype']),
    },
    // The first match wins. Numbers get 'data', the rest 'text-left'. The row must still carry the
    // raw tradestate, since the colour is looked up by it.
    cellClass(field, row) {
      if (field === F.FN_TRADESTATE_S) return `${stateOf(row)?.color ?? ''} text-left`;
      if (field === F.FN_NAV || field === F.FN_TOTALRECORDNUM) return 'yellow1 data';
      if ([F.FN_MAXCASHRATIO, F.FN_CREATIONLIMIT, F.FN_REDEMPTIONLIMIT].includes(field as never)) return 'data';
      return field === F.FN_OFNAME ? 'yellow1 text-left' : 'text-left';
    },
    sort: { sortKey: 'etfcode0', asc: false },
    ...{ empty: '没有ETF基金信息', exportName: 'FundInfo' },
  };
}

const volumes = [
  [F.FN_MIN_REDEMPTIONVOL, '最低赎回份额'],
  [F.FN_MAX_REDEMPTIONVOL, '最高赎回份额'],
  [F.FN_MINI_VOLBYINST, '机构最低份额'],
  [F.FN_INST_APPSUBSVOL, '机构追加份额'],
  [F.FN_INDI_APPSUBSVOL, '个人追加份额'],
  [F.FN_MIN_ACCOUNTBALANCE, '最低账户余额'],
  [F.FN_APP_UNIT, '申购单位'],
  [F.FN_SUB_UNIT, '认购单位'],
  [F.FN_REDEMPTION_UNIT, '赎回单位'],
] as const;
/**
 * The order matters: lofInfo puts the first two before the volumes and the others after them, so
 * an entry added in front pushes the second one behind the volumes.
 */
const amounts = [
  [F.FN_MIN_AMOUNTBYINST, '机构最低金额'],
  [F.FN_INST_APPSUBSAMNT, '机构追加金额'],
  [F.FN_MAX_INST_SUBSVOLBYINDI, '个人最高认购'],
  [F.FN_INDI_APPSUBSAMOUNT, '个人追加金额'],
  [F.FN_MINI_SUBSVOLBYINDI, '个人最低认购份额'],
  [F.FN_MIN_SUBSAMOUNTBYINDI, '个人最低认购金额'],
  [F.FN_MIN_FSUBBANLANCE, '首次最低认购金额'],
] as const;
/**
 * Taken from both tables, so a field added to either gets its sort order and its class as well as
 * its column and value.
 */
const figures = new Set<string>([...volumes, ...amounts].map(([field]) => field));

/**
 * The figures become text under the very field that held the number. `orders` therefore gives a
 * number for each of them: compared as text, '1000.00' would come before '200.00'.
 */
export function lofInfo(dict: CodeName): ListContent {
  // A missing figure is written as a zero, not left blank.
  const inFull = (field: string, write: (value: number) => string) =>
    [field, (row: TradeRow) => write(numberOf(row[field]) || 0)] as const;
  return {
    columns: [
      column(F.FN_MARKET, '交易市场', { brief: true }),
      column(F.FN_STKCODE, '基金代码', { brief: true }),
      column(F.FN_STKNAME, '基金名称', { brief: true, minWidth: 110 }),
      column(F.FN_OFCODE_STATUS_S, '基金状态', { brief: true, sortMapping: F.FN_OFCODE_STATUS }),
      column(F.FN_UNASSURE_FLAG_S, '交收方式', { sortMapping: F.FN_UNASSURE_FLAG, minWidth: 94 }),
      ...[...amounts.slice(0, 2), ...volumes, ...amounts.slice(2)].map(([title, label]) =>
        column(title, label, { minWidth: 118 }),
      ),
    ],
    values: {
      [F.FN_MARKET]: marketOf,
      [F.FN_OFCODE_STATUS_S]: (row) => dict(fundDicts.lofStates, textOf(row[F.FN_OFCODE_STATUS])),
      // Only '0' means 担保交收; every other flag, an empty one too, reads 非担保交收.
      [F.FN_UNASSURE_FLAG_S]: (row) => (textOf(row[F.FN_UNASSURE_FLAG]) === '0' ? '担保交收' : '非担保交收'),
      ...Object.fromEntries(volumes.map(([field]) => inFull(field, (value) => toFixed(value, 2)))),
      ...Object.fromEntries(amounts.map(([field]) => inFull(field, (value) => formatMoneyDefault(value)))),
    },
    orders: Object.fromEntries([...figures].map((field) => [field, (row: TradeRow) => numberOf(row[field]) || 0])),
    cellClass(field, row) {
      if (field === F.FN_OFCODE_STATUS_S) return `${lofColours[textOf(row[F.FN_OFCODE_STATUS])] ?? ''} text-left`;
      return field === F.FN_STKNAME ? 'yellow1 text-left' : figures.has(field) ? 'white data' : 'white text-left';
    },
    sort: { sortKey: 'etfcode0', asc: false },
    ...{ empty: '没有LOF基金信息', exportName: 'LofFundInfo' },
  };
}

/**
 * Codes without an entry get no colour. The constant may stand below lofInfo because cellClass
 * reads it only when it is called, not while the list is being described.
 */
const lofColours: Names = { 2: 'green', 3: 'red', 4: 'red', 5: 'red', 6: 'red', 9: 'gray', a: 'gray' };
