import { expect, it } from 'vitest';
import { decodePortMessage, encodePortMessage } from './frames';
import { Packed, pack } from './packed';

const order = (n: number) => ({
  kid: `order_${n}`,
  stkname: '浦发银行',
  price: n / 8,
  qty: n * 100,
  note: '',
  flags: [n, true],
});
const wide = (n: number) => Object.fromEntries(Array.from({ length: 300 }, (_, at) => [`field${at}`, at % n]));
const text = 'x'.repeat(40_000);

it.each([
  ['records of one kind', Array.from({ length: 300 }, (_, n) => order(n))],
  [
    'records within records that look like them',
    [
      { a: { a: 1, b: 7 }, b: 7 },
      { a: { a: 1, b: 7 }, b: 8 },
    ],
  ],
  [
    'records that begin like the one before',
    [
      { a: 1, b: 2, c: 3 },
      { a: 1, b: 2 },
      { a: 1, b: 2, c: 3, d: 4 },
      { a: 1, c: 3 },
      { b: 2, a: 1 },
      { a: 1, b: { a: 1 }, c: 3 },
    ],
  ],
  ['records of very many fields', [wide(1), wide(2), { ...wide(2), more: 1 }, wide(2)]],
  [
    'numbers',
    [0, -0, 1, 191, 192, 2 ** 31, 2 ** 32 - 1, 2 ** 32, -1, 1e300, 0.1, Number.NaN, Number.POSITIVE_INFINITY],
  ],
  ['texts', ['', 'a', 'é', '😀', '\ud800', `${'字'.repeat(9000)}`, text, `${text}字`, 'q'.repeat(31), 'q'.repeat(32)]],
  [
    'what JSON leaves out',
    [{ a: undefined, b: 1 }, { a: 2, b: undefined }, [undefined], { a: 3, b: { a: undefined } }, { a: 4, b: 5 }],
  ],
  ['what JSON writes in a way of its own', [{}, new Date(0), JSON.parse('{"__proto__":{"x":1}}'), null, true, false]],
  ['a single value', 5],
])('delivers the same as JSON: %s', (_name, data) => {
  const expected = JSON.parse(JSON.stringify(data));
  const packed = pack(data);
  // what is packed later leaves it as it is
  for (let more = 0; more < 20; more++) pack(text);
  expect(decodePortMessage(encodePortMessage(packed, []))).toStrictEqual({ data: expected, ports: [] });
  expect(decodePortMessage(encodePortMessage(packed, ['p.a']))).toStrictEqual({ data: expected, ports: ['p.a'] });
});

it('bytes stay bytes, whatever they look like', () => {
  const bytes = pack([1, 2]).bytes;
  expect(decodePortMessage(encodePortMessage(bytes, [])).data).toEqual(bytes);
  expect(encodePortMessage(new Packed(bytes), [])).toBe(bytes);
});

it('what lies deep within records that begin like others is not written anew for each level', () => {
  let reads = 0;
  let tree: object = {
    get id() {
      return ++reads;
    },
  };
  for (let level = 0; level < 12; level++) tree = { id: level, child: tree };
  pack([{ id: 1, child: 1, more: 1 }, tree]);
  expect(reads).toBeLessThan(5);
});
