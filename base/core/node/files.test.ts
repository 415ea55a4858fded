/*
 * Writes through `callForPage` and directly, in a folder that is removed even when an expectation
 * fails.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { callForPage } from '../../../shared/node/page-calls';
import { writeNewFile } from './files';

it('gives each file a name of its own, also where several of one name come at once, and leaves no half of one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'files-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const texts = ['一', '二', '三'];
  const write = (text: string) =>
    callForPage('writeNewFile', [join(folder, 'a'), 'v1.0.pdf', Buffer.from(text).toString('base64')]);
  // The paths come in the order of the texts, whichever call got which name.
  const paths = (await Promise.all(texts.map(write))) as string[];
  expect(paths.map((path) => readFileSync(path, 'utf8'))).toEqual(texts);
  expect(readdirSync(join(folder, 'a')).sort()).toEqual(['v1.0(1).pdf', 'v1.0(2).pdf', 'v1.0.pdf']);
  // 100 characters of three bytes and ".pdf" make 304 bytes, above the usual limit of 255 for a
  // name.
  expect(() => writeNewFile(folder, `${'长'.repeat(100)}.pdf`, Buffer.from('x'))).toThrow('ENAMETOOLONG');
  expect(readdirSync(folder)).toEqual(['a']);
});
