/*
 * Lays down what can be done with a running repo, each operation as a ContractOperation with its
 * fields, the facts and results shown, and two steps: terms calculates from the contract and what
 * is typed, and input makes of these terms what is sent. The steps build on held and told, to
 * which each operation adds only what differs. The market is a parameter that picks kind, wording
 * and additional fields. repoOperations puts the list together and gives each operation one more
 * field.
 */
import {
  bprsrcStatus,
  bprsrcStatusSZ,
  bsFlagConst,
  calcIncludeTradeDate,
  Dict,
  isBlankValue,
  entrustProp as kinds,
  marketType,
  numberOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Case, ContractOperation, OperationField } from './operation';
import { choice, count, followTerm, money, rate, remark, term, YUAN } from './operation-fields';
import { pledgeChange } from './repo-pledge-change';
import { held, isWithOther, type Market, settled, settlementOf, standing, told } from './repo-terms';
import { roads } from './units';

// What becomes of an agreed repo. Both exchanges have the same five operations; Shenzhen wants to know more of the other
// side, and there only who has borrowed can ask.

const f = bsFlagConst;
/**
 * For isHidden: the fields about the other side show only while the chosen bprsrcStatus is one
 * that isWithOther accepts.
 */
const isOld = (values: TradeRow) => !isWithOther(values);
const RATE = 3;

/** The whole contract comes to its end as it was agreed. */
const purchase: ContractOperation = {
  ...{ name: 'expiredPurchase', caption: '到期购回', due: 'today', isBorrowers: true },
  ...{ kind: kinds.XYHGDQQR, flags: [f.XYZHGGH], refusal: '请选中正回购且当天到期的已生效合约明细' },
  ...{ fields: () => [remark], facts: [...standing, ...settled], terms: held },
  input(the, terms) {
    // Takes two names out of what told gives; the other operations here leave them in.
    const { trdrivalinvestorType: _, cbpconfer_id: __, ...all } = told(the, terms);
    return all;
  },
};

/** What the money costs from today on. */
function renewed(the: Case): TradeRow {
  const { contract: c, values, calc, calendar } = the;
  const { matchamt, price, buybackDays, buybackMatchdate: date, grace_days } = values;
  // The pledge stays the same, so the new amount is set against the face value that the contract
  // has: 900,000 on 1,000,000 are 90 percent, sent as 0.9.
  const ratio = calc.getRatio({ matchamt, denomination: c['total_ticketprice'] });
  const grace = numberOf(grace_days) || 0;
  // held comes first, so that the new amount, term and rate replace those of the contract, which
  // live on under the ori names. settlementOf gets the rate as typed, and only the price in the
  // result is turned into a fraction. A grace period of 0 or a missing date leaves graceEndDate
  // empty.
  return {
    ...{ ...held(the), oriMatchamt: c['matchamt'], oriSettleAmt: c['clearamt'], oriPrice: c['matchprice'] },
    ...{ matchamt, buybackDays: textOf(buybackDays), buybackMatchdate: textOf(date) },
    ...settlementOf(calc, { days: buybackDays, date, matchamt, rate: price }),
    ...{ price: roads.repoRate.toWire(price), ratio: roads.ratio.toWire(ratio) },
    graceEndDate: grace && date ? calcIncludeTradeDate(calendar, grace, textOf(date), [marketType.sz]) : '',
  };
}

const renewal = (market: Market): ContractOperation => ({
  ...{ name: 'expiredContinue', caption: '到期续做', due: 'today', isBorrowers: true, isTried: true },
  kind: { sh: kinds.XYHGDQXZ, sz: kinds.XYHGDQXZSB }[market],
  ...{ flags: [f.ZHGDQXZ, f.NHGDQXZ], refusal: '请选中正回购且当天到期的已生效合约明细' },
  facts: [
    ...standing,
    ['oriPrice', '原回购利率', '%'],
    ['oriMatchamt', '原成交金额', YUAN],
    ['oriSettleAmt', '原结算金额', YUAN],
  ],
  results: [
    ['firstSettleDate', '首次结算日'],
    ['settleDate', '到期结算日'],
    ['takeUpDay', '占款天数', '天'],
    ['interest', '回购利息', YUAN],
    ['settleAmt', '到期结算金额', YUAN],
    ...(market === 'sz' ? ([['graceEndDate', '宽限期到期日']] as const) : []),
  ],
  // Rate and amount start with those of the contract, so that an unchanged renewal needs only its
  // term.
  fields({ contract: c }) {
    const sources = Object.values(market === 'sh' ? bprsrcStatus : bprsrcStatusSZ);
    // A source without a text is shown by its code instead of an empty choice.
    const texts = Object.fromEntries(sources.map((code) => [code, Dict.bprsrcStatusCn[code] ?? code]));
    const other =
      market === 'sh'
        ? (['trdrivaltradername', '对手交易商名称'] as const)
        : (['trdrivalinvestor', '对手交易主体'] as const);
    return [
      choice('bprsrcStatus', '续做类型', texts, sources[0]!),
      rate('续做利率', RATE, roads.repoRate.toForm(c['matchprice'])),
      ...term('回购期限', '回购到期日'),
      money('matchamt', '成交金额', textOf(c['matchamt'])),
      { name: 'trdrivaltrader', label: '对手交易员', kind: 'partner', isHidden: isOld },
      { name: 'trdrivalcompany', label: '对手交易商', isHidden: isOld },
      { name: other[0], label: other[1], isHidden: isOld },
      ...(market === 'sz'
        ? [count('grace_days', '宽限期', '天', '0'), choice('disposal_flag', '处置质押券', Dict.disposalFlagCn, '0')]
        : []),
      remark,
    ];
  },
  follow: followTerm,
  terms: renewed,
  // Grace period, disposal and ratio are sent for Shenzhen only; for Shanghai the spread of false
  // adds nothing. The ratio is taken from the terms, where it is a fraction already.
  input(the, terms) {
    const { bprsrcStatus: source, grace_days, disposal_flag } = the.values;
    const more = { grace_days: textOf(grace_days) || '0', disposal_flag, ratio: terms['ratio'] };
    return { ...told(the, terms), bprsrcStatus: source, ...(market === 'sz' && more) };
  },
});

