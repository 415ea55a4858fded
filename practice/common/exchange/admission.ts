/*
 * Decides whether an instruction line may be placed, and at which quantity and price. `refusal`
 * sends transfers, put-backs, locks, pledges, paid allotments and repayments to checks of their
 * own, and the rest to `examine`. That one stops at the first reason against the line, or hands
 * back what it worked out. Its order matters: the price comes first, as a line that names only an
 * amount gets its quantity from it, and money and holdings can be weighed only with both.
 */
import { div } from '../../../base/core/common/decimal';
import { isStockOptionStkType } from '../../../base/core/common/trade/security-kinds';
import {
  accountBusiFlag,
  ConditionOffsetType,
  PriceMode,
  PriceType,
  avlcheckflag as unchecked,
} from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { algorithmRefusal, isAlgorithmic } from '../algorithms';
import { algorithmsOf, cardsOf } from '../base-info/accounts';
import { ISSUE_PRICE, offerOf } from '../funds';
import { momentAt } from '../moment';
import { type Security, toTick } from '../securities';
import type { Project } from '../seed-projects';
import type { Account } from './account';
import { allotmentRefusal, isAllotmentPaid } from './allotments';
import type { Books, ExchangeHost } from './books';
import { isLocking } from './covers';
import { type Deal, dealOf, isExercise, isOfHolding, isOfIssuer, isOptionFlag, isRepayment } from './deals';
import { fundRefusal, lackingShares } from './fund-shares';
import { futuresRefusal } from './futures';
import { pick } from './instr-notes';
import { makeUpRefusal } from './make-ups';
import { isPledge, pledgeRefusal } from './pledges';
import { isProtected } from './pricing';
import { isPutBack, putBackRefusal } from './put-backs';
import type { InstrLine, PriceChoice } from './rows';
import { heldFor } from './standard-bonds';
import { subscriptionRefusal } from './subscriptions';
import { isTransfer, transferRefusal } from './transfers';
import { passwordRefusal } from './voting-passwords';

// What the firm takes, and why it refuses the rest.

export interface Asked {
  line: InstrLine;
  project: Project;
  security: Security;
  /** As YYYYMMDD. */
  today: string;
}

/** What each kind of business asks for besides. The first answer that isn't empty refuses the line. */
const businesses: readonly ((asked: Asked) => string)[] = [optionRefusal, futuresRefusal, fundRefusal, passwordRefusal];

/**
 * Keeps no state of its own: answers come from the books, the prices and the clock at the moment
 * of the call, so a line that passed once may be refused later.
 */
export class Admission {
  constructor(
    private readonly host: Pick<ExchangeHost, 'clock' | 'prices' | 'securities'>,
    private readonly books: Pick<Books, 'accounts' | 'advices' | 'credit' | 'covers' | 'instrs' | 'instrOf'>,
  ) {}

  /** Why a line can't be placed, or ''. */
  refusal(line: InstrLine): string {
    // The kinds that branch off here never reach `examine`, so its checks of frozen accounts,
    // suspended securities or money hold for them only where their own functions make them.
    if (isTransfer(line.bsflag)) {
      const { accounts } = this.books;
      const { securities } = this.host;
      const to = accounts.get(Number(line.more['targetprojectid']));
      return transferRefusal(line, accounts.get(line.projectid), to, securities.get(line.market, line.stkcode));
    }
    if (isPutBack(line.bsflag)) {
      return putBackRefusal(line, this.books.accounts.get(line.projectid), this.host.securities);
    }
    if (isLocking(line.bsflag)) return this.books.covers.lockRefusal(line);
    // The account and the security are handed on unchecked and may be undefined: `refusalOf` has
    // to answer for that.
    if (isPledge(line.bsflag) || isAllotmentPaid(line.bsflag)) {
      const security = this.host.securities.get(line.market, line.stkcode);
      const refusalOf = isPledge(line.bsflag) ? pledgeRefusal : allotmentRefusal;
      return refusalOf(line, this.books.accounts.get(line.projectid), security);
    }
    // `examine` leaves `error` undefined when a line passes; callers here expect ''.
    return isRepayment(line.bsflag) ? this.repaymentRefusal(line) : (this.examine(line).error ?? '');
  }

  /** A line may say how much money it is for. */
  qtyOf(
    { qty, amount, more, ...line }: InstrLine,
    account: Account,
    security: Security,
    deal: Deal,
    price = this.priceOf(security, deal, { ...line, ...pick(more, 'pricetype', 'offset', 'offsettype') }),
  ): number {
    // Rounds down to whole units, so the amount isn't exceeded: 10000 at a price of 3 with a unit
    // of 100 gives 33 units, or 3300. A fund counts in ones, after `valueFor` has taken out the
    // fee.
    const unit = deal.kind === 'fund' ? 1 : security.unit;
    // A quantity that is named wins over the amount. Without a price above 0 the result is 0,
    // which `examine` refuses.
    return qty || (price > 0 ? Math.floor(div(account.valueFor(deal, amount), price, unit)) * unit : 0);
  }

