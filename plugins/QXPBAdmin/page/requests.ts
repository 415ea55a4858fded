import { sendChange } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { questionFault, refusalOf } from '../forms/common/universal-query';
import { formDefinitionApi } from './admin-host';

// Questions and changes of pages that are written for one thing. They say themselves what went wrong, where it matters.

export interface Asked {
  readonly rows: readonly TradeRow[];
  /** Why there are no rows. A question that failed is no empty list: what it was for can't be saved. */
  readonly fault: string;
}

export async function askRows(funcid: number, params: TradeRow = {}): Promise<Asked> {
  const answer = await formDefinitionApi.callLBMAsync(funcid, params, { alertErr: false, isQuery: true });
  return { rows: answer.errcode ? [] : (answer.data as TradeRow[]), fault: questionFault(answer) };
}

export interface Changed {
  /** Why it wasn't done, or isn't known to be. */
  readonly refusal: string;
  /** What the firm says of it. */
  readonly errmsg: string;
}

export async function change(funcid: number, params: TradeRow, send = sendChange): Promise<Changed> {
  const answer = await send(funcid, params);
  // what is said of a success stands in the answer alone
  const told = textOf(answer.jdata?.errmsg);
  return { refusal: refusalOf(answer), errmsg: told || '操作成功' };
}
