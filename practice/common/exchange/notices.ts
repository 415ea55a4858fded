/*
 * Turns a change of an order into a notice once the order is filled or has failed; any other
 * change gives undefined. The status alone picks title, topic and subtype, and paidOf words the
 * price of a filled one.
 */
import { formatPercent } from '../../../base/core/common/format';
import { isAgreedAtRate, isRepoTrade } from '../../../base/core/common/trade/flags';
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { order_status_const as status } from '../../../base/core/common/vocabulary/codes';
import { PB_MSG } from '../../../base/core/common/vocabulary/function-ids';
import type { Change } from './rows';

const { MATCH, NOTICE_ORDER_FAILED } = PB_MSG.NOTICE_SUB_TYPE;

export interface Notice {
  topic: string;
  msubtype: string;
  projectid: number;
  row: TradeRow;
}

/** What the notice centre of everyone who trades the project says about a change; most say nothing. */
export function noticeOf({ topic, projectid, row }: Change): Notice | undefined {
  if (topic !== 'order') return undefined;
  const isWaste = row.orderstatus === status.wasteOrder;
  if (!isWaste && row.orderstatus !== status.complete) return undefined;
  const { directoperid, fundid, stkcode, stkname, market, bsflag, instrsno, orderqty, orderprice } = row;
  const title = isWaste ? '委托失败' : '委托全部成交';
  const remark = isWaste ? row.remark : `${stkname}成交${row.matchqty}，${paidOf(row)}`;
  // The row speaks in terms of an instruction, so the order's quantity goes out as instrqty and
  // its price as instrprice.
  const about = { directoperid, fundid, stkcode, stkname, market, bsflag, instrsno, instrqty: orderqty };
  return {
    topic: isWaste ? 'notice.instr' : 'notice.match',
    msubtype: isWaste ? NOTICE_ORDER_FAILED : MATCH,
    projectid,
    row: { ...about, instrprice: orderprice, title, remark },
  };
}

function paidOf({ bsflag, market, avg_matchprice: price }: TradeRow): string {
  // Asked first: such a price goes through formatPercent, while a repo's is already in percent, so
  // 1.85 reads 利率1.85%.
  if (isAgreedAtRate(textOf(bsflag), textOf(market))) return `利率${formatPercent(price, 3)}`;
  return isRepoTrade(textOf(bsflag)) ? `利率${price}%` : `均价${price}`;
}
