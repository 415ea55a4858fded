import { expect, it } from 'vitest';
import { failureText } from './start-failure';

it.each([
  ['ENOSPC', '磁盘空间不足'],
  ['EACCES', '无法写入'],
  ['SQLITE_CANTOPEN', '无法写入'],
])('says what is wrong with the folder, not %s', (code, message) => {
  const text = failureText(Object.assign(new Error(`${code}: open '/data/a.part'`), { code }), '/data');
  expect(text.message).toContain(message);
  expect(text.detail).toMatch(/\/data\n请/);
});
