import { CacheStore, User, vaildNextFlow } from '@ob/renderer';
import {
  type Account,
  ALL_BSFLAG,
  ALL_MARKET,
  bsFlagConst,
  Constants,
  canTrade,
  type EtfBasketOrder,
  type EtfOrder,
  getStkid,
  type InstrOperation,
  instrOperations,
  isFrozen,
  LangUtil,
  moneyForBuying,
  opTypeConst,
  type RowOutcome,
  raceTimeout,
  SAME_PRESS,
  type SilencedQuestion,
  sub,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { isHasPopup, tellOutcomes, tellWhile, toast } from '@ob/ui';
import type { BasketValues } from '../../baskets/common/basket-choice';
import { type BasketLine, basketLines, basketRequest, sendLines } from '../../baskets/common/basket-request';
import type { ComplianceAnswer } from '../../confirm-popups/common/compliance';
import type { PopupConfig } from '../../confirm-popups/common/popup-config';
import { isSilenced } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import type { ConfirmationRequest } from '../../confirm-popups/page/open-confirmation';
import { askedIn, orderHost, sendOrderBy, withoutCompliance } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { activationGuide, type TradeAccount } from '../../order-entry/common/account-ticks';
import { fundIssueRequest } from '../../order-entry/common/fund-request';
import { withOneQuantity } from '../../order-entry/page/fund-desk';
import { rateRemark } from '../../rules/common/order-remarks';
import { outsideRequests } from '../../rules/common/order-request';
import { getSDK } from '../../rules/common/order-sdk';
import { SamePress } from '../../rules/common/same-press';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { cancelAtOnce, cancelWithConfirm } from '../../workflow/page/cancel-instructions';
import { chaseWithConfirm } from '../../workflow/page/chase-instructions';
import { makeUpWithConfirm } from '../../workflow/page/issue-orders';
import {
  basketFault,
  basketShares,
  inputOf,
  instructionsOf,
  issueInput,
  moneyIn,
  noted,
  noteOf,
  replacedNote,
  underWayNote,
} from '../common/arbitrage-orders';
import { Refusal, STALE } from '../common/arbitrage-wishes';

// What the page of ETF arbitrage wishes for is asked about and sent by this window, as its own orders are.

const { etfDoStock, etfStockDoMinstrOrder, etfArbitrageFund } = Config.pageConf;
const { minstr, fund } = orderRulesRegistry;
const cache = tradeCacheStore;

/** After so long the prices that the user saw say little of the market. */
const OLD = 30_000;

type Left = () => void;
type Listed = { readonly market: string; readonly stkcode: string };

type Silence = (question: SilencedQuestion) => void;

/** Whether the user wants this question is a setting of the page, which says so with each order. */
function askedAs(entry: PopupConfig, order: EtfOrder, silence: Silence): PopupConfig {
  let isSilent = order['noLongerRemind'] === true;
  return {
    ...entry,
    hasRemind: true,
    settingHandler: {
      getVal: () => ({ noLongerRemind: isSilent }),
      save(_popupKey, field, value) {
        if (field !== 'noLongerRemind') return;
        isSilent = value === true;
        silence({ opType: textOf(order['opType']), noLongerRemind: isSilent });
      },
    },
  };
}

/** Whoever reads for long is told that the prices are old by now, and means them when he presses again. */
function whilePricesHold(pressed: number): Pick<ConfirmationRequest, 'allows'> {
  let seenAt = pressed;
  return {
    async allows() {
      const age = systemClock.passed() - seenAt;
      if (age < OLD) return true;
      seenAt = systemClock.passed();
      const content = `价格是${Math.round(age / 1000)}秒前的行情，仍要按此价格下单请再次确认`;
      toast({ type: 'warning', content, duration: 8000 });
      return false;
    },
  };
}

/** What else was asked before the confirmation may have stood there for minutes, and some orders are confirmed by nobody. */
function refuseOld(pressed: number): void {
  const age = systemClock.passed() - pressed;
  if (age >= OLD) throw new Refusal(`价格是${Math.round(age / 1000)}秒前的行情，未下单，请重新操作`);
}

/** Its questions take time, too. Where no confirmation follows, nobody is asked whether he still means the prices. */
async function complianceOf(rows: readonly TradeRow[], entry: PopupConfig, pressed: number) {
  const answer = await orderHost.checkCompliance(rows);
  if (isSilenced(entry) && !answer.isCancelOrder) refuseOld(pressed);
  return answer;
}

function accountOf(projectid: unknown): Account {
  const asset = cache.asset(projectid);
  if (!asset) throw new Refusal('请选择交易账户');
  const trader = { isAgency: User.isFreeAccoutUser() };
  if (!canTrade(asset, trader)) throw new Refusal(activationGuide([asset as TradeAccount], trader).join('，'));
  if (isFrozen(asset)) throw new Refusal('该账户已冻结，请选择其他账户');
  return asset as Account;
}

/**
 * What the firm is asked before the user is. He hears what he waits for; and after so long neither a question comes nor an
 * order goes out that he doesn't expect any more.
 */
function asked<T>(caption: string, asking: Promise<T>): Promise<T> {
  const waiting = raceTimeout(asking, STALE, (): never => {
    throw new Refusal('行情和证券信息查询超时，未下单，请稍后重新操作');
  });
  tellWhile(`${caption}：正在查询行情和证券信息…`, waiting);
  return waiting;
}

/** The window may have come across none of them yet. */
const load = (stocks: readonly Listed[]): Promise<unknown> => CacheStore.getStocksAsync(stocks);

async function mayGoOn({ projectid }: Account, bsflag: unknown, market: unknown): Promise<boolean> {
  return vaildNextFlow([{ projectid }], bsflag, market);
}

const told = (caption: string, outcomes: readonly RowOutcome[]): readonly RowOutcome[] => {
  tellOutcomes(caption, outcomes);
  return outcomes;
};

/** One security, at the price that was typed or clicked. */
export async function orderStock(order: EtfOrder, left: Left, silence: Silence): Promise<readonly RowOutcome[]> {
  const pressed = systemClock.passed();
  const { market, stkcode, bsflag } = order;
  const asset = accountOf(order.projectid);
  // its limits and last price are what the rules hold the order against
  const quote = tradeRequestService.queryQuote([{ market, stkcode }]).catch(() => []);
  // who borrows reads how much he can
  const pledge = bsflag === bsFlagConst.ZHG && orderRulesRegistry.bond.pledge.load();
  const [, [latest]] = await asked('下单', Promise.all([load([order]), quote, pledge]));
  const security = cache.stock(market, stkcode);
  const about = { market, stktype: security?.stktype ?? '', stkBlock: Object(security)['stkblock'], bsflag };
  const rules = getSDK(orderRulesRegistry, cache, { ...about, projectid: asset.projectid })?.sdk;
  if (!security || !rules) throw new Refusal('请输入正确的代码');
  const input = inputOf(cache, order, asset, latest);
  const { result, shouldDoOrder, errMsg } = rules.validate(input);
  if (!result && !shouldDoOrder) throw new Refusal(errMsg);
  const datas = rules.calcOrderData(input);
  if (!(await mayGoOn(asset, bsflag, market))) return [];
  refuseOld(pressed);
  const entry = askedAs(etfDoStock, order, silence);
  const send = sendOrderBy({
    ...{ entry, confirm: askedIn(entry, whilePricesHold(pressed)) },
    checkCompliance: (rows) => complianceOf(rows, entry, pressed),
    requestOf: (row, wishes) => outsideRequests([row], { ...wishes, etf: noteOf(order) })[0]!,
    send: (request) => rules.instrOrderMulti(request),
    sent() {},
  });
  return told('下单', await send({ datas }, { businessType: 'etf_arbitrage', tips: errMsg, left }));
}

/** All constituents in one instruction. */
export async function orderBasket(order: EtfBasketOrder, left: Left): Promise<readonly RowOutcome[]> {
  const pressed = systemClock.passed();
  const asset = accountOf(order.projectid);
  const isBuy = order.side === 'buy';
  const caption = isBuy ? '买入篮子' : '卖出篮子';
  await asked(caption, load(order.rows));
  const fault = basketFault(cache, order);
  if (fault) throw new Refusal(fault);
  const shares = basketShares(cache, order, asset);
  const lacking = isBuy ? sub(moneyIn(shares), moneyForBuying(asset)) : 0;
  const [first, ...others] = shares;
  const rows = lacking > 0 ? [{ ...first, lacking }, ...others] : shares;
  const { market, etfcode: stkcode, count } = order;
  const name = textOf(Object(cache.stock(market, stkcode))['name']);
  const values = {
    ...{ opType: isBuy ? opTypeConst.Buy : opTypeConst.Sale, num: count, numType: '1', templetType: 'etf' },
    ...{ stock: { market, stkcode, name, data: {} }, hasPlan: false, plan: '' },
  } as BasketValues;
  // as a whole it goes to one person, whatever is in it
  if (!(await mayGoOn(asset, ALL_BSFLAG, ALL_MARKET))) return [];
  refuseOld(pressed);
  let risks: readonly ComplianceAnswer[] = [];
  const topInfo = [
    [
      { label: 'ETF', value: `${name} ${stkcode}` },
      { label: '篮子数', value: textOf(count) },
    ],
  ];
  const send = sendOrderBy({
    ...{
      entry: etfStockDoMinstrOrder,
      confirm: askedIn(etfStockDoMinstrOrder, { topInfo, ...whilePricesHold(pressed) }),
    },
    isSigned: (_lines, businessType) => orderHost.isSigned!(rows, businessType),
    async checkCompliance() {
      const { isCancelOrder, riskData } = await complianceOf(rows, etfStockDoMinstrOrder, pressed);
      risks = riskData;
      return { isCancelOrder, riskData: [] };
    },
    trace: () => orderHost.trace(risks),
    requestOf(line, wishes) {
      const request = basketRequest(minstr, line as BasketLine, { values, risks }, wishes);
      const datas = request.datas?.map((row) => ({ ...row, ori_paramvalue: noted(row['ori_paramvalue'], order) }));
      return { ...request, datas };
    },
    send: (request) => minstr.instrOrderMulti(request),
    sendRows: sendLines,
    sent() {},
  });
  const datas = basketLines(minstr, rows, values);
  const unrated = order.rows.map((row) => rateRemark(cache, row.market)).find(Boolean);
  const tips = [unrated, underWayNote(cache.placedInstrs(), order)].filter(Boolean).join('；');
  return told(caption, await send({ datas }, { businessType: 'etf_arbitrage', tips, left }));
}

/** The issuer makes shares of the ETF for its basket, or gives the basket back. */
export async function orderEtf(order: EtfBasketOrder, left: Left): Promise<readonly RowOutcome[]> {
  const asset = accountOf(order.projectid);
  const { market, ofcode, etfcode: stkcode } = order;
  const caption = order.side === 'buy' ? '申购' : '赎回';
  const asking = load([{ market, stkcode }]).then(() =>
    tradeRequestService.queryETFDetail({ market, stkcode, chaneltype: order['chaneltype'] }),
  );
  const details = await asked(caption, asking);
  const parts = details.filter((row) => getStkid(row) && row['stkcode'] !== Constants.ETFSpecial.REDEMPTION_CASH);
  const input = issueInput(cache, { ...order, ofcode }, asset, parts);
  const { result, shouldDoOrder, errMsg } = fund.redemption.validate(input);
  if (!result && !shouldDoOrder) throw new Refusal(errMsg);
  const rows = fund.redemption.calcOrderData(input);
  if (!rows.length) throw new Refusal('请输入正确的数量');
  if (!(await mayGoOn(asset, input.bsflag, market))) return [];
  const send = sendOrderBy({
    ...{ ...withoutCompliance, entry: etfArbitrageFund, confirm: askedIn(withOneQuantity(etfArbitrageFund, rows)) },
    requestOf: (row, wishes) => fundIssueRequest({ ...row, tradeDeclare: noted(row['tradeDeclare'], order) }, wishes),
    send: (request) => fund.redemption.instrOrderMulti(request),
    sent() {},
  });
  const tips = [errMsg, replacedNote(cache, order, parts)].filter(Boolean).join('；');
  return told(caption, await send({ datas: rows }, { businessType: 'etf_arbitrage', tips, left }));
}

/** The page can't see that its first press is being asked about here. */
const presses = new SamePress(systemClock, SAME_PRESS);
const warn = (content: string) => toast({ type: 'warning', content, duration: 8000 });

/** What a make-up is checked for before it is asked about takes a moment: no other question comes in between. */
let making: object | undefined;

export async function operate({ operation, dataList, noLongerRemind, pressedAt }: InstrOperation): Promise<void> {
  const caption = instrOperations[operation];
  const age = typeof pressedAt === 'number' ? systemClock.now() - pressedAt : 0;
  if (age > STALE) return void warn(`交易窗口繁忙，${Math.round(age / 1000)}秒前的${caption}未执行，请重新操作`);
  const { instrs, missing } = instructionsOf(cache.getInstr(), dataList);
  if (presses.isAgain(JSON.stringify([operation, instrs.map(({ kid }) => kid)]))) return;
  // a cancel that nobody is asked about waits for nothing
  const isAsked = operation !== 'cancelInstr' || noLongerRemind !== true;
  if (isAsked && (making || isHasPopup()))
    return void warn(`交易窗口中还有未确认的操作，${caption}未执行，请先处理后再操作`);
  if (missing) warn(`${missing}条指令的记录尚未载入交易窗口，未${caption}，请稍后重试`);
  if (missing && !instrs.length) return;
  if (!isAsked) {
    const outcomes = await cancelAtOnce(instrs);
    // where there is nothing to cancel, that is said
    if (outcomes) tellOutcomes(LangUtil.Lang('撤单'), outcomes);
    else await cancelWithConfirm(instrs, 'etfCancelInstr');
    return;
  }
  if (operation === 'addInstr') await chaseWithConfirm(instrs);
  else if (operation === 'cancelInstr') await cancelWithConfirm(instrs, 'etfCancelInstr', true);
  else {
    const own = {};
    making = own;
    // what is on its way keeps nobody from a cancel: answers may take a minute
    const left = () => {
      if (making === own) making = undefined;
    };
    await makeUpWithConfirm(instrs, left).finally(left);
  }
}
