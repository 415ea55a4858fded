import {
  accountOrders,
  adjustRepayment,
  agreedRates,
  type BusinessProps,
  bsFlagConst,
  businessProps,
  codeOrders,
  current_instr_oper_type_const,
  PBDicts as F,
  getInstrKeyID,
  instr_status_const,
  instrCellClass,
  instrColumnsWithAlgo,
  instrGroupValues,
  instrValues,
  isPartOfBasket,
  type ListDescription,
  nameOrder,
  numberOf,
  opTypeConst,
  quantityOfInstr,
  sortableColumnsOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { moneyBySide, type TodayListHost } from '../../lists/common/today-orders';
import type { Hand, HandOf } from './hands';

const columns = sortableColumnsOf(
  [instrColumnsWithAlgo],
  [
    { title: F.FN_INSTRSNO_S, label: '指令编号', width: 72, sortMapping: F.FN_INSTRSNO },
    { title: F.FN_DIRECTTIME_S, label: '下达时间', width: 82, minWidth: 80 },
    { title: F.FN_FUNDNAME_PROJECTNAME, width: 180, minWidth: 160 },
    { title: F.FN_STKCODE, width: 76, minWidth: 62 },
    { title: F.FN_STKNAME, width: 84, minWidth: 76 },
    { title: F.FN_BSFLAG_S, label: '方向', width: 92, minWidth: 70 },
    { title: F.FN_EX_CURRENT_INSTROPERTYPE_S, label: '操作', width: 60, minWidth: 48 },
    { title: F.FN_INSTRPRICE, dataType: 'price', dataTypeParam: undefined, width: 78, minWidth: 70 },
    { title: F.FN_INSTRQTY, width: 76, minWidth: 68 },
    { title: F.FN_ORDERQTY, label: '已委托', width: 70, hide: true },
    { title: F.FN_INSTRAMT, label: '金额', width: 112, minWidth: 88 },
    { title: F.FN_EX_INSTRSTATUS_S, width: 76, hide: true },
    { title: F.FN_REMARK, minWidth: 48 },
  ],
);
const placedBy = { title: F.FN_DIRECTOPERNAME, label: '下达人', width: 64, minWidth: 56, sortable: true };
export const answeredColumns = [...columns.slice(0, -1), placedBy, ...columns.slice(-1)];

const sideOf = (row: TradeRow) =>
  (businessProps as Readonly<Record<string, BusinessProps>>)[textOf(row[F.FN_BSFLAG])]?.opType;
const of = (side: string) => (row: TradeRow) => (sideOf(row) === side ? quantityOfInstr(row) : 0);
const { Order } = current_instr_oper_type_const;

const { AddOrder, Cancel } = current_instr_oper_type_const;
/** Somebody wants it back, or chased, and waits for an answer. */
const isTakenBack = (row: TradeRow) =>
  textOf(row[F.FN_EX_INSTRSTATUS]) === instr_status_const.NotExec &&
  [Cancel, AddOrder].some((type) => type === textOf(row[F.FN_EX_CURRENT_INSTROPERTYPE]));

/** The same for who carries them out: what he hasn't looked at stands out, and what can't be done. */
export function instructionsToExecute(
  host: TodayListHost,
  handOf: HandOf,
  hand: Hand,
  isRead: (kid: unknown) => boolean,
): ListDescription<SearchFilterKey> {
  const list = othersInstructions(host, handOf, hand);
  const isNew = (row: TradeRow) =>
    textOf(row[F.FN_EX_INSTRSTATUS]) === instr_status_const.NotExec && !isRead(row[F.FN_KID]);
  return {
    ...list,
    cellClass(field, row) {
      if (field === F.FN_EX_CURRENT_INSTROPERTYPE_S && isTakenBack(row)) return 'red text-left';
      if (field === F.FN_INSTRSNO_S && isNew(row)) return 'yellow is-new text-left';
      return list.cellClass!(field, row);
    },
  };
}

const empty: Readonly<Record<Hand, string>> = {
  waiting: '没有待处理的指令',
  passed: '今天还没有通过的指令',
  refused: '今天还没有拒绝的指令',
};

/** Money that is paid back has no quantity, which is less than none ordered. */
const quantityOrder = (field: string) => (row: TradeRow) =>
  row[F.FN_BSFLAG] === bsFlagConst.XJHK ? -1 : numberOf(row[field]) || 0;

/** Instructions that others placed, by what the user has to do with them. */
export function othersInstructions(host: TodayListHost, handOf: HandOf, hand: Hand): ListDescription<SearchFilterKey> {
  return {
    name: `instr.manage.${hand}`,
    source: host.source,
    accepts: (row) => handOf(row) === hand,
    columns: answeredColumns,
    values: instrValues(host),
    orders: {
      ...accountOrders(host),
      ...codeOrders(F.FN_BSFLAG, F.FN_STKCODE, F.FN_MARKET, F.FN_EX_INSTRSTATUS),
      [F.FN_STKNAME]: nameOrder(F.FN_STKNAME),
      ...Object.fromEntries([F.FN_INSTRQTY, F.FN_ORDERQTY].map((field) => [field, quantityOrder(field)])),
    },
    adjust: (row) => ({ ...adjustRepayment(row), ...agreedRates(row) }),
    cellClass(field, row) {
      if (field === F.FN_EX_CURRENT_INSTROPERTYPE_S) {
        return textOf(row[F.FN_EX_CURRENT_INSTROPERTYPE]) === Order ? 'gray text-left' : 'yellow text-left';
      }
      return field === F.FN_DIRECTOPERNAME ? 'gray text-left' : instrCellClass(field, row);
    },
    // they are of all businesses
    filters: ['funds', 'instrNo', 'stockAll'],
    sort: [F.FN_DIRECTTIME_S, F.FN_INSTRSNO_S].map((sortKey) => ({ sortKey, asc: false })),
    group: (row) => ({
      group: isPartOfBasket(row),
      id: getInstrKeyID(row),
    }),
    groupValues: instrGroupValues(host),
    sums: {
      ...Object.fromEntries(
        [F.FN_INSTRQTY, F.FN_INSTRAMT, F.FN_ORDERQTY, F.FN_MATCHQTY].map((field) => [
          field,
          (row: TradeRow) => row[field],
        ]),
      ),
      buyQty: of(opTypeConst.Buy),
      saleQty: of(opTypeConst.Sale),
      ...moneyBySide(host, F.FN_INSTRAMT),
    },
    totals: [
      { label: '总买入数量', sum: 'buyQty' },
      { label: '总买入金额', sum: 'buyMoney', awaited: 'unrated', decimals: 2, colour: 'up' },
      { label: '总卖出数量', sum: 'saleQty' },
      { label: '总卖出金额', sum: 'saleMoney', awaited: 'unrated', decimals: 2, colour: 'down' },
    ],
    actions: hand === 'waiting' ? host.actions : [],
    empty: empty[hand],
  };
}
