/*
 * Describes the ETF list for a general list view: where its rows come from, how cells read and how
 * they are sorted, coloured and filtered. Rows hold the facts about an ETF, while profits are
 * fetched by ofstkid at the moment a cell, an order or a filter needs them. A new profit therefore
 * needs no new row; the source only tells which rows are touched. Cells, orders and filters share
 * profitValue, so a figure that isn't valid is missing from all of them alike.
 */
import {
  codesFilter,
  type Disposable,
  PBDicts as F,
  FundTradeStateCn,
  formatMoneyDefault,
  type ListDescription,
  type ListSource,
  liveSource,
  numberOf,
  rangeFilter,
  type TradeRow,
  textFilter,
  textOf,
} from '@ob/trade';
import type { EtfInfo } from '../../common/etf-store';
import { type EtfProfits, profitValue } from './profits';

// The ETFs that there may be something to gain from, with what that is now.

/** A row of the list. What is to be gained is looked up when it is drawn. */
export interface FundRow extends TradeRow {
  readonly kid: string;
  readonly market: string;
  readonly ofcode: string;
  readonly ofstkid: string;
}

/**
 * `profits` is narrowed to reading and listening, so the list can't alter what other panels see.
 */
export interface FundListHost {
  readonly profits: Pick<EtfProfits, 'of' | 'onUpdate'>;
  funds(): readonly EtfInfo[];
  /** Others, or another state of them. */
  onFunds(listener: () => void): Disposable;
  /** Why they aren't there, or aren't yet. */
  note(): string;
  /** Begins with a row's `etf`. */
  readonly open: NonNullable<ListDescription['open']>;
}

const states: Readonly<Record<string, { readonly text: string }>> = FundTradeStateCn;
const stateOptions = Object.entries(states).map(([value, { text }]) => ({ value, label: text }));
/**
 * A state that the dictionary doesn't have reads '-'.
 */
const stateText = (state: unknown) => states[textOf(state)]?.text ?? '-';
/** On those there is nothing to gain from a discount. */
const redeemable = ['1', '3'];

export const fundFilters = (profits: Pick<EtfProfits, 'of'>) => {
  // Undefined when no profit is known for the ETF or its flag rules the field out. A range with a
  // limit refuses such a row.
  const profit = (field: Parameters<typeof profitValue>[1]) => (row: TradeRow) =>
    profitValue(profits.of(textOf(row['ofstkid'])), field);
  // Both state fields hold codes of one dictionary and share its options. Each filter starts with
  // 1 and 3 chosen.
  const chosenStates = (field: string, name: string) =>
    codesFilter({ index: field, name, field, all: `全部${name}`, options: () => stateOptions, initial: redeemable });
  return {
    keyword: textFilter({
      ...{ field: 'keyword', name: '证券代码/名称查找', placeholder: '证券代码/名称查找', isShown: true },
      // These are the code and name as shown, so a search goes by etfcode0 and not by ofcode.
      of: (row) => [row[F.FN_STKCODE], row[F.FN_STKNAME]],
    }),
    premium: rangeFilter({ field: 'premium_profit', name: '溢价利润', isShown: true, of: profit('premium_profit') }),
    discount: rangeFilter({
      field: 'discount_profit',
      name: '折价利润',
      isShown: true,
      of: profit('discount_profit'),
    }),
    diopv: rangeFilter({ field: 'diopv', name: 'DIOPV', decimals: 4, of: profit('diopv') }),
    ex_tradestate: chosenStates('ex_tradestate', '交易所申赎状态'),
    tradestate: chosenStates('tradestate', '柜台申赎状态'),
  };
};
export type FundFilterKey = keyof ReturnType<typeof fundFilters>;

function rowOf(etf: EtfInfo): FundRow {
  const { market, ofcode, ofstkid, etfcode0, ofname, tradestate, ex_tradestate } = etf;
  // The kid joins market and ofcode, as in '1:510050', though the code shown is etfcode0. The
  // whole record goes along as `etf`, since `open` begins with it.
  return {
    ...{ kid: `${market}:${ofcode}`, market, ofcode, ofstkid: textOf(ofstkid), tradestate, ex_tradestate, etf },
    ...{ [F.FN_STKCODE]: etfcode0, [F.FN_STKNAME]: ofname },
  };
}

