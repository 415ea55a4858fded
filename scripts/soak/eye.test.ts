import { expect, test } from 'vitest';
import { findAstray, whoSent } from './eye.mjs';

const sent = { at: 5000, account: ['云渡银行2号'], code: '600000', sides: ['买入'], qty: 1200, price: 10.5 };
const text = '云渡银行2号 600000 证券买入 10.50 1200';
const shot = (at: number, text: string, title = '') => ({ at, text, title });
const press = (at: number, key = 'Enter') => ({ at, key });

test.each([
  ['read', [shot(0, text)], [press(4990)], { press: press(4990) }],
  ['without its quantity', [shot(0, text.replace('1200', '12000'))], [press(4990)], { unread: ['quantity'] }],
  [
    'of a price that has just changed',
    [shot(0, `${text}0`), shot(4900, text)],
    [press(4990)],
    { unread: ['what has just come'] },
  ],
  [
    'too quick for its user',
    [shot(0, ''), shot(4800, text)],
    [press(4700), press(4990)],
    { press: press(4990), isHurried: true },
  ],
  [
    'by the Enter for something else, while he typed',
    [shot(0, text), shot(4900, text, '下单确认')],
    [press(4850, '1'), press(4990)],
    { unread: ['what has just come'] },
  ],
  ['without any press', [shot(0, text)], [press(4990, 'a')], { unread: ['press'] }],
])('an order %s', (_, shots, presses, found) => {
  expect(whoSent({ shots, presses }, sent)).toEqual(found);
});

test('the same once more wants a press of its own', () => {
  expect(whoSent({ shots: [shot(0, text)], presses: [press(3000)] }, { ...sent, since: 4000 }).unread).toEqual([
    'press',
  ]);
});

test.each([
  ['closed by itself', [], true],
  ['was closed by its user', [press(4850, 'Escape')], false],
])('a click right after a dialog %s', (_, before, isFound) => {
  const click = { ...press(5000, 'pointerdown'), isAstray: true };
  const shots = [shot(0, text, '下单确认'), shot(4900, text)];
  expect(findAstray({ shots, presses: [...before, click] })).toEqual(isFound ? [click] : []);
});
