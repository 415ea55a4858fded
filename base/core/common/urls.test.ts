import { expect, it } from 'vitest';
import { getUrlParams, searchParamsToString, toFileUri, toLoadableUrl, toObUrl, urlFormat } from './urls';

it.each([
  ['http://host/p?a=1#top', { a: 2 }, false, 'http://host/p?a=1&a=2#top'],
  ['http://host/p?a=1', { a: 2 }, true, 'http://host/p?a=2'],
  ['http://host/p', { text: 'a b', none: null, list: [1] }, false, 'http://host/p?text=a+b&none=&list=%5B1%5D'],
  ['/opt/a b/#1.html', { a: 1 }, false, 'file:///opt/a%20b/%231.html?a=1'],
  ['/opt/index.html', undefined, false, '/opt/index.html'],
  ['', { a: 1 }, false, ''],
])('adds to %j the parameters %j (replacing: %j): %j', (url, params, replace, result) => {
  expect(urlFormat(url, params, replace)).toBe(result);
});

it('writes addresses of files and of the application', () => {
  expect(toFileUri('C:\\终端\\a.html')).toBe('file:///C:/%E7%BB%88%E7%AB%AF/a.html');
  expect([toObUrl(), toObUrl('base/base.css')]).toEqual(['ob:///', 'ob://base/base.css']);
  expect(toLoadableUrl('ob://images/a.png?v=1')).toBe('/ob/images/a.png?v=1');
  expect(toLoadableUrl('http://host/ob://a')).toBe('http://host/ob://a');
});

it('reads what it wrote', () => {
  expect(searchParamsToString({ name: '张 三', none: undefined, n: 1 })).toBe('name=%E5%BC%A0%20%E4%B8%89&none=&n=1');
  expect(getUrlParams('?name=%E5%BC%A0%20%E4%B8%89&none&rate=5%')).toEqual({ name: '张 三', none: '', rate: '5%' });
  expect(getUrlParams('')).toEqual({});
});
