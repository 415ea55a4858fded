import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { protect, unprotect } from './kept-secret';

it('gives back once what it hides from everybody else', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const folder = mkdtempSync(join(tmpdir(), 'secret-'));
  try {
    const hidden = await protect('密码 text', folder);
    expect(hidden).not.toContain('text');
    const [key = ''] = readdirSync(folder);
    expect(statSync(join(folder, key)).mode & 0o077).toBe(0);
    expect(await unprotect(hidden.toLowerCase(), folder)).toBe('');
    expect(await unprotect(await protect('密码 text', folder), folder)).toBe('密码 text');
    expect([await unprotect(hidden, folder), readdirSync(folder)]).toEqual(['', []]);
  } finally {
    vi.restoreAllMocks();
    rmSync(folder, { recursive: true });
  }
});
