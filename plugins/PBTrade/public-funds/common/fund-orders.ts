import {
  asset_fundacctstatus,
  bsFlagConst,
  DetailQueryType,
  PBDicts as F,
  formatCharToASCII,
  instrSource,
  type ListDescription,
  marketType,
  orderColumnsWithCancel,
  PB_LBM,
  queriedSource,
  Refreshing,
  sortableColumnsOf,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { boughtAndSold, type TodayListHost, todayOrders } from '../../lists/common/today-orders';

// Orders of funds over the counter. The firm doesn't push them: it is asked again and again while somebody looks at them.

export interface FundOrderHost extends Omit<TodayListHost, 'source'> {
  /** Rejects when the firm refuses. */
  ask(funcid: number, params: TradeRow): Promise<readonly TradeRow[]>;
  /** The user's accounts that may trade such funds. */
  fundAccounts(): readonly { projectid: unknown; fundacctstatus?: unknown }[];
  fundName(stkcode: string): string;
}

const { fund } = DetailQueryType;
const FUNDS = '6';
/** Milliseconds. */
const EVERY = 5000;

/** Of those that can be asked about. */
export const activeIds = (accounts: ReturnType<FundOrderHost['fundAccounts']>): string =>
  accounts
    .filter(({ fundacctstatus }) => textOf(fundacctstatus) === asset_fundacctstatus.yes)
    .map(({ projectid }) => projectid)
    .join();

export function fundOrderQuery(accounts: ReturnType<FundOrderHost['fundAccounts']>): TradeRow {
  return {
    ...{ querytype: fund, instrtype: formatCharToASCII(FUNDS), projectid: 0, fundid: 0 },
    accounts: activeIds(accounts),
    instrsource: formatCharToASCII(instrSource.ob),
    conditions: { begin_date: 0, end_date: 0, current_page: 0, markets: marketType.CW, page_size: 0, stkcode: '' },
  };
}

const byQuantity = new Set<string>([bsFlagConst.JJSH, bsFlagConst.JJZH]);

/** An order of a fund is for an amount, or for a quantity when it is given back or changed for another. */
export function fundOrderOf(row: TradeRow, fundName: (stkcode: string) => string): TradeRow {
  const key = [F.FN_ORDERDATE, F.FN_ORDERSNO, F.FN_PROJECTID, F.FN_STKCODE].map((field) => textOf(row[field]));
  const isByQuantity = byQuantity.has(textOf(row[F.FN_BSFLAG]));
  return {
    ...row,
    [F.FN_KID]: key.join('-'),
    ...(isByQuantity ? { [F.FN_ORDERAMT]: 0 } : { [F.FN_ORDERQTY]: 0, [F.FN_MATCHQTY]: 0 }),
    [F.FN_SWITCH_OUT_NAME]: fundName(textOf(row[F.FN_SWITCH_OUT_CODE])),
    [F.FN_ISOTCONORDER]: true,
  };
}

const columns = sortableColumnsOf(
  [orderColumnsWithCancel],
  [
    ...[
      { title: F.FN_ORDERTIME_S, width: 98 },
      { title: F.FN_ORDERSNO, dataType: undefined },
    ],
    ...[
      { title: F.FN_FUNDNAME_PROJECTNAME, width: 190 },
      F.FN_STKCODE,
      { title: F.FN_STKNAME, width: 130 },
      F.FN_BSFLAG_S,
    ],
    ...[F.FN_ORDERAMT, F.FN_ORDERQTY, F.FN_MATCHAMT_S, F.FN_MATCHQTY],
    { title: F.FN_SWITCH_OUT_CODE, label: '转换基金代码' },
    { title: F.FN_SWITCH_OUT_NAME, label: '转换基金名称' },
    ...[F.FN_ORDERSTATUS_S, F.FN_REMARK],
  ],
);

export function fundOrders(host: FundOrderHost): ListDescription<SearchFilterKey> {
  const refreshing = new Refreshing({ clock: systemClock, every: EVERY, isAutomatic: true });
  const ask = async () => {
    const query = fundOrderQuery(host.fundAccounts());
    // the firm would take nobody for everybody
    const rows = query['accounts'] ? await host.ask(PB_LBM.DATAQUERY_DETAILINFO, query) : [];
    return rows.map((row) => fundOrderOf(row, host.fundName));
  };
  return {
    ...todayOrders({ ...host, source: refreshing.source(queriedSource(ask, systemClock)) }),
    ...{ name: 'order.query.fundManage_trade', columns },
    // the order that takes another one back is no order of its own
    accepts: (row) => textOf(row[F.FN_CACELFLAG]) !== 'T',
    // what is given back is known by its quantity alone
    totals: boughtAndSold.filter(({ sum }) => sum === 'buyMoney'),
    filters: ['stFundsOnWay', 'instrOrderStatus', 'instrNo', 'otcStock'],
  };
}

const amountWidth = { width: 120, minWidth: 96 };
/** They are never made up or chased, and only bought and given back: the amount has room on small screens, too. */
const narrow: Readonly<Record<string, { width: number; minWidth: number }>> = {
  [F.FN_INSTRSNO_S]: { width: 84, minWidth: 76 },
  [F.FN_BSFLAG_S]: { width: 84, minWidth: 76 },
  [F.FN_OPER]: { width: 96, minWidth: 76 },
};

/** Purchases are for an amount, which other instructions hide beside their quantity. */
export function fundInstructions(list: ListDescription<SearchFilterKey>): ListDescription<SearchFilterKey> {
  const amount = list.columns.find(({ title }) => title === F.FN_INSTRAMT);
  if (!amount) return list;
  const { hide: _, ...shown } = amount;
  const columns = list.columns.filter((column) => column !== amount);
  return {
    ...list,
    columns: columns.flatMap((column) => [
      ...(column.title === F.FN_INSTRQTY ? [{ ...shown, ...amountWidth }] : []),
      { ...column, ...narrow[column.title] },
    ]),
  };
}
