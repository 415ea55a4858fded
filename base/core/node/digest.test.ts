/*
 * Checks both exports of `digest.ts` against fixed or separately computed digests, with a
 * temporary folder for the file case.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { getMd5ByPlainObject, md5 } from './digest';

it('digests texts, bytes and files alike', () => {
  const folder = mkdtempSync(join(tmpdir(), 'digest-'));
  const file = join(folder, 'large');
  // With pieces of 1,048,576 bytes, 3,000,001 bytes take two full reads and a third of 902,849, so
  // a piece lost or hashed beyond its length would show.
  const content = Buffer.alloc(3_000_001, '追单');
  writeFileSync(file, content);
  expect(md5('abc')).toBe('900150983cd24fb0d6963f7d28e17f72');
  expect(md5(file, true)).toBe(md5(content));
  expect([md5(''), md5(join(folder, 'missing'), true)]).toEqual(['', '']);
  rmSync(folder, { recursive: true });
});

it('digests an object by its sorted pairs, without empty texts and excluded keys', () => {
  const digest = md5('[{"key":"a","value":1},{"key":"b","value":2}]');
  expect(getMd5ByPlainObject({ b: 2, a: 1, c: '' })).toBe(digest);
  expect(getMd5ByPlainObject({ b: 2, a: 1, sign: 'x' }, ['sign'])).toBe(digest);
  // No pairs left gives "", not the digest of "[]".
  expect([getMd5ByPlainObject({ c: '' }), getMd5ByPlainObject(undefined)]).toEqual(['', '']);
});
