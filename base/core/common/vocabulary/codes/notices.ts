/*
 * Sorts notices by urgency and gives the results of risk control their codes, words and colours. A
 * notice's sub type leads to a type, the type to a level and the level to a colour, each step
 * through a table of its own. For risk control, one table names the codes and a partner keyed by
 * the same codes holds the text and colour to show, so the two have to change together.
 */
import { byCode } from '../by-code';
import { PB_MSG } from '../function-ids';

// Notices, and what risk control says.

export const notice_sub_type_desc = PB_MSG.NOTICE_SUB_TYPE;

/**
 * Upper and lower case are different sub types: `e` gives 6 and `E` gives 0. Traced to the end,
 * `cc` gives type 2, which has level 0 and so is red, while `9` gives type 4, level 2 and white.
 */
export const notice_sub_type_to_type = byCode({
  1: 0,
  2: 0,
  3: 1,
  4: 1,
  5: 1,
  6: 1,
  7: 3,
  8: 3,
  9: 4,
  a: 4,
  b: 4,
  c: 4,
  e: 6,
  E: 0,
  cc: 2,
  dd: 2,
  ee: 2,
  ff: 5,
  gg: 1,
  hh: 1,
  ii: 6,
  jj: 1,
  kk: 0,
  ll: 6,
  f: 9,
  smart: 7,
  fd: 8,
});

/**
 * The lower the level, the stronger the colour: 0 is red, 2 is white.
 */
export const notice_type_level = byCode({ 0: 2, 1: 1, 2: 0, 3: 1, 4: 2, 5: 2, 6: 2, 8: 1, 9: 0 });
export const notice_level_Color = byCode({ 0: 'red', 1: 'blue', 2: 'white' });

/**
 * `as const` fixes each value as its own literal type, so `SysMsg` has the type `false`. State
 * that is to change needs a wider type and a copy.
 */
export const msgRemind = {
  SysMsg: false,
  SysMsgFile: '',
  TradeMsg: false,
  TradeMsgFile: '',
  MatchMsg: false,
  MatchMsgFile: '',
  RiskMsg: false,
  RiskMsgFile: '',
  MarketMsg: false,
  MarketMsgFile: '',
  today: 0,
  isReadNewStock: false,
  isReadNewBond: false,
  isReadPutOption: false,
  isPutOptionBindHold: true,
} as const;

/**
 * The codes are not in order of severity: `partWarn` is '-3', below `norisk` at '-1'. Compare for
 * equality, not by size.
 */
export const riskLevel = {
  partWarn: '-3',
  riskPrecalcing: '-2',
  norisk: '-1',
  pass: '0',
  warn: '1',
  ban: '2',
  partBan: '3',
} as const;

/**
 * Keyed by the values of `riskLevel`. The negative keys are quoted because a literal can't have a
 * bare minus sign in a key.
 */
export const riskOperation = byCode({
  '-2': { text: '风控试算中', color: 'gray' },
  '-1': { text: '无风控', color: 'gray' },
  0: { text: '通过', color: 'green' },
  1: { text: '预警', color: 'yellow' },
  2: { text: '禁止', color: 'red' },
  3: { text: '部分禁止', color: 'yellow' },
  '-3': { text: '部分预警', color: 'yellow' },
});

/**
 * Not the numbers of `riskLevel`: '2' warns here but bans there.
 */
export const riskDetailAction = { logRecord: '1', warn: '2', ban: '3' } as const;

export const riskDetailActionCn = byCode({
  1: { text: '记录日志', color: 'green' },
  2: { text: '预警', color: 'yellow' },
  3: { text: '禁止', color: 'red' },
});

export const riskDetailStatus = {
  fail: '0',
  risk: '1',
  success: '2',
  ban: '3',
  noRisk: '4',
  overtimer: '-1',
  entrustError: '-2',
} as const;

/**
 * Several states share one text: 2 and 4 both show as passed, and 0, 1 and 3 as forbidden. The
 * text can't be turned back into a state.
 */
export const riskDetailStatusCn = byCode({
  2: { text: '通过', color: 'green' },
  4: { text: '通过', color: 'green' },
  0: { text: '禁止', color: 'red' },
  1: { text: '禁止', color: 'red' },
  3: { text: '禁止', color: 'red' },
  '-1': { text: '超时', color: 'red' },
});

export const RiskType = { bwlist: 'I', tradeControl: 'F', assetControl: 'A' } as const;
export const RISK_POINT = { TRADE: '1', INSTR: '2', STATIC: '3' } as const;

/** Marks a request that only tries the risk rules. */
export const risk_precalc = 1;

/**
 * Text, unlike the number `risk_precalc`, so a strict comparison with 1 fails.
 */
export const risk_enable = '1';
