import { add, mul } from '../../core/common/decimal';
import { marketsOfCounters } from '../../core/common/trade/markets';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { CashType, contractStatus, contractType } from '../../core/common/vocabulary/codes';

// Contracts of credit accounts on the HTS counter, which says them in words of its own.

/** Which contracts are loans, and which are over. */
const HTS_LOAN = '0';
const HTS_SETTLED = '3';

const of = (row: TradeRow, field: string) => numberOf(row[field]) || 0;

/** As contracts are known that others push. */
export function htsContract(row: TradeRow, { projectid, fundid }: TradeRow, businessDate: number): TradeRow {
  const isLoan = textOf(row['hylb']) === HTS_LOAN;
  const [debt, qty, interest] = [of(row, 'sshyje'), of(row, 'sssl'), of(row, 'sslx')];
  const end = of(row, 'dqrq');
  const isOverdue = businessDate > 0 && end > 0 && end < businessDate;
  const isTouched = of(row, 'ychje') > 0 || of(row, 'ychsl') > 0;
  const { overdue, userOwnEnd, parts, no } = contractStatus;
  return {
    ...{ kid: `${textOf(projectid)}_${textOf(row['hybh'])}`, projectid, fundid, orderdate: row['jyrq'] },
    ...{ contract_sno: row['hybh'], contract_type: isLoan ? contractType.financing : contractType.securities },
    ...{ market: marketsOfCounters.get(textOf(row['jys'])) ?? '', stkcode: row['zqdm'], stkname: row['zqmc'] },
    // what was paid back isn't overdue, however long ago it was due
    contract_status: textOf(row['zt']) === HTS_SETTLED ? userOwnEnd : isOverdue ? overdue : isTouched ? parts : no,
    ...{ matchprice: of(row, 'cjjg'), matchqty: of(row, 'cjsl'), matchamt: mul(of(row, 'cjjg'), of(row, 'cjsl')) },
    ...{ fee: of(row, 'sxf'), premargin: mul(debt, of(row, 'bzjbl')), marginrate: of(row, 'bzjbl'), end_date: end },
    ...{ contract_interest: interest, unrepaid_contract_interest: interest, lastprice: of(row, 'lastprice') },
    ...{ cash_type: textOf(row['hylx']) || CashType.NORMAL_CASH, unrepaid_contract_qty: isLoan ? 0 : qty },
    ...{ unrepaid_contract_amt: isLoan ? debt : 0, total_unrepaid_contract_amt: isLoan ? add(debt, interest) : 0 },
  };
}
