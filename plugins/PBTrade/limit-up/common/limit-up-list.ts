/*
 * Describes the list of today's limit-up strategies: its columns, the text of its cells, its
 * filters and its order. Rows come from the host's source, and `accepts` keeps the limit-up
 * strategies that aren't deleted. A cell's text comes from the values shared with other condition
 * orders, from the wish stored in the strategy, or from the progress that the host looks up by
 * strategy number.
 */
import {
  CoProgressStatus,
  PBDicts as F,
  formatMoneyDefault,
  formatQty,
  type ListDescription,
  type ListSource,
  limitUpAmounts,
  numberOf,
  type RowHost,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { conditionCellClass, conditionValues } from '../../conditions/common/condition-list';
import type { ConditionCache } from '../../conditions/common/condition-values';
import type { SearchFilterKey } from '../../lists/common/filters';
import { conditionText, isLimitUpStrategy, wishOf } from './limit-up-strategy';

// Today's limit-up strategies, and how far each has got.

/** How far a strategy has got: what waits at the exchange, and what was traded. */
export interface StrategyProgress {
  /**
   * These are unknown because they come straight from the firm's answer. `known` makes text of
   * them.
   */
  readonly pendingqty?: unknown;
  readonly matchqty?: unknown;
  readonly avgmatchprice?: unknown;
}

export interface LimitUpListHost extends RowHost {
  readonly cache: ConditionCache;
  readonly source: ListSource;
  /**
   * Gives undefined for a strategy that no answer has named yet; its progress cells then show '-'.
   */
  progressOf(strategy_sno: unknown): StrategyProgress | undefined;
  /** The button that stops it, in its row. */
  operation(row: TradeRow): object | undefined;
}

const [ACCOUNT, CODE] = ['_account_name', '_code'];
const sortable = true;
const columns: ListDescription['columns'] = [
  { title: F.FN_CO_CREATE_TIME, label: '创建时间', width: 76, sortable },
  { title: F.FN_CO_STRATEGY_STATUS, label: '策略状态', width: 76, sortable },
  { title: 'operation', label: '操作', width: 66 },
  { title: ACCOUNT, label: '产品/账户', width: 160, sortable },
  { title: CODE, label: '代码', width: 72, sortable },
  { title: F.FN_CO_STKNAME, label: '名称', width: 84, sortable },
  { title: F.FN_CO_BSFLAG, label: '买卖方向', width: 76 },
  { title: F.FN_CO_PARAM_VALUE, label: '触发条件', width: 230 },
  { title: F.FN_CO_PRICE_MODE, label: '价格模式', width: 70 },
  { title: F.FN_CO_PRICE_TYPE, label: '价格类型', width: 90 },
  { title: F.FN_CO_PRICE, label: '价格', width: 72 },
  { title: F.FN_CO_AMT, label: '金额', width: 120 },
  { title: F.FN_CO_QTY, label: '数量', width: 84 },
  { title: 'pendingqty', label: '挂单数量', width: 84 },
  { title: 'matchqty', label: '成交数量', width: 84 },
  { title: 'avgmatchprice', label: '成交均价', width: 84 },
  { title: F.FN_VALID_PERIOD, label: '有效时长', width: 76 },
  { title: F.FN_CO_UPDATE_TIME, label: '更新时间', width: 76 },
  { title: F.FN_CO_LAST_TRIGGER_TIME, label: '触发时间', width: 76 },
  { title: F.FN_CO_STRATEGY_SNO, label: '策略编号', width: 80, sortable },
];
const numbers = new Set<string>([F.FN_CO_AMT, F.FN_CO_QTY, 'pendingqty', 'matchqty']);
const { started, running, deleted } = CoProgressStatus;

/** Only what runs can be stopped. */
export const canStop = ({ strategy_status }: TradeRow): boolean =>
  [started, running].some((state) => state === textOf(strategy_status));

const NOTHING = '-';
/**
 * Zero and missing look the same: a `pendingqty` of 0 shows '-', just as no progress at all does,
 * while 1200 shows 1,200.
 */
const known = (value: unknown, text: (value: number) => string) =>
  numberOf(value) > 0 ? text(numberOf(value)) : NOTHING;

export function limitUpStrategies(host: LimitUpListHost): ListDescription<SearchFilterKey> {
  // Looks the progress up when the cell is read, not when the list is described, so a cell tells
  // the latest answer.
  const progress = (field: keyof StrategyProgress) => (row: TradeRow) =>
    host.progressOf(row[F.FN_CO_STRATEGY_SNO])?.[field];
  // Whatever isn't marked as a ratio counts as money. That includes a row whose wish can't be
  // read, for which `wishOf` gives an empty one.
  const isForMoney = (row: TradeRow) => textOf(wishOf(row).amtType) !== limitUpAmounts.ratio;
  return {
    name: 'limitUpTrade.strategies',
    ...{ source: host.source, columns },
    // Of the states just the deleted one is left out. Strategies that have ended stay in the list,
    // where `canStop` is false for them.
    accepts: (row) => isLimitUpStrategy(row) && textOf(row[F.FN_CO_STRATEGY_STATUS]) !== deleted,
    values: {
      ...conditionValues(host.cache, host),
      // Stands after the shared values so as to replace theirs. If the wish names no known
      // condition, the text is '' and the raw formula is shown.
      [F.FN_CO_PARAM_VALUE]: (row) => conditionText(wishOf(row)) || textOf(row[F.FN_CO_PARAM_VALUE]),
      // An `amt` of 987.6 reads 987.60元; for a ratio the cell takes `avl_percent` instead, and 30
      // reads 30.00%.
      [F.FN_CO_AMT]: (row) =>
        isForMoney(row) ? `${formatMoneyDefault(row[F.FN_CO_AMT])}元` : `${formatMoneyDefault(row['avl_percent'])}%`,
      // By ratio the quantity isn't shown even if the row has one.
      [F.FN_CO_QTY]: (row) => (isForMoney(row) ? known(row[F.FN_CO_QTY], formatQty) : NOTHING),
      pendingqty: (row) => known(progress('pendingqty')(row), formatQty),
      matchqty: (row) => known(progress('matchqty')(row), formatQty),
      // Four decimals, as an average can fall between two price steps: 10.5 reads 10.5000.
      avgmatchprice: (row) => known(progress('avgmatchprice')(row), (price) => toFixed(price, 4)),
    },
    drawings: { operation: (row) => host.operation(row) },
    // The fields that this list adds or draws differently are settled first; the rest look as in
    // other lists of condition orders.
    cellClass(field, row) {
      if (numbers.has(field)) return 'yellow1 data';
      if (field === 'avgmatchprice') return 'white text-right';
      return field === 'operation' ? 'text-center' : conditionCellClass(field, row);
    },
    filters: ['stFunds', 'conditionOrderStatus', 'stock'],
    sort: { sortKey: F.FN_CO_STRATEGY_SNO, asc: false },
    ...{ empty: '今天还没有打板策略', exportName: '今日监控' },
  };
}
