/*
 * Opens a test window against the practice firm, connects and logs in, and wires up what asks for
 * the day's records and notices gaps in them. `openTerminal` returns before any records are
 * requested, so that the caller can first attach a listener such as `keepRecords` and then call
 * `load`. Both `load` and `whenCurrent` settle once the records are current.
 */
import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { systemClock } from '@ob/trade';
import { CheckConnectorSubStatus } from '../../../../base/backend/common/connector-sub';
import { PUSH_CHANNELS } from '../../../../base/backend/common/envelope';
import { installProcessLog } from '../../../../base/core/common/process-log';
import type { Practice } from '../../../../practice/node/practice';
import { openTestWindow, type TestWindowParts } from '../../../../practice/node/test-window';
import { AgentLine } from '../../data/common/agent-line';
import { type BaseInfo, TradeCacheStore } from '../../data/common/trade-cache-store';
import type { PushedRows } from '../../data/common/trade-records';

// The trading window's whole way to the firm in a program that a test can kill. Nobody sees it.

export interface FirmTask {
  /**
   * `openTerminal` casts this to a whole `Practice`, which the compiler then can't check. Whatever
   * else `openTestWindow` comes to need of it has to be added here.
   */
  readonly practice: Pick<Practice, 'origin' | 'sites' | 'loginKey'>;
  readonly folder: string;
  readonly account: string;
}

const quiet = () => {};
installProcessLog({ error: console.error, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });

/** Logged in. `load` asks for the day's records, once somebody listens for them. */
export async function openTerminal(task: FirmTask, miniMode: 0 | 1 = 0, parts: TestWindowParts = {}) {
  // A new folder for each start, so that a terminal started after a kill doesn't share the
  // window's files with the one before.
  const folder = mkdtempSync(join(task.folder, 'terminal-'));
  const page = await openTestWindow(task.practice as Practice, folder, parts);
  const { api, messages, pool, pushSides, user } = page.backend;
  // Listens before the connection is begun, so that the change to answering can't be missed.
  // Changes to off are passed over, and later ones to on do nothing, as a promise settles once.
  const isThere = new Promise<void>((resolve) => void pushSides.onAnsweringChange((isOn) => isOn && resolve()));
  pool.initConnection(task.account, null);
  await isThere;
  await page.logIn(task.account);

  const modes = { miniMode, lightMode: 0 } as const;
  const host = {
    clock: systemClock,
    api,
    messages,
    showMessage: console.error,
    onSubscribed: quiet,
    isOwn: () => true,
  };
  const records = new CheckConnectorSubStatus(host);
  pushSides.onAnsweringChange((isAnswering) => records.lineChanged(isAnswering));
  const line = new AgentLine({
    channel: page.ipc.channel(PUSH_CHANNELS.agent),
    // A function, so that `isLoaded` and the login are read when the session is asked for and not
    // fixed at this point.
    session: () => ({
      ...{ startTime: 1, login: user.PB_GPARAMS, isT0User: false, isSimpleTradeUser: false, assetCount: 12 },
      ...{ isLoaded: records.records === 'complete', checkInterval: 1, longestSilence: 5 },
    }),
    ...{ securities: (): never[] => [], reloading: () => ({}), validInterval: quiet, report: quiet },
    // Closes the circle: a gap that the agent line finds is loaded by the same `records` that did
    // the first load.
    loadMissing: (reportsno) => void records.loadMissing({ reportsno, miniMode }),
  });
  // Settles at once when the records are current, otherwise at the next time they become so. The
  // listener removes itself, so repeated calls leave none behind.
  const whenCurrent = () =>
    new Promise<void>((resolve) => {
      if (records.isCurrent) return resolve();
      const listening = records.onCurrent(() => {
        listening.dispose();
        resolve();
      });
    });
  const load = () => {
    line.ready();
    records.login(modes);
    return whenCurrent();
  };
  return { page, load, whenCurrent };
}

/** The trading window's records, as they are pushed from now on. */
export function keepRecords({ messages }: Awaited<ReturnType<typeof openTestWindow>>['backend']): TradeCacheStore {
  // Only a few parts of `BaseInfo` are given, mostly as functions that do nothing; the cast hides
  // the rest. A cache that uses more of it needs more here.
  const cache = new TradeCacheStore({
    ...{ data: { asset: [], fund: [], hkExchangeRate: [] }, stockOption: { get: quiet }, futures: quiet, stock: quiet },
    ...{ getStockInfo: quiet, bond: quiet, isContinuousAuction: () => true, isOn: () => true },
  } as unknown as BaseInfo);
  messages.addDataHandler(messages.dataType.FINAL, (message) => {
    // `Object` turns null or undefined into an empty object, so a message without a list of rows
    // is dropped instead of throwing.
    if (Array.isArray(Object(message).data)) cache.receive(message as PushedRows);
  });
  return cache;
}
