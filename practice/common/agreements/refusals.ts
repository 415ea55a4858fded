/*
 * Checks a declaration against the account, the calendar, the bonds and, where there is one, the
 * running contract. Each check returns an empty string when it has no objection, or the sentence
 * to show. beginRefusal, changeRefusal and answerRefusal are the ways in: each lists its checks in
 * order for `first`, which stops at the first objection. pledgeAfter is the odd one out, since it
 * returns the pledge that a change or renewal would leave, and the checks measure that.
 */
import { add, div, round, sub } from '../../../base/core/common/decimal';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { Dict } from '../../../base/core/common/vocabulary/captions';
import {
  accountBusiFlag,
  bprsrcStatus,
  bprsrcStatusSZ,
  brpContractStatus,
  ftPositionType,
  MULTI_PLEDGED_BOND_CODE,
} from '../../../base/core/common/vocabulary/codes';
import { type Participant, participantOf } from '../bonds/participants';
import { isBond } from '../bonds/terms';
import type { Account } from '../exchange/account';
import { standardBonds } from '../securities';
import { type Contract, faceOf, numberOfContract, type Pledged } from './contracts';
import { otherSide, type Side } from './declared';
import { costOf, costUntil, daysBetween, daysLater, openDay } from './interest';
import { letterOf, type Terms } from './terms';

// What is refused of a declaration. Each refusal names the field, what it holds and what it should: a rate in per cent
// where a fraction belongs would otherwise cost a hundred times as much.

export interface Asked {
  terms: Terms;
  account: Account;
  today: number;
  /**
   * Where a trader code is looked up; a code that isn't among them is refused as unknown.
   */
  participants: readonly Participant[];
  /** The other side may still be filled in by who orders it. */
  isOpen: boolean;
}

/**
 * How far a told ratio may lie from the computed one, so that a ratio rounded to four places still
 * passes.
 */
const RATIO_STEP = 0.0001;

/** The first that isn't empty. Later ones may rely on what earlier ones have found. */
const first = (...checks: readonly (() => string)[]): string => {
  for (const check of checks) {
    // Checks are functions so that each runs only now, after the earlier ones have passed. Calling
    // them while the list is built would lose that.
    const refused = check();
    if (refused) return refused;
  }
  return '';
};

/**
 * Both values go through textOf before they are compared. `where` says whose value is expected: a
 * rate of 0.03 against a contract's 0.0215 reads 利率不正确：0.03，合约应为0.0215.
 */
const differs = (caption: string, told: unknown, expected: unknown, where = ''): string =>
  textOf(told) === textOf(expected) ? '' : `${caption}不正确：${textOf(told) || '空'}，${where}应为${textOf(expected)}`;

/** What was left out the exchange works out itself. */
const ifTold = (caption: string, told: unknown, expected: unknown): string =>
  textOf(told) && numberOf(told) !== 0 ? differs(caption, told, expected) : '';

export function beginRefusal(asked: Asked): string {
  // The order matters: termRefusal makes sure that a repo has an amount before pledgeRefusal works
  // out a ratio from it. An intention is addressed to nobody, so it skips the check of the
  // partner.
  const { terms, today } = asked;
  return first(
    () => ownRefusal(asked),
    () => kindRefusal(terms),
    () => termRefusal(terms, today),
    () => pledgeRefusal(asked, terms.in),
    () => (terms.isIntention ? '' : otherRefusal(asked)),
    () => meansRefusal(asked, terms.side),
  );
}

/** Loans have no word for it, and none of them begins as one that goes on. */
function kindRefusal({ told, business }: Terms): string {
  // A repo has to say '0'. A loan may say '0' or nothing, but any other letter is refused for it
  // too.
  const kind = letterOf(told['contract_type']);
  return kind === '0' || (business === 'loan' && !kind) ? '' : '合同类型不正确：初始交易应为新合同';
}

