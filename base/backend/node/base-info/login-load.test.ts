import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { PRACTICE_PASSWORD } from '../../../../practice/common/seed-users';
import { practice, startPracticeFirst } from '../../../../practice/node/practice.testing';
import { connect, type TestTerminal } from '../../../../practice/node/test-terminal';
import { systemClock } from '../../../core/common/clock';
import { type Answer, errorOf, formatDataset } from '../../../core/common/dataset';
import { applyLoadReport, type LoadProgress, statusMapping } from '../../../core/common/vocabulary/base-cache';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import { CacheStore } from '../../common/base-info/cache-store';
import type { BaseInfoHost } from '../../common/base-info/host';
import type { LbmResult } from '../../common/calls';
import { CONTENT_FILES, type StationFile } from '../../common/content-files';
import { readLoginAnswer } from '../../common/login-answer';
import { SessionRecord } from '../../common/session-record';
import { encryptLoginSecret } from '../login-cipher';
import { fetchFile } from './file-thread';

// The whole load after a login, over the practice firm's real sockets and files.

vi.setConfig({ testTimeout: 30_000 });

let terminal: TestTerminal;
let answer: Answer;

startPracticeFirst();
beforeAll(async () => {
  const stations = (await (await fetch(`${practice.origin}/${CONTENT_FILES.stations}`)).json()) as StationFile;
  const secret = (text: string) => encryptLoginSecret(text, stations.login_public_key);
  terminal = await connect(`ws://127.0.0.1:${practice.sites.northCentre[0]!.PORT}/msg`);
  answer = await terminal.login({
    ucode: '100001',
    pwd: secret(PRACTICE_PASSWORD),
    mac: secret('m'),
    hdd: secret('h'),
  });
});
afterAll(() => {
  terminal.close();
});

function open() {
  const user = new SessionRecord();
  user.PB_USERINFO.uid = 100001;
  const called: number[] = [];
  let loading: LoadProgress = { entries: [] };
  const host: BaseInfoHost = {
    ...{ clock: systemClock, user, emit() {}, initDict() {}, readPrivate: () => null, report() {}, refreshMenu() {} },
    ...{ markLogin() {}, serverTime: { query: async () => undefined, now: () => new Date() } },
    showLoading(report) {
      loading = applyLoadReport(loading, report);
    },
    async fetchFile(url, md5) {
      const { bytes, ...file } = await fetchFile(url, md5);
      return { ...file, text: bytes && new TextDecoder().decode(bytes) };
    },
    async callConnector({ interface_id }) {
      const { data } = (await terminal.call(interface_id)) as { data: { data?: string } };
      return JSON.parse(data.data ?? '{}');
    },
    async callLBM(funcid, params) {
      called.push(funcid);
      const jdata = await terminal.call(funcid, params);
      const { errcode, errmsg } = errorOf(jdata) ?? { errcode: 0, errmsg: '' };
      return { req: null, jdata, data: formatDataset(jdata) as LbmResult['data'], funcid, errcode, errmsg };
    },
  };
  const cache = new CacheStore(host);
  cache.onPreLoginCallback([{ igninfoload: '0', algoright: '1' }], 100001);
  cache.onLogin(readLoginAnswer(answer));
  const failed = () => loading.entries.filter(({ status }) => status !== statusMapping.success);
  return { cache, called, failed };
}

it('knows 30,000 securities, 300 accounts and all parameters after a login', async () => {
  const { cache, called, failed } = open();
  await cache.loadBaseInfo();
  expect(cache.stockInfo.size).toBeGreaterThan(29_000);
  expect([cache.getAllAsset().length, cache.futuresInfo.size > 0, cache.stockOption.size > 0]).toEqual([
    300,
    true,
    true,
  ]);
  expect(called).not.toContain(PB_LBM.QUERY_STOCK_INFO);
  expect(cache.getStockInfo('1', '600000')).toMatchObject({ name: '东岭银行', stkid: '600000SS', minbuyqty: 100 });
  expect(cache.searchStocks('dlyh').map(({ stkcode }) => stkcode)).toContain('600000');
  expect(cache.searchStocks('东岭')).toHaveLength(8);
  await vi.waitFor(() => expect(failed()).toEqual([]));
  cache.dispose();
});

it('asks the firm itself when it does not say where its files are', async () => {
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.BASE_INFO_CDN_CONFIG });
  const { cache, called } = open();
  await cache.loadBaseInfo();
  expect(called).toContain(PB_LBM.QUERY_STOCK_INFO);
  expect(cache.stockInfo.size).toBeGreaterThan(29_000);
  cache.dispose();
});
