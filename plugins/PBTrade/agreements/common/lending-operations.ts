/*
 * Describes, as a table, the five things that can be done with a running Shenzhen bond loan:
 * settle it, extend it, end it early, change its pledge or release that pledge. In each entry
 * `terms` reads the contract into named values, `facts` picks which of them to show, `fields` asks
 * the user for the rest, and `input` joins both into the record to declare. `held` is the common
 * base for terms and `told` the common base for records. Field names tie the parts together: what
 * `fields` names is what `input` later reads from `values`.
 */
import {
  add,
  bsFlagConst,
  Dict,
  isBlankValue,
  entrustProp as kinds,
  numberOf,
  round,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Case, ContractOperation, Desk, Fact, OperationField } from './operation';
import { count, followTerm, money, rate, remark, term, YUAN } from './operation-fields';
import { noPledge, type PledgeChange, pledgeEntries } from './pledge';
import { roads } from './units';

// What becomes of bonds that were borrowed in Shenzhen against a pledge.

const f = bsFlagConst;
const RATE = 2;

/**
 * The first item of each fact is a key of what `held` returns, not of the raw contract: `price`,
 * for one, is the contract's `orderprice`. The contract number must stay first, because the early
 * stop cuts it off with `slice(1)` and puts it back under another label.
 */
const standing: readonly Fact[] = [
  ['hs_contract_id', '合约编号'],
  ['stkcode', '证券代码'],
  ['stkname', '证券名称'],
  ['direction', '买卖方向'],
  ['trddate', '原成交日期'],
  ['bb_matchdate', '原归还日期'],
  ['price', '到期年利率', '%'],
  ['loanExpenseAmount', '借贷费用金额', YUAN],
];
const own: readonly Fact[] = [
  ['trader_id', '本方交易员代码'],
  ['bond_investor_id', '本方交易主体代码'],
  ['agency_no', '本方交易商代码'],
];

/** What borrowing costs until the contract's end. */
const costOf = (c: TradeRow) => c['loanExpenseAmount'] ?? c['bb_intr'];

/**
 * The cost falls back to `bb_intr` only when `loanExpenseAmount` is null or undefined, so a cost
 * of 0 stays 0. `clearamt` is carried along although neither list of facts shows it, since
 * settlement at the end needs it.
 */
const held = ({ contract: c }: Case): TradeRow => ({
  ...{ hs_contract_id: c['hs_contract_id'], direction: Dict.lendingDirection[textOf(c['bsflag'])] },
  ...{ stkcode: c['stkcode'], stkname: c['stkname'], trddate: textOf(c['trddate']) },
  ...{ bb_matchdate: textOf(c['bb_matchdate']), price: c['orderprice'], loanExpenseAmount: costOf(c) },
  ...{ trader_id: c['trader_id'], bond_investor_id: c['bond_investor_id'], agency_no: c['agency_no'] },
  clearamt: c['clearamt'],
});

/** What every declaration about a loan tells. */
function told({ contract: c, values }: Case, more: TradeRow): TradeRow {
  // `more` is spread last, so an operation can override what the contract says. The extension
  // depends on this: its new end date and days replace the contract's `bb_matchdate` and
  // `bb_days`. The other operations leave both out and so declare the original term.
  return {
    ...{ trader_id: c['trader_id'], trdrivaltrader: values['trdrivaltrader'], cbpcontract_id: c['hs_contract_id'] },
    ...{ cbpconfer_id: values['cbpconfer_id'], buybackRemark: values['buybackRemark'] },
    ...{ trdrivalcompany: c['oppo_agency'], trdrivalinvestor: c['oppo_bond_investor_id'] },
    ...{ trdrivalinvestorType: c['oppo_bond_investor_type'], oriParam: {} },
    ...{ buybackMatchdate: textOf(c['bb_matchdate']), buybackDays: textOf(c['bb_days']), ...more },
  };
}

/**
 * Renames the amounts that `repaid` asks for to those of the record. It fits only operations that
 * show those fields; elsewhere `repayQty` is not asked for and `instrqty` would be undefined.
 */
const settlement = ({ values }: Case): TradeRow => ({
  ...{ instrqty: values['repayQty'], underly_short_balance: values['targetFullAmount'] },
  ...{ alloc_settl_curr_amt: values['targetPayAmount'], settl_curr_amt: values['loanPayAmount'] },
});

const otherSide = ({ contract }: Desk): readonly OperationField[] => [
  { name: 'trdrivaltrader', label: '对方交易员', value: textOf(contract['oppo_trader_id']) },
  { name: 'cbpconfer_id', label: '约定编号' },
  remark,
];

/** What comes back, and what is paid for the rest. */
const repaid = ({ contract, unit }: Desk, label: string, paid: string): readonly OperationField[] => {
  // The quantity due is only a hint in the empty field, and no value is passed for it. The props
  // from `count` are spread first, because setting `placeholder` alone would drop the others.
  const owed = count('repayQty', label, unit);
  return [
    { ...owed, props: { ...owed.props, placeholder: `应归还 ${textOf(contract['bbqtyrepay'])}` } },
    money('targetFullAmount', '标的券补足金额'),
    money('targetPayAmount', paid),
    money('loanPayAmount', '借贷费用场内支付金额', textOf(costOf(contract))),
  ];
};

/**
 * Goes together with `pledged` below: an operation that lists this field must also spread
 * `pledged` into its record, or the user's choice of bonds is lost.
 */
const pledge: OperationField = { name: 'impawn_list', label: '质押券', kind: 'pledge', value: noPledge };
const pledged = ({ values }: Case) => ({ impawn_list: pledgeEntries(values['impawn_list'] as PledgeChange) });