  /** What a line comes to, or why it is refused. */
  examine(line: InstrLine) {
    const refuse = (error: string) => ({ error });
    const { securities, clock } = this.host;
    const { accounts, advices, credit, covers } = this.books;
    const account = accounts.get(line.projectid);
    if (!account) return refuse('资产单元不存在');
    const { project } = account;
    if (!project.isActive) return refuse('资产单元未激活');
    if (project.isFrozen) return refuse('资产单元已冻结');
    const security = securities.get(line.market, line.stkcode);
    if (!security) return refuse('证券代码不存在');
    if (security.isSuspended) return refuse('证券已停牌');
    const { bsflag, market, more, madeUp } = line;
    const deal = dealOf(bsflag);
    if (!deal) return refuse('业务类别不支持');
    // Kept as text, because expiry days are compared with it as strings.
    const today = String(momentAt(clock.now()).date);
    for (const refusalOf of businesses) {
      const unfit = refusalOf({ line, project, security, today });
      if (unfit) return refuse(unfit);
    }
    const unissued = subscriptionRefusal(line, account, security, this.books.instrs.values());
    if (unissued) return refuse(unissued);
    // Without a card `keysOf` falls back to the main one of the market, so only a card that is
    // named needs checking.
    const card = more['secuid'];
    if (card && !cardsOf(project, market).includes(String(card))) return refuse('股东卡不存在或不属于该市场');
    const isDone = madeUp && makeUpRefusal(this.books.instrOf(madeUp.instrsno, madeUp.stkid), line);
    if (isDone) return refuse(isDone);
    const unfit = algorithmRefusal(more, clock.now());
    if (unfit) return refuse(unfit);
    const isOpen = !isAlgorithmic(more) || algorithmsOf(project).includes(String(more.strategy_id));
    if (!isOpen) return refuse('资产单元没有该算法的权限');
    // An exercise is reckoned at the strike, whatever price the line names. For other flags this
    // is false, and `priceOf` decides.
    const strike = isExercise(bsflag) && security.contract?.strike;
    const price =
      strike || this.priceOf(security, deal, { ...line, ...pick(more, 'pricetype', 'offset', 'offsettype') });
    const qty = this.qtyOf(line, account, security, deal, price);
    // Written as a negation so that NaN is refused too, which `qty <= 0` would let through.
    if (!(qty > 0)) return refuse('指令数量必须大于0');
    const unwanted = advices.refusal(line, qty, price);
    if (unwanted) return refuse(unwanted);
    const { loan } = account;
    const wish = { bsflag, qty, price, available: account.available, loan, compact_id_str: more['compact_id_str'] };
    const barred = credit.refusal(project, security, wish);
    if (barred) return refuse(barred);
    // Closing trades are left out, so an odd rest can still be sold: with a unit of 100, buying
    // 250 is refused here and selling 250 isn't.
    const isWhole = deal.kind === 'repo' || (deal.kind === 'trade' && deal.opens);
    if (isWhole && (qty < security.minimum || qty % security.unit)) {
      return refuse(`数量须不少于${security.minimum}，且为${security.unit}的整数倍`);
    }
    // `costOf` includes fees, and a cost equal to the available money still passes.
    const isPoor = deal.opens && account.costOf(deal, security, qty, price) > account.available;
    const isInMarket = deal.kind === 'trade' || deal.kind === 'repo';
    // A line may waive the check of money, of holdings, or both, but only for trades and repos.
    // What it lacks then shows in `isCovered`.
    const mayLack = (flag: string) => isInMarket && [flag, unchecked.noCheckAllEnable].includes(line.unchecked ?? '');
    if (isPoor && !mayLack(unchecked.noCheckEnable)) return refuse('可用资金不足');
    const isLacking =
      deal.kind === 'fund' && lackingShares(securities, account, security, { bsflag, qty, way: more['chaneltype'] });
    if (isLacking) return refuse(isLacking);
    const uncovered = bsflag === bsFlagConst.GGQQBK && covers.refusal(project, security, qty);
    if (uncovered) return refuse(uncovered);
    // Written lots count against bought ones: with 10 bought and 4 written, 6 can be exercised and
    // 7 are refused.
    if (isExercise(bsflag) && account.exercisable(security) < qty) return refuse('行权数量超过对冲后持仓数量');
    const { schemeid = 0 } = line;
    if (schemeid && !account.schemes.has(schemeid)) return refuse('组合不存在');
    // Picks the same holding that a deal would change. With a scheme, `sellable` gives the smaller
    // of its own part and the whole account's.
    const meant = { schemeid, hedgeflag: line.hedgeflag, td_close: more['td_close'], secuid: more['secuid'] };
    // An issuer also takes what was bought today, which `sellable` leaves out.
    const free = isOfIssuer(deal, security)
      ? account.deliverable(security, meant)
      : account.sellable(heldFor(deal, security), deal.direction, meant);
    // Deals that don't draw on a holding count as fully available, so the next test can't refuse
    // them.
    const available = isOfHolding(deal) ? free : qty;
    if (available < qty && !mayLack(unchecked.noCheckHoldEnable))
      return refuse(deal.kind === 'repo' ? `标准券不足，最多可正回购${available}张` : '可用数量不足');
    // False only when a shortfall was waived above.
    return { error: undefined, account, security, deal, qty, price, isCovered: !isPoor && available >= qty };
  }

