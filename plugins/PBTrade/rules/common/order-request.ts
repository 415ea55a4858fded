import {
  avlcheckflag,
  CashType,
  GSDT_DIRECTIONCTRL,
  numTypeConst,
  OriParamValue,
  risk_precalc,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type InstrOrderRequest, instrRowOf } from './instr-requests';

// From the rows that a user confirmed to requests: one a row, each with parameters of its own.

export interface RequestWishes {
  /** What the confirmation was told. */
  readonly remark?: string;
  /** Only tries the rows against the risk rules. */
  readonly isTrial?: boolean;
  /** Its own parameter of the instruction, unless something is wrong with it. */
  readonly algorithm?: { readonly error?: unknown; readonly orderName?: string; readonly value?: unknown } | undefined;
  /** What the firm shall hold it against (`avlcheckflag`), where that isn't all. */
  readonly checks?: string | undefined;
  /** On the securities that the firm keeps for itself. */
  readonly specialFlag?: boolean;
}

/** What the order page sends. `hasCompliance`: the rows tell what the compliance rules said to them. */
export function tabRequests(
  rows: readonly TradeRow[],
  { hasCompliance, ...wishes }: RequestWishes & { readonly hasCompliance?: boolean } = {},
): InstrOrderRequest[] {
  const flag = wishes.checks ?? rows[0]?.['avlcheckflag'];
  const params = { remark: wishes.remark ?? '', ...(flag === undefined ? {} : { avlcheckflag: flag }) };
  return requestsOf(rows, wishes, params, ({ pellmarStatus, serialNum, monitorStockSignStr = '', checkedBefore }) => {
    const before = Object(checkedBefore) as TradeRow;
    const pellmar = {
      status: listed(before['status'], pellmarStatus),
      serialNum: listed(before['serialNum'], serialNum),
    };
    return { pellmar: hasCompliance ? pellmar : '{}', zdzqSignId: monitorStockSignStr };
  });
}

const listed = (...told: unknown[]) => told.map(textOf).filter(Boolean).join();

/** The same for callers outside of the page, whose rows went through checks of their own. `etf` is theirs to read again. */
export function outsideRequests(
  rows: readonly TradeRow[],
  { etf, ...wishes }: RequestWishes & { readonly etf?: TradeRow } = {},
): InstrOrderRequest[] {
  return requestsOf(rows, wishes, { avlcheckflag: avlcheckflag.noCheckAllEnable }, () => ({}), etf);
}

function requestsOf(
  rows: readonly TradeRow[],
  { remark = '', isTrial, algorithm, specialFlag }: RequestWishes,
  params: TradeRow,
  more: (row: TradeRow) => TradeRow,
  etf?: TradeRow,
): InstrOrderRequest[] {
  const { TradePanel, ETFArbitrage } = OriParamValue.Module;
  const cash_type = specialFlag ? CashType.PRIVATE_CASH : CashType.NORMAL_CASH;
  const common = {
    ...{ bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY, investstrategy: remark, risk_precalc: isTrial ? risk_precalc : '0' },
    ...(algorithm?.orderName && !algorithm.error ? { [algorithm.orderName]: algorithm.value } : {}),
    ...params,
  };
  return rows.map((row) => {
    const { inputNum, numType = numTypeConst.NUM_TYPE, stkType, opType, cashType, compact_id_str } = row;
    const { chased_instr_list, schemeid, advicesno } = row;
    const arbitrage = etf ?? row['etf'];
    const typed = OriParamValue.setVal('{}', TradePanel, {
      cash_type: cashType ?? cash_type,
      inputNum,
      numType,
      stkType,
      opType,
      ...more(row),
    });
    const sent = instrRowOf(
      cashType ? { ...row, cashgroup_prop: cashType } : row,
      arbitrage ? OriParamValue.setVal(typed, ETFArbitrage, arbitrage) : typed,
    );
    const own = { ...(compact_id_str ? { compact_id_str } : {}), ...(schemeid ? { schemeid } : {}) };
    // the instruction whose rest it orders
    const made = chased_instr_list ? { chased_instr_list, ...(advicesno ? { advicesno } : {}) } : {};
    // of several shareholder cards, the one that the row names
    const onCard = row['secuid'] ? { isMultiShareholder: true } : {};
    return { datas: [{ ...sent, ...own }], params: { ...common, ...made }, ...onCard };
  });
}