export const lendingOperations: readonly ContractOperation[] = [
  {
    ...{ name: 'expiredPurchase', caption: '到期结算', due: 'today', isBorrowers: true },
    ...{ kind: kinds.ZQJDDQJS, flags: [f.ZQJRDQJSYSB], refusal: '请选中借入且当天到期的已生效合约明细' },
    ...{ facts: [...standing, ...own], results: [['clearamt', '归还金额', YUAN]] },
    fields: (desk) => [...repaid(desk, '归还数量', '标的券补足场内支付金额'), ...otherSide(desk)],
    terms(the) {
      // The amount to return depends on what the user types. With the top-up blank, the contract's
      // own `clearamt` stands; otherwise it is the loan's cost plus the top-up, rounded to 2
      // places. A cost of 120.50 and a top-up of 30.25 give 150.75. The `|| 0` keeps a cost that
      // is not a number from spoiling the sum.
      const { targetFullAmount: rest } = the.values;
      const { clearamt, ...terms } = held(the);
      const paid = round(add(numberOf(terms['loanExpenseAmount']) || 0, textOf(rest)), 2);
      return { ...terms, clearamt: isBlankValue(rest) ? clearamt : paid };
    },
    // This price is the contract's own and goes out as it came. Only a rate typed by the user
    // passes through `toWire`; converting this one as well would change its scale.
    input: (the, { stkname, bond_investor_id, agency_no, price }) =>
      told(the, { ...settlement(the), stkname, bond_investor_id, agency_no, price }),
  },
  {
    ...{ name: 'expiredContinue', caption: '到期续做', due: 'today', isBorrowers: true, isTried: true },
    ...{ kind: kinds.ZQJDDQXZ, flags: [f.ZQJRDQXZSB], refusal: '请选中当天到期且已生效的借入合约明细' },
    facts: [...standing, ...own],
    fields: (desk) => [
      count('instrqty', '续作数量', desk.unit, textOf(desk.contract['bbqtyrepay'])),
      rate('续作到期年利率', RATE),
      ...term('续作借贷期限', '续作归还日期'),
      money('loanPayAmount', '借贷费用场内支付金额', textOf(costOf(desk.contract))),
      ...otherSide(desk),
      pledge,
    ],
    ...{ follow: followTerm, terms: held },
    // Only the name is taken from the terms, since rate, quantity and end date are those of the
    // new period. The cost paid is mapped to `settl_curr_amt` here because `settlement` would take
    // the quantity from `repayQty`, a field this form lacks.
    input(the, { stkname }) {
      const { price, instrqty, buybackMatchdate, buybackDays, loanPayAmount: settl_curr_amt } = the.values;
      const term = { buybackMatchdate, buybackDays: textOf(buybackDays) };
      return told(the, {
        ...{ stkname, instrqty, price: roads.loanRate.toWire(price), settl_curr_amt, ...term, ...pledged(the) },
      });
    },
  },
  {
    ...{ name: 'earlyStop', caption: '提前终止', due: 'later', isBorrowers: false },
    ...{ kind: kinds.ZQJDTQZZ, flags: [f.ZQJRTQZZSB, f.ZQJCTQZZSB], refusal: '请选中未到期的已生效合约明细' },
    facts: [['earlyStopDate', '提前终止日期'], ['hs_contract_id', '原合约编号'], ...standing.slice(1), ...own],
    // The contract keeps its rate in wire form, so it is converted to fill the field, and `input`
    // converts it back. Left unedited, the field thus offers the agreed rate.
    fields: (desk) => [
      ...repaid(desk, '实际归还数量', '现金结算场内支付金额'),
      rate('实际借贷利率', RATE, roads.loanRate.toForm(desk.contract['orderprice'])),
      ...otherSide(desk),
    ],
    // The stop date is not asked for: it is the current day, added to the terms so that it is both
    // shown and sent.
    terms: (the) => ({ ...held(the), earlyStopDate: the.today }),
    input: (the, { earlyStopDate, trddate }) =>
      told(the, { ...settlement(the), price: roads.loanRate.toWire(the.values['price']), earlyStopDate, trddate }),
  },
  {
    ...{ name: 'pledgeChange', caption: '质押券变更', due: 'later', isBorrowers: true, isTried: true },
    ...{ kind: kinds.ZQJDZYQBG, flags: [f.ZQJRZYBGSB], refusal: '请选中借入且未到期的已生效的合约明细' },
    facts: [...standing, ...own],
    fields: (desk) => [money('yieldAmount', '换出孳息金额'), ...otherSide(desk), pledge],
    terms: held,
    // The user types no quantity here, so the record repeats what is still to be returned,
    // `bbqtyrepay`. The typed yield goes out as `out_balance`.
    input: (the, { price }) =>
      told(the, {
        ...{ price, instrqty: the.contract['bbqtyrepay'], out_balance: the.values['yieldAmount'], ...pledged(the) },
      }),
  },
  {
    ...{ name: 'releasePledge', caption: '解除质押', due: 'earlier', isBorrowers: true },
    ...{ kind: kinds.ZQJDJCZY, flags: [f.ZQJRJCZYSB], refusal: '请选中已到期的已生效合约明细' },
    facts: [...standing, ...own],
    fields: (desk) => [money('clearamt', '归还金额', textOf(desk.contract['clearamt'])), ...otherSide(desk)],
    terms: held,
    // The amount sent is the one in the field, which starts from the contract's `clearamt` but may
    // have been edited, and not the `clearamt` in the terms.
    input: (the, { price }) =>
      told(the, { price, instrqty: the.contract['bbqtyrepay'], back_balance: the.values['clearamt'] }),
  },
];