  /** Why a loan can't be paid off, or borrowed securities given back, or ''. */
  repaymentRefusal({ projectid, market, stkcode, bsflag, qty, more }: InstrLine): string {
    const { securities } = this.host;
    const { accounts, credit } = this.books;
    const account = accounts.get(projectid);
    const isCash = bsflag === bsFlagConst.XJHK;
    const security = isCash ? undefined : securities.get(market, stkcode);
    // An unknown account ends here as well, so `account` is defined from here on.
    if (account?.project.busiflag !== accountBusiFlag.credit) return '请选择信用交易账户';
    if (!isCash && !security) return '证券代码不存在';
    if (!(qty > 0)) return '指令数量必须大于0';
    const owed = credit.owed(projectid, security, String(more['cashgroup_prop'] ?? ''));
    // The debt is looked at before the means: who owes 500 and has 300 is refused 600 for the
    // debt, but 400 for the means.
    if (qty > owed) return isCash ? '还款金额超过未还总金额' : '还券数量超过应还数量';
    const available = security ? account.sellable(security, 'B') : account.available;
    return qty > available ? (isCash ? '可用资金不足' : '可用数量不足') : '';
  }

  /** The price that an order names, the one that it follows, or for the market's own the worst of the day. */
  priceOf(security: Security, { side, kind }: Deal, choice: PriceChoice): number {
    const { pricemode, pricetype, price = 0 } = choice;
    if (kind === 'fund') return offerOf(security).isIssued ? security.close : ISSUE_PRICE;
    // two sides agree on one, however it is called
    if (kind === 'agreed' || kind === 'contract' || kind === 'issue' || (kind === 'request' && price > 0)) return price;
    const { last, bid, ask, highest, lowest } = this.host.prices.quote(security);
    // A limit order without a price falls through and is reckoned like a market order.
    if (pricemode === PriceMode.LIMIT_PRICE && price > 0) return price;
    // Here the named price is a bound. Buying with a bound of 10.5 under a highest price of 10.2
    // counts as 10.2. A highest of 0 means there is no limit, and `||` keeps it from becoming the
    // minimum.
    const isWorst = pricemode === PriceMode.MARKET_PRICE && price > 0 && isProtected(security);
    if (isWorst) return side === 'buy' ? Math.min(price, highest || price) : Math.max(price, lowest);
    // what has no limits is taken at the other side's price
    if (pricemode !== PriceMode.FOLLOW_PRICE) return side === 'buy' ? highest || ask : lowest || bid;
    // A buyer's own side is the bid, a seller's the ask.
    const [own, other] = side === 'buy' ? [bid, ask] : [ask, bid];
    const type = String(pricetype);
    let followed = last;
    // Compares codes as text. The five levels of a side come to the same price, as the quote gives
    // one bid and one ask.
    if (type >= PriceType.MATCH_PRICE_ONE && type <= PriceType.MATCH_PRICE_FIVE) followed = other;
    else if (type >= PriceType.OWN_PRICE_ONE && type <= PriceType.OWN_PRICE_FIVE) followed = own;
    else if (type === PriceType.RAISE_LIMIT_PRICE) followed = highest;
    else if (type === PriceType.DOWN_LIMIT_PRICE) followed = lowest;
    // A side without a quote, or a missing limit, gives 0: the last price stands in before the
    // offset is added.
    return withOffset(followed || last, security, choice);
  }
}

/**
 * A rate is a fraction, not a percentage: 0.01 on 10 gives 10.1, while a plain offset of 0.05
 * gives 10.05, each then brought to the tick. With no offset the price stays as it is, unrounded.
 */
function withOffset(price: number, { tick }: Security, { offsettype, ...choice }: PriceChoice): number {
  const offset = Number(choice.offset) || 0;
  const isPart = offsettype === ConditionOffsetType.rate;
  return offset ? toTick(isPart ? price * (1 + offset) : price + offset, tick) : price;
}

/**
 * Has to stay a function declaration: `businesses` uses it further up while the module loads,
 * which works only because declarations are hoisted.
 */
function optionRefusal({ line: { bsflag }, project, security, today }: Asked): string {
  const isOption = isStockOptionStkType(security.stktype);
  // Works both ways: an option needs an option's flag, and such a flag needs an option.
  if (isOption !== isOptionFlag(bsflag)) return '业务类别与证券不符';
  if (!isOption) return '';
  if (project.busiflag !== accountBusiFlag.derivative) return '资产单元没有期权业务';
  // A security without contract terms counts as expiring today, so it passes the test of expiry.
  const day = security.contract?.expires ?? today;
  if (day < today) return '合约已到期';
  if (isExercise(bsflag) && day !== today) return '非行权日，不能行权';
  // Each way of exercising fits one type of contract. Without contract terms neither fits, and the
  // exercise is refused.
  const isCall = bsflag === bsFlagConst.QQRGXQ;
  return isExercise(bsflag) && isCall !== security.contract?.isCall ? '行权方向与合约类型不符' : '';
}
