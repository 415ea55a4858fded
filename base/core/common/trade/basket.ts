import { type Answer, errorOf, toDataset } from '../dataset';
import { add, div, sub, toFixed } from '../decimal';
import { PB_LBM } from '../vocabulary/function-ids';
import { PBDicts } from '../vocabulary/pbdicts';
import type { Security } from './cache';
import { calcMinUtil } from './quantities';
import { numberOf, type TradeRow, textOf } from './row';

// Turns holdings into a basket: an index of securities with weights or quantities, which the back end keeps under a
// name. Whether it worked is told to the caller and in the notice centre alike.

const { FN_MARKET, FN_RIGHT_RATE, FN_STKCODE, FN_STKHOLDQTY, FN_STKMKTVALUE } = PBDicts;

/** The kind of basket whose lines are shares of the whole. The others count securities. */
const BY_WEIGHT = '2';
const WEIGHT_PLACES = 4;

export interface BasketRequest {
  /** Holdings, one a security. */
  datas: readonly TradeRow[];
  /** "1" by quantity, "2" by weight, "3" by amount. */
  righttype: string;
  indexname?: string;
  /** The kind of instruction that the notice names. */
  instrType?: string;
}

export interface BasketServices {
  call(funcid: number, params: Record<string, unknown>): Promise<Answer>;
  /** The notice centre, which tells the user what came of a request. */
  sendMsgToNotice(request: BasketRequest, answer: Answer): void;
  stock(market: string, stkcode: string): Promise<Pick<Security, 'buyunit' | 'minbuyqty'> | undefined>;
}

/** Gives the back end's answer. A failed one rejects the promise, as it stands. */
export async function exportBasket(request: BasketRequest, services: BasketServices): Promise<Answer> {
  const lines = await calcExportBasketRightOrQty(request.datas, request.righttype, services.stock);
  const answer = await services.call(PB_LBM.BATCH_CREATE_INDEX_INFO, createIndexInfoParams(lines, request));
  services.sendMsgToNotice(request, answer);
  if (errorOf(answer)) throw answer;
  return answer;
}

/** The basket's lines in the order of the holdings: weights that add up to 1, or whole trading units. */
export async function calcExportBasketRightOrQty(
  rows: readonly TradeRow[],
  righttype: string,
  stock: BasketServices['stock'],
): Promise<TradeRow[]> {
  const line = (row: TradeRow, weight: unknown, qty: number) => ({
    [FN_MARKET]: row[FN_MARKET],
    [FN_STKCODE]: row[FN_STKCODE],
    [FN_RIGHT_RATE]: weight,
    [FN_STKHOLDQTY]: qty,
  });
  if (righttype === BY_WEIGHT) {
    const weights = weightsOf(rows.map((row) => numberOf(row[FN_STKMKTVALUE]) || 0));
    return rows.map((row, index) => line(row, weights[index], 0));
  }
  return Promise.all(
    rows.map(async (row) => {
      const security = await stock(textOf(row[FN_MARKET]), textOf(row[FN_STKCODE]));
      return line(row, 0, calcMinUtil(numberOf(row[FN_STKHOLDQTY]), security?.buyunit, security?.minbuyqty));
    }),
  );
}

/**
 * Each value's share, rounded, and the last one what the others leave. Over many securities the rounding can add up to
 * more than the last one has; then the largest gives what is too much, for no basket holds less than nothing.
 */
function weightsOf(values: number[]): (string | number)[] {
  const total = add(0, ...values);
  const share = (value: number) => div(value, total) || 0;
  if (values.length <= 1) return values.map(share);

  const weights = values.slice(0, -1).map((value) => toFixed(share(value), WEIGHT_PLACES));
  const others = add(0, ...weights);
  const rest = others === 0 && share(values.at(-1)!) === 0 ? 0 : sub(1, others);
  if (rest < 0) {
    const largest = weights.reduce((best, weight, index) => (Number(weight) > Number(weights[best]) ? index : best), 0);
    weights[largest] = toFixed(add(weights[largest], rest), WEIGHT_PLACES);
  }
  return [...weights, toFixed(Math.max(0, rest), WEIGHT_PLACES)];
}

export function createIndexInfoParams(lines: readonly TradeRow[], request: BasketRequest): Record<string, unknown> {
  const { indexname, righttype } = request;
  const rows = lines.map((line) => [
    line[FN_STKCODE],
    line[FN_MARKET],
    '0',
    line[FN_RIGHT_RATE],
    line[FN_STKHOLDQTY],
    '',
  ]);
  const indexstk = toDataset(['stkcode', 'market', 'reptype', 'rightrate', 'qty', 'remark'], rows);
  // the back end keeps names in GBK
  return { indexname, righttype, remark: '', indexstk, ...(indexname ? { utf2gbk: 'indexname' } : {}) };
}
