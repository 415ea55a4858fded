import {
  Constants,
  PBDicts as F,
  type LbmAnswer,
  moneyForBuying,
  mul,
  numberOf,
  summarizeValidation,
  textOf,
  type ValidationSummary,
} from '@ob/trade';
import { instrRowOf } from './instr-requests';
import { type InputResult, type OrderInput, rowResultOf } from './order-form';
import { OrderRulesBase } from './order-rules-base';
import { type OptionRequest, type OptionRow, optionHolding, optionOf, todayOf } from './stock-option';

// Options are exercised on one day, by those who bought them.

export class StockOptionExecuteRules extends OrderRulesBase {
  override validate({ rowData }: OrderInput & { readonly rowData?: OptionRow }): InputResult & ValidationSummary {
    const row = rowData ?? {};
    const contract = optionOf(this.host.cache, row);
    const today = todayOf(this.host);
    const day = textOf(contract?.exercisedate);
    const isToday = day === today && numberOf(contract?.exerciseprice) > 0 && contract?.callorput;
    const qty = numberOf(row.qty) || 0;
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
    return numberOf(optionHolding(this.host.cache, row, right)?.[F.FN_QQ_HEDGE_AMOUNT]) || 0;
  }

  /** What the underlying costs, or brings. */
  calcExecuteMoney(row: OptionRow): number {
    const contract = optionOf(this.host.cache, row);
    return contract ? mul(numberOf(row.qty) || 0, contract.multiplierunit, contract.exerciseprice) : 0;
  }

  /** All rows together: each is an instruction of its own, and has its answer. */
  doOrderForStockOptionExecute({ datas = [], investstrategy = '', risk_precalc }: OptionRequest): Promise<LbmAnswer[]> {
    const rows = datas.map((row) => {
      const price = optionOf(this.host.cache, row)?.exerciseprice;
      return instrRowOf({ ...row, pricemode: '', pricetype: '', price }, row['ori_paramvalue'] ?? {});
    });
    const params = { investstrategy, risk_precalc: Number(risk_precalc) ? 1 : '0' };
    return this.instrOrderMulti({ datas: rows, params });
  }
}
