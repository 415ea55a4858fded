/*
 * Feeds hand-made click targets and page addresses to the click log and checks the lines and page
 * names that come out.
 */
import { expect, test, vi } from 'vitest';
import { processLog } from '../common/process-log';
import { type ClickTarget, logButtonClick, pageNameOf } from './click-log';

const target = (tagName: string, parent: string, area = '', textContent = ' 下单 '): ClickTarget => ({
  tagName,
  textContent,
  parentElement: { tagName: parent },
  closest: (selector: string) => (selector === `.${area}` ? ({} as Element) : null),
});

test('logs where a button was pressed, and nothing else', () => {
  const log = vi.spyOn(processLog, 'info').mockImplementation(() => {});
  const place = { pluginId: 'PBTrade', menu: '指令', thirdMenu: '' };
  logButtonClick(target('BUTTON', 'DIV', 'Popup'), place);
  logButtonClick(target('SPAN', 'BUTTON'), { pageUrl: 'ob://t0/index.html#/T0GirdTrade/list' });
  // Neither this span outside a button nor the next button with blank text gives a line.
  logButtonClick(target('SPAN', 'DIV'), place);
  logButtonClick(target('BUTTON', 'DIV', '', ' '), place);
  const lines = log.mock.calls.map(([line]) => line);
  log.mockRestore();
  expect(lines).toEqual(['[btnclick] PBTrade-指令-Popup-下单', '[btnclick][ob-plugins] 网格交易-下单']);
});

// The same route "/t0" has two names, depending on the host; a route without a name of its own
// yields its first segment, as "/other/x" gives "other".
test.each([
  ['ob://t0MultiTrade/index.html#/t0', '多券T0'],
  ['ob://t0/index.html#/t0?x=1', '策略T0'],
  ['ob://ETFArbitrage/index.html', 'ETF自助套利'],
  ['ob://t0/index.html#/other/x', 'other'],
])('the page at %s is %s', (url, name) => {
  expect(pageNameOf(url)).toBe(name);
});
