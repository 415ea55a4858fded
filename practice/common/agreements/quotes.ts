/*
 * Turns a declaration into the flat rows that a terminal reads. Repos go through repoQuotes, which
 * settles how many rows there are and has repoQuote fill each; loans go through loanQuote and give
 * one row. Both start from commonFields, which holds the ids and the two partners, and lay their
 * own fields over it. Interest and totals of repos are worked out anew from amount, rate and days
 * whenever a row is made.
 */
import { add, div, round } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import {
  asset_path_type,
  bprsrcStatus,
  bprsrcStatusSZ,
  entrustProp as kinds,
} from '../../../base/core/common/vocabulary/codes';
import type { Project } from '../seed-projects';
import type { Declaration } from './agreements';
import { faceOf, nameOf, numberOfContract, type Pledged } from './contracts';
import { declaredAs, flagOf } from './declared';
import { costOf, costUntil } from './interest';

// What is declared to an account, or to everybody, as its terminal gets it.

const states = { open: '0', taken: '6', refused: '2', withdrawn: '3' } as const;
/** Shanghai counts bonds by tens. */
const HAND = 10;

/** Of Shanghai's repos with several bonds there is a row for each. */
export function repoQuotes(declaration: Declaration, account: Project | undefined): TradeRow[] {
  const { terms, contract } = declaration;
  // Terms that bring in no bonds, such as an early end, show what the contract has in pledge. With
  // neither, the list is empty and still gives one row, with a blank code.
  const all = terms.in.length ? terms.in : (contract?.pledged ?? []);
  const rows = terms.business === 'sh' && all.length > 1 ? all.map((bond) => [bond]) : [all];
  return rows.map((bonds, at) => repoQuote(declaration, account, bonds, at));
}

/**
 * `at` becomes the last character of position_str, which keeps the rows of one declaration apart:
 * id 12 gives 000000120, then 000000121.
 */
function repoQuote(
  declaration: Declaration,
  account: Project | undefined,
  bonds: readonly Pledged[],
  at: number,
): TradeRow {
  const { terms, contract, date, id } = declaration;
  const { business, what, rate, days, due, out, told } = terms;
  const isShanghai = business === 'sh';
  // A row that holds just one of several incoming bonds shows that bond's own amount. Three bonds
  // at 47,500 each give three rows of 47,500, not three of 142,500.
  const amount = bonds.length === terms.in.length ? terms.amount : add(0, ...bonds.map((bond) => bond.amount));
  // what runs has cost something since it began
  const begun = contract && what !== 'renew' ? contract.begun : date;
  const agreed = costOf({ amount, rate, begun, due });
  const { first, last } = agreed;
  // An early end is charged up to the day of the declaration, everything else up to its due day.
  // For example, 47,500 at 0.0215 over 7 days costs 19.59 and comes to 47,519.59.
  const { days: used, interest, total } = what === 'stop' ? costUntil(date, { amount, rate, begun }) : agreed;
  // The first bond lends its code and name to the row. Where a Shenzhen row covers several, face
  // and quantity are still the sums over all of them.
  const [face, qty, [bond]] = [faceOf(bonds), add(0, ...bonds.map((one) => one.qty)), bonds];
  // Stands in for a renewal whose terms tell no status or subtype of their own.
  const source = isShanghai ? bprsrcStatus.old : bprsrcStatusSZ.old;
  return {
    ...{ ...commonFields(declaration, account), position_str: `${id.padStart(8, '0')}${at}` },
    ...{ entrust_bs: terms.side === 'borrower' ? '1' : '0', expire_year_rate: rate, back_term: days, repo_term: days },
    ...{ stock_code: bond?.security.code ?? '', stock_name: bond?.security.name ?? '' },
    ...{ impawn_amount: isShanghai ? div(qty, HAND) : qty, impawn_balance: amount, entrust_balance: amount },
    ...{ asset_net_value: face, funder_ratio: face ? round(div(amount, face), 4) : 0 },
    ...{ stock_code_in: bond?.security.code ?? '', impawn_amount_in: qty, stock_property_in: bond?.property ?? '' },
    ...{ stock_code_out: out[0]?.security.code ?? '', impawn_amount_out: out[0]?.qty ?? 0 },
    ...{ stock_property_out: out[0]?.property ?? '', fruits: terms.fruits },
    ...{ fund_used_days: used, first_exchdate: first, repurchase_date: due, settle_end_date: last },
    ...{ profit: interest, settle_balance: total, grace_days: 0, disposal_flag: '0' },
    ...(what === 'renew' && {
      bprsrc_status: told['bprsrc_status'] || source,
      trdsubtype: told['trdsubtype'] || source,
    }),
    ...(contract && {
      ...{ orig_order_id: numberOfContract(contract), orig_report_id: numberOfContract(contract) },
      ...{ orig_entrust_date: contract.begun, orig_date_back: contract.due, orig_year_rate: contract.rate },
      ...{ orig_back_balance: contract.amount, orig_cbpconfer_id: numberOfContract(contract) },
    }),
  };
}

/** What is paid besides the bonds. */
const settled = ['underly_short_balance', 'alloc_settl_curr_amt', 'settl_curr_amt', 'back_balance', 'out_balance'];

export function loanQuote(declaration: Declaration, account: Project): TradeRow {
  // A loan is one row whatever it has in pledge, so its position_str is the padded id without the
  // extra character that repos add.
  const { terms, contract, date, state, id } = declaration;
  const { security, qty, rate, due, days, market } = terms;
  return {
    ...{ ...commonFields(declaration, account), position_str: id.padStart(8, '0'), market },
    ...{ stock_code: security?.code, stock_name: security?.name, stkcode: security?.code, stkname: security?.name },
    ...{ entrust_amount: qty, expire_year_rate: rate, date_back: due, back_term: days, entrust_date: date },
    ...{ total_ticketprice: faceOf(terms.in), tprtrans_status: states[state] },
    ...Object.fromEntries(settled.map((name) => [name, terms.told[name] ?? 0])),
    ...(contract && { cbpcontract_id: numberOfContract(contract), hs_contract_id: numberOfContract(contract) }),
  };
}

/**
 * The declarer fills the oppo_ fields, because the row is read by the side that gets it. A
 * declaration to everybody has no `to`, and without an account the projectid is blank as well.
 */
function commonFields({ id, terms, by, to, date, time }: Declaration, account: Project | undefined): TradeRow {
  // An empty bb_remark counts as missing, so the plain remark is used then.
  const remark = terms.told['bb_remark'] || terms.told['remark'] || '';
  return {
    ...{ cbpconfer_id: id, trade_id: id, exec_id: id, entrust_no: id, init_date: date, entrust_time: time, remark },
    ...{
      entrust_prop: terms.isIntention ? kinds.XYHGYXSB : declaredAs[terms.business][terms.what],
      bsflag: flagOf(terms),
    },
    ...{ projectid: account?.projectid ?? '', pathtype: account?.pathtype ?? asset_path_type.uf20 },
    ...{ oppo_trader_id: by.trader, oppo_agency: by.company, oppo_agency_name: by.companyname },
    ...{ oppo_bond_investor_id: by.investor, oppo_bond_investor_type: by.investortype },
    ...{ oppo_brp_investor_name: nameOf(by), prop_account_name: nameOf(by) },
    ...{ trader_id: to?.trader ?? '', agency_no: to?.company ?? '', agency_name: to?.companyname ?? '' },
    ...{ bond_investor_id: to?.investor ?? '', bond_investor_type: to?.investortype ?? '' },
  };
}
