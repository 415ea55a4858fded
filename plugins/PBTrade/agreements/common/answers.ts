import {
  Dict,
  bsFlagConst as f,
  isBlankValue,
  entrustProp as kinds,
  PledgedMode,
  type TradeRow,
  textOf,
  type ValidationSummary,
} from '@ob/trade';
import type { BondRules } from '../../order-entry/common/declared-order';
import type { AgreementType } from './contracts';
import type { Fact, Inquiry, OperationField } from './operation';
import { choice, money, YUAN } from './operation-fields';
import type { InquiryRules } from './operation-form';
import { type AnswerDesk, type Declared, loanTerms, repoTerms } from './partners-terms';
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

const partner: readonly Fact[] = [
  ['entrustProp', '报价类型'],
  ['own', '本方账户'],
  ['trader_id', '本方交易员代码'],
  ['trdrivaltrader', '对手交易员代码'],
  ['trdrivalcompany', '对手交易商代码'],
  ['trdrivaltradername', '对手交易商名称'],
  ['prop_account_name', '对方投资者账户'],
  ['trdrivalinvestor', '对方交易主体代码'],
  ['cbpconferID', '成交编号'],
];
const pledge: readonly Fact[] = [
  ['security', '质押券'],
  ['instrqty', '质押数量', '张'],
  ['denomination', '质押面值总额', YUAN],
  ['ratio', '折算比例', '%'],
];
const cost: readonly Fact[] = [
  ['matchamt', '成交金额', YUAN],
  ['price', '回购利率', '%'],
  ['buybackDays', '回购期限', '天'],
  ['buybackMatchdate', '回购到期日'],
  ['takeUpDay', '实际占款天数', '天'],
  ['firstSettleDate', '首次结算日'],
  ['settleDate', '到期结算日'],
  ['interest', '回购利息', YUAN],
  ['settleAmt', '到期结算金额', YUAN],
];
const contract: readonly Fact[] = [
  ['oriMatchsno', '原成交编号'],
  ['oriMatchdate', '原成交日期'],
];

const begin = { order: 'transactionDeclaration', kinds: [kinds.XYHGCQSBQR, kinds.XYHGCQSBJJ], isTried: true } as const;
const first: Answering = { ...begin, caption: '初始交易', facts: [...partner, ...pledge, ...cost] };
const renewal: Answering = {
  ...{ caption: '到期续做', order: 'expiredContinue', kinds: [kinds.XYHGDQXZQR, kinds.XYHGDQXZJJ], isTried: true },
  facts: [...partner, ['source', '续做类型'], ...contract, ...pledge, ...cost],
};
const stop: Answering = {
  ...{ caption: '提前终止', order: 'earlyStop', kinds: [kinds.XYHGTQZZQR, kinds.XYHGTQZZJJ] },
  facts: [...partner, ...contract, ...pledge, ...cost],
};
const release: Answering = {
  ...{ caption: '解除质押', order: 'releasePledge', kinds: [kinds.XYHGJCZYQR, kinds.XYHGJCZYJJ] },
  facts: [...partner, ...contract, ...pledge, ...cost],
};
const change: Answering = {
  ...{ caption: '换券申报', order: 'pledgeChange', kinds: [kinds.XYHGHQSBQR, kinds.XYHGHQSBJJ], isTried: true },
  facts: [
    ...partner,
    ...contract,
    ['trans_in_stkcode', '换入质押券'],
    ['trans_in_stkqty', '换入数量', '张'],
    ['trans_out_stkcode', '换出质押券'],
    ['trans_out_stkqty', '换出数量', '张'],
    ['trans_out_balance', '换出孳息金额', YUAN],
    ['matchamt', '成交金额', YUAN],
    ['price', '回购利率', '%'],
    ['buybackMatchdate', '回购到期日'],
  ],
};

const loan: readonly Fact[] = [
  ...partner,
  ['security', '标的证券'],
  ['instrqty', '数量', '张'],
  ['price', '年利率', '%'],
  ['buybackDays', '借贷期限', '天'],
  ['buybackMatchdate', '归还日期'],
];
const running: readonly Fact[] = [...loan, ['cbpcontract_id', '合约编号'], ['trddate', '原成交日期']];
const amounts: readonly Fact[] = [
  ['underly_short_balance', '标的券补足金额', YUAN],
  ['alloc_settl_curr_amt', '场内支付金额', YUAN],
  ['settl_curr_amt', '借贷费用场内支付', YUAN],
];
/** What the rules call these. */
const ruled: Readonly<Record<string, string>> = {
  ...{ targetFullAmount: 'underly_short_balance', targetPayAmount: 'alloc_settl_curr_amt' },
  loanPayAmount: 'settl_curr_amt',
};
const asks = amounts.map(([name, label]) => money(name, label));

const answerings: Readonly<Record<string, Answering>> = {
  ...{ [kinds.XYHGCJSB]: { ...first, caption: '成交申报' }, [kinds.XYHGCSJY]: first },
  ...{ [kinds.XYHGDQXZ]: renewal, [kinds.XYHGDQXZSB]: renewal, [kinds.XYHGTQZZ]: stop, [kinds.XYHGTQSB]: stop },
  ...{ [kinds.XYHGJCZY]: release, [kinds.XYHGJCZYSB]: release, [kinds.XYHGHQSB]: change, [kinds.XYHGHQGHSB]: change },
  [kinds.ZQJDCSJY]: {
    ...{ caption: '初始交易', order: 'initTransaction', check: 'transactionDeclarationConfirm', isTried: true },
    facts: [...loan, ['denomination', '质押面值总额', YUAN]],
  },
  [kinds.ZQJDDQXZ]: { caption: '到期续做', order: 'expiredContinue', facts: running, isTried: true },
  [kinds.ZQJDTQZZ]: { caption: '提前终止', order: 'earlyStop', facts: [...running, ...amounts], asks },
  [kinds.ZQJDJCZY]: {
    caption: '解除质押',
    order: 'releasePledge',
    facts: [...running, ['back_balance', '归还金额', YUAN]],
  },
  [kinds.ZQJDZYQBG]: {
    ...{ caption: '换券申报', order: 'pledgeChange', isTried: true },
    facts: [...running, ['out_balance', '换出孳息金额', YUAN]],
  },
  [kinds.ZQJDDQJS]: { caption: '到期结算申报', order: 'expiredPurchase', facts: [...running, ...amounts], asks },
};

