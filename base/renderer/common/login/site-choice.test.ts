/*
 * Checks the rules for choosing a site: which typed addresses are refused and with what words,
 * which site is preselected, and what a manual choice hands on. The three sites differ only in
 * name and port, so an expected name tells which one was picked.
 */
import { expect, it } from 'vitest';
import { addressFault, currentSelect, manualChoice, siteOption } from './site-choice';

const sites = [1, 2, 3].map((PORT) => siteOption({ NAME: `站点${PORT}`, HOST: 'ws://a.test', PORT, PATH: '/x' }));
const options = { northCentre: sites, southCentre: [] };

it.each([
  [' ; ', '未输入站点地址'],
  ['10.1.2.3:80', 'IP地址格式不合法，需以ws://或wss://开头'],
  ['ws://10.1.2.3', 'IP地址端口需以:作为分隔符'],
  ['ws://10.1.2.3-80', 'IP地址端口需以:作为分隔符'],
  ['ws://10.1.2.3:80,ws://10.1.2.4:80', '多IP地址需以;作为分隔符'],
  ['ws://10.1.2.3:0', '端口号需在此区间内：0<端口号<=65535'],
  ['ws://10.1.2.3:65536', '端口号需在此区间内：0<端口号<=65535'],
  ['ws://10.1.2.3:http', '端口号需在此区间内：0<端口号<=65535'],
  ['ws://10.1.2.3:65535; wss://10.1.2.4:1/path', ''],
  ['wss://site.test', ''],
])('judges the address %j', (text, fault) => expect(addressFault(text)).toBe(fault));

it('keeps the chosen site as long as it is offered', () => {
  const stored = { select: '1', shCenter: { value: 'ws://a.test:2/x' } };
  expect(currentSelect(stored, options, false).shCenter?.NAME).toBe('站点2');
  expect(currentSelect({ shCenter: { value: 'gone' } }, options, false).shCenter?.NAME).toBe('站点1');
  // With nothing stored the last argument decides: false gives the last site, true the first.
  expect(currentSelect(null, options, false).shCenter?.NAME).toBe('站点3');
  expect(currentSelect(null, options, true).shCenter?.NAME).toBe('站点1');
});

it('carries a choice only when the user makes one', () => {
  const select = currentSelect({ szSiteType: 'address', szAddress: ' ws://b:1;;ws://b:1; ws://c:2' }, options, true);
  expect(manualChoice(select)).toBeNull();
  expect(manualChoice({ ...select, select: '1' })).toEqual({
    northCentre: { siteType: 'dropdown', server: 'ws://a.test:1/x', name: '站点1' },
    southCentre: { siteType: 'address', server: 'ws://b:1;ws://c:2' },
  });
});
