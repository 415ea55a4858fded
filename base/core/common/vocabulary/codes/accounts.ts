/*
 * Lets callers write a name where a record holds a bare code, and turns some codes into captions,
 * colours or other codes. Tables marked as const keep their literal types, while those passed
 * through byCode are read with whatever text a record holds, so their result can be undefined. The
 * same digit means different things from table to table, so a code has to be read with the table
 * of its own field. Two tables are built with keys from TradeBSFlag or values that reverse a
 * setting, and these translate between code sets instead of naming them.
 */
import { byCode } from '../by-code';
import { names } from '../names';
import { TradeBSFlag } from '../trade-types';

// Accounts, products, holdings, and the contracts of margin trading.

export const accountBusiFlag = {
  stock: '0',
  futures: '1',
  bank: '2',
  credit: '3',
  derivative: '5',
  otcfund: '6',
} as const;

/** The counter that keeps an account. */
export const asset_path_type = { uf20: 'm', uft: 'r', ATP: 'a', uf20JG: 's', hts: 'o' } as const;

/**
 * Yes is "0" here, so turning the code into a number or a boolean flag reverses the meaning;
 * compare with the named value.
 */
export const asset_fundacctstatus = { yes: '0', no: '1' } as const;

/** What a product may do. A product holds a comma list of these. */
export const fund_info_fundswitch = {
  permit_fo_instr: '95',
  permit_condition_order: '96',
  permit_data_auto_export: '97',
  permit_auto_approve: '98',
  permit_fo_instr_cancel: '99',
} as const;

/**
 * The leading zeros belong to the codes: as a number "01" becomes 1 and no longer matches.
 */
export const PB_TradeRight = {
  all: '@',
  instr_order: '01',
  instr_exec: '02',
  agent_order: '11',
  intention_order: '12',
} as const;

export const shareHolderCardType = { stock: '1', fund: '2' } as const;
/**
 * Keys written as numbers are stored as text, so the code "1" from shareHolderCardType finds its
 * caption without conversion.
 */
export const shareHolderCardTypeName = byCode({ 1: '股票', 2: '基金' });

/**
 * Numbers, unlike the text codes around it: a strict comparison with "9" fails until the text is
 * converted.
 */
export enum Stkhold_Type {
  allHold = 0,
  stkHoldDelStatus = 9,
}

/**
 * States 1 to 3 share green although 2 and 3 allow one direction only, so the colour alone does
 * not tell whether both are open. An unknown state gives no object, so check before reading its
 * text.
 */
export const FundTradeStateCn = byCode({
  0: { text: '禁止', color: 'red' },
  1: { text: '允许', color: 'green' },
  2: { text: '允许申购不允许赎回', color: 'green' },
  3: { text: '不允许申购允许赎回', color: 'green' },
});

/** What a fund's business flag does, in the codes of the funds' transfer agents. */
export const actionInMap = byCode({
  [TradeBSFlag.JJRG]: '020',
  [TradeBSFlag.YYQRRG]: '020',
  [TradeBSFlag.JJSG]: '022',
  [TradeBSFlag.YYQRSG]: '022',
  [TradeBSFlag.JJSH]: '024',
  [TradeBSFlag.FEQS]: '024',
  [TradeBSFlag.YYSH]: '024',
  [TradeBSFlag.JJZH]: '036',
});

export const RptMode = { NO_DIRECT_MODE: '2', DIRECT_MODE: '1' } as const;
/**
 * Swaps the two modes between setting and request: a setting of "1" is sent as "2", which is
 * NO_DIRECT_MODE. Applying it twice brings back the first value.
 */
export const RptModeConfigToRptModeIn = byCode({ 1: '2', 2: '1' });

export const contractType = { financing: '0', securities: '1', other: '2' } as const;
/**
 * Shifted by one against contractType: "1" is securities there and financing here.
 */
export const ATPContractType = { financing: '1', securities: '2' } as const;
export const CashType = { NORMAL_CASH: '1', PRIVATE_CASH: '2' } as const;
export const uderlying = { yes: '0', no: '1', discarded: '2' } as const;
export const contractStatus = {
  no: '0',
  parts: '1',
  overdue: '2',
  userOwnEnd: '3',
  end: '4',
  notForm: '5',
  invalid: '9',
} as const;
/**
 * Not interchangeable with contractStatus: "2" is overdue there but forwardDue here, where overDue
 * is "4".
 */
export const specialContractStatus = {
  notYetDue: '0',
  partDue: '1',
  forwardDue: '2',
  wasDue: '3',
  overDue: '4',
} as const;
export const contractValidDate = {
  today: '0',
  nextMonth: '1',
  nextThreeMonth: '2',
  nextSixMonth: '3',
  nextOneYear: '4',
} as const;
export const contractCreateDate = { today: '0', lastOneWeek: '1', lastOneMonth: '2' } as const;
export const ContractWay = { notSpecify: '0', specify: '1' } as const;
export const ISSUE_TRADETYPE = names('common', 'qx', 'autoOrder');
/**
 * The same object under a second name, so a change to the issue types also changes those for
 * closing a position.
 */
export const CLOSE_POSITION_TRADETYPE = ISSUE_TRADETYPE;
export const CLOSE_POSITION_AMOUNTTYPE = names('expireTotalAmount', 'contractExpiredAmount', 'specialGapsAmount');

export const applyDetailType = names('BORROW', 'EXTEND', 'RETURN', 'FEE', 'UNLOCK');
export const applyDetailStatus = names('WAITING', 'DISPATCHING', 'PROCESSING', 'SUCCESS', 'FAIL', 'CANCEL', 'EXPIRED');
export const applyDetailMode = names('SINGLE');
export const applyDetailChannel = names('ZIZ', 'QYWX', 'CPS', 'OBL');
export const extendDetailStatus = { A: '0', B: '1', C: '2', D: '3', E: '4' } as const;
export const extendDetailDate = names('A', 'B', 'C', 'D', 'E', 'F');
