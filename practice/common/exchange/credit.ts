import { add, mul, round, sub } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { accountBusiFlag, CashType, contractStatus, contractType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { isCollateral, isFinanced, isLent, lendableOf } from '../base-info/account-data';
import type { Security } from '../securities';
import type { Project } from '../seed-projects';
import type { OrderRow } from './rows';

interface Contract extends TradeRow {
  kid: string;
  projectid: number;
  market: string;
  stkcode: string;
  contract_type: string;
  contract_status: string;
  unrepaid_contract_qty: number;
  total_unrepaid_contract_amt: number;
}

interface Match {
  qty: number;
  price: number;
  amount: number;
  fee: number;
}

const borrowing: readonly string[] = [f.RQMC, f.ZXRQMC];
const returning: readonly string[] = [f.MQHQ, f.ZXMQHQ];
const onCredit: readonly string[] = [f.RZMR, f.MQHK, ...borrowing, ...returning];

/** What credit accounts owe: securities that they have sold short, and money for what they have bought. */
export class CreditBook {
  readonly contracts = new Map<string, Contract>();
  private last = 0;

  /** Why an account may not order a security in this way, or ''. */
  refusal({ busiflag, projectid }: Project, security: Security, bsflag: string, qty: number): string {
    const isCredit = busiflag === accountBusiFlag.credit;
    if (!isCredit) return onCredit.includes(bsflag) ? '请选择信用交易账户' : '';
    if (bsflag === f.ZQMR && !isCollateral(security)) return '该证券不属于担保证券范围';
    if (bsflag === f.RZMR && !isFinanced(security)) return '该证券不属于融资标的证券范围';
    if (borrowing.includes(bsflag)) {
      if (!isLent(security)) return '该证券不属于融券标的证券范围';
      return qty > lendableOf(security) ? '可融券数量不足' : '';
    }
    if (!returning.includes(bsflag)) return '';
    const owed = this.open(projectid, contractType.securities, security);
    const left = add(0, ...owed.map(({ unrepaid_contract_qty }) => unrepaid_contract_qty));
    return qty > Math.ceil(left / security.unit) * security.unit ? '买券还券数量超过应还数量' : '';
  }

  /** What an order on credit has matched opens a contract, or pays for those that are there, the oldest first. */
  matched(order: OrderRow, match: Match, orderdate: number): Contract[] {
    const { bsflag, projectid } = order;
    if (bsflag === f.RZMR || borrowing.includes(bsflag)) return [this.begin(order, match, orderdate)];
    const code = { market: order.market, code: order.stkcode };
    if (returning.includes(bsflag)) {
      return this.settle(this.open(projectid, contractType.securities, code), 'unrepaid_contract_qty', match.qty);
    }
    if (bsflag !== f.MQHK) return [];
    return this.settle(this.open(projectid, contractType.financing), 'total_unrepaid_contract_amt', match.amount);
  }

  private begin(order: OrderRow, { qty, price, amount, fee }: Match, orderdate: number): Contract {
    const isLoan = order.bsflag === f.RZMR;
    const contract_sno = String(++this.last);
    const { projectid, fundid, market, stkcode, stkname, bsflag } = order;
    const contract: Contract = {
      ...{ kid: `${orderdate}_${contract_sno}`, orderdate, contract_sno, fundid, projectid, market, stkcode, stkname },
      contract_type: isLoan ? contractType.financing : contractType.securities,
      cash_type: bsflag === f.ZXRQMC ? CashType.PRIVATE_CASH : CashType.NORMAL_CASH,
      ...{ contract_status: contractStatus.no, matchprice: price, matchqty: qty, matchamt: amount, fee },
      ...{ marginrate: isLoan ? 1 : 0.5, premargin: round(mul(amount, isLoan ? 1 : 0.5), 2) },
      ...{ contract_interest: 0, unrepaid_contract_interest: 0, lastprice: price, stkasset: amount, floatprofit: 0 },
      unrepaid_contract_qty: isLoan ? 0 : qty,
      unrepaid_contract_amt: isLoan ? amount : 0,
      total_unrepaid_contract_amt: isLoan ? add(amount, fee) : 0,
    };
    this.contracts.set(contract.kid, contract);
    return contract;
  }

  private open(projectid: number, type: string, security?: { market: string; code: string }): Contract[] {
    return [...this.contracts.values()].filter(
      (one) =>
        one.projectid === projectid &&
        one.contract_type === type &&
        one.contract_status !== contractStatus.end &&
        (!security || (one.market === security.market && one.stkcode === security.code)),
    );
  }

  private settle(
    contracts: Contract[],
    field: 'unrepaid_contract_qty' | 'total_unrepaid_contract_amt',
    paid: number,
  ): Contract[] {
    let left = paid;
    const changed: Contract[] = [];
    for (const contract of contracts) {
      if (left <= 0) break;
      const part = Math.min(left, contract[field]);
      left = sub(left, part);
      contract[field] = sub(contract[field], part);
      contract.contract_status = contract[field] ? contractStatus.parts : contractStatus.end;
      changed.push(contract);
    }
    return changed;
  }
}