/** Of a contract that runs: whether it can be done today, and whether it is told as it stands. */
export function changeRefusal(asked: Asked, contract: Contract, side: Side): string {
  // `side` is the account's own side in the contract, and the terms must claim the same. Status
  // and day come before the figures, since these mean little for a contract that can't be touched
  // today. The partner must be the one in the contract, except in a renewal with a new one, who is
  // looked up among the participants instead.
  const { terms, today } = asked;
  return first(
    () => ownRefusal(asked),
    () => (terms.side === side ? '' : `方向与合约不符：本方为${sideNames[terms.business][side]}`),
    () => statusRefusal(contract),
    () => dayRefusal(terms, contract, today),
    () => contractRefusal(terms, contract),
    () => (terms.what === 'renew' ? renewalRefusal(asked, contract) : runningRefusal(terms, contract, today)),
    () => (isNewSide(terms) ? otherRefusal(asked) : sameRefusal(terms, contract[otherSide(side)])),
    () => (terms.what === 'change' ? exchangeRefusal(asked, contract) : ''),
    () => paymentRefusal(asked, contract, side),
  );
}

const sideNames = {
  ...{ sh: { borrower: '正回购', lender: '逆回购' }, sz: { borrower: '正回购', lender: '逆回购' } },
  loan: { borrower: '借入方', lender: '借出方' },
};

function ownRefusal({ terms, account }: Asked): string {
  const { told, market, business } = terms;
  // An account that isn't for shares can do neither business, whatever codes it tells.
  if (account.project.busiflag !== accountBusiFlag.stock) {
    return business === 'loan' ? '资产单元不支持债券借贷' : '资产单元不支持协议回购';
  }
  const own = participantOf(account.project, market);
  const codes = [
    ['本方交易员代码', told['trader_id'], own.trader],
    ['本方交易商代码', told['agency_no'], own.company],
    ['本方交易主体代码', told['bond_investor_id'], own.investor],
  ] as const;
  // A code that is left out passes; one that is told must be the account's own in that market.
  return first(
    ...codes.map(
      ([caption, code, expected]) =>
        () =>
          code ? differs(caption, code, expected) : '',
    ),
  );
}

function rateRefusal({ rate }: Terms): string {
  // Written as a negation so that NaN and a missing rate are refused along with zero and negative
  // ones.
  if (!(rate > 0)) return '请输入利率';
  // A rate of 2.15 is answered with 0.0215. Exactly 1 still passes as a fraction.
  return rate > 1 ? `利率须为小数：${rate}，应为${div(rate, 100)}` : '';
}

/** Of a term that begins today. */
function termRefusal(terms: Terms, today: number): string {
  const { told, business, amount, rate, days, due } = terms;
  // The due day is a plain calendar day, while settling and the days charged follow the days of
  // trading. One day from a Friday is due on Saturday, settles on Monday and uses the money for 3
  // days, so `days` is 1 and `used` is 3.
  const { first: begins, last, days: used, total } = costOf({ amount, rate, begun: today, due });
  return first(
    () => rateRefusal(terms),
    () => (business !== 'loan' && !(amount > 0) ? '请输入成交金额' : ''),
    () => (days > 0 ? '' : '请输入期限'),
    () => differs(business === 'loan' ? '归还日期' : '回购到期日', due, daysLater(today, days)),
    () => ifTold('首次结算日', told['firstsettledate'], begins),
    () => ifTold('到期结算日', told['secondsettledate'] || told['bbcleardate'], last),
    () => ifTold('实际占款天数', told['cashholdingdays'], used),
    () => ifTold('到期结算金额', told['bbmatchclearamt'], total),
  );
}

/**
 * The bonds are passed apart from the terms because a renewal measures the pledge it ends up with,
 * which needn't be terms.in.
 */
function pledgeRefusal({ terms }: Asked, bonds: readonly Pledged[]): string {
  const { business, amount, told, market } = terms;
  if (!bonds.length) return '请输入质押券';
  for (const { security, qty, property } of bonds) {
    const { code, market: own, stktype } = security;
    if (own !== market) return `质押券不属于该市场：${code}`;
    if (standardBonds.includes(security) || !(isBond(security) || stktype === 'R')) return `该证券不能质押：${code}`;
    // Shanghai takes tens: 505 is refused there and passes elsewhere. The remainder by 1 refuses
    // parts of a bond.
    const unit = business === 'sh' ? 10 : 1;
    if (!(qty > 0) || qty % unit) return `质押数量须为${unit}张的整数倍：${code}`;
    if (business !== 'sh' && !['00', '01'].includes(property)) return `质押券性质不正确：${property || '空'}`;
  }
  const face = faceOf(bonds);
  // A loan has no amount to set against the face, so the face itself is compared, and only if it
  // was told.
  if (business === 'loan') return ifTold('质押券面值总额', told['total_ticketprice'], face);
  return ratioRefusal(told, div(amount, face));
}

