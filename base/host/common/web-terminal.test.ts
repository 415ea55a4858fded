/*
 * Runs `WebTerminal` on tables of environment variables, first for the address, then for the query
 * a page gets.
 */
import { expect, test } from 'vitest';
import { SYS_PARAMS } from '../../core/common/vocabulary/sys-params';
import { WebTerminal } from './web-terminal';

type Env = Record<string, string>;
const open = (env: Env, params: Record<number, string> = {}, uid?: number) =>
  new WebTerminal({ env, sysParam: (id) => params[id], tradeLoginId: () => uid });
const firm = { [SYS_PARAMS.FUND_PRODUCTS_IFRAME_SRC]: ' https://web.example/ombrel/$VERSION?nosensor=1#/a ' };

// `v5.12.3-beta` gives 5.12.3, and query and hash are dropped. `web.example/x?a=1` doesn't parse
// as a URL, so it stays whole and gains a slash.
test.each<[Env, string]>([
  [{ CONTENT_VERSION: 'v5.12.3-beta' }, 'https://web.example/ombrel/5.12.3/'],
  [{ NOVRA_OB_WEB_URL: 'http://localhost:3000/web/?a=1' }, 'http://localhost:3000/web/'],
  [{ NOVRA_OB_WEB_URL: 'web.example/x?a=1' }, 'web.example/x?a=1/'],
  [{ NOVRA_OB_WEB_URL: '' }, ''],
])('%j is at %s', (env, url) => {
  expect(open(env, firm).baseUrl()).toBe(url);
});

const files = { NOVRA_FILE_SERVICE_URL_HTTPS: 'https://files' };
// `nosensor=1` comes from the firm's address, so the last row, which names another, lacks it.
// There account 8 wins over login id 7, and the local address leaves out the slash.
test.each<[string, Env, number | undefined, string]>([
  ['FundProducts', {}, undefined, ''],
  ['FundProducts', { GET_TRADE_URL: '' }, 7, ''],
  ['FundProducts', { ...files, CONTENT_VERSION: '5.1.2' }, 7, '/?nosensor=1&NOVRA_TRADE_ACCOUNT=7&ver=5.1.2'],
  ['ManagementCenter', files, 7, '/?nosensor=1&NOVRA_TRADE_ACCOUNT=7&NOVRA_FILE_SERVICE_URL_HTTPS=https://files'],
  [
    'FundProducts',
    { NOVRA_OB_WEB_URL: 'http://127.0.0.1:3000', GET_TRADE_URL: 'ws://a', NOVRA_TRADE_ACCOUNT: '8' },
    7,
    '?GET_TRADE_URL=ws://a&NOVRA_TRADE_ACCOUNT=8',
  ],
])('%s is told who comes: %j, %s', (page, env, uid, query) => {
  expect(open(env, firm, uid).query(page)).toBe(query);
});
