/*
 * Checks that redaction blanks secrets both in values, through `redact`, and in strings, through
 * `redactText`. Each row pairs an input with its exact result, so the rows also fix what must
 * survive: empty secrets, similar names, spacing and long numbers.
 */
import { describe, expect, it } from 'vitest';
import { redact, redactText } from './redact';

/**
 * The secret holds a quote and ends in a backslash. In JSON one backslash stands before the inner
 * quote and two before the closing one, and only the even run ends the value.
 */
const inner = JSON.stringify({ pwd: 'a"b\\', uid: 7 });

describe('secrets in logs', () => {
  it.each([
    [
      'a record',
      { uid: 1, pwd: 'x', deep: [{ g_sessionid: 'x' }] },
      { uid: 1, pwd: '***', deep: [{ g_sessionid: '***' }] },
    ],
    ['what was empty', { pwd: '', newpwd: null }, { pwd: '', newpwd: null }],
    ['other names', { pwdvaliddays: 90, userpwdtype: '1' }, { pwdvaliddays: 90, userpwdtype: '1' }],
    ['a table', { keys: ['uid', 'pwd'], rows: [[1, 'x']] }, { keys: ['uid', 'pwd'], rows: [[1, '***']] }],
    ['JSON in a record', { body: inner }, { body: '{"pwd":"***","uid":7}' }],
    [
      'an object with methods',
      new (class {
        password = 'x';
      })(),
      { password: '***' },
    ],
  ])('are blanked in %s', (_name, value, expected) => {
    expect(redact(value)).toEqual(expected);
  });

  // The 20-digit order id would lose digits in `JSON.parse`; only the row with "rows" is parsed as
  // a whole.
  it.each([
    [`login ${inner} sent`, 'login {"pwd":"***","uid":7} sent'],
    [JSON.stringify({ a: { b: inner } }), '{"a":{"b":"{\\"pwd\\":\\"***\\",\\"uid\\":7}"}}'],
    [JSON.stringify([JSON.stringify({ b: inner })]), JSON.stringify([JSON.stringify({ b: '{"pwd":"***","uid":7}' })])],
    ['{"orderid":12345678901234567890,"trdpwd" : 123456}', '{"orderid":12345678901234567890,"trdpwd" : "***"}'],
    ['{"newpwd":"","oldpwd":"x"}', '{"newpwd":"","oldpwd":"***"}'],
    ['cut {"pwd":"abc', 'cut {"pwd":"***"'],
    ['{"keys":["pwd"],"rows":[["x"]]}', '{"keys":["pwd"],"rows":[["***"]]}'],
  ])('are blanked in the text %s', (text, expected) => {
    expect(redactText(text)).toBe(expected);
  });

  // The copy is registered before its members are filled, so `self` finds it there instead of
  // recursing without end.
  it('keeps what refers to itself', () => {
    const record: Record<string, unknown> = { pwd: 'x' };
    record['self'] = record;
    const copy = redact(record) as typeof record;
    expect(copy['self']).toBe(copy);
  });
});
