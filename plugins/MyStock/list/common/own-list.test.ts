import { expect, it } from 'vitest';
import { changed, ownListOf } from './own-list';

const [a, b, c] = ['600000', '600004', '000001'].map((code) => ({
  market: code[0] === '6' ? 'sh' : 'sz',
  code,
  name: code,
}));
const bell = { above: 12 };

it.each([
  ['adds at the end', { type: 'MyStock:ADD_STOCK', ...c }, [a, b, c]],
  ['adds none twice', { type: 'MyStock:ADD_STOCK', ...a, name: '' }, [a, b]],
  ['takes away', { type: 'MyStock:REMOVE_STOCK', ...a }, [b]],
  ['leaves the same code of another market', { type: 'MyStock:REMOVE_STOCK', ...a, market: 'sz' }, [a, b]],
  ['moves up', { type: 'MyStock:MOVE_STOCK', ...b, to: 0 }, [b, a]],
  ['moves down', { type: 'MyStock:MOVE_STOCK', ...a, to: 1 }, [b, a]],
  ['keeps an alert', { type: 'MyStock:SET_STOCK_BELL', ...a, conds: bell }, [{ ...a, conds: bell }, b]],
  ['is for others', { type: 'StockQuote:ADD_STOCK', ...c }, [a, b]],
  ['names nothing', { type: 'MyStock:ADD_STOCK' }, [a, b]],
])('%s', (_what, action, list) => {
  expect(changed([a!, b!], action)).toEqual(list);
});

it('ends an alert with empty conditions, and with the security', () => {
  const list = changed([a!, b!], { type: 'MyStock:SET_STOCK_BELL', ...a, conds: bell });
  expect(changed(list, { type: 'MyStock:SET_STOCK_BELL', ...a, conds: {} })).toEqual([a, b]);
  const left = changed(list, { type: 'MyStock:REMOVE_STOCK', ...a });
  expect(changed(left, { type: 'MyStock:ADD_STOCK', ...a })).toEqual([b, a]);
});

it('reads what was stored, and nothing else', () => {
  expect(ownListOf([{ ...a, conds: bell }, null, { code: '1' }])).toEqual([{ ...a, conds: bell }]);
  expect(ownListOf('none')).toEqual([]);
});
