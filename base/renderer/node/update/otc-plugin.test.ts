import { beforeEach, expect, it, vi } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import type { HttpAnswer, HttpClient } from '../../../core/node/http-client';
import { getOtcPluginUpdateInfo } from './otc-plugin';

beforeEach(() => void vi.spyOn(console, 'info').mockReturnValue());

const answers: Record<string, () => Promise<unknown>> = {
  good: async () => ({ errorCode: '0', data: { version: '2' } }),
  bad: async () => ({ errorCode: '12', errorMsg: '没有该插件' }),
  gone: () => Promise.reject(new Error('no route')),
  silent: () => new Promise(() => {}),
};
const http: Pick<HttpClient, 'get'> = {
  get: async (url) => ({ data: await answers[url.split('/')[0]!]!() }) as HttpAnswer,
};

it.each([
  ['gone,silent,good', { errcode: 0, data: { version: '2' } }],
  [
    'bad, gone,silent',
    {
      errcode: -1,
      errmsg: [
        '插件更新信息获取失败，接口域名：bad，失败原因：没有该插件',
        '插件更新信息获取失败，接口域名：gone，失败原因：no route',
        '插件更新信息获取失败，接口域名：silent，失败原因：请求超时',
      ].join('。'),
    },
  ],
  ['', { errcode: -1, errmsg: '未配置插件更新地址' }],
])('asks all of "%s" at once', async (ED_TRADE_UPDATE_ADDRESS, expected) => {
  const clock = new ManualClock();
  const asked = getOtcPluginUpdateInfo({ env: { ED_TRADE_UPDATE_ADDRESS }, isSimulation: false, http, clock });
  await clock.advanceAsync(10_000);
  expect(await asked).toMatchObject(expected);
});
