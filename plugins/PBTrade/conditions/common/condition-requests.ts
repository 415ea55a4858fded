import {
  ALL_BSFLAG,
  ALL_MARKET,
  ConditionOffsetType,
  Constants,
  checkIsTPAMTOrTPDOWN,
  checkTPAMT,
  conditionOrderValidPeriod,
  Deci,
  Dict,
  numberOf,
  OriParamValue,
  PBDicts,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type ConditionRow, type ConditionWords, timesOf } from './condition-row';
import { isBasket, SINGLE } from './condition-values';

// What the firm is asked to do with condition orders, and how its records become what users write.

/** What is done with an order. The firm knows no others. */
export const conditionCommands = { create: 41001, active: 41002, stop: 41003, delete: 41004 } as const;
export type ConditionCommand = Exclude<keyof typeof conditionCommands, 'create'>;
/** No strategy at the upper limit. */
export const ORDINARY = 20001;

/** Who handles next what the order becomes, where the user chooses. */
export type NextOperator = (projectid: unknown, bsflag: unknown, market: unknown) => unknown;

/** An offset as the firm wants it: per cent as a fraction. */
export function getexPriceType(
  offset: unknown,
  offsettype: unknown,
  price_type: unknown,
): { offset: string; offsettype: string; offset_desc: string } {
  const value = new Deci(textOf(offset));
  if (!value.isFinite() || value.eq(0)) return { offset: '', offsettype: '', offset_desc: '' };
  const isRate = textOf(offsettype) !== ConditionOffsetType.num;
  const amount = `${value.gte(0) ? '+' : '-'}${value.abs()}${isRate ? '%' : '元'}`;
  const text = `${Dict.price_type[textOf(price_type)] ?? ''}(偏移${amount})`;
  return {
    offset: (isRate ? value.div(100) : value).toString(),
    offsettype: textOf(offsettype),
    offset_desc: OriParamValue.setVal('{}', OriParamValue.Module.TradePanel, { [PBDicts.FN_EX_PRICETYPE_S]: text }),
  };
}

/** Hong Kong's market by Shanghai is a number there, and no letter. */
const marketCodes: Readonly<Record<string, string | number>> = Constants.marketCodeCn;
const wireMarket = (market: string) => marketCodes[Constants.marketCode[market] ?? ''] ?? market;

/** A new order. `local_task_no` is the number that a file gave it. */
export function conditionCreation(row: ConditionRow, nextOperator: NextOperator, local_task_no = ''): TradeRow {
  const { projectid, fx_stkid, stkname, bsflag, market, condition, price_type } = row;
  const isByAmount = checkTPAMT(condition);
  const price_mode = row.price_mode || PriceMode.LIMIT_PRICE;
  const hasOffset = price_mode === PriceMode.FOLLOW_PRICE && !checkIsTPAMTOrTPDOWN(condition);
  const { begin, end } = timesOf(row.effect_time);
  const qty = isByAmount ? 0 : numberOf(row.qty);
  return {
    cmd: conditionCommands.create,
    strategy_info: {
      ...{ strategy_sno: 0, strategy_type: ORDINARY, begin_time: begin, end_time: end },
      ...{ param_value: condition, preinstr_flag: '1', instr_type: row.instr_type || SINGLE },
      valid_period: (row.valid_period || conditionOrderValidPeriod.once).charCodeAt(0),
      ...{ stkid: fx_stkid, stkname, bsflag, price_mode, price_type, price: numberOf(row.price) || 0, qty },
      ...{ amt: numberOf(row.amt) || 0, projectid: numberOf(projectid) },
      transferoperid: nextOf(nextOperator, row),
      ...getexPriceType(hasOffset ? row.offset_vol : '', row.offset_type, price_type),
      ...(local_task_no && { local_task_no }),
    },
    strategy_detail_record_list: [
      { stkid: fx_stkid, bsflag, market: wireMarket(market), stkcode: isBasket(row) ? fx_stkid : row.stkcode, qty },
    ],
  };
}

/** The same for one that is there. */
export function conditionChange(command: ConditionCommand, order: TradeRow, nextOperator: NextOperator): TradeRow {
  const { strategy_sno } = order;
  return {
    cmd: conditionCommands[command],
    strategy_info: { strategy_sno, transferoperid: nextOf(nextOperator, order) },
  };
}

/** A basket has no market of its own. */
const nextOf = (nextOperator: NextOperator, order: TradeRow) =>
  isBasket(order)
    ? nextOperator(order['projectid'], ALL_BSFLAG, ALL_MARKET)
    : nextOperator(order['projectid'], order['bsflag'], order['market']);

const padded = (time: unknown) => textOf(time).padStart(6, '0');

/** An order of the firm's records, as a sheet would have it. */
export function conditionWordsOf(order: TradeRow): ConditionWords & { readonly local_task_no: unknown } {
  const { param_value, begin_time, end_time, price_mode } = order;
  const condition = textOf(param_value);
  const isByAmount = checkTPAMT(condition);
  const isRate = textOf(order['offsettype']) === ConditionOffsetType.rate;
  const offset = textOf(order['offset']);
  const hasTimes = numberOf(begin_time) > 0 || numberOf(end_time) > 0;
  return {
    ...{ projectid: order['projectid'], instr_type: order['instr_type'], stkid: order['stkid'] },
    ...{ bsflag: order['bsflag'], price_mode, condition, valid_period: order['valid_period'] },
    price_type: textOf(price_mode) === PriceMode.LIMIT_PRICE ? '' : order['price_type'],
    offset_type: numberOf(offset) ? order['offsettype'] : '',
    offset_vol: numberOf(offset) ? (isRate ? new Deci(offset).mul(100).toString() : offset) : '',
    price: numberOf(order['price']) ? order['price'] : '',
    qty: isByAmount ? '' : order['qty'],
    effect_time: hasTimes ? `${padded(begin_time)}-${padded(end_time)}` : '',
    amt: isByAmount ? order['amt'] : '',
    local_task_no: order['local_task_no'],
  };
}

/** How far the price lies from what it follows, as lists show it. */
export function getPriceTypeToGrid(
  offset: unknown,
  offsettype: unknown,
): { direction: '+' | '-'; offsettype: string; offset: string } {
  const value = new Deci(textOf(offset));
  const isRate = textOf(offsettype) === ConditionOffsetType.rate;
  const size = (isRate ? value.mul(100) : value).abs();
  return {
    direction: value.gte(0) ? '+' : '-',
    offsettype: (Dict.ConditionOffsetTypeDict as Readonly<Record<string, string>>)[textOf(offsettype)] ?? '',
    offset: `${size}${isRate ? '%' : '元'}`,
  };
}
