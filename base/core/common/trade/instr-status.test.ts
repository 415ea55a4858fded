/*
 * Checks how an instruction's raw codes become a status, an operation, an end state, a hedge
 * status and a matched share. Each function gets small literal rows. The end state and the hedge
 * status read results that are already stored on the row; here these are filled in by hand, so
 * those tests do not rest on getInstrStatus.
 */
import { describe, expect, test } from 'vitest';
import { captionText, Dict } from '../vocabulary/captions';
import {
  calcInstrHedgeStatus,
  calcRatio,
  getCurrentInstrOperType,
  getInstrStatus,
  isAllInstrFinalStateOfSchemeid,
  isInstrFinalState,
} from './instr-status';
import type { TradeRow } from './row';

describe('the status of an instruction', () => {
  // The first rows fit several answers and so fix the order of the checks: settlement, then a full
  // match, then a refusal. With flowtype 5, a transfer_location of -1 is past approval and gives
  // 01, while 2 is still within it and gives 02.
  test.each<[string, TradeRow, string]>([
    ['settled before all else', { rtgs_status: '1', matchexcutestatus: '3', confirmstatus: '4' }, '11'],
    ['fully matched', { matchexcutestatus: 3, confirmstatus: '4' }, '12'],
    ['refused by an approver', { confirmstatus: '4', flowtype: '1' }, '02'],
    ['refused by a trader', { confirmstatus: '4', flowtype: '2' }, '01'],
    ['refused in the last step of several', { confirmstatus: '4', flowtype: '5', transfer_location: '-1' }, '01'],
    ['refused on the way there', { confirmstatus: '4', flowtype: '5', transfer_location: 2 }, '02'],
    ['not distributed', { instrstkstatus: 1, distributestatus: '2' }, '03'],
    ['a refused cancel', { instrstkstatus: '1', confirmstatus: '7', flowtype: '3' }, '02'],
    ['an added order that waits', { instrstkstatus: '1', confirmstatus: 'a', flowtype: '4' }, '04'],
    ['placed alone, no order yet', { instrstkstatus: '1', flowtype: '0', lastorderflag: ' ' }, '05'],
    ['its last order was refused', { instrstkstatus: '1', flowtype: '0', lastorderflag: '2' }, '10'],
    ['its last order is out', { instrstkstatus: '1', flowtype: '0', lastorderflag: '0' }, '08'],
    ['approved', { instrstkstatus: '1', flowtype: '1', confirmstatus: '3' }, '05'],
    ['to be approved', { instrstkstatus: '1', flowtype: '8', transfer_location: 10001 }, '03'],
    ['to be traded', { instrstkstatus: '1', flowtype: '7', transfer_location: 10001 }, '04'],
    ['a cancel to be approved', { instrstkstatus: 'a', flowtype: '1', confirmstatus: '5' }, '03'],
    ['canceled', { instrstkstatus: '3', flowtype: '1', confirmstatus: '5' }, '3'],
    ['nothing known', {}, ''],
  ])('%s', (_name, row, expected) => {
    expect(getInstrStatus(row)).toBe(expected);
    // lists say it in words
    if (expected) expect(captionText(Dict.ex_instr_status_cn, expected)).not.toBe('');
  });
});

// Each character is one approval status. Those of the last row fall back to an order, N only
// because its parameters are empty here.
test.each([
  ['abcd', '2'],
  ['5678', '3'],
  ['efgh', '4'],
  ['123YRFN', '1'],
])('approval statuses %s belong to operation %s', (statuses, expected) => {
  for (const status of statuses) expect(getCurrentInstrOperType(status, '')).toBe(expected);
});

test('reads an operation on an algorithm from the stored parameters', () => {
  const params = (action: number, opertype: number) => JSON.stringify({ StkAlgoParam: { action, opertype } });
  // Action 2 with opertype 1, 2 or 3 gives 5, 6 or 7. An unknown opertype, another action and
  // broken JSON fall back to 1.
  const read = [params(2, 1), params(2, 2), params(2, 3), params(2, 9), params(1, 1), '{'];
  expect(read.map((text) => getCurrentInstrOperType('N', text))).toEqual(['5', '6', '7', '1', '1', '1']);
});

