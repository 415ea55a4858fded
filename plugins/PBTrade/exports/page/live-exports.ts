import { CacheStore, host, startTaskWorkers, User } from '@ob/renderer';
import {
  Emitter,
  fileModeType,
  marketType,
  raceTimeout,
  StockBlock,
  SYS_PARAMS,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  WK_SUBTOPIC,
} from '@ob/trade';
import { reaction } from 'mobx';
import { newIssues, tradeCacheStore } from '../../data/page/trade-data';
import { onWorkerFailReload } from '../../data/page/worker-failure';
import { fileConfig } from '../../files/page/file-settings';
import { feedTopics } from '../common/export-kinds';
import {
  type ExportSettings,
  type ExportTrouble,
  LIVE_EXPORTS,
  type LiveExportAnswer,
  type LiveExportInit,
  type QueriedData,
  THREAD_ENDED,
} from '../common/live-exports';

// The window's end of the thread that keeps the export files.

const { WKExportCommon, WKExportCVS } = WK_SUBTOPIC;
const AGAIN = 5000;
const ISSUES_WITHIN = 5000;

/** The firm sends rows as files have them to who orders by files in speed mode. */
const rows = () => (tradeCacheStore.getFileTradeMode() === fileModeType.speedMode ? 'mini' : 'records');

const workers = startTaskWorkers({
  [LIVE_EXPORTS]: { program: 'live-export', description: '文件导出线程', topics: () => feedTopics(rows()) },
});

const troubles = new Emitter<string>();
/** What keeps files from being written; "" when it is over. */
export const onExportTrouble = troubles.event;

let last: ExportSettings | undefined;
/** Accounts, and today's issues with their quotas, as the thread knows them. */
let known = { accounts: '', issues: '' };
let asking: Promise<unknown> | undefined;

/** Settles with what runs from now on, and for a full export when it is written. Nothing when the thread ended before. */
export async function handOverExports(settings: ExportSettings): Promise<LiveExportAnswer | undefined> {
  const isFirst = !last;
  last = { ...settings, exportConfig: { ...settings.exportConfig, isFullExport: false } };
  known.accounts = accountsIn(initOf(settings));
  // what comes later is handed over then; who asks meanwhile goes on behind this one
  if (!newIssues.today || asking) await issuesAsked();
  if (isFirst) follow();
  const init = initOf(settings);
  known = { accounts: accountsIn(init), issues: issuesIn(init) };
  return workers.ask<LiveExportAnswer>(LIVE_EXPORTS, WKExportCVS.Init, init);
}

function issuesAsked(): Promise<unknown> {
  asking ??= raceTimeout(newIssues.renew(), ISSUES_WITHIN, undefined).finally(() => {
    asking = undefined;
  });
  return asking;
}

/** Why the file wasn't written, or "". */
export async function sendQueried(data: QueriedData): Promise<string> {
  const answer = await workers.ask<LiveExportAnswer>(LIVE_EXPORTS, WKExportCommon.ExportApiQuery, data);
  return answer ? answer.errmsg : THREAD_ENDED;
}

/** A new day has other issues, and a thread that has ended knows nothing any more. */
function follow(): void {
  const again = async () => {
    const answer = last && (await handOverExports(last));
    troubles.fire(answer ? answer.errmsg : `${THREAD_ENDED}，正在重新启动`);
  };
  // they are asked for anew by each page that shows them; files begin anew only when they have changed
  const changed = () => {
    if (!last) return;
    const now = initOf(last);
    const hasOtherIssues = newIssues.today !== undefined && issuesIn(now) !== known.issues;
    if (hasOtherIssues || accountsIn(now) !== known.accounts) void again();
  };
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(workers);
  owned.add(workers.on<ExportTrouble>(WKExportCVS.ErrorMsg, ({ errmsg }) => troubles.fire(errmsg)));
  owned.add(workers.onLost(() => void systemClock.after(AGAIN, () => void again())));
  owned.add(workers.onFailed((name) => onWorkerFailReload(undefined, { name })));
  owned.add({ dispose: reaction(() => newIssues.today, changed) });
  owned.add(tradeCacheStore.on(storeEvent.StkholderChange, changed));
  owned.add(tradeCacheStore.on(storeEvent.AssetChange, changed));
}

const accountsIn = ({ asset }: LiveExportInit) => JSON.stringify(asset);
const issuesIn = ({ ipoInfo, secuidDatasAll, projectMarketMap }: LiveExportInit) =>
  JSON.stringify([ipoInfo, secuidDatasAll, projectMarketMap]);

function initOf(settings: ExportSettings): LiveExportInit {
  const accounts = tradeCacheStore.getAsset();
  const isStar = ({ market, stkcode, stkblock }: TradeRow) =>
    tradeCacheStore.stock(textOf(market), textOf(stkcode))?.isSTI() ?? textOf(stkblock) === StockBlock.STI;
  const logged = textOf(CacheStore.sysParamValue(SYS_PARAMS.FILE_EXPORT_WRITE_ORDER_LOG_ORGID));
  const markets: Record<string, string[]> = {};
  for (const { projectid, market } of tradeCacheStore.getStkholder()) {
    markets[textOf(projectid)] = [...(markets[textOf(projectid)] ?? []), textOf(market)];
  }
  return {
    ...settings,
    pbtradesettingctrl: host.prefs.getPref('pbtradesettingctrl'),
    rows: rows(),
    asset: accounts.map(({ fundid, projectid, busiflag, creditflag }) => ({ fundid, projectid, busiflag, creditflag })),
    fileConfig: fileConfig(),
    ipoInfo: newIssues.today?.map((issue) => ({ ...issue, isStar: isStar(issue) })),
    secuidDatasAll: accounts.flatMap(({ projectid }) => [
      { projectid, market: marketType.sh, limitqty: tradeCacheStore.getNewStkLimitQty(projectid, marketType.sh) },
      { projectid, market: marketType.sz, limitqty: tradeCacheStore.getNewStkLimitQty(projectid, marketType.sz) },
      { projectid, market: marketType.sh, limitqty: tradeCacheStore.getNewStiLimitQty(projectid), isStar: true },
    ]),
    projectMarketMap: markets,
    isReplaceOrderSpecialSymbol: CacheStore.isOn(SYS_PARAMS.FILE_EXPORT_REPLACE_ORDER_SPECIAL_SYMBOL),
    isWriteOrderLog: logged.split(',').includes(User.PB_USERINFO.orgid),
  };
}
