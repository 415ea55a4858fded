/*
 * Checks that addresses are read into their parts, that written ones read back the same, and that
 * muted changes stay hidden from watchers without hiding later ones.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../core/common/lifecycle';
import { formatAddress, PageHistory, parseAddress } from './history';

// Values are tried as JSON first, so "1" becomes the number 1, while "x" and "a=b" stay texts.
test.each([
  ['#PBTrade/123/456?a=1&b=x', { pluginId: 'PBTrade', path: '123/456', params: { a: 1, b: 'x' } }],
  ['#PBTrade', { pluginId: 'PBTrade', path: '', params: null }],
  ['#Q?name=%E7%91%9E%25&list=[1,2]&alone&x=a=b', { params: { name: '瑞%', list: [1, 2], alone: '', x: 'a=b' } }],
  ['#a?b?c', { pluginId: '', path: '', params: null, error: true }],
  ['', { pluginId: '', params: null, error: false }],
])('%s is read', (url, expected) => {
  expect(parseAddress(url)).toMatchObject(expected);
});

test('what is written reads back the same', () => {
  const params = { text: '50% & more? #1', none: '', deep: { a: ['?&', 2] } };
  const hash = formatAddress('PBTrade', '1/2', params);
  // The empty text is written as a bare key and still comes back as ''.
  expect(parseAddress(hash)).toMatchObject({ pluginId: 'PBTrade', path: '1/2', params });
  expect(formatAddress('Query', '', { date: '2024/1', n: 5 })).toBe('#Query?date=2024/1&n=5');
});

test('a mute change is not told, and one that changes nothing silences no other', () => {
  const changed = new Emitter<void>();
  let hash = '#A';
  const write = (text: string) => {
    if (text === hash) return;
    hash = text;
    changed.fire();
  };
  // Holds change notices back until tell runs, as a browser reports an address change after the
  // write has returned.
  const late: (() => void)[] = [];
  const history = new PageHistory(
    { read: () => hash, write, onChange: (listener) => changed.event(() => late.push(listener)) },
    true,
  );
  const seen: string[] = [];
  history.watch((pluginId, path) => seen.push(`${pluginId}/${path}`));
  const tell = () => late.splice(0).forEach((listener) => void listener());
  history.push('B', '1', null, true);
  tell();
  // Writes the address already there, so no notice follows that could use up the mute.
  history.push('B', '1', null, true);
  history.push('C', '2');
  tell();
  expect(seen).toEqual(['C/2']);
});
