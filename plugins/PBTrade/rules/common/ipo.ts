/*
 * Turns each pair of account and issue into a subscription row, sends the rows as instructions
 * that can only buy, and decides which of them may still be cancelled. The quantity is the
 * smallest of what was asked, what the issue allows and what the account's limit or money allows,
 * depending on the market. Sending goes through the inherited method once the rows are cut down to
 * instruction columns.
 */
import {
  type Account,
  calcMinUtil,
  current_instr_oper_type_const,
  div,
  PBDicts as F,
  GSDT_DIRECTIONCTRL,
  instr_status_const,
  isConvertibleBond,
  isGroupRow,
  type LbmAnswer,
  marketType,
  numberOf,
  PriceMode,
  StockBlock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { inForce, select } from './instr-actions';
import { type InstrOrderRequest, instrRowOf } from './instr-requests';
import { InstrRules } from './instr-rules';
import type { OrderRow, SelectedAccount } from './order-form';
import { accountRemark } from './order-remarks';

// Subscriptions to new shares and bonds. How many shares an account may ask for follows from what it held before.

const SUBSCRIPTION = '0D';
const BEIJING_UNIT = 100;
const { NotApprove, NotExec, NotOrder, ExecComplete, OrderComplete } = instr_status_const;
/** What is ordered has reached its exchange, or is on the way there. */
const settled = new Set<string>([NotApprove, NotExec, NotOrder, ExecComplete, OrderComplete]);

export interface IssueRequest {
  readonly funds?: readonly SelectedAccount[];
  readonly stocks?: readonly TradeRow[];
}

export class IpoRules extends InstrRules {
  /** One row for each account and issue that comes to a quantity. */
  override calcOrderData({ funds = [], stocks = [] }: IssueRequest): OrderRow[] {
    return funds.flatMap(({ asset }) => {
      const remark = accountRemark(asset);
      return stocks.flatMap((issue) => {
        const qty = this.quantityOf(asset, issue);
        // A remark on the account doesn't drop the row; it overrides the empty remark of `rowOf`
        // and marks the row as an error.
        return qty > 0 ? [{ ...rowOf(asset, issue, qty), ...(remark && { isHasError: true, remark }) }] : [];
      });
    });
  }

  private quantityOf({ detail = {} }: Account, issue: TradeRow): number {
    const asked = numberOf(issue['applyqty']) || 0;
    const market = textOf(issue['market']);
    // Stands before the limits, so neither `applyqtymax` nor the account's limits cut a
    // convertible bond.
    if (isConvertibleBond(textOf(issue['stktype']))) return asked;
    const most = limitOf(issue['applyqtymax']);
    // Here the account's money counts instead of a limit of its own: 2555 at a price of 10 pays
    // for 255, which makes 200 in whole units. Without a price the quantity is 0, which also
    // avoids the division.
    if (market === marketType.NT) {
      const price = numberOf(issue['lowerprice']) || 0;
      const money = numberOf(detail[F.FN_T1INSASSETAVL]) || 0;
      return price ? Math.min(asked, calcMinUtil(div(money, price), BEIJING_UNIT), most) : 0;
    }
    const ofShanghai = this.isOfStar(issue) ? F.FN_EX_LIMIT_QTY_STI : F.FN_EX_LIMIT_QTY_SH;
    // A market that is neither Beijing nor Shanghai reads the Shenzhen limit. A limit of 0 leaves
    // nothing to ask for, while a missing one doesn't cap.
    return Math.min(asked, limitOf(detail[market === marketType.sh ? ofShanghai : F.FN_EX_LIMIT_QTY_SZ]), most);
  }

  private isOfStar(issue: TradeRow): boolean {
    const security = this.host.cache.stock(textOf(issue['market']), textOf(issue['stkcode']));
    // The issue's own block is asked only when the cache doesn't know the security; a plain false
    // from the cache stands.
    return security?.isSTI() ?? textOf(issue['stkblock']) === StockBlock.STI;
  }

  /** The user's own, of which something is open. What its exchange has is there to stay. */
  filterCancelData(instr: TradeRow): boolean {
    const isOpen = numberOf(instr[F.FN_INSTRQTY]) > (numberOf(instr[F.FN_MATCHQTY]) || 0);
    const isOwn = textOf(instr[F.FN_DIRECTOPERID]) === textOf(this.host.userId());
    const state = textOf(instr[F.FN_EX_INSTRSTATUS]);
    const isCancel = textOf(instr[F.FN_EX_CURRENT_INSTROPERTYPE]) === current_instr_oper_type_const.Cancel;
    const isOrdered = numberOf(instr[F.FN_ORDER_COUNTS]) > 0;
    const isInForce = inForce.has(textOf(instr[F.FN_INSTRSTKSTATUS]));
    // Once ordered, the state decides. Before that, all that stands in the way is a cancellation
    // already waiting for approval.
    return isInForce && isOpen && isOwn && (isOrdered ? !settled.has(state) : !(isCancel && state === NotApprove));
  }

  override calcCancelData({ datas }: { datas?: readonly TradeRow[] }): { filterData: TradeRow[] } {
    return { filterData: select(datas, (row) => this.filterCancelData(row)) };
  }

  override instrOrderMulti({ datas = [], params }: InstrOrderRequest): Promise<LbmAnswer[]> {
    // Sums of other rows are no orders and drop out. `instrRowOf` leaves out what is for the
    // screen, such as the remark and the name, and needs the parameters handed over separately.
    const rows = datas.filter((row) => !isGroupRow(row)).map((row) => instrRowOf(row, row['ori_paramvalue'] ?? {}));
    // The caller's `params` come last, so they can replace the direction.
    return super.instrOrderMulti({ datas: rows, params: { bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY, ...params } });
  }
}

/** One that isn't told is none. */
function limitOf(value: unknown): number {
  // Missing values are sorted out before the conversion, because a 0 made from one would forbid
  // the subscription instead of leaving it uncapped.
  const limit = value === undefined || value === null || value === '' ? Number.NaN : numberOf(value);
  return Number.isNaN(limit) ? Number.POSITIVE_INFINITY : limit;
}

function rowOf({ projectid }: Account, issue: TradeRow, qty: number): OrderRow {
  return {
    projectid,
    bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY,
    pricemode: PriceMode.LIMIT_PRICE,
    pricetype: '0',
    price: numberOf(issue['lowerprice']) || 0,
    qty,
    amt: 0,
    money: 0,
    market: textOf(issue['market']),
    stkcode: textOf(issue['stkcode']),
    hedgeflag: '0',
    bsflag: SUBSCRIPTION,
    stockname: issue['stkname'],
    stktype: issue['stktype'],
    remark: '',
  };
}
