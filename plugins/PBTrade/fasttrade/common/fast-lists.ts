import {
  agreedRates,
  cancellableOrderStatuses,
  codeOrders,
  columnsOf,
  PBDicts as F,
  isAgreedAtRate,
  isAgreementTrade,
  isQuoteRepoTrade,
  isStockOptionStkType,
  type ListDescription,
  type ListSource,
  type MatchKindHost,
  marketType,
  match_type_const,
  matchColumnsPlain,
  matchColumnsWithRepo,
  matchKinds,
  OriParamValue,
  orderColumnsWithCancel,
  orderColumnsWithClearing,
  type RowTest,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { narrowed } from '../../lists/common/narrowed';
import { hidden, type TodayListHost, todayOrders } from '../../lists/common/today-orders';

// The lists beside the forms: today's orders of the chosen account, and those that can still be taken back.

export interface FastListHost extends TodayListHost {
  /** The screen's name. */
  readonly id: string;
  projectid(): unknown;
  /** The instruction that an order belongs to can be cancelled by the user. */
  canCancel(instr: TradeRow): boolean;
}

const isOf = (host: Pick<FastListHost, 'projectid'>): RowTest => {
  return (row) => textOf(row[F.FN_PROJECTID]) === textOf(host.projectid());
};

/** There is only one. */
export const withoutAccount = (columns: ListDescription['columns']): ListDescription['columns'] =>
  columns.map((column) => (column.title === F.FN_FUNDNAME_PROJECTNAME ? { ...column, hide: true } : column));

/** Orders that went out together, and from which machine: there for who chooses it in the column settings. */
const batch = { ...hidden(F.T0_BATCH_SNO_S), label: '批次' };
const machine = [
  { ...hidden(F.FN_IP_ADDR), label: 'IP地址' },
  { ...hidden(F.FN_MAC_ADDR), label: 'MAC地址' },
];

/** Everything that was ordered today. */
export function accountOrders(host: FastListHost): ListDescription {
  const orders = todayOrders(host);
  const ofMachine = (field: string) => (order: TradeRow) => {
    const params = host.instruction(order[F.FN_INSTRKID])?.[F.FN_ORI_PARAM_VALUE_INSTR_STK];
    return textOf(OriParamValue.getVal(params, OriParamValue.Module.Base)[field]);
  };
  return {
    ...narrowed(orders, `${host.id}Order`, isOf(host)),
    columns: [...withoutAccount(orders.columns), batch, ...machine],
    values: {
      ...orders.values,
      // the day's number stands before it
      [F.T0_BATCH_SNO_S]: (order) => batchOf(order, host.instruction).split('_').slice(1).join('_'),
      ...Object.fromEntries([F.FN_IP_ADDR, F.FN_MAC_ADDR].map((field) => [field, ofMachine(field)])),
    },
    ...{ filters: ['stock', 'instrOrderStatus'], actions: [] },
  };
}

const exchanges = new Set<string>([marketType.sh, marketType.sz]);
const openColumns = columnsOf(
  [orderColumnsWithCancel, orderColumnsWithClearing],
  [
    { title: F.FN_ORDERTIME_S, width: 96, minWidth: 92 },
    { title: F.FN_STKCODE, width: 64 },
    { title: F.FN_STKNAME, width: 84, minWidth: 76 },
    { title: F.FN_BSFLAG_S, width: 72, minWidth: 66 },
    { title: F.FN_ORDERPRICE_S, dataType: 'price', dataTypeParam: undefined, width: 80, minWidth: 68 },
    { title: F.FN_ORDERQTY, width: 80, minWidth: 68 },
    { title: F.FN_MATCHQTY, width: 80, minWidth: 68 },
    { title: F.FN_ORDERSTATUS_S, width: 72, minWidth: 66 },
    { title: F.FN_ORDERSNO, dataType: undefined, width: 72, minWidth: 64 },
  ],
).map((column) => ({ ...column, sortable: true }));

/** Those that rest at the exchange, the latest first. */
export function openOrders(host: FastListHost): ListDescription {
  const { counts: _counts, totals: _totals, exportName: _name, ...orders } = accountOrders(host);
  const canCancel = isCancellable(host);
  const isOwn = isOf(host);
  return {
    ...orders,
    name: `${host.id}Instr`,
    // the same ones that the cancel keys are for
    accepts: (row) => isOwn(row) && canCancel(row),
    columns: [...openColumns, batch],
    ...{ filters: [], empty: '没有可撤的委托' },
  };
}

/** What orders went out together. Pushes tell that with their instructions only. */
export const batchOf = (order: TradeRow, instruction: FastListHost['instruction']): string =>
  textOf(order[F.T0_BATCH_SNO] || instruction(order[F.FN_INSTRKID])?.[F.T0_BATCH_SNO]);

/** Two sides have agreed on it, or it is an offer to do so: who takes back his orders in the book doesn't mean that. */
const isDeclared = (flag: string, market: string): boolean =>
  isAgreementTrade(flag) || isQuoteRepoTrade(flag) || isAgreedAtRate(flag, market);

/** An order or an instruction in what is traded on these screens. */
export const isTradedHere: RowTest = (row) => {
  const of = (field: string) => textOf(row[field]);
  const market = of(F.FN_MARKET);
  return (
    exchanges.has(market) &&
    of(F.FN_STKCODE) !== '000000' &&
    !isStockOptionStkType(of(F.FN_STKTYPE)) &&
    !isDeclared(of(F.FN_BSFLAG), market)
  );
};

export function isCancellable(host: Pick<FastListHost, 'instruction' | 'canCancel'>): RowTest {
  return (row) => {
    const instr = host.instruction(row[F.FN_INSTRKID]);
    return (
      cancellableOrderStatuses.has(textOf(row[F.FN_ORDERSTATUS])) &&
      isTradedHere(row) &&
      textOf(row[F.FN_CACELFLAG]) !== 'T' &&
      instr !== undefined &&
      host.canCancel(instr)
    );
  };
}

const matchColumns = columnsOf(
  [matchColumnsPlain, matchColumnsWithRepo, orderColumnsWithClearing],
  [
    { title: F.FN_MATCHTIME_S, width: 92, minWidth: 82 },
    { title: F.FN_STKCODE, width: 64 },
    { title: F.FN_STKNAME, width: 84, minWidth: 76 },
    { title: F.FN_BSFLAG_S, width: 72, minWidth: 66 },
    { title: F.FN_ORDERQTY, width: 76, minWidth: 64 },
    { title: F.FN_MATCHPRICE_S, width: 76, minWidth: 66 },
    { title: F.FN_MATCHQTY, width: 76, minWidth: 66 },
    { title: F.FN_MATCHAMT_S, width: 96, minWidth: 84 },
    { title: F.FN_MATCHTYPE_S, width: 72, minWidth: 66 },
    { title: F.FN_REMARK, width: 90, minWidth: 48 },
    { ...hidden(F.FN_ORDERSNO), dataType: undefined },
  ],
);

export interface FastMatchesHost extends MatchKindHost {
  readonly id: string;
  readonly source: ListSource;
  projectid(): unknown;
  /** Orders that were refused are among them. */
  showsRefused(): boolean;
}

/** What became of today's orders, one row each. */
export function accountMatches(host: FastMatchesHost): ListDescription {
  const isOwn = isOf(host);
  const { stock } = matchKinds(host);
  return {
    ...stock,
    adjust: agreedRates,
    name: `${host.id}Match`,
    source: host.source,
    accepts: (row) =>
      isOwn(row) && (host.showsRefused() || textOf(row[F.FN_MATCHTYPE]) !== match_type_const.wasteOrder),
    columns: matchColumns,
    orders: codeOrders(F.FN_BSFLAG, F.FN_STKCODE, F.FN_MATCHTYPE),
    ...{
      filters: [],
      sort: { sortKey: F.FN_MATCHTIME_S, asc: false },
      empty: '今天还没有成交',
      exportName: '今日成交',
    },
  };
}
