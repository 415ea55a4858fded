import { type Clock, PUSH_CHANNELS, sleep } from '@ob/trade';
import { CheckConnectorSubStatus } from '../../../../base/backend/common/connector-sub';
import type { Practice } from '../../../../practice/node/practice';
import { openTestWindow, type TestWindowParts } from '../../../../practice/node/test-window';
import { AgentLine } from '../common/agent-line';
import { CalcFlow } from '../common/calc-flow';
import type { TradeCacheStore } from '../common/trade-cache-store';
import type { PushedRows } from '../common/trade-records';

const quiet = () => {};
const UNTOLD_CHECK = 5000;

/**
 * The line of a trading page that has just begun, and whose user has logged in: whatever happens to it, the day's records come,
 * and nothing stays missing. `load` begins that.
 */
export async function openPageLine(
  practice: Practice,
  folder: string,
  account: string,
  clock: Clock,
  parts: TestWindowParts = {},
) {
  const page = await openTestWindow(practice, folder, { ...parts, clock });
  const { api, messages, pool, user } = page.backend;
  pool.initConnection(account, null);
  const isReady = () => page.toldLogin.some((told) => Object(told).action === 'PreLoginCheck');
  while (!isReady()) await sleep(clock, 50);
  await page.logIn(account);
  const disposables: { dispose(): void }[] = [page];
  return {
    ...{ api, user, messages },
    load(cache: TradeCacheStore) {
      const calcFlow = new CalcFlow({ clock, cache, instructionProjects: {}, mustRestart: quiet });
      cache.feed(calcFlow);
      const loads = new CheckConnectorSubStatus({ clock, api, messages, showMessage: quiet, onSubscribed: quiet });
      loads.onRecordsChange((state) => cache.setRecordsState(state));
      const { untold } = cache;
      loads.onTold((at) => untold.completeUntil(at, loads.isWhole, (projectid) => !cache.hasCome(String(projectid))));
      const agent = page.ipc.channel(PUSH_CHANNELS.agent);
      agent.onMessage((message) => Object(message).type === 'LOAD_AGAIN' && void loads.load());
      const line = new AgentLine({
        channel: agent,
        session: () => ({
          ...{ startTime: 0, login: {}, isT0User: false, isSimpleTradeUser: false, assetCount: 5, isLoaded: false },
          ...{ checkInterval: 1, longestSilence: 1 },
        }),
        securities: () => [],
        reloading: () => ({}),
        loadMissing: (reportsno) => void loads.loadMissing({ reportsno }),
        ...{ validInterval: quiet, report: quiet },
      });
      messages.addDataHandler('FINAL', (message) => {
        if (Array.isArray(Object(message).data)) cache.receive(message as PushedRows);
      });
      loads.login({ miniMode: 0, lightMode: 0 });
      line.ready();
      calcFlow.runInstrCalcInterval();
      const checking = clock.every(UNTOLD_CHECK, () => untold.wantsCheck(clock.passed()) && line.checkNumbers());
      disposables.unshift(calcFlow, loads, line, checking);
    },
    close() {
      for (const one of disposables.splice(0)) one.dispose();
    },
  };
}
