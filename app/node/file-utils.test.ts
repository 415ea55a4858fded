import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { processLog } from '../../base/core/common/process-log';
import { checkMd5AndSizeSync, copyFile, getMD5, parseFile, rmrf } from './file-utils';

let folder = '';

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'files-'));
  writeFileSync(join(folder, 'a.json'), '{"a":1}');
});

afterEach(() => rmSync(folder, { recursive: true }));

it('reads JSON, and an empty object where there is none', () => {
  const error = vi.spyOn(processLog, 'error').mockReturnValue();
  writeFileSync(join(folder, 'bad.json'), '{"a"');
  expect(['a.json', 'bad.json', 'missing.json'].map((name) => parseFile(name, folder))).toEqual([{ a: 1 }, {}, {}]);
  expect(error).toHaveBeenCalledTimes(2);
  error.mockRestore();
});

it('knows a file by digest and size', () => {
  const path = join(folder, 'a.json');
  const digest = getMD5(path);
  const cases = [
    [digest, '7'],
    [digest, 7],
    [digest, 8],
    [digest.toUpperCase(), 7],
  ] as const;
  expect(cases.map(([md5, size]) => checkMd5AndSizeSync(md5, size, path))).toEqual([true, true, false, false]);
  expect(checkMd5AndSizeSync('', 0, join(folder, 'missing'))).toBe(false);
});

it('copies over what is there, and removes folders with everything in them', async () => {
  mkdirSync(join(folder, 'tree/deep'), { recursive: true });
  const target = join(folder, 'tree/deep/b.json');
  writeFileSync(target, 'before');
  const run = (work: (done: (error: Error | null) => void) => void) => new Promise<Error | null>(work);
  expect(await run((done) => copyFile(join(folder, 'a.json'), target, done))).toBeNull();
  expect(readFileSync(target, 'utf8')).toBe('{"a":1}');
  expect(await run((done) => rmrf(join(folder, 'tree'), done))).toBeNull();
  expect(existsSync(join(folder, 'tree'))).toBe(false);
  expect(await run((done) => rmrf(join(folder, 'tree'), done))).toMatchObject({ message: /^cannot remove / });
});
