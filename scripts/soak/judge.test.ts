/*
 * Sets what a user's screen said against what the firm has, for orders, cancels, repeats and
 * answers to instructions. Faults of orders and repeats come as an object with a kind, or
 * undefined where the two agree. Those of changes and answers come as a text, which is empty then.
 */
import { expect, test } from 'vitest';
import { answerFault, changeFault, orderFault, repeatFault } from './judge.mjs';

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
  // Two instructions for one order are a fault even after 'unknown', while none or one fits that
  // word.
  expect(orderFault({ said, text: '', isPressed: true, business: {} }, instrs)?.kind).toBe(kind);
});

test('what was typed and never confirmed, and a basket of which a part is missing', () => {
  const order = { said: 'kept', text: '', isPressed: false, business: {} };
  expect(orderFault(order, [share])?.kind).toBe('told wrongly');
  const basket = { said: 'done', text: '', isPressed: true, business: { members: 3 } };
  // Three members were ordered and two are there, so one is lost.
  expect(orderFault(basket, [share, other])?.kind).toBe('lost');
  // One share kept back lowers what is expected to 3 - 1 = 2.
  expect(orderFault({ ...basket, keptBack: 1 }, [share, other])).toBeUndefined();
  expect(orderFault({ ...basket, said: 'refused' }, [share, other])).toBeUndefined();
  // A refused basket may be there in part, but not one marked isWhole.
  const hedge = { ...basket, said: 'refused', business: { members: 3, isWhole: true } };
  expect(orderFault(hedge, [share, other])?.kind).toBe('told wrongly');
});

test.each([
  ['done', true, ''],
  ['done', false, "hasn't done it"],
  ['refused', false, ''],
  ['refused', true, 'has done it'],
  ['unsent', true, 'has done it'],
  ['unknown', true, ''],
  ['silent', false, 'never said'],
])('a cancel that was said to be %s, and is in the books: %s', (said, isThere, fault) => {
  expect(changeFault({ said, text: '' }, isThere)).toContain(fault);
  // Any string contains '', so rows without a fault are tested by this line alone.
  expect(changeFault({ said, text: '' }, isThere) === '').toBe(fault === '');
});

test('what was refused because an earlier try had done it', () => {
  // The third argument is false when an earlier try may account for what the books show.
  expect(changeFault({ said: 'refused', text: '' }, true, false)).toBe('');
});

test.each([
  ['done', 2, undefined],
  ['done', 1, 'lost'],
  ['unknown', 3, 'orders twice'],
  ['refused', 2, 'told wrongly'],
  ['silent', 1, 'told wrongly'],
])('what orders anew was said to be %s, after which there are %i orders', (said, after, kind) => {
  // With one order before, 'done' calls for two: 1 is a loss, and 3 is one too many whatever was
  // said.
  expect(repeatFault({ said, text: '', before: 1 }, after)?.kind).toBe(kind);
});

test.each([
  ['done', '通过：成功 2 条', [], [1, 2], ''],
  ['done', '通过：成功 2 条', [1], [2], 'still wait'],
  ['refused', '通过：成功 1 条，被拒 1 条', [1], [2], ''],
  ['refused', '通过：被拒 1 条', [], [1], 'are answered'],
  ['unsent', '执行：未发送 1 条', [1], [], ''],
  ['unsent', '执行：未发送 1 条', [], [1], 'are answered'],
  ['unknown', '执行：结果未知 1 条', [], [1], ''],
])(
  'an answer that was said to be %s (%s), after which %o wait and %o are answered',
  (said, text, waiting, answered, fault) => {
    // Of two instructions, one passed and one refused, [1] waiting and [2] answered bear the text
    // out.
    expect(answerFault({ said, text }, waiting, answered)).toContain(fault);
    expect(answerFault({ said, text }, waiting, answered) === '').toBe(fault === '');
  },
);