function sourceOf({ funds, onFunds, note, profits }: FundListHost): ListSource {
  let rows = new Map<string, FundRow>();
  const read = () => {
    // Keyed by ofstkid, the id under which profits are told, so that a change finds its row. Each
    // read replaces the map, and of two ETFs with one ofstkid only the later would be listed.
    rows = new Map(funds().map((etf) => [textOf(etf.ofstkid), rowOf(etf)]));
    return rows.values();
  };
  return liveSource({
    all: read,
    note,
    onNote: (listener) => onFunds(() => listener(true)),
    // An id without a row in the last read adds nothing, as profits may be told for ETFs that
    // aren't in this list.
    onChange: (listener) => profits.onUpdate((stkids) => listener(stkids.flatMap((stkid) => rows.get(stkid) ?? []))),
  });
}

export function fundList(host: FundListHost): ListDescription<FundFilterKey> {
  const profitOf = (row: TradeRow) => host.profits.of(textOf(row['ofstkid']));
  const shown = (field: 'premium_profit' | 'discount_profit' | 'diopv', decimals: number) => (row: TradeRow) => {
    // Validity is decided before formatting: 12.5 becomes '12.50' with two decimals, and a figure
    // that isn't valid becomes '-' rather than a zero.
    const value = profitValue(profitOf(row), field);
    return value === undefined ? '-' : formatMoneyDefault(value, decimals);
  };
  /** What isn't valid stands at the end, whichever comes first. */
  const order = (field: 'premium_profit' | 'discount_profit' | 'diopv') => (row: TradeRow) => {
    const value = profitValue(profitOf(row), field);
    // Sorted by the number and not by the text of the cell, where '9.00' would come after '12.50'.
    return value === undefined ? Number.NEGATIVE_INFINITY : numberOf(value);
  };
  return {
    name: 'etflist',
    source: sourceOf(host),
    columns: [
      { title: F.FN_STKCODE, label: '代码', width: 56 },
      { title: F.FN_STKNAME, label: '名称', width: 86 },
      { title: 'premium_profit', label: '溢价利润', width: 78, dataType: 'money' },
      { title: 'discount_profit', label: '折价利润', width: 78, dataType: 'money' },
      { title: 'diopv', label: 'DIOPV', width: 70, dataType: 'money', dataTypeParam: 4 },
      { title: F.FN_EX_TRADESTATE_S, label: '交易所申赎状态', width: 150 },
      { title: F.FN_TRADESTATE_S, label: '柜台申赎状态', width: 150 },
    ],
    values: {
      ...{ premium_profit: shown('premium_profit', 2), discount_profit: shown('discount_profit', 2) },
      diopv: shown('diopv', 4),
      [F.FN_TRADESTATE_S]: (row) => stateText(row['tradestate']),
      [F.FN_EX_TRADESTATE_S]: (row) => stateText(row['ex_tradestate']),
    },
    orders: {
      ...{ premium_profit: order('premium_profit'), discount_profit: order('discount_profit'), diopv: order('diopv') },
    },
    cellClass(field, row) {
      if (field === F.FN_STKCODE || field === F.FN_STKNAME) return 'yellow1 text-left';
      if (field === 'diopv') return 'white data';
      if (field !== 'premium_profit' && field !== 'discount_profit') return 'white text-left';
      // Gains are red and losses green, as is usual on Chinese markets: 12.5 gives 'red data' and
      // -30 'green data'. For zero, or a figure that isn't valid, neither comparison holds and the
      // cell stays white.
      const value = numberOf(profitValue(profitOf(row), field));
      return `${value > 0 ? 'red' : value < 0 ? 'green' : 'white'} data`;
    },
    filters: ['keyword', 'premium', 'discount', 'diopv', 'ex_tradestate', 'tradestate'],
    sort: { sortKey: 'premium_profit', asc: false },
    open: host.open,
    empty: '没有可套利的ETF',
  };
}
