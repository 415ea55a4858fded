/*
 * Asks the ATP counter for the credit contracts of an account and turns its rows into the field
 * names used for contracts elsewhere. `atpContractPages` builds the question once and gives a
 * reader for single pages; `atpContracts` has `allPages` run it to the end and throws if anything
 * is missing. Each row goes through `atpContract`, which derives status, remaining debt and
 * interest from the counter's figures. The account's ids and the firm's day are handed down to it,
 * as the rows are not read for them.
 */
import { type Ask, answerRows } from '../../backend/common/ask';
import { add, mul, sub } from '../../core/common/decimal';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import {
  ATPContractType,
  asset_path_type,
  CashType,
  contractStatus,
  contractType,
  marketType,
} from '../../core/common/vocabulary/codes';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { type AskPage, allPages } from '../../lists/common/paged-rows';

// Contracts of credit accounts on the ATP counter. Nobody pushes them: the counter is asked, and says them in words of its
// own.

export const ATP_CONTRACTS = 400658;
/**
 * Both the size asked for and the mark of a last page, so the question and the comparison must use
 * the same number.
 */
const PAGE = 100;
const { sh, sz } = marketType;
const markets: Readonly<Record<string, string>> = { 101: sh, 102: sz };
export const atpMarkets: Readonly<Record<string, string>> = { [sh]: '101', [sz]: '102' };

export interface ATPAccount {
  readonly projectid?: unknown;
  readonly fundid?: unknown;
  readonly fundacct?: unknown;
}

/** All that the account has borrowed of securities, or of money. It throws when the counter doesn't say. */
export function queryATPContracts(ask: Ask, account: ATPAccount, isSecurities: boolean): Promise<TradeRow[]> {
  // No `today` is passed, so contracts past their last day come back as open or partly repaid
  // here, not as overdue.
  return atpContracts(ask, account, { type: isSecurities ? contractType.securities : contractType.financing });
}

const kinds: Readonly<Record<string, string>> = {
  [contractType.financing]: ATPContractType.financing,
  [contractType.securities]: ATPContractType.securities,
};

export interface ContractWish {
  /** Both kinds of contract unless given. */
  readonly type?: string;
  readonly stkcode?: string;
  /** On which days they were opened: YYYYMMDD. Any unless given. */
  readonly opened?: { readonly begin: string; readonly end: string };
  /** The firm's day, by which some are overdue. */
  readonly today?: string;
}

/** Page after page, from a position on. */
export function atpContractPages(ask: Ask, account: ATPAccount, wish: ContractWish): AskPage<number> {
  // A missing `type` finds nothing in `kinds`, and the counter is then asked for both kinds,
  // joined by a comma. A type that `kinds` doesn't know has the same effect.
  const { type = '', stkcode = '', opened, today } = wish;
  const question = {
    ...{ pathtype: asset_path_type.ATP, market: '', businessid: ATP_CONTRACTS, fundacct: account.fundacct, stkcode },
    ...{ cash_margin_set: kinds[type] ?? Object.values(kinds).join(), request_num: PAGE, query_times: 1 },
    ...(opened && { opening_date: opened.begin, opening_date_end: opened.end }),
  };
  return async (position_str = 0) => {
    const data = answerRows(await ask(PB_LBM.ATP_TRADE_MARGIN_CONTRACT, { ...question, position_str }));
    // A page of fewer than 100 rows is the last. After a full one whose last row has `last_index`
    // 99, the next question starts at 100.
    const next = data.length < PAGE ? undefined : (numberOf(data.at(-1)?.['last_index']) || 0) + 1;
    return { rows: data.map((row) => atpContract(row, account, today)), next };
  };
}

export async function atpContracts(ask: Ask, account: ATPAccount, wish: ContractWish): Promise<TradeRow[]> {
  const { rows, missing } = await allPages(atpContractPages(ask, account, wish));
  // Part of a list would look like the whole debt, so the rows already read are given up.
  if (missing) throw new Error(missing);
  return rows;
}

/** As contracts are known that others push. */
export function atpContract(row: TradeRow, { projectid, fundid }: ATPAccount, today = ''): TradeRow {
  const of = (field: string) => numberOf(row[field]) || 0;
  const kind = textOf(row['credit_identification']);
  const isSecurities = kind === ATPContractType.securities;
  const left = sub(of('opening_qty'), of('repayment_qty'));
  const [debt, interest] = [of('total_liability_amt'), of('total_interest_liability')];
  // Securities are measured by quantity and everything else by the money still owed: 100 opened
  // and 5 repaid leaves 95, so it is open and touched. A loan of 1000 with 400 owed is touched
  // too, because the debt is below the opening amount.
  const isOpen = isSecurities ? left > 0 : debt > 0;
  const isTouched = isSecurities ? of('repayment_qty') > 0 : debt < of('opening_amt');
  // The last day itself isn't overdue, as the comparison is strict. Without `today` the right side
  // is 0, and a contract without a due day is kept out by the first test.
  const isOverdue = of('expiration_date') > 0 && of('expiration_date') < Number(today);
  const { no, parts, overdue, end } = contractStatus;
  // The order of these names is part of `kid`: another order gives the same contract another key.
  const names = ['contract_serial_num', 'fund_account_id', 'credit_identification', 'opening_serial_num'];
  return {
    ...{ kid: names.map((name) => textOf(row[name])).join('_'), projectid, fundid },
    ...{ orderdate: row['opening_date'], contract_sno: row['opening_serial_num'], end_date: row['expiration_date'] },
    ...{ market: markets[textOf(row['market_id'])] ?? '', stkcode: row['security_id'], lastprice: of('last_price') },
    contract_type: isSecurities
      ? contractType.securities
      : kind === ATPContractType.financing
        ? contractType.financing
        : contractType.other,
    contract_status: !isOpen ? end : isOverdue ? overdue : isTouched ? parts : no,
    // the counter lends securities to one account at a time
    cash_type: isSecurities ? CashType.PRIVATE_CASH : CashType.NORMAL_CASH,
    ...{ matchprice: of('opening_price'), matchqty: of('opening_qty') },
    ...{ matchamt: mul(of('opening_price'), of('opening_qty')), fee: sub(of('opening_amt'), of('trading_amt')) },
    ...{ premargin: of('margin_required'), marginrate: of('deposit_ration') },
    ...{ contract_interest: add(interest, of('repayment_interest')), unrepaid_contract_interest: interest },
    unrepaid_contract_qty: isSecurities ? left : 0,
    total_unrepaid_contract_amt: isSecurities ? 0 : debt,
  };
}
