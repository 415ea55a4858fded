/*
 * Checks the reference data that a terminal loads: the published files, the answers to single
 * calls, and the short answer for a copy it already has. One terminal logs in on a "msg" line and
 * serves the whole file. The login needs the public key from the stations file, so that file is
 * fetched before the connection is made. The numbers of rows expected are those of the practice
 * data and change with it.
 */
import { createHash } from 'node:crypto';
import { gunzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readBaseInfoFiles, readFileTable } from '../../base/backend/common/base-info/files';
import { CONTENT_FILES, type StationFile } from '../../base/backend/common/content-files';
import { encryptLoginSecret } from '../../base/backend/node/login-cipher';
import { type Answer, getDatasetValue, toDataset } from '../../base/core/common/dataset';
import { PRACTICE_PASSWORD } from '../common/seed-users';
import { practice, startPracticeFirst } from './practice.testing';
import { connect, type TestTerminal } from './test-terminal';

let terminal: TestTerminal;

startPracticeFirst();
beforeAll(async () => {
  const configs = (await (await fetch(`${practice.origin}/${CONTENT_FILES.stations}`)).json()) as StationFile;
  const secret = (text: string) => encryptLoginSecret(text, configs.login_public_key);
  terminal = await connect(`ws://127.0.0.1:${practice.sites.northCentre[0]!.PORT}/msg`);
  await terminal.login({ ucode: '100001', pwd: secret(PRACTICE_PASSWORD), mac: secret('m'), hdd: secret('h') });
});
afterAll(() => {
  terminal.close();
});

/**
 * Picks one set of the answer, the first unless told otherwise.
 */
const rows = async (funcid: number, params?: object, set = 0) =>
  getDatasetValue(await terminal.call(funcid, params), set);

test('securities come from files that fit their digests, and the same ones from calls', async () => {
  // The list of files travels as a JSON text inside the answer, so it has to be parsed a second
  // time.
  const answer = (await terminal.call(2803008)) as { data: { data: string } };
  const found = readBaseInfoFiles(JSON.parse(answer.data.data));
  const tables = await Promise.all(
    Object.entries(found!.files).map(async ([key, { url, md5, funcId }]) => {
      // The server sends the file as application/gzip, so fetch leaves it packed, and these are
      // the bytes that the digest was made of.
      const bytes = Buffer.from(await (await fetch(url)).arrayBuffer());
      expect(createHash('md5').update(bytes).digest('hex')).toBe(md5);
      // The address is compared with funcId and not with the key, because the file under 44050_W
      // also carries the number 44050.
      expect(url).toMatch(new RegExp(`/${funcId}\\.gz$`));
      return [key, readFileTable(gunzipSync(bytes).toString())!] as const;
    }),
  );
  const counts = Object.fromEntries(tables.map(([key, table]) => [key, table.rows.length]));
  expect(counts['44050']! + counts['44050_W']!).toBeGreaterThan(29_000);

  const stocks = tables.find(([key]) => key === '44050')![1];
  // Rows are plain arrays in the order of columns, so the position of a field has to be looked up.
  const market = stocks.columns.indexOf('market');
  const beijing = stocks.rows.filter((row) => row[market] === '9');
  const called = (await terminal.call(44050, { market: '9' })) as Answer & { data: { rows: unknown[] }[] };
  // The file and the call must agree in the fields, their order and the order of the rows.
  expect(called.data[0]!.rows).toEqual(beijing);
});

// Each case gives the function, its parameters, the number of rows and some fields of the first
// row. For 923061 a bond and a share are asked for, and one row comes back, the bond.
test.each([
  [44050, { market: '1', stkcode: '600000' }, 1, { stkname: '东岭银行', spellid: 'DLYH', buyunit: '100' }],
  [44056, { market: '1' }, 8444, { market: '1', netpriceflag: '1' }],
  [
    923061,
    {
      batchstk: toDataset(
        ['market', 'stkcode'],
        [
          ['1', '175001'],
          ['1', '600000'],
        ],
      ),
    },
    1,
    { stkcode: '175001' },
  ],
  [923015, { market: 'F' }, 12, { productid: 'IF', convertunit: '300' }],
  [923046, {}, 180, { callorput: 'C', securityid: '510010SS' }],
  [44052, {}, 300, { projectid: 1001, fundacctstatus: '0' }],
  [44051, {}, 25, { fundid: 501 }],
  [44053, {}, 700, { projectid: 1001, market: '1' }],
  [980100, {}, 881, { projectid: 1001, userid: 100001 }],
  [923054, {}, 60, { stock_code: '508000', exchange_type: '1' }],
  [60417, {}, 3, { projectid: 1010, stkcode: '600000' }],
  [95021, {}, 7, { subeventtype: '1101' }],
] as const)('function %i with %o', async (funcid, params, count, first) => {
  const found = await rows(funcid, params);
  expect(found).toHaveLength(count);
  expect(found[0]).toMatchObject(first);
});

test('a copy on disk that is still right is not sent again', async () => {
  // The flag asks for the binary form, which goes to functions up to 65535 (0xffff); 44050 is
  // within that.
  const zip = { g_zipflag: '1', g_zipkey: 'k1' };
  const first = await terminal.call(44050, { market: '9' }, zip);
  expect(first).toMatchObject({ zip_flag: '1', zip_key: 'k1', zipdata: expect.any(Uint8Array) });
  // The digest of the first answer goes along with the same question. As the rows haven't changed,
  // the second answer leaves them out.
  const again = await terminal.call(44050, { market: '9' }, { ...zip, g_zipmd5: first['zip_md5'] });
  expect(again['zipdata']).toBeUndefined();
});
