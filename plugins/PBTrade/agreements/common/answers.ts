import {
  Dict,
  type Doubt,
  bsFlagConst as f,
  isBlankValue,
  isMultiPledgedBond,
  entrustProp as kinds,
  PledgedMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { BondRules } from '../../order-entry/common/declared-order';
import { doubtOfOnce } from '../../rules/common/answered-once';
import type { SentAnswers } from '../../rules/common/sent-answers';
import { loanFacts, settledAmounts, shanghaiFacts, shenzhenFacts } from './answer-facts';
import type { AgreementType } from './contracts';
import type { Fact, Inquiry, OperationField } from './operation';
import { choice, count, money } from './operation-fields';
import type { InquiryRules } from './operation-form';
import { type AnswerDesk, contractOf, counters, type Declared, loanTerms, repoTerms } from './partners-terms';
import { storedOf } from './repo-terms';

// What others declare to the user's accounts, and his answer. One popup serves all (`operation-form`): a kind of declaration
// says which rules send the answer, and what takes it and what refuses it.

interface Answering {
  /** As questions call it. */
  readonly caption: string;
  /** Of its rules. */
  readonly order: string;
  /** Of its check, where that has a name of its own. */
  readonly check?: string;
  /** The kinds of the answers. Loans have their own flags instead. */
  readonly kinds?: readonly [yes: string, no: string];
  readonly facts: readonly Fact[];
  /** What the exchange wants to know and the declaration may have left open. */
  readonly asks?: readonly OperationField[];
  /** Can be tried against the risk rules. */
  readonly isTried?: boolean;
}

/** Who answers stands on the other side. */
const repoFlags: Readonly<Record<string, string>> = Object.fromEntries(
  [
    [f.XYZHG, f.XYNHG],
    [f.ZHGDQXZ, f.NHGDQXZ],
    [f.ZHGTQZZ, f.NHGTQZZ],
    [f.ZHGHQ, f.NHGHQ],
    [f.ZHGJCZY, f.NHGJCZY],
  ].flatMap(([borrower, lender]) => [
    [borrower, lender],
    [lender, borrower],
  ]),
);

const loanFlags: Readonly<Record<string, readonly [yes: string, no: string]>> = {
  [f.ZQJRCSJYSB]: [f.ZQJRCSJYQR, f.ZQJRCSJYJJ],
  [f.ZQJRZYBGSB]: [f.ZQJRZYQBGQR, f.ZQJRZYQBGJJ],
  [f.ZQJRTQZZSB]: [f.ZQJRTQZZQR, f.ZQJRTQZZJJ],
  [f.ZQJRDQJSYSB]: [f.ZQJRDQJSQR, f.ZQJRDQJSJJ],
  [f.ZQJRDQXZSB]: [f.ZQJRDQXZQR, f.ZQJRDQXZJJ],
  [f.ZQJRJCZYSB]: [f.ZQJRJCZYQR, f.ZQJRJCZYJJ],
  [f.ZQJCTQZZSB]: [f.ZQJCTQZZQR, f.ZQJCTQZZJJ],
};

type Way = Omit<Answering, 'facts'>;
const begin = { order: 'transactionDeclaration', kinds: [kinds.XYHGCQSBQR, kinds.XYHGCQSBJJ], isTried: true } as const;
const renew: Way = {
  ...{ caption: '到期续做', order: 'expiredContinue', isTried: true },
  kinds: [kinds.XYHGDQXZQR, kinds.XYHGDQXZJJ],
};
const stop: Way = { caption: '提前终止', order: 'earlyStop', kinds: [kinds.XYHGTQZZQR, kinds.XYHGTQZZJJ] };
const release: Way = { caption: '解除质押', order: 'releasePledge', kinds: [kinds.XYHGJCZYQR, kinds.XYHGJCZYJJ] };
const change: Way = {
  ...{ caption: '换券申报', order: 'pledgeChange', isTried: true },
  kinds: [kinds.XYHGHQSBQR, kinds.XYHGHQSBJJ],
};

/** What Shenzhen's exchange wants to know of the pledge. Who declares may leave it to who answers. */
const pledge = [
  { name: 'stkcode', label: '质押券', kind: 'bond' },
  count('instrqty', '质押数量', '张'),
  choice('stock_property', '质押券性质', Dict.stockPropertyCn, ''),
];
const amounts = settledAmounts.map(([name, label]) => money(name, label));
/** What the rules call these. */
const ruled: Readonly<Record<string, string>> = {
  ...{ targetFullAmount: 'underly_short_balance', targetPayAmount: 'alloc_settl_curr_amt' },
  loanPayAmount: 'settl_curr_amt',
};

const [sh, sz, loan] = [shanghaiFacts, shenzhenFacts, loanFacts];
const answerings: Readonly<Record<string, Answering>> = {
  [kinds.XYHGCJSB]: { ...begin, caption: '成交申报', facts: sh.begin },
  [kinds.XYHGDQXZ]: { ...renew, facts: sh.renew },
  [kinds.XYHGTQZZ]: { ...stop, facts: sh.stop },
  [kinds.XYHGJCZY]: { ...release, facts: sh.release },
  [kinds.XYHGHQSB]: { ...change, facts: sh.change },
  [kinds.XYHGCSJY]: { ...begin, caption: '初始交易', facts: sz.begin },
  [kinds.XYHGDQXZSB]: { ...renew, facts: sz.renew, asks: pledge },
  [kinds.XYHGTQSB]: { ...stop, facts: sz.stop, asks: pledge },
  [kinds.XYHGJCZYSB]: { ...release, facts: sz.release, asks: pledge },
  [kinds.XYHGHQGHSB]: { ...change, facts: sz.change },
  [kinds.ZQJDCSJY]: {
    ...{ caption: '初始交易', order: 'initTransaction', check: 'transactionDeclarationConfirm', isTried: true },
    facts: loan.begin,
  },
  [kinds.ZQJDDQXZ]: { caption: '到期续做', order: 'expiredContinue', facts: loan.renew, isTried: true },
  [kinds.ZQJDTQZZ]: { caption: '提前终止', order: 'earlyStop', facts: loan.settle, asks: amounts },
  [kinds.ZQJDJCZY]: { caption: '解除质押', order: 'releasePledge', facts: loan.release },
  [kinds.ZQJDZYQBG]: { caption: '换券申报', order: 'pledgeChange', facts: loan.change, isTried: true },
  [kinds.ZQJDDQJS]: { caption: '到期结算申报', order: 'expiredPurchase', facts: loan.settle, asks: amounts },
};

export const answeringOf = ({ rows: [row] }: Declared): Answering | undefined =>
  answerings[textOf(row?.['entrust_prop'])];

const YES = 'yes';
const NO = 'no';
const isRefused = ({ answer }: TradeRow) => answer === NO;
export const answerText = (values: TradeRow): string => (isRefused(values) ? '拒绝' : '接受');

/** Of the popup, as far as the user has said what he wants. */
export function questionOf(declared: Declared, values: TradeRow) {
  const name = `${declared.type === 'sz_bond_lending' ? '债券借贷' : '协议回购'}${answeringOf(declared)!.caption}`;
  const { answer } = values;
  if (answer !== YES && answer !== NO) return { title: `${name}应答`, button: '请选择接受或拒绝' };
  return isRefused(values)
    ? { title: `${name}拒绝`, button: '确认拒绝', kind: 'sell' as const }
    : { title: `${name}确认`, button: '确认接受', kind: 'buy' as const };
}

/** Of a bond that is told: the row with it, as if it had been declared. */
function withPledge({ rows, ...declared }: Declared, { stkcode, instrqty, stock_property }: TradeRow): Declared {
  const told = {
    ...{ stock_code_in: (stkcode as TradeRow | undefined)?.['stkcode'], impawn_amount_in: instrqty },
    stock_property_in: stock_property,
  };
  return { ...declared, rows: rows.map((row) => ({ ...row, ...filledIn(told) })) };
}

/** What was declared stands as it was clicked, whatever the lists show meanwhile. */
export function answerTo(declared: Declared, desk: AnswerDesk): Inquiry {
  const { caption, facts, order, kinds: answers, asks: mayAsk = [], isTried = false } = answeringOf(declared)!;
  const isLoan = declared.type === 'sz_bond_lending';
  const termsWith = (values: TradeRow) =>
    isLoan ? loanTerms(declared, desk) : repoTerms(withPledge(declared, values), desk);
  const held = termsWith({});
  const asked = mayAsk.filter(({ name }) => isBlankValue(held[name]));
  const open = new Set(asked.map(({ name }) => name));
  const [row] = declared.rows as readonly [TradeRow];
  const flag = textOf(row['bsflag']);
  const known = contractOf(declared, desk);
  const lentIn = desk.unitOf(textOf(held['market']), textOf(held['stkcode']));
  return {
    ...{ name: order, caption, isTried, bonds: held['impawn_list'] as readonly TradeRow[] },
    terms: ({ values }) => (open.size && !isLoan ? termsWith(pick(values, open)) : held),
    notice: ({ answer }) => (answer ? `是否对此${caption}委托进行${answer === NO ? '拒绝' : '确认'}？` : ''),
    facts: facts
      .filter(([name]) => !open.has(name) && !isBlankValue(held[name]))
      // funds are lent by shares
      .map(([name, label, unit]) => [name, label, isLoan && name === 'instrqty' ? lentIn : unit]),
    fields: () => [
      choice('answer', '应答', { [YES]: '接受', [NO]: '拒绝' }, ''),
      ...asked.map((field) => ({ ...field, ...pledgedValue(field.name, known), isHidden: isRefused })),
      { name: 'investstrategy', label: '投资备注', props: { maxLength: 100 } },
    ],
    input({ values }, terms) {
      const { answer, investstrategy } = values;
      const at = isRefused(values) ? 1 : 0;
      // of what is refused nothing is settled
      const settling = isLoan ? asked.map(({ name }) => [name, isRefused(values) ? '0' : values[name]]) : [];
      const { impawn_list, isMultiple } = terms;
      return {
        ...{ ...terms, ...Object.fromEntries(settling), answer, investstrategy },
        bsFlag: isLoan ? loanFlags[flag]?.[at] : (repoFlags[flag] ?? f.XYNHG),
        entrustProp: answers?.[at] ?? row['entrust_prop'],
        pledgedMode: isMultiple || isLoan ? PledgedMode.multiple : PledgedMode.single,
        oriParam: isLoan ? {} : { ...filledIn(storedOf(terms)), buybackRemark: terms['buybackRemark'], impawn_list },
      };
    },
  };
}

const pick = (values: TradeRow, names: ReadonlySet<string>): TradeRow =>
  Object.fromEntries(Object.entries(values).filter(([name]) => names.has(name)));

/** Only some declarations are about other bonds. */
const filledIn = (terms: TradeRow): TradeRow =>
  Object.fromEntries(Object.entries(terms).filter(([, value]) => !isBlankValue(value)));

/** What is pledged for the contract stands there already. */
function pledgedValue(name: string, { market, stkcode, stkname, matchqty, stock_property }: TradeRow) {
  if (isBlankValue(stkcode) || isMultiPledgedBond(stkcode)) return {};
  const bond = { market: textOf(market), stkcode: textOf(stkcode), name: textOf(stkname) };
  const values: TradeRow = { stkcode: bond, instrqty: textOf(matchqty), stock_property: textOf(stock_property) };
  return name in values ? { value: values[name] } : {};
}

type Rules = Readonly<Record<string, InquiryRules['validate']>>;
type Orders = Readonly<Record<string, (input: TradeRow, isConfirm?: boolean) => ReturnType<InquiryRules['order']>>>;

const groups: Readonly<Record<AgreementType, (bond: BondRules) => { validate: Rules; order: Orders }>> = {
  ...{ sh_repurchase: ({ SHRepurchase }) => SHRepurchase, sz_repurchase: ({ SZRepurchaseNew }) => SZRepurchaseNew },
  sz_bond_lending: ({ SZBondLending }) => SZBondLending,
};
/** Who lends, and who gives back before the day. */
const payers: ReadonlySet<unknown> = new Set([f.XYNHG, f.NHGDQXZ, f.ZHGTQZZ]);

export function answerRules(declared: Declared, bond: BondRules): InquiryRules {
  const { order, check = `${order}Confirm` } = answeringOf(declared)!;
  const group = groups[declared.type](bond);
  return {
    order: (input) => group.order[order]!(input, true),
    validate(input, option) {
      const nothing = { hasError: false, shouldDoOrder: true, errorMsg: '', errorField: '' };
      if (!input['answer']) {
        const unsaid = { hasError: true, shouldDoOrder: false, errorMsg: '请选择接受或拒绝', errorField: 'answer' };
        // of what isn't chosen yet nothing is wrong
        return option ? nothing : unsaid;
      }
      const found = group.validate[check]!(input, option);
      if (!found.hasError) return nothing;
      // only one side pays for it, and only when it is taken
      const pays = !isRefused(input) && payers.has(input['bsFlag']);
      if (found.shouldDoOrder) return found.errorField === 'matchamt' && !pays ? nothing : found;
      // Shenzhen's exchange waits for an answer: what is wrong is told, and holds nothing back
      const errorField = ruled[found.errorField] ?? found.errorField;
      return { ...found, errorField, shouldDoOrder: declared.type === 'sz_repurchase' };
    },
  };
}

/** By which it is known again: all rows of one agreement are one declaration. */
export const declarationKey = ({ type, rows: [row] }: Declared): string =>
  [type, row?.['pathtype'], row?.['projectid'], row?.['exec_id'] ?? row?.['cbpconfer_id']].map(textOf).join('_');

const refusing: ReadonlySet<unknown> = new Set([
  ...Object.values(answerings).flatMap(({ kinds: answers }) => answers?.[1] ?? []),
  ...Object.values(loanFlags).map(([, no]) => no),
]);
const accepting: ReadonlySet<unknown> = new Set([
  ...Object.values(answerings).flatMap(({ kinds: answers }) => answers?.[0] ?? []),
  ...Object.values(loanFlags).map(([yes]) => yes),
]);

const loanAnswer = /^D[H-U]$/;

/** How an instruction answers a declaration. '' when it does something else. */
function answerIn({ entrust_prop, bsflag }: TradeRow): string {
  const kind = loanAnswer.test(textOf(bsflag)) ? bsflag : entrust_prop;
  return refusing.has(kind) ? '拒绝' : accepting.has(kind) ? '接受' : '';
}

/** The day's instructions that answer it, whoever has placed them and wherever. */
function answersAmong(instrs: Iterable<TradeRow>, { rows: [row = {}] }: Declared): readonly TradeRow[] {
  const numbers = new Set([row['exec_id'], row['trade_id'], row['cbpconfer_id']].map(textOf).filter(Boolean));
  return [...instrs].filter(
    (instr) =>
      textOf(instr['projectid']) === textOf(row['projectid']) &&
      // what two sides agree on may bear one number more than once
      numbers.has(textOf(instr['exec_id'] || instr['cbpconfer_id'])) &&
      answerIn(instr),
  );
}

/** That it is answered already, by this window (`sent`) or any other, also while its user fills in his answer. */
export const doubtOfAnswer = (sent: SentAnswers, instrs: () => Iterable<TradeRow>, declared: Declared): Doubt<string> =>
  doubtOfOnce(sent, {
    ...{ key: declarationKey(declared), found: () => answersAmong(instrs(), declared), nameOf: answerIn },
    question: (before) => `已提交过对该申报的应答（${before}），请先核对指令。确定再次应答？`,
    // a colleague's may say the opposite of his
    since: (answer) => `该申报已有应答（${answer}），本次未提交，请核对指令`,
  });

const WAITING = '0';

/** Why it can't be answered any more, or by this terminal. '' when it can. */
export function answerRefusal(declared: Declared, account: TradeRow | undefined): string {
  const [row = {}] = declared.rows;
  const state = textOf(row['tprtrans_status']);
  if (state && state !== WAITING) return `该申报${Dict.tprtransStatusCn[state] ?? state}，无需应答`;
  if (!answeringOf(declared)) return '该报价类型不能应答';
  // another counter knows nothing of it
  const [from, own] = [row['pathtype'], account?.['pathtype']].map(textOf) as [string, string];
  return from && own && from !== own
    ? `该申报来自${counters[from] ?? from}柜台，本方账户在${counters[own] ?? own}柜台，不能应答`
    : '';
}
