import { expect, test } from 'vitest';
import { cancelFault, chaseFault, orderFault } from './judge.mjs';

const share = { stkid: '600000SS' };
const other = { stkid: '600001SS' };

test.each([
  ['done', [share], undefined],
  ['done', [], 'lost'],
  ['done', [share, share], 'orders twice'],
  ['unknown', [share, share], 'orders twice'],
  ['unknown', [], undefined],
  ['unknown', [share], undefined],
  ['refused', [share], 'told wrongly'],
  ['unsent', [share], 'told wrongly'],
  ['silent', [], 'told wrongly'],
  // the page had gone before it could say anything
  ['gone', [share], undefined],
])('an order that was said to be %s, of which the firm has %o', (said, instrs, kind) => {
  expect(orderFault({ said, text: '', isPressed: true, business: {} }, instrs)?.kind).toBe(kind);
});

test('what was typed and never confirmed, and a basket of which a part is missing', () => {
  const order = { said: 'kept', text: '', isPressed: false, business: {} };
  expect(orderFault(order, [share])?.kind).toBe('told wrongly');
  const basket = { said: 'done', text: '', isPressed: true, business: { members: 3 } };
  expect(orderFault(basket, [share, other])?.kind).toBe('lost');
  expect(orderFault({ ...basket, keptBack: 1 }, [share, other])).toBeUndefined();
});

test('a cancel', () => {
  const [valid, cancelled] = [{ instrstkstatus: '1' }, { instrstkstatus: '3' }];
  expect([
    cancelFault({ said: 'done', text: '' }, cancelled),
    cancelFault({ said: 'refused', text: '' }, valid),
  ]).toEqual(['', '']);
  expect(cancelFault({ said: 'done', text: '' }, valid)).toContain("hasn't cancelled it");
  expect(cancelFault({ said: 'unsent', text: '' }, cancelled)).toContain('has cancelled it');
});

test.each([
  ['done', 2, undefined],
  ['done', 1, 'lost'],
  ['unknown', 3, 'orders twice'],
  ['refused', 2, 'told wrongly'],
  ['silent', 1, 'told wrongly'],
])('a chase that was said to be %s, after which there are %i orders', (said, after, kind) => {
  expect(chaseFault({ said, text: '', before: 1 }, after)?.kind).toBe(kind);
});
