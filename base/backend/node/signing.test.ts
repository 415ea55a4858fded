import { expect, it } from 'vitest';
import { createSigning } from './signing';

const [SIGNING_KEY, SIGNING_IV] = ['0123456789abcdef', 'fedcba9876543210'];

it('signs and encrypts with the keys of the settings, and not without them', () => {
  const signing = createSigning({ SIGNING_KEY, SIGNING_IV });
  expect(signing.encrypt('')).toHaveLength(32);
  expect(signing.decrypt(signing.encrypt('机构交易'), SIGNING_KEY, SIGNING_IV)).toBe('机构交易');
  // printf org1700000000000 | openssl dgst -sha256 -hmac 0123456789abcdef
  const sign = 'd9ebe9fdcbecf6ca8b8417ccc69ed41c0ed7205efcd0a0885939f993c2b4f1aa';
  expect(signing.getSign('org', 1_700_000_000_000)).toEqual({ key: 'org', ts: 1_700_000_000_000, sign });
  expect(() => createSigning({}).md5Salt('x')).toThrow('SIGNING_KEY');
});