function ratioRefusal({ ratio }: TradeRow, expected: number): string {
  // A ratio that is missing or no number becomes 0, which counts as not told.
  const told = numberOf(ratio) || 0;
  if (!told || Math.abs(told - expected) <= RATIO_STEP) return '';
  // Tells a per cent from a plain mistake: 95 where 0.95 is expected fits after dividing by 100,
  // so the answer asks for a fraction.
  const isPercent = Math.abs(told / 100 - expected) <= RATIO_STEP;
  return `折算比例${isPercent ? '须为小数' : '不正确'}：${told}，应为${round(expected, 4)}`;
}

/** What a side needs for it: bonds to pledge, or what is lent. */
function meansRefusal({ terms, account }: Asked, side: Side, kept: readonly Pledged[] = []): string {
  const { business, amount, security, qty } = terms;
  // The borrower needs the bonds he pledges, both for repos and for loans. The lender needs the
  // lent bond for a loan and the money for a repo, where an amount equal to what is available
  // still passes.
  if (side === 'borrower') return lacking(account, terms.in, kept);
  if (business === 'loan') return security ? lacking(account, [{ security, qty }], []) : '证券代码不存在';
  return amount > account.available ? '可用资金不足' : '';
}

type Bonds = readonly Pick<Pledged, 'security' | 'qty'>[];

/** `kept`: are in pledge, and come free with what is asked for. */
function lacking(account: Account, bonds: Bonds, kept: Bonds): string {
  for (const { security, qty } of bonds) {
    // One security may stand in the pledge more than once, so all its entries are collected. With
    // 300 sellable and 1,000 coming free, up to 1,300 can be asked for.
    const back = kept.filter((bond) => bond.security === security).map((bond) => bond.qty);
    const free = add(account.sellable(security, ftPositionType.Long), ...back);
    if (qty > free) return `可用数量不足：${security.code}最多${free}张`;
  }
  return '';
}

function otherRefusal({ terms, account, participants, isOpen }: Asked): string {
  const { trader, investor, company } = terms;
  // While the order is still open the other side may be missing; without that, a trader code is
  // required.
  if (!trader) return isOpen ? '' : '请输入对方交易员代码';
  const other = participants.find((one) => one.trader === trader);
  if (!other) return `对方交易员代码不存在：${trader}`;
  if (other.projectid === account.project.projectid) return '对方交易员代码不能是本方的';
  // The trader is found by now, so what remains is whether the investor and company told belong to
  // him.
  return sameRefusal(terms, other, investor, company);
}

/**
 * Codes left empty aren't compared, and in Shanghai the investor isn't compared at all.
 */
function sameRefusal(terms: Terms, other: Participant, investor = terms.investor, company = terms.company): string {
  return first(
    () => (terms.trader ? differs('对方交易员代码', terms.trader, other.trader) : ''),
    () => (investor && terms.business !== 'sh' ? differs('对方交易主体代码', investor, other.investor) : ''),
    () => (company ? differs('对方交易商代码', company, other.company) : ''),
  );
}

/**
 * Looks at both markets' codes for a new partner, so it needs no business. The cast only satisfies
 * the type of includes and changes nothing at run time.
 */
const isNewSide = ({ what, told }: Terms): boolean =>
  what === 'renew' && [bprsrcStatus.new, bprsrcStatusSZ.new].includes(textOf(told['bprsrc_status']) as '1');

function statusRefusal({ status }: Contract): string {
  const texts: Readonly<Record<string, string>> = Dict.bprConstractStatusCn;
  return status === brpContractStatus.effect ? '' : `合约状态不允许该操作：${texts[status]}`;
}

/**
 * A contract due on a Saturday can be bought back or renewed on that Saturday, the Sunday and the
 * Monday, but not on the Tuesday.
 */
function dayRefusal({ what }: Terms, { due }: Contract, today: number): string {
  // what falls due on a weekend is paid on the Monday after it
  const isDue = due <= today && today <= openDay(due);
  if (what === 'buyBack' || what === 'renew') return isDue ? '' : `合约不在到期日：到期日为${due}`;
  // Release needs a due day that has gone by; on the day itself it is refused.
  if (what === 'release') return due < today ? '' : `合约尚未过期，不能解除质押：到期日为${due}`;
  // What is left, an early end or a change of pledge, must come before the due day.
  return due > today ? '' : `合约已到期：到期日为${due}`;
}

