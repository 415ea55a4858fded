import type { Fact } from './operation';
import { YUAN } from './operation-fields';

// What of a declaration the user reads before he answers it, by exchange and kind: who it is, what is pledged, for how
// long and for how much. What the declaration leaves open isn't told.

const own: readonly Fact[] = [
  ['agency_no', '本方交易商代码'],
  ['trader_id', '本方交易员代码'],
  ['pathtype_trans', '本方交易员所属柜台'],
];
const kind: readonly Fact[] = [
  ['entrustProp', '报价类型'],
  ['repurchase_contract_type', '合约类型'],
  ['own', '本方账户'],
];
const inShanghai: readonly Fact[] = [
  ...kind,
  ['trdrivaltrader', '对手交易员代码'],
  ['trdrivalcompany', '对手交易商代码'],
  ['trdrivaltradername', '对手交易商名称'],
  ['prop_account_name', '对方投资者账户名称'],
  ...own,
];
const entity: readonly Fact[] = [
  ['trdrivaltrader', '对方交易员代码'],
  ['trdrivalinvestor', '对方交易主体代码'],
  ['trdrivalcompany', '对方交易商代码'],
  ['oppo_brp_investor_name', '对方投资者账户名称'],
  ...own,
];
const inShenzhen: readonly Fact[] = [...kind, ...entity, ['agreed', '约定号']];

const pledge: readonly Fact[] = [
  ['security', '质押券'],
  ['pledgeKind', '质押券性质'],
  ['instrqty', '质押数量', '张'],
  ['denomination', '质押面值总额', YUAN],
  ['ratio', '折算比例', '%'],
  ['matchamt', '成交金额', YUAN],
];
const rate: Fact = ['price', '回购利率', '%'];
const days: Fact = ['buybackDays', '回购期限', '天'];
const term: readonly Fact[] = [
  days,
  ['takeUpDay', '实际占款天数', '天'],
  ['matchDate', '成交日期'],
  ['firstSettleDate', '首次结算日'],
  ['buybackMatchdate', '回购到期日'],
  ['settleDate', '到期结算日'],
];
const paid: readonly Fact[] = [
  ['interest', '回购利息', YUAN],
  ['settleAmt', '到期结算金额', YUAN],
];
const before: readonly Fact[] = [
  ['oriMatchsno', '原成交编号'],
  ['oriMatchdate', '原成交日期'],
];
const source: Fact = ['source', '续做类型'];
const swap: readonly Fact[] = [
  ['trans_in_stkcode', '换入质押券'],
  ['trans_in_stkqty', '换入数量', '张'],
  ['trans_out_stkcode', '换出质押券'],
  ['trans_out_stkqty', '换出数量', '张'],
  ['trans_out_balance', '换出孳息金额', YUAN],
  ['matchamt', '成交金额', YUAN],
  rate,
  ['buybackMatchdate', '回购到期日'],
];
const number: Fact = ['cbpconferID', '成交编号'];
const order: Fact = ['cbpconferID', '订单编号'];
/** What the other side has agreed to besides. */
const agreed: readonly Fact[] = [
  ['grace_days', '宽限期', '天'],
  ['disposal', '违约处置'],
];

export const shanghaiFacts = {
  begin: [...inShanghai, ...pledge, ...term, rate, ...paid, number],
  renew: [...inShanghai, source, ...before, ...pledge, ...term, rate, ...paid, number],
  stop: [...inShanghai, ...before, ...pledge, ...term, rate, ...paid, number],
  release: [...inShanghai, ...before, ...pledge, rate, ...term, ...paid, number],
  change: [...inShanghai, ...before, ...swap, number],
};

export const shenzhenFacts = {
  begin: [...inShenzhen, ...pledge, ...term, rate, ...paid, ...agreed, order],
  renew: [...inShenzhen, source, ...before, ...pledge, ...term, rate, ...paid, ...agreed, order],
  stop: [
    ...inShenzhen,
    ...pledge,
    ['price', '实际回购利率', '%'],
    ['oriBuybackDays', '原回购期限', '天'],
    ['buybackMatchdate', '提前终止日期'],
    ['takeUpDay', '实际占款天数', '天'],
    ...paid,
    ['cbpconferID', '新订单编号'],
    ['orig_order_id', '原订单编号'],
  ],
  release: [...inShenzhen, ...before, ...pledge, rate, days, ['buybackMatchdate', '回购到期日'], ...paid, order],
  change: [...inShenzhen, ...before, ...swap, order],
} satisfies Readonly<Record<string, readonly Fact[]>>;

const loan: readonly Fact[] = [
  ['entrustProp', '报价类型'],
  ['own', '本方账户'],
  ...entity,
  ['security', '标的证券'],
  ['instrqty', '数量', '张'],
  ['price', '年利率', '%'],
  ['buybackDays', '借贷期限', '天'],
  ['buybackMatchdate', '归还日期'],
  order,
];
const running: readonly Fact[] = [...loan, ['cbpcontract_id', '合约编号'], ['trddate', '原成交日期']];
/** What is settled besides the bonds. */
export const settledAmounts = [
  ['underly_short_balance', '标的券补足金额', YUAN],
  ['alloc_settl_curr_amt', '场内支付金额', YUAN],
  ['settl_curr_amt', '借贷费用场内支付金额', YUAN],
] as const satisfies readonly Fact[];

export const loanFacts = {
  begin: [...loan, ['denomination', '质押面值总额', YUAN]],
  renew: running,
  settle: [...running, ...settledAmounts],
  release: [...running, ['back_balance', '归还金额', YUAN]],
  change: [...running, ['out_balance', '换出孳息金额', YUAN]],
} satisfies Readonly<Record<string, readonly Fact[]>>;
