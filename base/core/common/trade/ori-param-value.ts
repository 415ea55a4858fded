import { processLog } from '../process-log';
import { PBDicts } from '../vocabulary/pbdicts';
import { isRecord, type TradeRow } from './row';

// An instruction carries one JSON text of parameter groups, one group a module. The back end stores it and gives it back
// unchanged, so whoever writes a group must leave all others as they are.

const Module = {
  Base: 'Base',
  TradePanel: 'TradePanel',
  StkAlgoParam: 'StkAlgoParam',
  groupParam: 'groupParam',
  cacheGroupParam: 'cacheGroupParam',
  FastTrade: 'FastTrade',
  StockOption: 'StockOption',
  Repurchase: 'Repurchase',
  SZBondLending: 'SZBondLending',
  Transfer: 'Transfer',
  FileTrade: 'FileTrade',
  Trade: 'Trade',
  ETFArbitrage: 'ETF',
  O32: 'O32',
  FixedIncome: 'FixedIncome',
  T0Trade: 'T0Trade',
} as const;
type Module = (typeof Module)[keyof typeof Module];

/** `OriParamValue.getVal(instr.ori_param_value_instr_stk, OriParamValue.Module.TradePanel)` */
export const OriParamValue = { Module, getVal, setVal, parse };

/** The modules that may write, and the fields that the others expect to find there. */
export const oriParamScheme = {
  O32: ['o32instrsno'],
  Base: ['msgid', 'IPaddr', 'MACaddr'],
  TradePanel: ['cash_type', 'FN_EX_PRICETYPE_S', 'inputNum', 'numType', 'stkType', 'opType', 'templetType'],
  StkAlgoParam: ['action', 'opertype', 'param'],
  groupParam: ['StartTime', 'EndTime', 'Style'],
  cacheGroupParam: ['StartTime', 'EndTime', 'Style'],
  StockOption: ['isFOK', 'stockOptionPriceRisk'],
  Repurchase: [
    'buybackDays',
    'buybackMatchdate',
    'buybackRemark',
    'denomination',
    'interest',
    'firstSettleDate',
    'matchamt',
    'price',
    'ratio',
    'settleAmt',
    'settleDate',
    'takeUpDay',
    'trdrivalcompany',
    'trdrivaltrader',
    'trdrivaltradername',
    'targetseat',
    'cbpconferID',
  ],
  Transfer: ['targetprojectid', 'targetprojectname'],
  FileTrade: [
    'instr_filename',
    'local_group_no',
    'local_group_name',
    'cancel_filename',
    'local_report_no',
    'local_cancel_no',
  ],
  Trade: ['risk_precalc'],
  ETF: ['etfcode', 'profit_sno'],
  SZBondLending: [
    'buybackMatchdate',
    'buybackRemark',
    'price',
    'buybackDays',
    'trdrivaltrader',
    'trdrivalinvestor',
    'trdrivalcompany',
    'trdrivalinvestorType',
    'denomination',
    'stkcode',
    'impawn_list',
  ],
  FixedIncome: ['trdrivalinvestorType'],
  T0Trade: ['local_report_no'],
} as const satisfies Partial<Record<Module, readonly string[]>>;

/** A module's group, or all groups when no module is named. What isn't there or can't be read is an empty object. */
function getVal(text: unknown, module?: Module): TradeRow {
  const groups = parse(text);
  if (!module) return groups;
  const group = groups[module];
  return isRecord(group) ? group : {};
}

/** The text with a module's group replaced. A module that may not write changes nothing. */
function setVal(text: string, module: string, value: unknown): string {
  if (Object.hasOwn(oriParamScheme, module) && isRecord(value)) {
    return JSON.stringify({ ...parse(text), [module]: value });
  }
  processLog.warn(`[OriParamValuse] setVal error, moduleName:${module} not exits in scheme`);
  return text;
}

function parse(text: unknown): TradeRow {
  if (typeof text !== 'string' || !text) return {};
  try {
    const groups: unknown = JSON.parse(text);
    return isRecord(groups) ? groups : {};
  } catch (error) {
    processLog.warn('parse error', error instanceof Error ? error.message : error);
    return {};
  }
}

const storedRepurchaseFields = [
  PBDicts.FN_REPUR_EX_RATIO,
  PBDicts.FN_REPUR_EX_TAKEUP_DAY,
  PBDicts.FN_REPUR_EX_FIRST_SETTLE_DATE,
  PBDicts.FN_REPUR_EX_BUY_BACK_MATCH_DATE,
  PBDicts.FN_REPUR_EX_SETTLE_DATE,
  PBDicts.FN_REPUR_EX_INTEREST,
  PBDicts.FN_REPUR_EX_SETTLE_AMT,
  PBDicts.FN_REPUR_EX_PRICE,
  PBDicts.FN_REPUR_EX_BUY_BACK_DAYS,
  PBDicts.FN_REPUR_EX_DENOMINATION,
  PBDicts.FN_REPUR_EX_BUY_BACK_REMARK,
  PBDicts.FN_REPUR_INVESTOR,
  PBDicts.FN_STOCK_PROPERTY_CY,
];

const ownRepurchaseFields = [
  PBDicts.FN_REPUR_EX_OPPO_TRDRIVAL_TRADER,
  PBDicts.FN_REPUR_EX_OPPO_TRDRIVAL_TRADER_NAME,
  PBDicts.FN_REPUR_EX_OPPO_TRDRIVAL_COMPANY,
  PBDicts.FN_REPUR_EX_TARGETSEAT,
  PBDicts.FN_REPUR_EX_INSTR_CBPCONFER_ID,
];

/** The repurchase terms of an instruction: some stand in its stored parameters, some are fields of its own. */
export function getPassthroughParameFromInstr(instr: TradeRow): TradeRow {
  const stored = getVal(instr[PBDicts.FN_ORI_PARAM_VALUE_INSTR_STK], Module.Repurchase);
  return Object.fromEntries([
    ...storedRepurchaseFields.map((field) => [field, stored[field] ?? '']),
    ...ownRepurchaseFields.map((field) => [field, instr[field] ?? '']),
  ]);
}
