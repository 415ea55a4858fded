import { expect, it, vi } from 'vitest';
import { parseExactly, safeJSONParse, safeStringify } from './json';
import { processLog } from './process-log';

it('writes an object met again as "[Circular]", in a cycle and shared', () => {
  const shared = { a: 1 };
  const value: Record<string, unknown> = { first: shared, second: shared, big: 12n };
  value['self'] = value;
  expect(safeStringify(value)).toBe('{"first":{"a":1},"second":"[Circular]","big":"12","self":"[Circular]"}');
});

it('reads a broken text as an empty object and says so', () => {
  const error = vi.spyOn(processLog, 'error').mockReturnValue();
  expect(safeJSONParse('{"a":')).toEqual({});
  expect(error).toHaveBeenCalledOnce();
  expect(safeJSONParse('[1]')).toEqual([1]);
  error.mockRestore();
});

it('keeps every digit of numbers that are too long for JavaScript', () => {
  const text =
    '{"order":9223372036854775807,"list":[-9007199254740993,9007199254740991],"price":0.12345678901234567,' +
    '"text":"9223372036854775807,\\"9223372036854775807","large":1234567890123456789e2}';
  expect(parseExactly(text)).toEqual({
    ...{
      order: '9223372036854775807',
      list: ['-9007199254740993', 9007199254740991],
      price: Number('0.12345678901234567'),
    },
    ...{ text: '9223372036854775807,"9223372036854775807', large: Number('1234567890123456789e2') },
  });
});

it('reads a long number beside a file of many megabytes', () => {
  const file = 'A'.repeat(12_000_000);
  expect(parseExactly(`{"file":"${file}","order":9223372036854775807}`)).toEqual({
    file,
    order: '9223372036854775807',
  });
});
