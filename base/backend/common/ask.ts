import { isRecord, type TradeRow } from '../../core/common/trade/row';
import { type LbmResult, unsentReason } from './calls';

/** What the firm says to a question. There are no rows when `errcode` tells of an error. */
export interface Told {
  errcode: number;
  errmsg: string;
  /** Of the first table. */
  data: TradeRow[];
  /** Of those behind it. */
  more: TradeRow[][];
}

/** Asks the firm something that changes nothing there. It never rejects. */
export type Ask = (funcid: number, params?: object) => Promise<Told>;

/** Why there is no answer, or why something wasn't done, as users are to read it; '' when all went well. */
export const answerFault = ({ errcode, errmsg }: Pick<Told, 'errcode' | 'errmsg'>): string =>
  errcode === 0 ? '' : errmsg || `错误码${errcode}`;

/** The rows of an answer. Throws what users are to read when there is none. */
export function answerRows(told: Pick<Told, 'errcode' | 'errmsg' | 'data'>): TradeRow[] {
  const fault = answerFault(told);
  if (fault) throw new Error(fault);
  return told.data;
}

export function toldOf({ jdata, errcode, errmsg, data }: LbmResult): Told {
  const tables = errcode === 0 ? (Array.isArray(data[0]) ? data : [data]) : [];
  const [first = [], ...more] = tables.map((rows) => (rows as unknown[]).filter(isRecord));
  return { errcode, errmsg: jdata?.isUnsent ? unsentReason(errmsg) : errmsg, data: first, more };
}
