/*
 * Turns condition orders into a list description and into the sentences that users read before
 * they act on one. The state tests at the top feed `fits`, which `whyNotNow` consults when an
 * order may have changed since it was shown. The small formatting helpers serve cells and
 * sentences alike, so both say the same of an order. `conditionOrderList` joins it all:
 * `conditionValues` turns fields into display text, the cell classes are then found from that
 * text, and sorting by times and numbers goes back to the raw fields. Exported sheets take another
 * path, through `conditionWordsOf`.
 */
import {
  accountNameOf,
  accountOrders,
  businessProps,
  CoProgressStatus,
  checkTPAMT,
  Dict,
  PBDicts as F,
  filterConditionFunc,
  formatIntToTime,
  instrSource,
  LimitUpFormulaType,
  type ListAction,
  type ListDescription,
  type ListSource,
  numberOf,
  PriceMode,
  type RowHost,
  type RowTest,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { type ConditionCommand, conditionWordsOf, getPriceTypeToGrid } from './condition-requests';
import { conditionColumns } from './condition-row';
import {
  type ConditionCache,
  conditionFlags,
  flagText,
  getPrice,
  getTransformBsflag,
  isBasket,
} from './condition-values';

// The firm's condition orders as a list.

const status = CoProgressStatus;
/**
 * As text, because the states it is compared with are strings, whatever form the record has.
 */
const stateOf = (order: TradeRow) => textOf(order[F.FN_CO_STRATEGY_STATUS]);
const isOneOf =
  (...states: readonly string[]) =>
  (order: TradeRow) =>
    states.includes(stateOf(order));
/** Nothing can come of it while it is being changed. */
export const isEditable = isOneOf(
  ...[status.created, status.stoped, status.expired, status.ended, status.invalid, status.abnormal_stoped],
);
/**
 * The states from which an order can be stopped.
 */
export const isWaiting = isOneOf(status.starting, status.started, status.running);
/**
 * Not the same set as `isEditable`: an expired, ended or invalid order can be edited but not
 * started as it is, and an unconfirmed one can be started but not edited.
 */
export const canStart = isOneOf(status.created, status.stoped, status.unconfirm);
export const isUnconfirmed = isOneOf(status.unconfirm);
/**
 * Names the states that forbid it, so any state not listed here counts as deletable. A running
 * order needn't be stopped first.
 */
export const canDelete = (order: TradeRow) =>
  !isOneOf(status.done, status.stoping, status.deleting, status.deleted)(order);

/**
 * The Record type demands a test for each command: a new one in `conditionCommands` doesn't
 * compile until it has its line here.
 */
export const fits: Readonly<Record<ConditionCommand, (order: TradeRow) => boolean>> = {
  ...{ active: canStart, stop: isWaiting, delete: canDelete },
};

/** What is ordered when, and what the firm remarks: after a dividend the price isn't right any more. */
const said = [
  ...['param_value', 'price_mode', 'price', 'price_type', 'offset', 'offsettype', 'bsflag', 'qty', 'amt'],
  ...['begin_time', 'end_time', 'valid_period', 'remark'],
];

/** Why that can't be done which its user wanted when the order was `shown` to him. "" when it can. */
export function whyNotNow(command: ConditionCommand, shown: TradeRow, now: TradeRow | undefined): string {
  // Has to come first: a deleted order fits no command either, and would be reported below as
  // merely changed in its state.
  if (!now || stateOf(now) === status.deleted) return '条件单已不存在';
  // Falsy unless the order is done and has an instruction number. A done order with number 0
  // therefore gets the general words about a changed state.
  const instr = stateOf(now) === status.done && numberOf(now[F.FN_CO_INSTR_SNO]);
  // who wanted to prevent it has an order to take back
  if (!fits[command](now)) return instr ? `条件单已触发，指令编号${instr}，请核对` : '条件单的状态已改变';
  // stopped or deleted it orders nothing, whatever it says by now
  const isChanged = command === 'active' && said.some((name) => textOf(shown[name]) !== textOf(now[name]));
  // With price 10 shown and 9 now, `active` is refused here, while `delete` of the same two rows
  // gets ''.
  return isChanged ? '条件单已变更，请核对后再启动' : '';
}

/** Limit-up trades have a page of their own. */
export const isConditionOrder = (order: TradeRow) =>
  stateOf(order) !== status.deleted && !(numberOf(order[F.FN_CO_STRATEGY_TYPE]) in LimitUpFormulaType);

/** What condition orders have placed. Instructions say so themselves; of their orders and trades only the source does. */
export const isPlacedByCondition: RowTest = (row) =>
  filterConditionFunc(row) || textOf(row?.[F.FN_INSTRSOURCE]) === instrSource.condition_order;

/**
 * Titles of columns that are computed rather than read from a field of the same name.
 * `conditionValues` fills the first four under these keys; the last one is drawn by the host's
 * `operation`.
 */
const ACCOUNT = '_account_name';
const TIMES = '_effect_time_interval';
const INSTR = '_instr_sno';
const CODE = '_code';
const OPERATION = 'operation';

/**
 * Spread into each column but the one for operations, which has no value to sort by.
 */
const own = { sortable: true } as const;
const columns: ListDescription['columns'] = [
  { title: OPERATION, label: '操作', width: 64, brief: true },
  { title: F.FN_CO_CREATE_TIME, label: '创建时间', width: 72, brief: true, ...own },
  { title: F.FN_CO_STRATEGY_STATUS, label: '策略状态', width: 72, brief: true, ...own },
  { title: F.FN_VALID_PERIOD, label: '有效时长', width: 72, brief: true, ...own },
  { title: TIMES, label: '生效时间段', width: 136, brief: true, ...own },
  { title: F.FN_CO_PARAM_VALUE, label: '触发条件', width: 176, brief: true, ...own },
  { title: ACCOUNT, label: '产品/账户', width: 150, brief: true, ...own },
  { title: F.FN_CO_INSTR_TYPE, label: '指令类型', width: 66, brief: true, ...own },
  { title: CODE, label: '代码', width: 66, brief: true, ...own },
  { title: F.FN_CO_STKNAME, label: '名称', width: 84, brief: true, ...own },
  { title: F.FN_CO_BSFLAG, label: '买卖方向', width: 72, brief: true, ...own },
  { title: F.FN_CO_PRICE_MODE, label: '价格模式', width: 66, ...own },
  { title: F.FN_CO_PRICE_TYPE, label: '价格类型', width: 100, ...own },
  { title: 'offsettype', label: '偏移量类型', width: 92, ...own },
  { title: 'offset', label: '偏移量', width: 72, ...own },
  { title: F.FN_CO_PRICE, label: '价格', width: 72, dataType: 'price', ...own },
  { title: F.FN_CO_QTY, label: '数量', width: 76, dataType: 'number', ...own },
  { title: F.FN_CO_AMT, label: '金额', width: 92, dataType: 'money', ...own },
  { title: F.FN_CO_UPDATE_TIME, label: '更新时间', width: 72, ...own },
  { title: F.FN_CO_LAST_TRIGGER_TIME, label: '触发时间', width: 72, ...own },
  { title: F.FN_CO_STRATEGY_SNO, label: '策略编号', width: 76, ...own },
  { title: F.FN_CO_LOCAL_TASK_NO, label: '外部策略编号', width: 96, ...own },
  { title: INSTR, label: '触发指令编号', width: 92, ...own },
  { title: F.FN_CO_REMARK, label: '备注', minWidth: 160, ...own },
];

/**
 * Times are numbers like 93000, which have lost the zero of their hour: padding makes that 093000
 * before it is formatted. Zero means no time and gives '', so midnight can't be shown.
 */
const time = (value: unknown) => (numberOf(value) ? formatIntToTime(textOf(value).padStart(6, '0'), false) : '');
/**
 * A code that the table doesn't have gives '', which leaves a cell blank and drops out of a
 * sentence.
 */
const names = (table: object, code: unknown) => (table as Readonly<Record<string, string>>)[textOf(code)] ?? '';
/**
 * An order that was never updated goes by its creation time. The cell and the sort key both use
 * this, so the order of rows agrees with what they show.
 */
const updated = (order: TradeRow) => numberOf(order[F.FN_CO_UPDATE_TIME]) || order[F.FN_CO_CREATE_TIME];
/** A limit follows nothing: what its code is called reads as if there were none. */
const priceTypeOf = (order: TradeRow) =>
  textOf(order[F.FN_CO_PRICE_MODE]) === PriceMode.LIMIT_PRICE ? '' : names(Dict.price_type, order[F.FN_CO_PRICE_TYPE]);
/**
 * Undefined unless the order follows a price, its offset isn't zero and the type of the offset is
 * known. Both offset columns and `conditionPrice` ask here, so they are filled or blank together.
 */
const offsetOf = (order: TradeRow) =>
  textOf(order[F.FN_CO_PRICE_MODE]) === PriceMode.FOLLOW_PRICE &&
  numberOf(order['offset']) &&
  names(Dict.ConditionOffsetTypeDict, order['offsettype'])
    ? getPriceTypeToGrid(order['offset'], order['offsettype'])
    : undefined;

/**
 * One time is enough to show an interval: with a begin of 93000 and no end the text stops after
 * the dash, since `time` gives '' for zero.
 */
export function effectTimes({ begin_time, end_time }: TradeRow): string {
  const [begin, end] = [begin_time, end_time].map(numberOf);
  return begin || end ? `${time(begin)}-${time(end)}` : '启动立即生效';
}

/** What an order goes out at when its moment comes, in words. */
export function conditionPrice(cache: ConditionCache, order: TradeRow): string {
  // An offset of -0.005 as a rate comes back as direction '-' and size '0.5%', joined below to
  // '-0.5%'. Without an offset both defaults are '' and nothing is added.
  const { direction = '', offset = '' } = offsetOf(order) ?? {};
  const mode = names(Dict.price_mode, order[F.FN_CO_PRICE_MODE]);
  // Parts that are blank leave no double space: a limit order at 10 has neither price type nor
  // offset and reads '限价 10'.
  return [mode, priceTypeOf(order), `${direction}${offset}`, textOf(getPrice(cache, order))].filter(Boolean).join(' ');
}

/** What is ordered, and when: what nobody reads off an account and a security. */
export function conditionTerms(cache: ConditionCache, order: TradeRow): string {
  const condition = textOf(order[F.FN_CO_PARAM_VALUE]);
  // False for any other condition, and then filtered out; no quantity is told in its place.
  const amount = checkTPAMT(condition) && `金额${textOf(order[F.FN_CO_AMT])}元`;
  return [amount, conditionPrice(cache, order), condition && `触发条件 ${condition}`].filter(Boolean).join(' ');
}

/**
 * Formatters by column title, bound to the cache for prices and to the host for account names.
 * What they return is meant for display, so a column that must sort by number needs its own entry
 * in `conditionOrderList`.
 */
export function conditionValues(cache: ConditionCache, host: Pick<RowHost, 'account'>): ListDescription['values'] {
  return {
    [F.FN_CO_CREATE_TIME]: (order) => time(order[F.FN_CO_CREATE_TIME]),
    [F.FN_CO_STRATEGY_STATUS]: (order) => names(Dict.CoProgressStatusToCn, stateOf(order)),
    [F.FN_VALID_PERIOD]: (order) => names(Dict.conditionOrderValidPeriod, order[F.FN_VALID_PERIOD]),
    [TIMES]: effectTimes,
    [ACCOUNT]: (order) => accountNameOf(host.account(order[F.FN_CO_PROJECTID])),
    [F.FN_CO_INSTR_TYPE]: (order) => names(Dict.conditionInstrType, order[F.FN_CO_INSTR_TYPE]),
    // A basket goes by its id, which also stands in for the stock code in the request that creates
    // it.
    [CODE]: (order) => (isBasket(order) ? order[F.FN_CO_STKID] : order[F.FN_STKCODE]),
    [F.FN_CO_BSFLAG]: (order) => flagText(order),
    [F.FN_CO_PRICE_MODE]: (order) => names(Dict.price_mode, order[F.FN_CO_PRICE_MODE]),
    [F.FN_CO_PRICE_TYPE]: priceTypeOf,
    offsettype: (order) => offsetOf(order)?.offsettype ?? '',
    offset: (order) => {
      const { direction = '', offset = '' } = offsetOf(order) ?? {};
      return `${direction}${offset}`;
    },
    [F.FN_CO_PRICE]: (order) => getPrice(cache, order),
    // Orders for an amount carry a quantity of 0, which is shown as blank.
    [F.FN_CO_QTY]: (order) => numberOf(order[F.FN_CO_QTY]) || '',
    // The condition decides, not whether the field is filled: an order by quantity may carry an
    // amount as well.
    [F.FN_CO_AMT]: (order) => (checkTPAMT(textOf(order[F.FN_CO_PARAM_VALUE])) ? order[F.FN_CO_AMT] : ''),
    [F.FN_CO_UPDATE_TIME]: (order) => time(updated(order)),
    [F.FN_CO_LAST_TRIGGER_TIME]: (order) => time(order[F.FN_CO_LAST_TRIGGER_TIME]),
    // Zero stands for no instruction yet.
    [INSTR]: (order) => numberOf(order[F.FN_CO_INSTR_SNO]) || '',
  };
}

/**
 * By state code. States that aren't listed, such as unconfirmed, come out white in
 * `conditionCellClass`.
 */
const colours: Readonly<Record<string, string>> = {
  ...{ [status.created]: 'label-error', [status.abnormal_stoped]: 'label-error' },
  ...{ [status.starting]: 'yellow1', [status.started]: 'yellow1', [status.running]: 'label-warn' },
  ...{ [status.stoped]: 'red', [status.stoping]: 'red', [status.deleting]: 'red' },
  ...{ [status.ended]: 'green', [status.done]: 'green', [status.expired]: 'gray', [status.invalid]: 'gray' },
};
/**
 * The dictionary turned round, from caption to code, because a cell's class is chosen when the row
 * holds captions already. Of two codes with the same caption the later one would win, so captions
 * should stay distinct wherever colours differ.
 */
const captionStates = Object.fromEntries(
  Object.entries(Dict.CoProgressStatusToCn as Readonly<Record<string, string>>).map(([code, text]) => [text, code]),
);
/**
 * Each flag is entered under both of its wordings, since the cell holds a text and no longer the
 * code.
 */
const flagColours = new Map(
  conditionFlags.flatMap((flag) =>
    [businessProps[flag]?.text, getTransformBsflag(flag)].map((text) => [text, businessProps[flag]?.color] as const),
  ),
);
const data = new Set<string>([F.FN_CO_PRICE, F.FN_CO_QTY, F.FN_CO_AMT]);

/** The row has what its columns show. */
export function conditionCellClass(field: string, row: TradeRow): string {
  // Two steps: the caption leads back to its code, and the code to its colour. The caption of
  // `status.done` thus gives 'green text-left'; an unknown caption becomes '' and ends up white.
  if (field === F.FN_CO_STRATEGY_STATUS)
    return `${colours[captionStates[textOf(row[field])] ?? ''] ?? 'white'} text-left`;
  // `||` and not `??`, so that an empty colour turns white as well as a missing one.
  if (field === F.FN_CO_BSFLAG) return `${flagColours.get(textOf(row[field])) || 'white'} text-left`;
  if (field === F.FN_CO_STKNAME || field === CODE) return 'yellow1 text-left';
  if (data.has(field)) return 'white data';
  return field === 'offset' ? 'white text-right' : 'white text-left';
}

/**
 * What a page supplies to show the list. The two optional methods decide whether it has operations
 * in its rows and whether its rows can be opened.
 */
export interface ConditionListHost extends RowHost {
  readonly cache: ConditionCache;
  readonly source: ListSource;
  readonly actions: readonly ListAction[];
  /** What can be done with one order, in its row. */
  operation?(order: TradeRow): object | undefined;
  /**
   * Without it the description has no `open` key at all.
   */
  open?(order: TradeRow): void;
}

export function conditionOrderList(host: ConditionListHost): ListDescription<SearchFilterKey> {
  // `operation` and `open` are passed on as bare functions, so a host can't rely on `this` inside
  // them.
  const { cache, source, actions, operation, open } = host;
  // The shared sort for accounts is kept under the common field name; here it is taken out and put
  // under this list's own title for that column.
  const { [F.FN_FUNDNAME_PROJECTNAME]: byAccount } = accountOrders(host);
  return {
    name: 'condition_order.orders',
    ...{ source, actions, columns, accepts: isConditionOrder, cellClass: conditionCellClass },
    values: conditionValues(cache, host),
    orders: {
      ...(byAccount && { [ACCOUNT]: byAccount }),
      // Compared as numbers, 93000 comes before 100000; as unpadded text it would come after.
      [F.FN_CO_CREATE_TIME]: (order) => numberOf(order[F.FN_CO_CREATE_TIME]),
      // Has to use the same fallback as the cell, or orders never updated would sort apart from
      // the time they show.
      [F.FN_CO_UPDATE_TIME]: (order) => numberOf(updated(order)),
      [F.FN_CO_LAST_TRIGGER_TIME]: (order) => numberOf(order[F.FN_CO_LAST_TRIGGER_TIME]),
      [INSTR]: (order) => numberOf(order[F.FN_CO_INSTR_SNO]),
    },
    ...(operation && { drawings: { [OPERATION]: operation } }),
    ...(open && { open }),
    filters: ['stFunds', 'conditionOrderStatus', 'conditionOrderInstrType', 'stock'],
    sort: { sortKey: F.FN_CO_STRATEGY_SNO, asc: false },
    empty: '没有条件单，可新建或从文件导入',
    exportName: '条件单',
  };
}

/** The sheet that can be imported again, and what it says of some orders. */
export const templateColumns = [...Object.keys(conditionColumns), 'local_task_no'].map((title) => ({
  title,
  label: title,
}));
/**
 * Keys are the headers of the sheet, the same that `templateColumns` has for titles, and each
 * value is looked up by the field that its header stands for. A rate stored as 0.005 is therefore
 * written as 0.5. `local_task_no` has no entry in `conditionColumns`, so it is added by hand in
 * both places.
 */
export function templateRow(order: TradeRow): TradeRow {
  const words: TradeRow = { ...conditionWordsOf(order) };
  return {
    ...Object.fromEntries(Object.entries(conditionColumns).map(([header, field]) => [header, words[field]])),
    local_task_no: words['local_task_no'],
  };
}
