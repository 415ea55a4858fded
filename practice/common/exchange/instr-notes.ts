import { mul, round } from '../../../base/core/common/decimal';
import { isAgreedAtRate } from '../../../base/core/common/trade/flags';
import { type OperateLists, operateListsOf } from '../../../base/core/common/trade/operate-lists';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isBuyBackStkType } from '../../../base/core/common/trade/security-kinds';
import { ALL_BSFLAG, ALL_MARKET } from '../../../base/core/common/trade/workflow';
import { filterAwaitList } from '../../../base/core/common/trade/workflow-users';
import {
  confirm_status_const as confirmed,
  instr_status_const as instrStatus,
  PB_GSDT_InstrType,
} from '../../../base/core/common/vocabulary/codes';
import type { Security } from '../securities';
import type { OnItsWay } from '../workflows';
import type { InstrRow, Trader } from './rows';

// What the exchange writes down of an instruction's way, and reads there.

/** A basket has no flag and market of its own. */
export function wayOf({ projectid, instrtype, bsflag, market, directoperid }: TradeRow): OnItsWay {
  const isBasket = instrtype === PB_GSDT_InstrType.Combine;
  return {
    projectid: Number(projectid),
    bsflag: isBasket ? ALL_BSFLAG : String(bsflag),
    market: isBasket ? ALL_MARKET : String(market),
    uid: Number(directoperid),
  };
}

/** What became of an instruction at a moment: as 20261231 and 93000. */
export interface FlowStep {
  readonly instr: InstrRow;
  readonly user: Trader;
  readonly kind: 'place' | 'pass' | 'refuse' | 'order' | 'cancel';
  readonly date: number;
  readonly time: number;
}

/** Who did what with an instruction. Lists show a record to those whom it names. */
export function noteActor(instr: InstrRow, { uid, name }: Trader, ...lists: (keyof OperateLists)[]): void {
  const noted = operateListsOf(instr);
  for (const list of lists) {
    if (!noted[list].some(({ userid }) => userid === uid)) noted[list].push({ userid: uid, username: name });
  }
  instr.instr_operate_list = JSON.stringify(noted);
}

export function awaits(instr: InstrRow, { uid }: Trader): boolean {
  return filterAwaitList(instr, uid);
}

/** Neither taken back nor refused. */
export function isWanted({ instrstkstatus, confirmstatus }: InstrRow): boolean {
  return instrstkstatus === instrStatus.valid && confirmstatus !== confirmed.CommonApproveRefuse;
}

/** What one unit of a repo moves: its price is a rate. */
export const REPO_FACE = 100;

export function money(price: number, qty: number, { multiplier, stktype, market }: Security, bsflag = ''): number {
  if (isAgreedAtRate(bsflag, market) || isBuyBackStkType(stktype)) return mul(qty, REPO_FACE);
  return round(mul(price, qty, multiplier), 2);
}

/** What two sides have agreed on, as records carry it. */
const agreedFields = [
  ...['targetseat', 'contractno', 'contactor', 'contactinfo', 'targetsecuid', 'reduction_type', 'fixincome_type'],
  ...['trader_id', 'bond_investor_id', 'trdrivaltrader', 'trdrivalinvestor', 'trdrivalcompany', 'cbpconfer_id'],
  ...['quote_id', 'exec_id', 'settle_type', 'settle_period', 'min_deal_amount', 'orig_business_id', 'extra_remark'],
  'stock_property',
  // of repos and loans
  ...['bb_days', 'bb_matchdate', 'bond_investor_type', 'total_ticketprice', 'firstsettledate', 'secondsettledate'],
  ...['cashholdingdays', 'bbmatchclearamt', 'bbcleardate', 'ratio', 'agency_no', 'oppo_brp_investor_name'],
  ...['brp_investor_name', 'pledgee_name', 'alloc_settl_curr_amt', 'settl_curr_amt', 'contract_type'],
];

/** Those that are there. */
export function agreedTermsOf(row: TradeRow): TradeRow {
  return Object.fromEntries(agreedFields.flatMap((field) => (row[field] ? [[field, row[field]]] : [])));
}

export function pick<T extends TradeRow, K extends keyof T & string>(row: T, ...names: K[]): Pick<T, K> {
  return Object.fromEntries(names.map((name) => [name, row[name]])) as Pick<T, K>;
}