/**
 * By default 0 of 100 is matched, so the quantities do not end it and the state decides.
 */
const instr = (operation: string, state: unknown, matchqty: unknown = 0): TradeRow => ({
  FN_EX_CURRENT_INSTROPERTYPE: operation,
  FN_EX_INSTRSTATUS: state,
  instrqty: 100,
  matchqty,
});

describe('the end of an instruction', () => {
  // Statuses must stay texts: as numbers 1 and 01 would be equal, and a valid order would count as
  // refused. Where 0 is ordered and 0 matched, the quantities agree from the start, so
  // matchexcutestatus has to decide.
  test.each<[string, TradeRow | undefined, boolean]>([
    ['none at all', undefined, true],
    ['a canceled order, its status a number', instr('1', 3), true],
    ['a refused order', instr('1', '02'), true],
    ['a refused cancel', instr('3', '02'), false],
    ['a refused added order', instr('2', '02'), false],
    ['a valid order, whose status is not that of a refused one', instr('1', '1'), false],
    ['matched, told as text', instr('3', '08', '100'), true],
    ['partly matched', instr('1', '08', 99), false],
    ['ordered for an amount, which has no quantity', { ...instr('1', '03'), instrqty: 0 }, false],
    ['the same, carried out', { ...instr('1', '12'), instrqty: 0, matchexcutestatus: '3' }, true],
  ])('%s', (_name, row, expected) => {
    expect(isInstrFinalState(row)).toBe(expected);
  });

  test('of a scheme, by security and for futures by side', () => {
    const key = { fundid: 1, projectid: 2, combid: 3, schemeid: '12', market: 'I', stkcode: 'sc2406', direction: 'B' };
    const open = { ...instr('1', '04'), ...key, schemeid: 12 };
    const all = (...instrs: TradeRow[]) => isAllInstrFinalStateOfSchemeid(instrs, key);
    expect(all(open)).toBe(false);
    // All three are still open, but each differs from the key in one field.
    expect(all({ ...open, direction: 'S' }, { ...open, stkcode: 'sc2407' }, { ...open, schemeid: 13 })).toBe(true);
    expect(all({ ...open, matchqty: 100 })).toBe(true);
    expect(isAllInstrFinalStateOfSchemeid(undefined, key)).toBe(true);
    // Outside futures the side is not compared, so an open row with side S still counts.
    const stock = { ...key, market: '1' };
    expect(isAllInstrFinalStateOfSchemeid([{ ...open, market: '1', direction: 'S' }], stock)).toBe(false);
  });
});

// Status 2 turns into 4 only together with 08. Empty or broken parameters give undefined, not a
// number.
test('takes a watched hedge with its order out for one that is being executed', () => {
  const hedge = (params: unknown, state: string) =>
    calcInstrHedgeStatus({ hedgeparams: params, FN_EX_INSTRSTATUS: state });
  expect(hedge('{"status":2}', '08')).toBe(4);
  expect(hedge({ status: 2 }, '04')).toBe(2);
  expect(hedge({ status: 5 }, '08')).toBe(5);
  expect(hedge('', '08')).toBeUndefined();
  expect(hedge('{', '08')).toBeUndefined();
});

// Repaid cash is tested before the quantity, because a missing quantity would give 0. The day
// trade takes the lesser of 200 and 100, and 100 / 300 is rounded to 0.3333.
test.each<[string, TradeRow, number]>([
  ['a part', { bsflag: '0B', instrqty: '300', matchqty: 75 }, 0.25],
  ['nothing ordered', { bsflag: '0B', instrqty: 0, matchqty: 0 }, 0],
  ['repaid cash has no quantity', { bsflag: '6B', matchexcutestatus: '3' }, 1],
  [
    'the smaller side of a day trade',
    { bsflag: 'T0', instrqty: 300, td_buymatchqty: 200, td_sellmatchqty: 100 },
    0.3333,
  ],
])('matched share: %s', (_name, row, expected) => {
  expect(calcRatio(row)).toBe(expected);
});
