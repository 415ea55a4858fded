import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { CoProgressStatus, processLog, type TradeRow, toDisposable } from '@ob/trade';
import { vi } from 'vitest';
import { type LoginRequest, openLoginWindowChannel } from '../../../../base/backend/common/login-channel';
import { encryptLoginSecret } from '../../../../base/backend/node/login-cipher';
import { IPC_EVENTS } from '../../../../base/core/common/ipc-events';
import { randomOf } from '../../../../practice/common/random';
import { PRACTICE_PASSWORD } from '../../../../practice/common/seed-users';
import { ConfigMirror } from '../../../../shared/common/mirror';
import { createClient } from '../../../../shared/common/procedure-client';
import { staleRecords } from './desk.testing';
import { loadLibraries, openDom } from './dom.testing';
import { openReader } from './eye.testing';
import { type Hand, openHand } from './hand.testing';
import { GATEWAY, startPrograms } from './programs.testing';
import { openViews } from './views.testing';
import { simulate, type World } from './world.testing';

// The trading window itself, with all of its pages, in a document of this process.

/** The terminal's build lists its plugins. */
const pluginsOf = (names: readonly string[]) =>
  Object.fromEntries(names.map((name) => [name, { js: join(import.meta.dirname, `../../../${name}/page/index.tsx`) }]));
const plugins = { traders: pluginsOf(['PBTrade']), office: pluginsOf(['QXPBAdmin', 'OpManager']) };
/** The terminal doesn't wait longer for what its pages have to put away. */
const SAVING = 1000;
const { deleted: DELETED } = CoProgressStatus;
/** For one step of a login. */
const PATIENCE = 60_000;

export interface TradingWindow {
  readonly hand: Hand;
  /** What has gone wrong since it was asked last: what reached the firm and its user can't have read, and errors of his page. */
  faults(): string[];
  /** What messages have said, the latest last. */
  readonly told: readonly string[];
  /** Writes these files, and chooses them when he is asked next. A table is a text that is called a spreadsheet. */
  choose(files: Readonly<Record<string, string | Uint8Array>>): void;
  /** The same with a folder that is there. */
  chooseFolder(path: string): void;
  /** Opens a menu as the tabs call it. */
  openMenu(name: string): Promise<void>;
  /** What its records say of these accounts, and isn't so. All has gone well for minutes. */
  stale(accounts: readonly number[]): Promise<readonly string[]>;
  /** The user comes back to a new page. `isSudden`: the old one has died, and could keep nothing. */
  reload(isSudden?: boolean): Promise<void>;
  /** The pages in its views begin anew, and it goes on. */
  reloadViews(): void;
  close(): Promise<void>;
}

/**
 * Days in such a window. Each takes longer than others: `npm test` has one, and the first waits until all modules are compiled. One
 * that outlasts its patience would meet the next one in their document.
 */
export const simulatePages = (name: string, live: (world: World) => Promise<readonly string[]>): void =>
  simulate(name, live, { securities: 1200, days: 1, patience: 10 * 60_000 });

/** All goes well again for so long, and then he closes his window. Gives what is wrong by then. */
export async function closeWhenCalm(
  world: World,
  window: TradingWindow,
  accounts: readonly number[],
  calm = 3 * 60_000,
): Promise<readonly string[]> {
  await world.recover(calm);
  const faults = [...(await window.stale(accounts)), ...window.faults()];
  await window.close();
  return faults;
}

