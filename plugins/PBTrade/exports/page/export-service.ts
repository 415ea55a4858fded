/*
 * Joins the settings, the scheduler and the thread that writes files into one exportControl for
 * the window. Live settings go from exportControl to handOverExports; queried files go through the
 * scheduler to one of three exporters, which ask through a shared host and send what they have
 * with sendQueried. startExports makes the parts owned by the plugin and tries to begin when
 * login, a change of file settings or a SetExport action calls for it.
 */
import { AppDispatcher, host, MsgManager, serverClock, User } from '@ob/renderer';
import { Events, FoLogType, SYS_PARAMS, storeEvent, systemClock, textOf } from '@ob/trade';
import { TradeFileLogger } from '../../data/common/trade-loggers';
import { tellTrouble } from '../../data/page/tell-trouble';
import { accountLoads, ask, fundRights, tradeCacheStore } from '../../data/page/trade-data';
import { onFileSettingChange } from '../../files/page/file-orders';
import { ExportControl } from '../common/export-control';
import { ExportScheduler } from '../common/export-scheduler';
import {
  CollateralChangeExporter,
  CreditAssetExporter,
  type QueriedExportHost,
  SpecialStockGapExporter,
} from '../common/queried-exports';
import { isInterfaceMode } from './export-mode';
import {
  exportConfig,
  exportStore,
  exportUsers,
  isSaved,
  saveExportConfig,
  saveExportStore,
  saveExportUsers,
  seconds,
  shortestInterval,
} from './export-settings';
import { handOverExports, onExportTrouble, sendQueried } from './live-exports';

// The exports of this window's user, for as long as it lives: what he has set, and what the firm is asked for.

const { CREDIT_ASSET_EXPORT_TIME, CREDIT_ASSET_EXPORT_TIMEOUT, COLLATERAL_DELAY_TIME } = SYS_PARAMS;
const { SPECIAL_STOCK_GAP_EXPORT_TIME, SPECIAL_STOCK_GAP_EXPORT_TIMEOUT } = SYS_PARAMS;

const log = (text: string, isError = false) =>
  TradeFileLogger.getLogger(FoLogType.output).log(text, isError ? 'error' : undefined);

/**
 * Shared by the three exporters. Accounts, load state and timeouts are functions, so a call reads
 * what holds at that moment; without a value from the firm both timeouts are 10 000 ms.
 */
const queried: QueriedExportHost = {
  accounts: () => tradeCacheStore.getAsset(),
  loaded: () => accountLoads.settled,
  ask,
  timeouts: () => ({
    creditAsset: seconds(CREDIT_ASSET_EXPORT_TIMEOUT, 10),
    stockGap: seconds(SPECIAL_STOCK_GAP_EXPORT_TIMEOUT, 10),
  }),
  now: () => new Date(),
  send: sendQueried,
  log,
};
const creditAssets = new CreditAssetExporter(queried);
const stockGaps = new SpecialStockGapExporter(queried);
const collateral = new CollateralChangeExporter(queried);

const scheduler = new ExportScheduler({
  ...{ clock: systemClock, warn: tellTrouble },
  serverTime: () => serverClock.now(),
  delay: () => seconds(COLLATERAL_DELAY_TIME, 10),
  files: [
    { every: () => seconds(CREDIT_ASSET_EXPORT_TIME, 60), export: (task) => creditAssets.export(task) },
    { every: () => seconds(SPECIAL_STOCK_GAP_EXPORT_TIME, 60), export: (task) => stockGaps.export(task) },
    {
      // No interval here: this file follows CollateralChange events through onChange, while the
      // two above name 60 000 ms unless the firm sets another.
      every: () => 0,
      onChange: (listener) => tradeCacheStore.on(storeEvent.CollateralChange, () => listener()),
      export: (task) => collateral.export(task),
    },
  ],
});

export const exportControl = new ExportControl({
  ...{ clock: systemClock, config: exportConfig, saveConfig: saveExportConfig, exportStore, saveExportStore },
  ...{ users: exportUsers, saveUsers: saveExportUsers, isSaved, shortestInterval },
  handOver: handOverExports,
  follow: (settings) => scheduler.start(settings),
  exportQueried: (settings) => scheduler.exportAll(settings),
  log: (text) => log(`${textOf(User.PB_USERINFO['uname'])}${text}`),
});

export function startExports(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  for (const part of [exportControl, scheduler]) owned.add(part);
  // Right and mode are read anew at each call, so one that comes too early does nothing and a
  // later one can still begin.
  const begin = () => {
    if (fundRights.canAutoExport() && !isInterfaceMode()) void exportControl.begin();
  };
  owned.add(
    onExportTrouble((fault) => {
      // Has to stand before the next call, which passes the fault on: a further fault while one is
      // known gives no second warning, and the empty text that ends a trouble gives none either.
      if (fault && !exportControl.trouble) tellTrouble(`文件导出：${fault}`);
      exportControl.tellTrouble(fault);
    }),
  );
  owned.add(onFileSettingChange(begin));
  owned.add(tradeCacheStore.on(storeEvent.AssetChange, () => void exportControl.knowProducts()));
  owned.add(
    AppDispatcher.register(({ action }) => {
      if (action.type === Events.SetExport) begin();
    }),
  );
  owned.add(MsgManager.on(MsgManager.event.loginFinish, begin));
  // When the login is already there, its event may not come again, so this start begins at once.
  if (host.loginInfo.getTradeLoginId()) begin();
}
