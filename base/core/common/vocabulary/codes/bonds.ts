/*
 * Names the codes of bond trading, from ratings and settlement to the declarations and contracts
 * of repos. Most tables are plain names for codes, with byCode used where a code is turned into a
 * caption. Pledging several bonds has a security code of its own, and isMultiPledgedBond is the
 * test for it. The repo contract tables overlap in their digits, so the kind of contract has to be
 * known before its status is read.
 */
import { byCode } from '../by-code';
import { names } from '../names';

// Bonds: repos, lending and fixed income.

export const bondPriceType = { clean: '0', dirty: '1' } as const;
export const netpriceflag = { netprice: '0', fullprice: '1' } as const;

/**
 * The letters run against the grades: "Z" is AAA and "A" is D. Comparing the letters therefore
 * follows the order of this table, whereas comparing the captions as text does not.
 */
export const BondLevel = byCode({
  Z: 'AAA',
  Y: 'AAA-',
  X: 'AA+',
  W: 'AA',
  V: 'AA-',
  U: 'A+',
  T: 'A',
  S: 'A-',
  R: 'A-1+',
  Q: 'A-1',
  P: 'A-1-',
  O: 'A-2',
  N: 'A-3',
  M: 'BBB+',
  L: 'BBB',
  K: 'BBB-',
  J: 'BB+',
  I: 'BB',
  H: 'BB-',
  G: 'B+',
  F: 'B',
  E: 'B-',
  D: 'CCC',
  C: 'CC',
  B: 'C',
  A: 'D',
});

export const Bond_Investor_Type = { JGJJ: '03', GRJJ: '04' } as const;
export const mixedtype = { fixedincome: '2H', bidding: '2I' } as const;
export const FixedIncomeType = { ensure: 'FI1', specify: 'FI9', click: 'FI3', merge: 'FI6' } as const;
export const FixedIncomeTradingType = { match: '1', consult: '2', click: '3', enquiry: '4', compete: '5' } as const;
/**
 * These digits mean something else in FixedIncomeTradingType: "3" is matchDeclare here and click
 * there.
 */
export const FixedIncomeDeclareType = { matchDeclare: '3', bothConfirmMatchReport: '5' } as const;
export const SZFixedIncomeConfirmType = names('XSCJ', 'DJCJ', 'JYJC');
export const ConfirmProgress = { not: '0', ban: '1', wait: '2', confirm: '3', done: '4' } as const;
export const CollateralKindCode = { DBJS: '103', FDBJS: '104', DBJFDBJS: '207' } as const;
export const SettleType = CollateralKindCode;
/**
 * T0 to T3 hold a number of days as text, but "-1" is a mark for TN; sort it out before adding the
 * value to a date.
 */
export const SettleCycle = { T0: '0', T1: '1', T2: '2', T3: '3', TN: '-1' } as const;

/** What is declared in agreement repos and bond lending. */
export const entrustProp = {
  XYHGYXSB: 'BPA',
  XYHGCJSB: 'BPB',
  XYHGDQXZ: 'BPC',
  XYHGJCZY: 'BPD',
  XYHGHQSB: 'BPE',
  XYHGTQZZ: 'BPF',
  XYHGDQQR: 'BPG',
  XYHGCQSBQR: 'BPH',
  XYHGCQSBJJ: 'BPI',
  XYHGDQXZQR: 'BPJ',
  XYHGDQXZJJ: 'BPK',
  XYHGJCZYQR: 'BPL',
  XYHGJCZYJJ: 'BPM',
  XYHGCSJY: 'BPN',
  XYHGHQSBQR: 'BPO',
  XYHGHQSBJJ: 'BPP',
  XYHGTQZZQR: 'BPQ',
  XYHGHGGHJY: 'BPR',
  XYHGTQZZJJ: 'BPS',
  XYHGDQXZSB: 'BPT',
  XYHGTQSB: 'BPU',
  XYHGHQGHSB: 'BPV',
  XYHGJCZYSB: 'BPW',
  ZQJDCSJY: 'BLA',
  ZQJDZYQBG: 'BLB',
  ZQJDTQZZ: 'BLC',
  ZQJDDQJS: 'BLD',
  ZQJDDQXZ: 'BLE',
  ZQJDJCZY: 'BLF',
  GSJYJC: 'BTJ',
  ZQXQXSSB: 'BTA',
  SHMMFW: 'PWS',
  SZMMFW: 'H',
} as const;

export enum repurchaseQuote {
  open = 0,
  private = 1,
  multiPledgedBond = 8,
}

/** Reads both ways. */
export enum PledgedMode {
  /**
   * Zero is a real mode, so test for undefined instead of truthiness when the mode may be absent.
   */
  single = 0,
  multiple = 1,
}

/** Under which several pledged bonds are declared. No security has it. */
export const MULTI_PLEDGED_BOND_CODE = '888888';
/**
 * The conversion to text lets the number 888888 match as well as the text. A null or undefined
 * code becomes a word and gives false without throwing.
 */
export const isMultiPledgedBond = (stkcode: unknown): boolean => String(stkcode) === MULTI_PLEDGED_BOND_CODE;

export const ImpawnBs = byCode({ 1: '入质', 2: '出质' });
export const buybackContractStatus = { notYetDue: '0', wasDue: '1' } as const;

/**
 * Wider than buybackContractStatus and not an extension of it: "1" is effect here and wasDue
 * there.
 */
export const brpContractStatus = {
  ordered: '0',
  effect: '1',
  buyback: '2',
  invalid: '3',
  continueRep: '4',
  pledgedChangeRep: '5',
  freePledgeRep: '6',
  reject: '7',
  confirm: '8',
  done: '9',
} as const;

export const bprsrcStatus = { old: '0', new: '1' } as const;
/**
 * The old and new marks of bprsrcStatus with a "1" in front: old "0" becomes "10" and new "1"
 * becomes "11".
 */
export const bprsrcStatusSZ = { old: '10', new: '11' } as const;
