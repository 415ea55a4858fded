/*
 * Lets the back office list, add, edit, remove and stop requests and the intentions below them.
 * Input is read by wishOf and tested by wishFault and parentFault, or, for what exists already,
 * looked up by knownAdvice; after that the exchange makes the change. The checks give back a text,
 * and an empty one means that nothing is wrong. Every handler keeps to accounts that the session
 * trades.
 */
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { adviceStatus, PB_TradeRight } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { type Advice, adviceType } from '../../common/exchange/advices';
import { dealOf } from '../../common/exchange/deals';
import { type Call, type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { isGranted, letter, NO_RIGHT, trades } from './trade';

// What managers ask for in the back office: requests, and the intentions below them that traders work off.

type Asked = Call & { session: Session };

export const adviceHandlers: Handlers = {
  /** Requests, or the intentions of one. */
  [PB_LBM.QUERY_AGENT_TRADE]({ params, session }, { exchange }): Reply {
    // Intentions are found through their parent's number; for any other type undefined is passed
    // and the parent's number is ignored.
    const isOfRequest = numberOf(params['advicetype']) === adviceType.intention;
    const found = exchange.advices.of(isOfRequest ? numberOf(params['parentadvicesno']) : undefined);
    const own = found.filter(({ projectid }) => trades(session, projectid));
    const fundOf = (projectid: number) => exchange.accounts.get(projectid)!.project.fundid;
    return { sets: [own.map((one) => ({ ...exchange.advices.officeRow(one), fundid: fundOf(one.projectid) }))] };
  },

  /** What was instructed for an intention, which is named as the parent of these. */
  [PB_LBM.QUERY_AGNET_TRADE_INSTR]({ params, session }, { exchange }): Reply {
    const advice = exchange.advices.get(numberOf(params['parentadvicesno']));
    if (!advice || !trades(session, advice.projectid)) return refuse(-1, '交易意向不存在');
    return { sets: [exchange.advices.instrsOf(advice.advicesno)] };
  },

  [PB_LBM.ADD_AGENT_TRADE](call, firm): Reply {
    const { params, session } = call;
    // Whatever isn't marked as a request is treated as an intention and needs a parent.
    const isRequest = numberOf(params['advicetype']) === adviceType.request;
    const wish = wishOf(params);
    // When adding, this number names the parent request, not the new advice, whose number comes
    // from advise.
    const request = numberOf(params['advicesno']);
    // The parent is looked at after the wish itself has passed; parentFault relies on that for a
    // known bsflag.
    const fault = wishFault(wish, isRequest, call, firm) || (isRequest ? '' : parentFault(wish, request, firm));
    if (fault) return refuse(-1, fault);
    const by = { uid: session.user.uid, name: session.user.name };
    const advicesno = firm.exchange.advise({ ...wish, by, ...(isRequest ? { isRequest } : { request }) });
    return { sets: [[{ advicesno }]] };
  },

  [PB_LBM.EDIT_AGENT_TRADE](call, firm): Reply {
    const known = knownAdvice(call, firm);
    // A refusal is told from an advice by its errmsg, so Advice must not get a field of that name.
    if ('errmsg' in known) return known;
    const wish = wishOf(call.params);
    const { instructed } = firm.exchange.advices.progressOf(known);
    const isOther = (['projectid', 'market', 'stkcode'] as const).some((field) => wish[field] !== known[field]);
    // A request is in use once it has intentions, an intention once some of it has been
    // instructed.
    const isInUse = known.isRequest ? firm.exchange.advices.of(known.advicesno).length > 0 : instructed > 0;
    // The first fault counts. When in use, account, security and side are fixed, but bsflag may
    // change to another of the same side. The quantity can't drop below what was instructed: with
    // 300 instructed, 200 is refused and 300 passes.
    const fault =
      wishFault(wish, known.isRequest, call, firm) ||
      (isInUse &&
        (isOther || dealOf(wish.bsflag)?.side !== dealOf(known.bsflag)?.side) &&
        '已有下级明细，不能修改账户、证券和方向') ||
      (wish.qty < instructed && `数量不能少于已下达指令的数量${instructed}`);
    if (fault) return refuse(-1, fault);
    // The whole wish is written, not the differences, so a terminal must also send the fields that
    // stay the same.
    firm.exchange.changeAdvice(known.advicesno, wish);
    return { sets: [[{ advicesno: known.advicesno }]] };
  },

  [PB_LBM.REMOVE_AGENT_TRADE](call, firm): Reply {
    // `true` lets an advice that was stopped be removed as well.
    const known = knownAdvice(call, firm, true);
    if ('errmsg' in known) return known;
    const { advices } = firm.exchange;
    const below = known.isRequest ? advices.of(known.advicesno) : [known];
    // A single instruction under any of the intentions keeps the whole request from being removed.
    if (below.some(({ advicesno }) => advices.instrsOf(advicesno).length)) {
      return refuse(-1, '交易意向下存在交易指令明细，不允许进行删除');
    }
    // They get a status and aren't deleted here. For an intention, `below` is the advice itself,
    // so it stands in this list twice; endAll sorts that out.
    endAll([...below, known], adviceStatus.revoked, firm);
    return { sets: [[]] };
  },

  /** With a request all its intentions stop. What was instructed goes on. */
  [PB_LBM.STOP_AGENT_TRADE](call, firm): Reply {
    // Without the third argument, stopping something that has already ended is refused.
    const known = knownAdvice(call, firm);
    if ('errmsg' in known) return known;
    endAll([...(known.isRequest ? firm.exchange.advices.of(known.advicesno) : []), known], adviceStatus.stoped, firm);
    return { sets: [[]] };
  },
};

function endAll(advices: readonly Advice[], status: string, { exchange }: Firm): void {
  // The set drops an advice that is listed twice, and those already in the wanted status are
  // skipped, so neither causes a second change.
  for (const { advicesno, status: now } of new Set(advices)) {
    if (now !== status) exchange.changeAdvice(advicesno, { status });
  }
}

/**
 * Gives the parameters the field names that the exchange uses, such as qty for adviceqty, so that
 * adding and editing share the same checks.
 */
const wishOf = (params: TradeRow) => ({
  ...{ projectid: numberOf(params['projectid']), market: letter(params['market']), stkcode: textOf(params['stkcode']) },
  ...{ bsflag: textOf(params['bsflag']), name: textOf(params['advicename']), remark: textOf(params['remark']) },
  ...{ qty: numberOf(params['adviceqty']), price: numberOf(params['adviceprice']) },
  ...{ begin: numberOf(params['begindate']), deadline: numberOf(params['deadline']) },
});
type Wish = ReturnType<typeof wishOf>;

function wishFault(
  wish: Wish,
  isRequest: boolean | undefined,
  { session }: Asked,
  { exchange, securities }: Firm,
): string {
  // Rights come before all else, so a user without them learns nothing about the other fields.
  // Requests and intentions need different rights.
  const isGiven = trades(session, wish.projectid);
  const right = isRequest ? PB_TradeRight.agent_order : PB_TradeRight.intention_order;
  if (!isGiven || !isGranted(session, wish.projectid, right)) return NO_RIGHT;
  if (!wish.name) return 'advicename不能为空';
  if (!securities.get(wish.market, wish.stkcode)) return `证券不存在：${wish.stkcode}`;
  if (!dealOf(wish.bsflag)) return `bsflag有误：${wish.bsflag}`;
  // Written as a negation so that NaN is refused too; `qty <= 0` would let it pass.
  if (!(wish.qty > 0)) return 'adviceqty应大于0';
  // A deadline of 0 means none. Otherwise it can't lie before the beginning or before today,
  // whichever is later: with today at 105 and begin at 110, 108 is refused and 110 passes.
  if (wish.deadline && wish.deadline < Math.max(wish.begin, exchange.moment().date)) return '截止日期有误';
  return '';
}

function parentFault(wish: Wish, request: number, { exchange }: Firm): string {
  const parent = exchange.advices.get(request);
  // The parent must be a request, not another intention, and belong to the same account.
  if (!parent?.isRequest || parent.projectid !== wish.projectid) return '交易请求不存在';
  if (parent.status !== adviceStatus.normal) return '交易请求已停止';
  const isSame = parent.market === wish.market && parent.stkcode === wish.stkcode;
  // Sides are compared, not flags, so an intention may use another bsflag than its request if both
  // go the same way.
  return isSame && dealOf(parent.bsflag)?.side === dealOf(wish.bsflag)?.side ? '' : '交易意向与请求的证券或方向不符';
}

function knownAdvice(
  { params, session }: Asked,
  { exchange }: Firm,
  mayHaveEnded = false,
): Advice | (Reply & { errmsg: string }) {
  const advice = exchange.advices.get(numberOf(params['advicesno']));
  if (!advice || !trades(session, advice.projectid)) return { errno: -1, errmsg: '交易请求或意向不存在' };
  // What has ended is refused unless the caller allows it, as removal does.
  return mayHaveEnded || advice.status === adviceStatus.normal ? advice : { errno: -1, errmsg: '已停止，不能再操作' };
}
