/*
 * Pins down what a basket's row shows of its instructions: status, flag, price fields, current
 * operation, chase and sums. `basket` wraps rows as details, and `inStates` makes one detail for
 * each state and reads the basket's status back.
 */
import { expect, test } from 'vitest';
import { calcMinstrAmount, calcMinstrStatus } from './multi-instr';
import type { TradeRow } from './row';

const basket = (...details: TradeRow[]): TradeRow => ({ instrDetail: details });
const inStates = (...states: string[]) =>
  calcMinstrStatus(basket(...states.map((state) => ({ FN_EX_INSTRSTATUS: state }))))['FN_EX_INSTRSTATUS'];

// The rank of a state decides, not its place: 03 wins though it comes second. An empty basket
// falls back to 08.
test.each([
  [['12', '03', '12', '12'], '03'],
  [['08', '04'], '04'],
  [['12', '08'], '08'],
  [['3', '3'], '3'],
  [['12', '12'], '12'],
  [['01', '10'], '01'],
  [['6', '6'], '6'],
  [['11', '11'], '11'],
  [[], '08'],
])('a basket of %j is %s', (states, expected) => {
  expect(inStates(...states)).toBe(expected);
});

test.each([
  ['one flag', ['0B', '0B'], '0B'],
  ['two of buying', ['0B', '4B'], '4444'],
  ['two of selling', ['0S', '4S'], '5555'],
  ['both sides', ['0B', '0S'], '9999'],
  ['unknown ones', ['x1', 'x2'], '9999'],
])('a basket with %s', (_name, flags, expected) => {
  expect(calcMinstrStatus(basket(...flags.map((bsflag) => ({ bsflag }))))['bsflag']).toBe(expected);
});

test('shows what its instructions share, and the operation that concerns it', () => {
  const rows = [
    { pricemode: '3', pricetype: 'M', FN_EX_CURRENT_INSTROPERTYPE: '1', algostatus: '4' },
    { pricemode: '3', pricetype: 'N', FN_EX_CURRENT_INSTROPERTYPE: '3', algostatus: '2' },
  ];
  const shown = { pricemode: '3', pricetype: '9999', FN_EX_CURRENT_INSTROPERTYPE: '3', algostatus: '2' };
  expect(calcMinstrStatus(basket(...rows))).toMatchObject(shown);
  // Details kept in a Map must give the same row as those in an array.
  expect(calcMinstrStatus({ instrDetail: new Map(rows.map((row, i) => [i, row])) })).toMatchObject(shown);
});

test('sums quantities and amounts', () => {
  // The text '200' counts as a number, so 100 + 200 = 300; fields that no instruction has sum to
  // 0.
  const amounts = calcMinstrAmount(basket({ instrqty: 100, matchqty: 50, matchamt: 510.5 }, { instrqty: '200' }));
  expect(amounts).toEqual({ instrqty: 300, orderqty: 0, matchqty: 50, matchamt: 510.5, instrfrozen_bal: 0 });
});
