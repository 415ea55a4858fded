import {
  cancellableOrderStatuses,
  columnsOf,
  PBDicts as F,
  isFtMarket,
  type ListDescription,
  marketType,
  type RowTest,
  stkType_const,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type TodayListHost, todayOrders } from '../../query-panels/common/today-orders';

// The lists beside the forms: today's orders of the chosen account, and those that can still be taken back.

export interface FastListHost extends TodayListHost {
  /** The screen's name. */
  readonly id: string;
  projectid(): unknown;
  /** The instruction that an order belongs to can be cancelled by the user. */
  canCancel(instr: TradeRow): boolean;
}

const isOf = (host: FastListHost): RowTest => {
  return (row) => textOf(row[F.FN_PROJECTID]) === textOf(host.projectid());
};

/** Everything that was ordered today. */
export function accountOrders(host: FastListHost): ListDescription {
  const { accepts, ...orders } = todayOrders(host);
  const isOwn = isOf(host);
  return {
    ...orders,
    name: `${host.id}Order`,
    accepts: (row) => isOwn(row) && accepts!(row),
    columns: columnsOf(
      [orders.columns],
      orders.columns.map((column) => ({ ...column, ...hidesAccount(column) })),
    ),
    ...{ filters: ['stock', 'instrOrderStatus'], actions: [] },
  };
}

const options = new Set<string>([stkType_const.ggrgoqq, stkType_const.ggrguqq]);
const exchanges = new Set<string>([marketType.sh, marketType.sz]);
const shown: readonly string[] = [
  ...[F.FN_ORDERTIME_S, F.FN_STKCODE, F.FN_STKNAME, F.FN_BSFLAG_S, F.FN_ORDERPRICE_S, F.FN_ORDERQTY],
  ...[F.FN_MATCHQTY, F.FN_ORDERSTATUS_S, F.FN_ORDERSNO],
];

/** Those that rest at the exchange, the latest first. */
export function openOrders(host: FastListHost): ListDescription {
  const { columns, counts: _counts, totals: _totals, exportName: _name, ...orders } = accountOrders(host);
  const canCancel = isCancellable(host);
  const isOwn = isOf(host);
  return {
    ...orders,
    name: `${host.id}Instr`,
    accepts: (row) => isOwn(row) && canCancel(row),
    columns: columns.filter(({ title }) => shown.includes(title)),
    ...{ filters: [], empty: '没有可撤的委托' },
  };
}

export function isCancellable(host: Pick<FastListHost, 'instruction' | 'canCancel'>): RowTest {
  return (row) => {
    const [market, code, kind] = [F.FN_MARKET, F.FN_STKCODE, F.FN_STKTYPE].map((field) => textOf(row[field]));
    const instr = host.instruction(row[F.FN_INSTRKID]);
    return (
      cancellableOrderStatuses.has(textOf(row[F.FN_ORDERSTATUS])) &&
      exchanges.has(market!) &&
      !isFtMarket(market!) &&
      code !== '000000' &&
      !options.has(kind!) &&
      textOf(row[F.FN_CACELFLAG]) !== 'T' &&
      instr !== undefined &&
      host.canCancel(instr)
    );
  };
}

const hidesAccount = ({ title }: { title: string }) => (title === F.FN_FUNDNAME_PROJECTNAME ? { hide: true } : {});
