/*
 * Feeds small environments, alone and spread together, through `readFirmSettings` and then
 * `TradeSites`, and compares the trade hosts and the content server that result. Rows that combine
 * settings show which one wins.
 */
import { expect, it } from 'vitest';
import { TradeSites } from '../../core/common/vocabulary/trade-sites';
import { readFirmSettings } from './firm-settings';

const uat = { northCentre: ['sim.test'] };
const pro = { northCentre: ['real.test'] };
const hosts = (value: object) => ({ NOVRA_TRADE_HOSTS: JSON.stringify(value) });
const testSites = { northCentre: [{ NAME: '测试', HOST: 'ws://own.test', PORT: 1 }] };
const test = { TEST_TRADE_URL_CONFIG: JSON.stringify(testSites) };
const practice = { NOVRA_PRACTICE: JSON.stringify({ origin: 'http://127.0.0.1:1', sites: testSites }) };
const content = { NOVRA_CONTENT_SERVER: 'content.test/' };

// The last column is the login centre's host where a row has neither content server nor key, and
// "" where it has only a key.
it.each<[string, Record<string, string>, string[], string]>([
  ['hosts of the simulation', hosts({ uat }), ['ws://sim.test'], 'https://sim.test'],
  ['hosts of production', hosts({ pro }), ['wss://real.test'], 'https://real.test'],
  ['hosts of both', hosts({ uat, pro }), ['ws://sim.test'], 'https://sim.test'],
  [
    'both, and a choice',
    { ...hosts({ uat, pro }), NOVRA_ENVIRONMENT: 'pro' },
    ['wss://real.test'],
    'https://real.test',
  ],
  ['test sites alone', test, ['ws://own.test'], 'https://own.test'],
  [
    'test sites beside others',
    { ...hosts({ uat, pro }), ...test, ...content },
    ['ws://own.test'],
    'http://content.test',
  ],
  ['a content server alone', content, ['wss://listed.test'], 'http://content.test'],
  ['hosts and a key', { ...hosts({ pro }), NOVRA_LOGIN_PUBLIC_KEY: 'key' }, ['wss://real.test'], ''],
  ['the practice firm', { ...practice, ...hosts({ pro }) }, ['ws://own.test'], 'http://127.0.0.1:1'],
])('with %s', (_name, env, expected, contentServer) => {
  const settings = readFirmSettings(env);
  const sites = new TradeSites(settings.sites);
  const listed = { NAME: '专线', HOST: 'wss://listed.test', PORT: 443 };
  // Compared by identity, so the row that spreads `content` into a larger object gets no published
  // stations.
  if (env === content) sites.setCdnStationConfig({ stations: { northCentre: [listed] } });
  expect(sites.getTradeSites().map(({ HOST }) => HOST)).toEqual(expected);
  expect(settings.contentServer).toBe(contentServer);
});
