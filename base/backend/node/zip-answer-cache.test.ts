/*
 * Plays whole rounds of request and answer against a ZipAnswerCache that writes real files. `ask`
 * prepares a call, `answered` encodes and decodes the reply that belongs to it, and `cache.open`
 * fills in the results. The message id ties the two halves together, so a test that opens an
 * answer first has to ask with the same id. Folder and cache are new for each test.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { convertAnswer } from '../../schema/common/answer';
import { type Answer, encodeAnswer } from '../../schema/node/firm';
import { decodeInbound } from '../../schema/node/terminal';
import { ZipAnswerCache, type ZipParams } from './zip-answer-cache';

const SECURITIES = 44050;
const session = { g_zipstatus: '1' };
const results = [[{ stkcode: '600000', market: '1' }]];
const opened = [{ columns: ['stkcode', 'market'], rows: [{ items: ['600000', '1'] }] }];

let folder: string;
let cache: ZipAnswerCache;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zip-'));
  cache = new ZipAnswerCache(join(folder, 'log', 'cache'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * The default parameters give the same key each time, so a second `ask` looks for the pair that
 * the first round stored.
 */
const ask = (g_reqmsgid: string, params = { market: '1' }): Promise<ZipParams> =>
  cache.prepare(SECURITIES, { ...session, g_reqmsgid }, params);

function answered(reqmsgid: string, request: ZipParams, answer: Answer = { results }) {
  const zip = { g_zipkey: request.g_zipkey ?? '', g_zipmd5: request.g_zipmd5 };
  const inbound = decodeInbound(encodeAnswer({ funcid: SECURITIES, reqmsgid }, { ...answer, zip }));
  if (inbound.kind !== 'answer') throw new Error(inbound.kind);
  return inbound.record;
}

test('an answer that did not change comes from disk', async () => {
  const first = await ask('1');
  expect(first).toMatchObject({ g_zipflag: '1', g_zipkey: expect.stringMatching(/^[0-9a-f]{12}$/) });
  // Nothing is kept yet, so no digest is named and the answer has to bring all its data.
  expect(first.g_zipmd5).toBeUndefined();
  expect(await cache.open(answered('1', first))).toMatchObject({ errcode: 0, zipdata: 'remote', results: opened });

  const second = await ask('2');
  const unchanged = answered('2', second);
  // The second request named the digest of the kept pair. The encoder found it equal to that of
  // `results` and left the data out.
  expect(unchanged.zipdata).toBeUndefined();
  const answer = await cache.open(unchanged);
  expect(answer).toMatchObject({ errcode: 0, zipdata: 'local', results: opened });
  expect(convertAnswer(answer).results).toEqual(results);
});

test('a damaged copy is fetched anew', async () => {
  await cache.open(answered('1', await ask('1')));
  const cached = join(folder, 'log', 'cache');
  // The new text is still valid JSON with a `data` array, so only the digest in the untouched .md5
  // file can reveal the change.
  for (const file of readdirSync(cached)) if (file.endsWith('.data')) writeFileSync(join(cached, file), '{"data":[]}');
  expect((await ask('2')).g_zipmd5).toBeUndefined();
});

test('a broken zip answer is an error, and the next request asks for everything', async () => {
  await cache.open(answered('1', await ask('1')));
  // Three bytes that aren't gzip make unpacking fail before `store` touches the folder. It is
  // `open` that then removes the digest, which is why request 3 names none.
  const broken = { ...answered('2', await ask('2')), zipdata: new Uint8Array([1, 2, 3]) };
  expect(await cache.open(broken)).toMatchObject({ errcode: -1, results: [] });
  expect((await ask('3')).g_zipmd5).toBeUndefined();
});

test('an answer names no file', async () => {
  const request = await ask('1');
  await cache.open({ ...answered('1', request), zip_key: '../../../escaped' });
  expect(readdirSync(folder)).toEqual(['log']);
  // The exact list also shows that the temporary file was renamed and not left behind.
  expect(readdirSync(join(folder, 'log', 'cache')).sort()).toEqual([
    `${SECURITIES}_${request.g_zipkey}.data`,
    `${SECURITIES}_${request.g_zipkey}.md5`,
  ]);
});

test('calls that go around the cache are sent and answered as they are', async () => {
  expect(await cache.prepare(SECURITIES, { g_zipstatus: '0' }, {})).toEqual({ g_zipstatus: '0' });
  expect(await cache.prepare(44001, session, {})).toEqual(session);
  const plain = decodeInbound(encodeAnswer({ funcid: 44001, reqmsgid: '5' }, { results }));
  // `toBe` asks for the very same object: without the zip flag, `open` returns what it was given.
  expect(await cache.open(plain.record as never)).toBe(plain.record);
});
