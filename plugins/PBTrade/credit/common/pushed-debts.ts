import {
  add,
  CashType,
  contractType,
  PBDicts as F,
  isBlankValue,
  numberOf,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type CreditAccount, creditCounterOf, repaymentRow, returnRow } from '../../data/common/credit-counters';
import { isUnpaid } from '../../rules/common/credit-calc';

// What is owed by the contracts that the firm pushes: of each account its loan, and every security that it has borrowed.
// Everybody's securities and those that are kept for the account alone are given back apart.

export interface DebtHost {
  contracts(): Iterable<TradeRow>;
  account(projectid: unknown): CreditAccount | undefined;
  /** What can be paid back with. */
  money(account: CreditAccount): number;
}

/** What an account can repay its loan with: its free money only where the firm doesn't say. */
export function moneyToRepay(detail: TradeRow = {}): number {
  const told = detail[F.FN_FIN_ENREPAID_BALANCE];
  return numberOf(isBlankValue(told) ? detail[F.FN_T1INSASSETAVL] : told) || 0;
}

/** Accounts whose counters are asked for their contracts have a list of their own. */
export const isPushed = (host: Pick<DebtHost, 'account'>, { projectid }: TradeRow) =>
  creditCounterOf(host.account(projectid)) === undefined;

const cashTypeOf = (contract: TradeRow) => textOf(contract[F.FN_CASH_TYPE]) || CashType.NORMAL_CASH;
const isBorrowing = (contract: TradeRow) => textOf(contract[F.FN_CONTRACT_TYPE]) === contractType.securities;

/** Debts that are paid back together. */
interface Debt {
  readonly account: CreditAccount;
  readonly first: TradeRow;
  readonly owed: number;
}

function debtsOf(host: DebtHost, isReturn: boolean, wanted: readonly TradeRow[]): Debt[] {
  const keyOf = (row: TradeRow) =>
    [row[F.FN_PROJECTID], cashTypeOf(row), ...(isReturn ? [row[F.FN_MARKET], row[F.FN_STKCODE]] : [])].join();
  const keys = new Set(wanted.filter((row) => isBorrowing(row) === isReturn).map(keyOf));
  const field = isReturn ? F.FN_UNREPAID_CONTRACT_QTY : F.FN_TOTAL_UNREPAID_CONTRACT_AMT;
  const debts = new Map<string, Debt>();
  for (const contract of host.contracts()) {
    const owed = numberOf(contract[field]) || 0;
    if (isBorrowing(contract) !== isReturn || !isUnpaid(contract) || !(owed > 0)) continue;
    const [key, account] = [keyOf(contract), host.account(contract[F.FN_PROJECTID])];
    if (!account || account.isUnavailable?.() || !isPushed(host, contract)) continue;
    if (wanted.length && !keys.has(key)) continue;
    const known = debts.get(key);
    debts.set(key, { account, first: known?.first ?? contract, owed: add(known?.owed ?? 0, owed) });
  }
  const placeOf = ({ account, first }: Debt) => `${textOf(account.projectid).padStart(12)} ${textOf(first['stkcode'])}`;
  return [...debts.values()].sort((a, b) => (placeOf(a) < placeOf(b) ? -1 : 1));
}

/** A row for each account's loan. Those of some contracts alone, where these are named. */
export const loansOf = (host: DebtHost, wanted: readonly TradeRow[] = []): TradeRow[] =>
  debtsOf(host, false, wanted).map(({ account, first, owed }) =>
    repaymentRow(account, { owed, available: host.money(account), cashType: cashTypeOf(first) }),
  );

/** A row for each borrowed security. Only its counter knows how much of it can be given back. */
export const borrowedOf = (host: DebtHost, wanted: readonly TradeRow[] = []): TradeRow[] =>
  debtsOf(host, true, wanted).map(({ account, first, owed }) => {
    const [market, stkcode] = [textOf(first[F.FN_MARKET]), textOf(first[F.FN_STKCODE])];
    return returnRow(account, { market, stkcode, qty: owed, cashType: cashTypeOf(first), available: '' });
  });

/**
 * How much of each row goes back when all are filled at once: what the account holds of a security goes back only once,
 * whichever of its contracts it is for.
 */
export function quantitiesFor(
  rows: readonly TradeRow[],
  wantedOf: (row: TradeRow) => number,
  heldOf: (row: TradeRow) => number,
): number[] {
  const left = new Map<string, number>();
  return rows.map((row) => {
    const key = [row['projectid'], row['market'], row['stkcode']].join();
    const held = left.get(key) ?? heldOf(row);
    const qty = Math.max(0, Math.min(wantedOf(row), held));
    left.set(key, sub(held, qty));
    return qty;
  });
}

/** The same of loans: an account may have one of each kind, and one purse for both. */
export const repaymentsFor = (rows: readonly TradeRow[]): number[] =>
  quantitiesFor(
    rows,
    ({ amt }) => numberOf(amt) || 0,
    ({ fin_enrepaid_balance: money }) => numberOf(money) || 0,
  );