function contractRefusal({ told, business, what, stkcode }: Terms, contract: Contract): string {
  // A repo's change of pledge may name a bond that isn't in the contract yet, so its code isn't
  // compared.
  const isSame = business === 'loan' || what !== 'change';
  const [only, ...others] = contract.pledged;
  // The code under which the contract runs: the lent bond, the common code for several pledged
  // bonds, or the single one pledged.
  const code = contract.lent?.security.code ?? (others.length ? MULTI_PLEDGED_BOND_CODE : only?.security.code);
  return first(
    () => (isSame ? differs('证券代码', stkcode, code, '合约') : ''),
    () => (business === 'loan' ? '' : differs('原成交编号', told['ori_matchsno'], numberOfContract(contract))),
    () => (business === 'loan' ? '' : differs('原成交日期', told['ori_matchdate'], contract.begun)),
  );
}

/** All but a renewal leave the term as it is, and only an early end has a rate of its own. */
function runningRefusal(terms: Terms, contract: Contract, today: number): string {
  const { told, what, business, rate, amount, due, days, qty } = terms;
  const { begun } = contract;
  const isStop = what === 'stop';
  const isRepoStop = isStop && business !== 'loan';
  // The amount is the contract's but the rate is the one told, which only an early end may set
  // differently. 90,000 at 0.02 stopped after 10 days costs 49.32, so a told settlement amount has
  // to be 90,049.32.
  const use = { amount: contract.amount, rate, begun };
  const paid = isStop ? costUntil(today, use) : costOf({ ...use, due: contract.due });
  // A repo that ends early must give today as its due day and the days used so far. Everything
  // else, an early end of a loan included, repeats the contract's due day and its calendar days.
  const term = isRepoStop
    ? { due: today, days: paid.days }
    : { due: contract.due, days: daysBetween(begun, contract.due) };
  const whole = contract.lent?.qty ?? add(0, ...contract.pledged.map((bond) => bond.qty));
  // A release and the buying back of a repo cover the whole quantity. A loan may be given back in
  // part, but the check below stops it from exceeding what was lent.
  const isWhole = what === 'release' || (business !== 'loan' && what === 'buyBack');
  return first(
    () => rateRefusal(terms),
    () => (isStop ? '' : differs('利率', rate, contract.rate, '合约')),
    () => differs(business === 'loan' ? '归还日期' : '回购到期日', due, term.due),
    () => differs('期限', days, term.days),
    () => (business !== 'loan' && what !== 'change' ? ifTold('成交金额', amount, contract.amount) : ''),
    () => (isWhole ? differs('数量', qty, whole, '合约') : ''),
    () => (contract.lent && qty > whole ? `归还数量超过借贷数量${whole}张` : ''),
    () => (what === 'stop' || what === 'buyBack' ? ifTold('到期结算金额', told['bbmatchclearamt'], paid.total) : ''),
  );
}

function renewalRefusal(asked: Asked, contract: Contract): string {
  const { terms, today } = asked;
  const { business, told, side } = terms;
  const known = business === 'sh' ? bprsrcStatus : bprsrcStatusSZ;
  const status = textOf(told['bprsrc_status']);
  // A renewal begins a new term today, so it passes the same term check as a new contract. A loan
  // that brings in no bonds keeps its pledge unchecked, and a borrower may count what the old
  // contract holds as free.
  return first(
    () =>
      business === 'loan' || status === known.old || status === known.new
        ? ''
        : `到期续做类型不正确：${status || '空'}`,
    () => termRefusal(terms, today),
    () => (business === 'loan' && !terms.in.length ? '' : pledgeRefusal(asked, pledgeAfter(terms, contract))),
    () => (side === 'borrower' ? lacking(asked.account, pledgeAfter(terms, contract), contract.pledged) : ''),
  );
}

/** What stands in pledge afterwards. A repo with several bonds keeps them. */
export function pledgeAfter(
  { business, what, in: added, out, security }: Terms,
  { pledged }: Contract,
): readonly Pledged[] {
  // Here the incoming bonds replace the whole pledge instead of being added to it.
  if (business === 'sh' && what === 'change') return added;
  // A renewed repo with one bond takes what the terms bring in; without a security in the terms
  // the old pledge stays. Renewed loans go on to the sums below.
  if (business !== 'loan' && what === 'renew') return pledged.length > 1 || !security ? pledged : added;
  // a bond that came in twice goes out once
  const gone = new Map(out.map(({ security: one, qty }) => [one, qty]));
  // Entries are copied, so the contract itself stays as it is. With 1,000 and 200 of one bond in
  // pledge and 1,100 going out, the first entry gives 1,000 and the second 100, which leaves one
  // entry of 100.
  const left = pledged.map((bond) => {
    const taken = Math.min(bond.qty, gone.get(bond.security) ?? 0);
    gone.set(bond.security, sub(gone.get(bond.security) ?? 0, taken));
    return { ...bond, qty: sub(bond.qty, taken) };
  });
  return [...left.filter(({ qty }) => qty > 0), ...added];
}

