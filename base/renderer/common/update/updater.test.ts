import { expect, it, vi } from 'vitest';
import { settle } from '../../../../shared/common/bus.testing';
import type { ToLoginWindow } from '../../../backend/common/login-channel';
import type { LoginServices } from '../login/login-services';
import { storageKeys } from '../login/storage';
import { Updater } from './updater';

const running = { containerVersion: '1', contentVersion: '1', platform: 'linux', arch: 'x64' };
const content = { version: '2', urls: ['http://a/2.zip'], md5: 'aa', size: 100, mustUpdate: false };
type Told = { loaded: number; total: number } | { path: string } | { fault: string };

function open(stored: Record<string, unknown> = {}, isAutoLogin = true) {
  const settings = new Map(Object.entries(stored));
  const steps: unknown[] = [];
  const state = { isMultiOpen: false, outcome: { kind: 'restart', fault: '' } };
  let say: (message: ToLoginWindow) => void = () => {};
  let tell: (told: Told) => void = () => {};
  const services = {
    protect: { query: async (text: string) => `hidden ${text}` },
    update: {
      load: {
        subscribe(_info: unknown, { onData }: { onData(told: Told): void }) {
          steps.push('load');
          tell = onData;
          return { dispose: () => void steps.push('end') };
        },
      },
      install: { mutate: async () => state.outcome },
    },
  } as unknown as Pick<LoginServices, 'update' | 'protect'>;
  const updater = new Updater({
    ...{ services, running, isAutoLogin: () => isAutoLogin, isMultiOpen: async () => state.isMultiOpen },
    channel: {
      post: ({ action }) => void steps.push(action),
      onMessage(listener) {
        say = listener;
        return { dispose() {} };
      },
    },
    config: { get: (key) => settings.get(key), set: (key, value) => void settings.set(key, value) },
    restart: () => void steps.push('restart'),
    report() {},
    openExternal: (url) => void steps.push(url),
  });
  return {
    ...{ updater, steps, settings, state },
    async offer(updateInfos: unknown) {
      say({ action: 'SetUpdateInfo', param: { updateInfos, userId: '100001', password: '<p>' } });
      await settle();
    },
    async tell(told: Told) {
      tell(told);
      await settle();
    },
  };
}

it('asks before it begins, and leaves the login to the next start', async () => {
  const { updater, steps, settings, offer, tell } = open();
  await offer({ content });
  expect([updater.stage, steps]).toEqual(['asked', []]);
  await updater.start();
  await tell({ loaded: 5, total: 100 });
  expect(updater).toMatchObject({ stage: 'loading', progress: { loaded: 5, total: 100 } });
  await tell({ path: '/update' });
  expect(steps).toEqual(['load', 'end', 'restart']);
  expect(settings.get(storageKeys.autoLogin)).toEqual({ isUpdate: true, account: '100001', password: 'hidden <p>' });
});

it('lets the login go on where nothing is newer, or the user wants to wait', async () => {
  const { updater, steps, settings, offer } = open({}, false);
  await offer({ content: { ...content, version: '1' } });
  expect(steps).toEqual(['SetUpdateInfo']);
  await offer({ content });
  updater.skip();
  expect([steps.length, updater.info]).toEqual([2, undefined]);
  expect(settings.size).toBe(0);
});

it('begins by itself with what is forced, but never twice with the same', async () => {
  const forced = { content: { ...content, mustUpdate: true } };
  const first = open();
  await first.offer(forced);
  expect([first.updater.canSkip, first.steps]).toEqual([false, ['load']]);
  await first.tell({ path: '/update' });
  const next = open(Object.fromEntries(first.settings));
  await next.offer(forced);
  expect([next.updater.canSkip, next.updater.wasTried, next.steps]).toEqual([true, true, []]);
  // a corrected package is another one
  await next.offer({ content: { ...forced.content, md5: 'bb' } });
  expect(next.steps).toEqual(['load']);
});

it('tells what went wrong, and tries again when asked', async () => {
  const { updater, steps, state, offer, tell } = open();
  state.isMultiOpen = true;
  await offer({ content });
  await updater.start();
  expect([updater.stage, steps]).toEqual(['failed', []]);
  expect(updater.fault).toMatch(/其他Ombrel终端正在运行/);
  state.isMultiOpen = false;
  await updater.start();
  await tell({ fault: '下载未完成' });
  expect(updater).toMatchObject({ stage: 'failed', fault: '下载未完成' });
  await updater.start();
  updater.stop();
  expect([updater.stage, steps]).toEqual(['asked', ['load', 'end', 'load', 'end']]);
});

it('nobody goes on with the login while the new program takes the place of the old one', async () => {
  const { updater, steps, state, offer, tell } = open({}, false);
  let finish = (_outcome: typeof state.outcome) => {};
  state.outcome = new Promise((resolve) => {
    finish = resolve;
  }) as never;
  await offer({ container: { version: '2', urls: { x64: 'http://a/setup.zip' } } });
  await updater.start();
  await tell({ path: '/downloads/setup.zip' });
  updater.stop();
  updater.skip();
  expect([updater.stage, steps]).toEqual(['preparing', ['load', 'end']]);
  finish({ kind: 'restart', fault: '' });
  await settle();
  expect(steps).toEqual(['load', 'end', 'restart']);
});

it('says where an installer lies that it may not start', async () => {
  const { updater, steps, state, offer, tell } = open();
  state.outcome = { kind: 'shown', fault: '安装包没有校验信息' };
  await offer({ container: { version: '2', urls: { x64: 'http://a/setup.run' } }, content });
  await updater.start();
  await tell({ path: '/downloads/setup.run' });
  expect(updater).toMatchObject({ stage: 'shown', fault: '安装包没有校验信息', path: '/downloads/setup.run' });
  updater.manualUpdate();
  expect(steps).toEqual(['load', 'end', 'http://a/setup.run']);
  vi.restoreAllMocks();
});
