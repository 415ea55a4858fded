/*
 * Checks which access points `TradeSites` offers for a centre in each environment, and which
 * centre it chooses for an account. The user's choice goes in as JSON text keyed by centre, and
 * where only order and selection matter the results are reduced to their `NAME`. An instance
 * remembers its station configuration and its current centre, so each test builds its own and the
 * calls within a test depend on their order.
 */
import { describe, expect, it } from 'vitest';
import { type TradeSiteSettings, TradeSites } from './trade-sites';

/**
 * Hosts are matched to the built-in sites by index. The first two of simulation's northern sites
 * share `a.test`, so only their ports, 1523 and 1525, tell them apart.
 */
const hosts: TradeSiteSettings['hosts'] = {
  uat: { northCentre: ['a.test', 'a.test', 'c.test', 'd.test'], southCentre: ['a.test', 'b.test'] },
  pro: { northCentre: ['n1.test', 'n2.test', 'n3.test'], southCentre: ['s1.test'] },
};
const names = (sites: { NAME: string }[]) => sites.map((site) => site.NAME);

describe('the sites of a centre', () => {
  it('are those of the environment, as far as their hosts are known', () => {
    expect(names(new TradeSites({ environment: 'uat', hosts }).getTradeSites())).toEqual([
      '上海站点1',
      '上海站点2',
      '上海站点-3',
      '上海站点-4',
    ]);
    // Two sites are built in here but one host is given, so the site at index 1 drops out.
    expect(names(new TradeSites({ environment: 'pro', hosts }).getTradeSites('southCentre'))).toEqual(['广州站点']);
    const practice = { northCentre: [{ NAME: '练习', HOST: 'ws://127.0.0.1', PORT: 9000 }], southCentre: [] };
    expect(names(new TradeSites({ environment: 'practice', practice }).getTradeSites())).toEqual(['练习']);
  });

  it('mark the picked one, only as long as it is picked', () => {
    const sites = new TradeSites({ environment: 'uat', hosts });
    const marked = (siteType: string, server: string) =>
      names(
        sites
          .getTradeSites('northCentre', JSON.stringify({ northCentre: { siteType, server } }))
          .filter((site) => site.isManulSelect),
      );
    // Port 1525 belongs to the second site; a comparison by host alone would mark the first one
    // too.
    expect(marked('dropdown', 'ws://a.test:1525')).toEqual(['上海站点2']);
    expect(marked('dropdown', 'ws://c.test:1522')).toEqual(['上海站点-3']);
    expect(marked('dropdown', 'ws://elsewhere.test:1522')).toEqual([]);
    // Simulation ignores typed addresses, and only a `dropdown` choice can mark an entry of the
    // list.
    expect(marked('address', 'ws://c.test:1522')).toEqual([]);
    expect(sites.getTradeSites('northCentre', 'no JSON').some((site) => site.isManulSelect)).toBe(false);
  });

  it('come from the content server and from what the user typed, in production', () => {
    const sites = new TradeSites({ environment: 'pro', hosts });
    const station = { NAME: '专线', HOST: 'wss://own.test', PORT: 443, PATH: '/x' };
    // Only the northern centre gets stations, so the southern one must keep its built-in list and
    // its default of automatic selection.
    sites.setCdnStationConfig({ stations: { northCentre: [station] }, autoPreferedSelect: false });
    const picked = JSON.stringify({ northCentre: { siteType: 'dropdown', server: 'wss://own.test:443/x' } });
    expect(sites.getTradeSites('northCentre', picked)).toEqual([{ ...station, isManulSelect: true }]);
    expect(names(sites.getTradeSites('southCentre'))).toEqual(['广州站点']);
    expect([sites.isAutoPreferredSelect('northCentre'), sites.isAutoPreferredSelect('southCentre')]).toEqual([
      false,
      true,
    ]);
    // Typed addresses win even over the station list set above. Port 81 is read from the text,
    // while `wss` without a port gets 443.
    const typed = JSON.stringify({ northCentre: { siteType: 'address', server: 'ws://10.0.0.1:81;wss://h.test/p' } });
    expect(sites.getTradeSites('northCentre', typed)).toEqual([
      { NAME: 'ws://10.0.0.1:81', HOST: 'ws://10.0.0.1', PORT: 81 },
      { NAME: 'wss://h.test/p', HOST: 'wss://h.test', PORT: 443, PATH: '/p' },
    ]);
  });

  // One entry without `HOST` and `PORT` discards the whole configuration, just as broken JSON
  // does. In the last row the absent southern list counts as empty and is accepted.
  it.each([
    ['no JSON', '{', ['上海站点2', '广州站点', '上海站点']],
    ['no sites', '{"northCentre":[{"NAME":"x"}]}', ['上海站点2', '广州站点', '上海站点']],
    ['sites', '{"northCentre":[{"NAME":"x","HOST":"ws://x.test","PORT":1}]}', ['x']],
  ])('are replaced by a test configuration that holds %s', (_name, testConfig, expected) => {
    expect(names(new TradeSites({ environment: 'pro', hosts, testConfig }).getTradeSites())).toEqual(expected);
  });

  it('tell where the login centre answers', () => {
    const hostsOf = (settings: TradeSiteSettings) => new TradeSites(settings).getLoginStationHosts('southCentre');
    expect(hostsOf({ environment: 'pro', hosts })).toEqual([{ center: 2, host: 'https://s1.test' }]);
    const site = { NAME: '练习', HOST: 'ws://127.0.0.1', PORT: 9000, LOGIN_URL: 'http://127.0.0.1:9001' };
    expect(hostsOf({ environment: 'practice', practice: { northCentre: [], southCentre: [site] } })).toEqual([
      { center: 2, host: 'http://127.0.0.1:9001' },
    ]);
  });
});

it('chooses the centre by the account', () => {
  const sites = new TradeSites({ environment: 'uat' });
  const choose = (account: string) => sites.chooseCentre(account, 'southCentre');
  // No centre is set at first, so the first change leads north, and the next ones alternate.
  expect(['8888', '8888', '8888'].map(choose)).toEqual(['northCentre', 'southCentre', 'northCentre']);
  // In turn: a first digit from 6 to 9 gives south, another digit north, twelve characters the
  // requested centre, and a letter north.
  expect(['6123456789', '1123456789', '112345678901', 'x9'].map(choose)).toEqual([
    'southCentre',
    'northCentre',
    'southCentre',
    'northCentre',
  ]);
  expect(sites.getCurrentCentre()).toBe('northCentre');
});