function exchangeRefusal(asked: Asked, contract: Contract): string {
  const { terms, account } = asked;
  const { business, fruits, told } = terms;
  const left = add(contract.fruits, -contract.fruitsOut);
  if (fruits > left) return `换出孳息金额超过合约可用孳息金额${left}`;
  // Taking out only earnings is a change too, and it ends here because no bond moves.
  if (!terms.in.length && !terms.out.length) return fruits > 0 ? '' : '请输入换入或换出的质押券';
  for (const { security, qty } of terms.out) {
    // Summed over all entries of the bond, so a quantity spread over two of them can go out at
    // once.
    const held = add(0, ...contract.pledged.filter((bond) => bond.security === security).map((bond) => bond.qty));
    if (!(qty > 0) || qty > held) return `换出质押数量超过质押数量：${security.code}最多${held}张`;
  }
  const after = pledgeAfter(terms, contract);
  if (!after.length) return '换出后没有质押券';
  // `told` is emptied because a ratio or total face told there speaks of the whole pledge, while
  // only the incoming bonds are measured here.
  const unfit = terms.in.length ? pledgeRefusal({ ...asked, terms: { ...terms, told: {} } }, terms.in) : '';
  if (unfit) return unfit;
  // The ratio isn't worked out for a change, just kept from being a per cent: 95 is refused and
  // 0.95 passes.
  if (business !== 'loan' && numberOf(told['ratio']) > 2) return `折算比例须为小数：${textOf(told['ratio'])}`;
  // What comes free to be pledged again: in Shanghai the whole old pledge, since it is replaced,
  // elsewhere just what goes out.
  const back = business === 'sh' ? contract.pledged : terms.out;
  return terms.side === 'borrower' ? lacking(account, terms.in, back) : '';
}

/** Who ends it has what he gives back. */
function paymentRefusal({ terms, account, today }: Asked, contract: Contract, side: Side): string {
  const { what, rate, qty } = terms;
  if (side !== 'borrower' || (what !== 'buyBack' && what !== 'stop')) return '';
  const { lent, amount, begun } = contract;
  if (lent) {
    // Giving back fewer bonds than were lent is accepted only with money for the rest; the bonds
    // that are given back must be there either way.
    const isPaid = qty === lent.qty || numberOf(terms.told['underly_short_balance']) > 0;
    return isPaid ? lacking(account, [{ security: lent.security, qty }], []) : '归还数量不足，请输入标的券补足金额';
  }
  // Charged up to today, so a contract due on a Saturday and paid on the Monday bears the weekend
  // as well.
  const { total } = costUntil(today, { amount, rate, begun });
  return total > account.available ? '可用资金不足' : '';
}

/** What is wrong with a "yes" to a declaration: it says the same, or nothing. */
export function answerRefusal(asked: Asked, declared: Terms): string {
  const { terms } = asked;
  // Each row holds the caption, what the answer says and what was declared. Through ifTold a zero
  // or an empty value counts as saying nothing, which is how the quantity of a change is passed
  // over.
  const same = [
    ['利率', terms.rate, declared.rate],
    // a change of pledge has two quantities: what comes and what goes
    ['数量', terms.what === 'change' ? 0 : terms.qty, declared.qty],
    ['成交金额', terms.amount, declared.amount],
    ['期限', terms.days, declared.days],
    ['到期日', terms.due, declared.due],
  ] as const;
  // The means are measured with the declared terms, since the answer may leave out amount and
  // bonds, but for the side of the one who answers. Only a new contract needs this here.
  return first(
    () => ownRefusal(asked),
    ...same.map(
      ([caption, told, expected]) =>
        () =>
          ifTold(caption, told, expected).replace('应为', '对方申报为'),
    ),
    () => (terms.what === 'begin' ? meansRefusal({ ...asked, terms: { ...declared, told: {} } }, terms.side) : ''),
  );
}
