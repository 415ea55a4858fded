/*
 * Checks, prices and sends orders to exercise option contracts. A form is spread over its
 * accounts, and the resulting rows go through one private check, which finds the contract in the
 * host's cache and holds its exercise date against the host's clock. The money and the quantity on
 * offer come from the same contract and the account's bought side. The sending method doesn't call
 * that check itself, so validation has to come before it.
 */
import {
  Constants,
  PBDicts as F,
  isBlankValue,
  type LbmAnswer,
  moneyForBuying,
  mul,
  numberOf,
  summarizeValidation,
  textOf,
  type ValidationSummary,
} from '@ob/trade';
import { instrRowOf } from './instr-requests';
import { type Availability, type InputResult, type OrderInput, type OrderRow, rowResultOf } from './order-form';
import { OrderRulesBase } from './order-rules-base';
import { type OptionRequest, type OptionRow, optionHolding, optionOf, todayOf } from './stock-option';

// Options are exercised on one day, by those who bought them.

export class StockOptionExecuteRules extends OrderRulesBase {
  /** A row, or a form for all its accounts: what forbids an order is told before a warning. */
  override validate(input: OrderInput & { readonly rowData?: OptionRow }): InputResult & ValidationSummary {
    if (input.rowData) return this.examineRow(input.rowData);
    const { market, stkcode, num: qty, funds = [] } = input;
    const order = { market, stkcode, qty } as OptionRow;
    const found = funds.map(({ asset: { projectid } }) => this.examineRow({ ...order, projectid }));
    // An account that blocks the order outranks one that merely warns, whatever their order in the
    // form. Without accounts nothing is found, and the bare order is examined to get the message
    // about the missing account.
    const worst = found.find(({ shouldDoOrder }) => !shouldDoOrder) ?? found.find(({ result }) => !result);
    return worst ?? found[0] ?? this.examineRow(order);
  }

  /** One row an account, at the contract's price. */
  override calcOrderData(input: OrderInput): OrderRow[] {
    const { market = '', stkcode = '', bsflag = '', num } = input;
    const contract = optionOf(this.host.cache, input);
    const qty = numberOf(num) || 0;
    // A blank quantity gives no rows, but a typed 0 does: its rows carry the remark that asks for
    // a quantity.
    if (!contract || isBlankValue(num)) return [];
    return (input.funds ?? []).map(({ asset: { projectid, fundid } }) => {
      const row = { projectid, market, stkcode, bsflag, qty, price: numberOf(contract.exerciseprice) || 0 };
      const told = { money: this.calcExecuteMoney(row), remark: this.examineRow(row).errorMsg };
      return {
        ...row,
        ...told,
        fundid,
        combid: 0,
        stkName: input.stkName,
        pricemode: '',
        pricetype: '',
        inputNum: qty,
      };
    });
  }

  override calcNumMoneyAvail({ funds = [], market, stkcode }: OrderInput): Availability {
    const [account, ...others] = funds;
    // -1 stands for no figure to show, as with several accounts; 0 would mean that nothing can be
    // exercised.
    if (!account || others.length || !stkcode) return { numAvail: -1, placeholder: '' };
    const numAvail = this.getAvailQty({ projectid: account.asset.projectid, market, stkcode } as OptionRow);
    return { numAvail, placeholder: `可行权${numAvail}` };
  }

  private examineRow(row: OptionRow): InputResult & ValidationSummary {
    const contract = optionOf(this.host.cache, row);
    const today = todayOf(this.host);
    // Days are yyyyMMdd text, so comparing them as text puts them in the order of the calendar.
    const day = textOf(contract?.exercisedate);
    const isToday = day === today && numberOf(contract?.exerciseprice) > 0 && contract?.callorput;
    const qty = numberOf(row.qty) || 0;
    // The order counts: a contract that can't be exercised today is told before a missing
    // quantity. Only the last condition lets the order go on, as a warning.
    const summary = summarizeValidation([
      { isError: !row.projectid, errorField: 'projectid', errorMsg: '请选择交易账户' },
      { isError: !row.stkcode, errorField: 'stkcode', errorMsg: '请输入期权合约代码' },
      { isError: !contract || today > day, errorField: 'stkcode', errorMsg: '请输入正确的期权合约代码' },
      { isError: !isToday, errorField: 'stkcode', errorMsg: '请输入允许行权的期权合约代码' },
      { isError: !qty, errorField: 'qty', errorMsg: '请输入期权合约数量' },
      {
        isError: qty > this.getAvailQty(row),
        ...{ errorField: 'qty', errorMsg: '行权数量超过对冲持仓行权可用数量', shouldDoOrder: true },
      },
    ]);
    return rowResultOf(summary);
  }

  getAvalMoney(projectid: unknown): number {
    const asset = this.host.cache.asset(projectid);
    return asset ? moneyForBuying(asset) : 0;
  }

  getAvailQty(row: OptionRow): number {
    const { right } = Constants.StockOptionHoldDirection;
    // No holding, or an unreadable amount, counts as 0, so any quantity then exceeds it.
    return numberOf(optionHolding(this.host.cache, row, right)?.[F.FN_QQ_HEDGE_AMOUNT]) || 0;
  }

  /** What the underlying costs, or brings. */
  calcExecuteMoney(row: OptionRow): number {
    // 2 contracts of 10,000 units at 2.5 come to 50,000; a price in the row plays no part.
    const contract = optionOf(this.host.cache, row);
    return contract ? mul(numberOf(row.qty) || 0, contract.multiplierunit, contract.exerciseprice) : 0;
  }

  /** All rows together: each is an instruction of its own, and has its answer. */
  doOrderForStockOptionExecute({ datas = [], investstrategy = '', risk_precalc }: OptionRequest): Promise<LbmAnswer[]> {
    const rows = datas.map((row) => {
      const price = optionOf(this.host.cache, row)?.exerciseprice;
      // The contract's price stands after the spread, so it replaces whatever price the row
      // brought.
      return instrRowOf({ ...row, pricemode: '', pricetype: '', price }, row['ori_paramvalue'] ?? {});
    });
    const params = { investstrategy, risk_precalc: Number(risk_precalc) ? 1 : '0' };
    return this.instrOrderMulti({ datas: rows, params });
  }
}
