/*
 * Runs `openPath` and `openUrl` against a fake desktop that fails in both ways, with an error text
 * and with a rejected promise, and both have to end as 'failed'.
 */
import { expect, test, vi } from 'vitest';
import { openPath, openUrl } from './desktop';

vi.mock('./process-log', () => ({ processLog: { warn: () => {} } }));

test('what cannot be opened is told, and only web addresses leave the terminal', async () => {
  const desktop = {
    openPath: vi.fn(async (path: string) => (path === '/there' ? '' : 'no such file')),
    showItemInFolder: vi.fn(async () => Promise.reject(new Error('no file manager'))),
    openExternal: vi.fn(async () => {}),
  };
  expect([await openPath(desktop, '/there'), await openPath(desktop, '/gone')]).toEqual(['', 'failed']);
  expect(await openPath(desktop, '/there', true)).toBe('failed');
  // The last two are refused with a log entry instead of an error, so the loop goes on.
  for (const url of ['https://web.example/', 'file:///bin/sh', 'javascript:alert(1)']) await openUrl(desktop, url);
  expect(desktop.openExternal.mock.calls).toEqual([['https://web.example/']]);
});
