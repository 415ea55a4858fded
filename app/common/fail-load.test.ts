/*
 * Checks how a query string becomes a failed load: values are decoded after the split, plus signs
 * stay, and broken codes give undefined.
 */
import { expect, it } from 'vitest';
import { readFailedLoad } from './fail-load';

// Of `1=2` only the piece before the second equals sign is kept.
it.each([
  ['?type=fail-load&errorCode=7&errorDescription=abc', { code: '7', description: 'abc', url: '' }],
  [
    '?type=fail-load&errorCode=-6&validatedURL=http%3A%2F%2Fa%3Fb%3D1%26c',
    { code: '-6', description: '', url: 'http://a?b=1&c' },
  ],
  ['?type=fail-load&errorCode=1=2&errorDescription=a+b', { code: '1', description: 'a+b', url: '' }],
  ['?type=other&errorCode=7', undefined],
  ['', undefined],
  ['?type=fail-load&errorCode=%E0%A4%A', undefined],
])('%s', (search, failed) => expect(readFailedLoad(search)).toEqual(failed));
