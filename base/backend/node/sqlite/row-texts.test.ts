import { expect, test } from 'vitest';
import { RowTexts } from './row-texts';

test('is what JSON.stringify makes of each record, whatever the one before was', () => {
  const order = { kid: '20240102_1', stkname: '招商银行', price: 27.2, remark: '', qty: 100, more: [1, { a: null }] };
  const rows: object[] = [
    order,
    { ...order, kid: '20240102_10', price: -0.5 },
    { ...order, kid: '1', stkname: 'é €', qty: 1e21, more: [] },
    { ...order, stkname: '"双\\引"\n', remark: '😀 \ud800', qty: Number.NaN },
    { ...order, remark: '很长'.repeat(300_000) },
    { ...order, price: 0, qty: 2 ** 32 - 1 },
    { ...order, price: 10, qty: 2 ** 32 },
    { ...order, price: -0, qty: -10 },
    { ...order, price: true, qty: null, kid: new Date(0) },
    { ...order, price: undefined },
    { kid: 'other' },
    { other: 'kid' },
    { kid: 'other', more: 1 },
    { kid: 'other' },
    {},
    { toJSON: () => 'own' },
    order,
  ];
  const texts = new RowTexts();
  const read = (row: object) => Buffer.from(texts.of(row as Record<string, unknown>)).toString();
  for (const row of [...rows, ...rows.toReversed(), ...Array(3000).fill(order)]) {
    expect(read(row)).toBe(JSON.stringify(row));
  }
});
