/*
 * Supplies TaskExport with its surroundings: task details and change events from the trade cache,
 * and a worker of its own that runs the live-export program. Settings go to the worker as Init,
 * data as ExportApiQuery. startTaskExport gives both to the plugin and lets taskExport know when
 * the worker is lost.
 */
import { host, startTaskWorkers } from '@ob/renderer';
import { Emitter, storeEvent, systemClock, toDisposable, WK_SUBTOPIC } from '@ob/trade';
import { tellTrouble } from '../../data/page/tell-trouble';
import { conditionLoads, tradeCacheStore } from '../../data/page/trade-data';
import { onWorkerFailReload } from '../../data/page/worker-failure';
import { type LiveExportInit, TASK_EXPORTS } from '../common/live-exports';
import { taskDetails } from '../common/task-details';
import { TaskExport } from '../common/task-export';

const { WKExportCommon, WKExportCVS } = WK_SUBTOPIC;
const workers = startTaskWorkers({ [TASK_EXPORTS]: { program: 'live-export', description: '策略单导出线程' } });

const saying = new Emitter<{ readonly text: string; readonly isError: boolean }>();
/** For the log of what is written. */
export const onTaskExportSays = saying.event;

/** What has become of tasks, for other systems. */
export const taskExport = new TaskExport({
  ...{ clock: systemClock, warn: tellTrouble },
  // Nothing is given until the condition orders are known and the cache has loaded, so a
  // half-filled list isn't taken for a whole one.
  details: () => (conditionLoads.isKnown && !tradeCacheStore.isLoading ? taskDetails(tradeCacheStore) : undefined),
  onChange(listener) {
    const { CalcConditionOrderChange, MatchChange } = storeEvent;
    const listening = [CalcConditionOrderChange, MatchChange].map((event) =>
      tradeCacheStore.on(event, () => listener()),
    );
    // Ends both listenings together; one left over would go on calling the listener.
    return toDisposable(() => {
      for (const one of listening) one.dispose();
    });
  },
  fundids: () => tradeCacheStore.getAsset().map(({ fundid }) => fundid),
  handOver(settings, exportFileCode) {
    // The fields for quotas and markets stay empty here, and files are merged whatever the user
    // has chosen for the other exports.
    const init: LiveExportInit = {
      ...{ ...settings, pbtradesettingctrl: {}, rows: 'records', secuidDatasAll: [], projectMarketMap: {} },
      asset: tradeCacheStore.getAsset().map(({ fundid, projectid }) => ({ fundid, projectid })),
      fileConfig: { exportFileMode: 'merge', exportFileCode },
    };
    return workers.ask(TASK_EXPORTS, WKExportCVS.Init, init);
  },
  send: (data) => workers.ask(TASK_EXPORTS, WKExportCommon.ExportApiQuery, data),
  log: (text, isError = false) => saying.fire({ text, isError }),
});

export function startTaskExport(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(taskExport);
  owned.add(workers);
  // A new worker hasn't had the Init, so taskExport must not go on as if its settings were still
  // known there.
  owned.add(workers.onLost(() => taskExport.forget()));
  owned.add(workers.onFailed((name) => onWorkerFailReload(undefined, { name })));
}