const stop = (market: Market): ContractOperation => ({
  ...{ name: 'earlyStop', caption: '提前终止', due: 'later', isBorrowers: market === 'sz' },
  ...{ kind: { sh: kinds.XYHGTQZZ, sz: kinds.XYHGTQSB }[market], flags: [f.ZHGTQZZ, f.NHGTQZZ] },
  refusal: { sh: '请选中未到期的已生效合约明细', sz: '请选中正回购且未到期的已生效的合约明细' }[market],
  facts: [
    ...standing,
    ['oriBuybackMatchdate', '原回购到期日'],
    ['oriSettleAmt', '原结算金额', YUAN],
    ['matchamt', '成交金额', YUAN],
  ],
  results: [
    ['buybackMatchdate', '提前终止日期'],
    ['takeUpDay', '占款天数', '天'],
    ['interest', '回购利息', YUAN],
    ['settleAmt', '结算金额', YUAN],
  ],
  fields: ({ contract }) => [rate('终止利率', RATE, roads.repoRate.toForm(contract['matchprice'])), remark],
  // Calculates the repo as if it had been agreed until today: days run from the first settlement
  // to today, and interest is for these days at the rate typed.
  terms(the) {
    const { contract: c, values, calc, today } = the;
    const { price } = values;
    const { matchamt } = c;
    // Kept apart because the agreed end is needed under oriBuybackMatchdate, while
    // buybackMatchdate becomes today in the result.
    const agreed = held(the);
    const takeUpDay = calc.getTakeUpDay({ firstSettleDate: agreed['firstSettleDate'], settleDate: today });
    // on its first day it has cost nothing yet
    const cost = () => calc.getInterest({ amount: matchamt, days: takeUpDay, rate: price }) ?? 0;
    // Without a rate the interest is unknown, which isn't the same as the 0 of a first day. So it
    // stays undefined here.
    const interest = isBlankValue(price) ? undefined : cost();
    // The length of the repo shrinks to the days used: one ended 5 days after its first settlement
    // has takeUpDay 5 and buybackDays '5', whatever was agreed.
    return {
      ...{ ...agreed, oriSettleAmt: c['clearamt'], oriBuybackMatchdate: agreed['buybackMatchdate'] },
      ...{ price: roads.repoRate.toWire(price), buybackMatchdate: today, buybackDays: textOf(takeUpDay) },
      ...{ settleDate: calc.getSettleDate(today), takeUpDay, interest },
      settleAmt: calc.getSettleAmt({ matchamt, interest }),
    };
  },
  input: told,
});

/**
 * Calculates nothing of its own, since the money has been settled between the sides: terms are
 * those of the contract, and told passes them on.
 */
const release = (market: Market): ContractOperation => ({
  ...{ name: 'releasePledge', caption: '解除质押', due: 'earlier', isBorrowers: market === 'sz' },
  ...{ kind: { sh: kinds.XYHGJCZY, sz: kinds.XYHGJCZYSB }[market], flags: [f.ZHGJCZY, f.NHGJCZY] },
  refusal: { sh: '请选中已到期的已生效合约明细', sz: '请选中正回购且已到期的已生效合约明细' }[market],
  ...{ fields: () => [remark], facts: [...standing, ...settled], terms: held, input: told },
  notice: '请确认双方已自行结清款项。对手方确认后，质押券即解除质押。',
});

const strategy: OperationField = { name: 'investstrategy', label: '投资备注', props: { maxLength: 100 } };

export const repoOperations = (market: Market): readonly ContractOperation[] =>
  [purchase, renewal(market), stop(market), pledgeChange(market), release(market)].map((operation) => ({
    ...operation,
    // Calls the operation's own fields first and adds the note at the end, so the forms of both
    // markets have it without naming it themselves.
    fields: (desk) => [...operation.fields(desk), strategy],
  }));
