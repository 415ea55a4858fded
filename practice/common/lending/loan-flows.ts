import { mul } from '../../../base/core/common/decimal';
import { countersMarkets } from '../../../base/core/common/trade/markets';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { fundAccountOf } from '../base-info/accounts';
import type { CreditBook } from '../exchange/credit';
import type { Project } from '../seed-projects';

// What moved on the contracts by which securities are lent to one account alone. They add up to what isn't back.

const [BORROWED, RETURNED] = ['1', '2'];

export const loanDictionaries = {
  special_contract_business_type: { [BORROWED]: '合约借入', [RETURNED]: '合约归还' },
};

/** By their days. The books keep no days of what was given back: all of it was today. */
export function loanFlows(credit: Pick<CreditBook, 'loans' | 'returnedOf'>, project: Project, today: number) {
  const own = credit.loans.of(project.projectid, today);
  const moved = [
    ...own.map((loan) => ({ loan, day: loan.begin, kind: BORROWED, amount: loan.qty })),
    ...own.map((loan) => ({ loan, day: today, kind: RETURNED, amount: -credit.returnedOf(loan) })),
  ];
  const flows = moved.filter(({ amount }) => amount).sort((a, b) => a.day - b.day);
  return flows.map(({ loan, day, kind, amount }, index): TradeRow & { init_date: number } => ({
    ...{ init_date: day, position_str: String(index + 1), business_flag: kind, fund_account: fundAccountOf(project) },
    ...{ stock_code: loan.code, stock_name: loan.name, exchange_type: countersMarkets.get(loan.market) },
    ...{ occur_amount: amount, occur_balance: mul(amount, loan.price), cashcompact_id: loan.compactId },
  }));
}
