import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { beginShell, endBeginning } from './beginning';
import { Shell } from './shell';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'shell-'));
  // no browser, and nothing for its documents
  for (const [name, value] of Object.entries({ DISPLAY: '', WAYLAND_DISPLAY: '', NOVRA_DEV: '1' }))
    vi.stubEnv(name, value);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

it('who is started before this process has ended finds its number and its address free', async () => {
  const size = { width: 9, height: 9 };
  const begin = () => beginShell({ userData: folder, headless: false, first: { id: 1, ...size } });
  const options = { dist: folder, headless: false, offer() {}, fail() {}, log() {} };
  const first = await begin();
  const shell = new Shell({ ...options, resolveAsset: () => undefined, pageData: () => ({}) }, first);
  shell.createWindow({ url: '', ...size });
  await shell.quit();
  const next = await begin();
  expect([next.instance, next.entrance.port]).toEqual([1, first.entrance.port]);
  await endBeginning(next);
});
