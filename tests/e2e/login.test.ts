import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { READING } from '../../base/core/common/presses';
import type { Bridge } from '../../shared/page/bridge';
import { type Practice, startPractice } from './firm';
import { type RunningTerminal, startTerminal, until } from './terminal';

declare const OB: Bridge;

let folder: string;
let practice: Practice;
let terminal: RunningTerminal;
let login: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'practice-'));
  practice = await startPractice({ folder, projects: 12, securities: 1200 });
  const { origin, sites } = practice;
  terminal = await startTerminal({ env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  login = await terminal.page('login');
  await login.getByText(/北方中心 \d+ms/).waitFor();
});
afterAll(async () => {
  await terminal?.stop();
  await practice?.stop();
  rmSync(folder, { recursive: true, force: true });
});

it('keys pressed in a dialog mean the dialog, and in a list the list', async () => {
  await login.getByRole('button', { name: '登录设置' }).click();
  const settings = login.getByRole('dialog', { name: '站点设置' });
  await settings.getByText('手动').click();
  const site = settings.getByLabel('北方中心站点', { exact: true });
  await site.fill('站点2');
  await login.keyboard.press('Enter');
  expect(await site.inputValue()).toBe('仿真站点2');
  await login.keyboard.press('ArrowDown');
  await login.keyboard.press('Escape');
  expect(await settings.isVisible()).toBe(true);
  await login.keyboard.press('Enter');
  await settings.waitFor({ state: 'detached' });
  // the form below would have complained
  expect(await login.getByRole('alert').count()).toBe(0);
  const stored = await login.evaluate(() => OB.config.get('LoginSiteSelect'));
  expect(stored).toMatchObject({ select: '1', shCenter: { NAME: '仿真站点2' } });
});

it('an account that lives in both centres is asked for one, and its password is told to nobody', async () => {
  const main = await terminal.page('main');
  const heard = main.evaluate(
    () =>
      new Promise<string>((resolve) => {
        OB.ipc.channel('unityLoginChannel').onMessage((message) => {
          const { action } = message as { action: string };
          if (action === 'DoLogin') resolve(JSON.stringify(message));
        });
        OB.ipc.channel('unityLoginChannel').postMessage({ action: 'LoginReady' });
      }),
  );
  await login.getByLabel('账户').fill('104000000001');
  await login.getByLabel('密码').fill('practice');
  await login.getByLabel('已阅读并同意').check();
  await login.getByLabel('密码').press('Enter');
  await login.getByRole('dialog', { name: 'ATP账户分区设置' }).waitFor();
  await login.keyboard.press('ArrowRight');
  // sooner it would be one too many of the login
  await login.waitForTimeout(READING);
  await login.keyboard.press('Enter');
  const message = await heard;
  expect(JSON.parse(message).param).toMatchObject({ requestCenterName: 'southCentre', StationMode: '1' });
  expect(message).not.toContain('practice');
  expect(terminal.log()).not.toMatch(/"practice"|:practice\b/);
});

it('whoever names nothing but test sites logs in there', async () => {
  const env = { TEST_TRADE_URL_CONFIG: JSON.stringify(practice.sites) };
  const other = await startTerminal({ env });
  try {
    const [window, main] = await Promise.all([other.page('login'), other.page('main')]);
    const finished = main.evaluate(
      () =>
        new Promise<unknown>((resolve) => {
          OB.ipc.channel('unityLoginChannel').onMessage((message) => {
            const { action, param } = message as { action: string; param: unknown };
            if (action === 'LoginError') resolve(param);
          });
          OB.config.onChange(({ key, value }) => key.endsWith('station_match_condition_100004') && resolve(value));
        }),
    );
    // not the simulation
    await window.getByRole('heading', { name: '专业投资版', exact: true }).waitFor();
    await window.getByLabel('账户').fill('100004');
    await window.getByLabel('密码').fill('practice');
    await window.getByLabel('密码').press('Enter');
    // what is missing has the focus
    const consent = window.getByLabel('已阅读并同意');
    await until('the agreement', () => consent.evaluate((box) => box === document.activeElement));
    await window.keyboard.press('Space');
    await window.keyboard.press('Enter');
    expect(await finished).toMatchObject({ orgid: '1001', menuidList: expect.arrayContaining([expect.any(String)]) });
    await window.waitForEvent('close');
  } finally {
    await other.stop();
  }
});

it('who was logged in with what the program was started with can log out, and stays so', async () => {
  const { origin, sites } = practice;
  const env = { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) };
  const other = await startTerminal({ env, args: ['--account=100004', '--password=practice'] });
  try {
    const [first, main] = await Promise.all([other.page('login'), other.page('main')]);
    await first.getByText('请您先阅读并同意').waitFor();
    await first.getByLabel('已阅读并同意').check();
    await first.getByRole('button', { name: '登录', exact: true }).click();
    await until('the end of the login window', () => first.isClosed(), 60_000);
    await main.evaluate(`import('@ob/renderer').then(({ host }) => {
      setTimeout(() => host.wayOut.leave({ closeSystem: false, isAgreed: true }, () => location.reload()));
    })`);
    const second = await other.page('login');
    // it would have begun by then
    await second.getByText(/北方中心 \d+ms/).waitFor();
    await second.waitForTimeout(500);
    expect(await second.getByLabel('密码').inputValue()).toBe('');
    expect(await second.getByRole('button', { name: '登录中' }).count()).toBe(0);
  } finally {
    await other.stop();
  }
});