/** One at a time: its document is this process's. */
export async function openWindow(
  world: World,
  account = '100001',
  isBackOffice = false,
  /** Other plugins beside those of its desk. */
  beside: readonly string[] = [],
): Promise<TradingWindow> {
  const folder = mkdtempSync(join(tmpdir(), 'window-'));
  const found: string[] = [];
  let chosen: readonly string[] = [];
  const open = () => {
    const choose = () => {
      const paths = chosen;
      chosen = [];
      return paths;
    };
    return openPage(world, folder, account, choose, isBackOffice, beside);
  };
  let page = await open();
  const reader = openReader(world, Number(account));
  const hand = openHand(world);
  return {
    ...{ hand, told: reader.told },
    choose(files) {
      chosen = Object.entries(files).map(([name, text]) => {
        writeFileSync(join(folder, name), text);
        return join(folder, name);
      });
    },
    chooseFolder(path) {
      chosen = [path];
    },
    faults: () => [...found.splice(0), ...reader.faults()],
    async openMenu(name) {
      const tab = () =>
        [...document.querySelectorAll('.menu-tabs [role=tab]')].find((one) => one.textContent?.startsWith(name));
      await hand.click(tab());
      await world.pass(200);
      // some pages may hide all menus
      if (!tab() || tab()?.ariaSelected === 'true') return;
      // a machine that has just woken takes no clicks
      await world.pass(1500);
      await hand.click(tab());
      await world.pass(200);
    },
    async stale(accounts) {
      const { tradeCacheStore: cache } = await import('../../data/page/trade-data');
      const { recordLoads } = await import('@ob/renderer');
      const conditions = (rows: Iterable<TradeRow>) =>
        [...rows]
          .filter((one) => accounts.includes(Number(one['projectid'])) && one['strategy_status'] !== DELETED)
          .map((one) => `${one['strategy_sno']}: ${one['strategy_status']}`)
          .sort()
          .join();
      const look = () => {
        const found = staleRecords(world, { cache, records: { loads: recordLoads! } }, Number(account), accounts);
        const there = conditions(world.firm.practice.conditions.of(new Set(accounts)));
        const shown = conditions(cache.getConditionOrder().values());
        return there === shown ? found : [...found, `the firm has the condition orders ${there}, and he sees ${shown}`];
      };
      // something may have been filled just now
      if (look().length) await world.pass(2000);
      return look();
    },
    async reload(isSudden = false) {
      found.push(...reader.faults());
      await page.close(isSudden);
      page = await open();
      reader.open();
    },
    reloadViews: () => page.reloadViews(),
    async close() {
      await page.close(false);
      reader.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

async function openPage(
  world: World,
  folder: string,
  account: string,
  chosen: () => readonly string[],
  isBackOffice: boolean,
  beside: readonly string[],
) {
  const { clock, firm, pass, tell } = world;
  // a page begins with modules that remember nothing
  vi.resetModules();
  const programs = await startPrograms(world, folder, chosen, isBackOffice);
  const { page: ipc, env, appPaths, startWorker } = programs;
  const dom = openDom(clock, randomOf(world.between(1, 1e9)));
  await loadLibraries();

  const saves: (() => void | Promise<void>)[] = [];
  const logger = { ...processLog, onTrace: () => toDisposable(() => {}) };
  const { request } = IPC_EVENTS;
  const [id, receiver] = [ipc.id, 3];
  const OB = {
    ...{ ipc, place: { windowId: 1 }, appPaths, env, runEnvId: 'main', logger, getLogger: () => logger, startWorker },
    config: new ConfigMirror(ipc, { rev: 0, data: {} }),
    is: { mainRenderer: true, obPlugin: false },
    shell: { openExternal() {}, openPath() {} },
    clipboard: { readText: async () => '', writeText: async () => {} },
    getCtxIds: async () => ({
      ...{ winId: 1, webContentsId: id, contentsId: id, mainWinContentsId: id },
      ...{ receiveWinContentsId: receiver, gatewayWinContentsId: GATEWAY },
    }),
    onQuit: (save: () => void | Promise<void>) => void saves.push(save),
  };
  const client = createClient(ipc, request.port, clock, { db: request.tables });
  const manifest = { ...(isBackOffice ? plugins.office : plugins.traders), ...pluginsOf(beside) };
  const fetch = async () => ({ json: async () => manifest });
  Object.assign(globalThis, { OB, client, logger, fetch, plugins: {} });
  const views = openViews(clock, programs, OB);
  await import('../../../../base/renderer/page/main/start');

  const login = openLoginWindowChannel(programs.login);
  const [password, mac, hdd] = [PRACTICE_PASSWORD, '02-00', 'disk'].map((text) =>
    encryptLoginSecret(text, firm.practice.loginKey),
  ) as [string, string, string];
  const param: LoginRequest = {
    ...{ userId: account, password, mac, hdd, site: null, requestCenterName: 'northCentre' as never },
    ...{ lightMode: 0, StationMode: '0', isAcceptProtocol: true, isAutoLogin: false, forceLogin: true },
  };
  let told = '';
  login.onMessage((message) => {
    if (message.action === 'LoginError') tell(`no login: ${message.param}`);
    if (/LoginError|LoadingFinished/.test(message.action)) told = message.action;
  });
  while (told !== 'LoadingFinished') {
    told = '';
    login.post({ action: 'DoLogin', param });
    for (let left = PATIENCE; !told && left > 0; left -= 100) await pass(100);
    if (told !== 'LoadingFinished') await pass(1000);
  }
  // its first page comes
  await pass(1000);

  return {
    reloadViews: () => views.reload(),
    async close(isSudden: boolean) {
      let isSaved = isSudden;
      if (!isSudden)
        void Promise.allSettled(saves.map(async (save) => save())).then(() => {
          isSaved = true;
        });
      for (let left = SAVING; !isSaved && left > 0; left -= 50) await pass(50);
      views.dispose();
      await programs.stop();
      // what this has changed is drawn while there is a page
      await pass(0);
      dom.dispose();
    },
  };
}
