import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { systemClock } from '../../base/core/common/clock';
import { bustle } from '../../practice/common/exchange/bustle';
import { randomOf } from '../../practice/common/random';
import { logInFirst, main, practice } from './logged-in';

// Other programs of the user's machine read the day from the terminal.

const USER = 100005;
const running = logInFirst(USER, { projects: 60 });

it('serves them at a port that the user chooses, also after the next login', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ host }) => {
    host.privateStorage.setItem('Settings:PBTrade:modeFileIdKey:FoMonitor_${USER}', 'speedMode');
    host.privateStorage.setItem('Settings:PBTrade:isInterfaceExportIdKey:ExportSetting_${USER}', true);
    return host.settingsSaved();
  })`);
  await running.restart();
  await main.getByTitle('系统设置').first().click();
  await main.getByRole('dialog').getByText('导出', { exact: true }).click();
  const another = createServer().listen(0, '127.0.0.1');
  await once(another, 'listening');
  const { port } = another.address() as AddressInfo;
  const apply = () => main.getByRole('button', { name: '应用' }).click();
  await main.getByLabel('接口端口').fill(String(port));
  await apply();
  await main.getByText('未提供数据：端口号被占用').waitFor();
  another.close();
  await apply();
  await main.getByText(`正在提供数据：127.0.0.1:${port}`).waitFor();

  await running.restart();
  await main.getByTitle('系统设置').first().click();
  await main.getByRole('dialog').getByText('导出', { exact: true }).click();
  await main.getByText(`正在提供数据：127.0.0.1:${port}`).waitFor();
  const program = new WebSocket(`ws://127.0.0.1:${port}`);
  await once(program, 'open');
  program.send(JSON.stringify({ id: 1, method: 'subscribe', topics: ['miniOrder'] }));
  expect(JSON.parse(String((await once(program, 'message'))[0]))).toEqual({ id: 1 });
  const trade = bustle(practice.exchange, {
    ...{ clock: systemClock, random: randomOf(1), projects: [1001], perSecond: 20 },
  });
  const [told] = await once(program, 'message');
  trade.dispose();
  program.close();
  const { topic, rows } = JSON.parse(String(told));
  expect([topic, rows[0].projectid]).toEqual(['miniOrder', 1001]);
});