export const answeringOf = ({ rows: [row] }: Declared): Answering | undefined =>
  answerings[textOf(row?.['entrust_prop'])];

const YES = 'yes';
const NO = 'no';
const isRefused = ({ answer }: TradeRow) => answer === NO;

/** Of the popup, as far as the user has said what he wants. */
export function questionOf(declared: Declared, values: TradeRow) {
  const name = `${declared.type === 'sz_bond_lending' ? '债券借贷' : '协议回购'}${answeringOf(declared)!.caption}`;
  const { answer } = values;
  if (answer !== YES && answer !== NO) return { title: `${name}应答`, button: '请选择接受或拒绝' };
  return isRefused(values)
    ? { title: `${name}拒绝`, button: '确认拒绝', kind: 'sell' as const }
    : { title: `${name}确认`, button: '确认接受', kind: 'buy' as const };
}

/** What was declared stands as it was clicked, whatever the lists show meanwhile. */
export function answerTo(declared: Declared, desk: AnswerDesk): Inquiry {
  const { caption, facts, order, kinds: answers, asks: mayAsk = [], isTried = false } = answeringOf(declared)!;
  const isLoan = declared.type === 'sz_bond_lending';
  const held = isLoan ? loanTerms(declared, desk) : repoTerms(declared, desk);
  const asked = mayAsk.filter(({ name }) => isBlankValue(held[name]));
  const open = new Set(asked.map(({ name }) => name));
  const [row] = declared.rows as readonly [TradeRow];
  const flag = textOf(row['bsflag']);
  return {
    ...{ name: order, caption, isTried, terms: () => held, bonds: held['impawn_list'] as readonly TradeRow[] },
    notice: ({ answer }) => (answer ? `是否对此${caption}委托进行${answer === NO ? '拒绝' : '确认'}？` : ''),
    facts: facts.filter(([name]) => !open.has(name) && !isBlankValue(held[name])),
    fields: () => [
      choice('answer', '应答', { [YES]: '接受', [NO]: '拒绝' }, ''),
      ...asked.map((field) => ({ ...field, isHidden: isRefused })),
      { name: 'investstrategy', label: '投资备注', props: { maxLength: 100 } },
    ],
    input({ values }) {
      const { answer, investstrategy } = values;
      const at = isRefused(values) ? 1 : 0;
      // of what is refused nothing is settled
      const settling = asked.map(({ name }) => [name, isRefused(values) ? '0' : values[name]]);
      const { impawn_list, isMultiple } = held;
      return {
        ...{ ...held, ...Object.fromEntries(settling), answer, investstrategy },
        bsFlag: isLoan ? loanFlags[flag]?.[at] : (repoFlags[flag] ?? f.XYNHG),
        entrustProp: answers?.[at] ?? row['entrust_prop'],
        pledgedMode: isMultiple || isLoan ? PledgedMode.multiple : PledgedMode.single,
        oriParam: isLoan ? {} : { ...storedOf(held), buybackRemark: held['buybackRemark'], impawn_list },
      };
    },
  };
}

type Rules = Readonly<Record<string, (input: TradeRow) => ValidationSummary>>;
type Orders = Readonly<Record<string, (input: TradeRow, isConfirm?: boolean) => ReturnType<InquiryRules['order']>>>;

const groups: Readonly<Record<AgreementType, (bond: BondRules) => { validate: Rules; order: Orders }>> = {
  ...{ sh_repurchase: ({ SHRepurchase }) => SHRepurchase, sz_repurchase: ({ SZRepurchaseNew }) => SZRepurchaseNew },
  sz_bond_lending: ({ SZBondLending }) => SZBondLending,
};
const lenders: ReadonlySet<unknown> = new Set([f.XYNHG, f.NHGDQXZ]);

export function answerRules(declared: Declared, bond: BondRules): InquiryRules {
  const { order, check = `${order}Confirm` } = answeringOf(declared)!;
  const group = groups[declared.type](bond);
  return {
    order: (input) => group.order[order]!(input, true),
    validate(input) {
      const nothing = { hasError: false, shouldDoOrder: true, errorMsg: '', errorField: '' };
      if (!input['answer']) {
        return { hasError: true, shouldDoOrder: false, errorMsg: '请选择接受或拒绝', errorField: 'answer' };
      }
      const found = group.validate[check]!(input);
      if (!found.hasError) return nothing;
      // only who lends pays for it, and only when he takes it
      const pays = !isRefused(input) && lenders.has(input['bsFlag']);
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

const WAITING = '0';

/** Why it can't be answered any more, or by this terminal. '' when it can. */
export function answerRefusal(declared: Declared): string {
  const state = textOf(declared.rows[0]?.['tprtrans_status']);
  if (state && state !== WAITING) return `该申报${Dict.tprtransStatusCn[state] ?? state}，无需应答`;
  return answeringOf(declared) ? '' : '该报价类型不能应答';
}
