import type { Client } from '../../../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../../../shared/common/procedures';
import type { SystemDict } from '../../../../shared/common/system-dict';
import type { Ipc } from '../../../../shell/common/types';
import type { Clock } from '../../../core/common/clock';
import { formatDate } from '../../../core/common/date';
import { type Disposable, DisposableStore, toDisposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import type { FuturesContractInfo } from '../../../core/common/trade/futures';
import { getStkid } from '../../../core/common/trade/record-keys';
import { type TradeRow, textOf } from '../../../core/common/trade/row';
import { AppConstants } from '../../../core/common/vocabulary/app-constants';
import { PB_LBM, PB_TOPIC } from '../../../core/common/vocabulary/function-ids';
import { VIEW_MENU_SET } from '../../../core/common/vocabulary/menus';
import { SYS_PARAMS } from '../../../core/common/vocabulary/sys-params';
import type { Backend } from '../backend';
import { readLoginAnswer } from '../login-answer';
import { openMainWindowChannel } from '../login-channel';
import { MSG_EVENTS } from '../msg-events';
import { CodeList } from '../quote/code-list';
import { FuturesQuoteConnectionProxy } from '../quote/futures-quote-proxy';
import { QuoteLine } from '../quote/quote-line';
import { ResultNotices } from '../result-notices';
import type { StartedWorker } from '../worker-channels';
import { CacheStore } from './cache-store';
import { createFileClient } from './file-client';
import type { BaseInfoHost } from './host';
import { RowRecord } from './records';
import { type BaseDatabase, isWriteNotice, SecuritiesBase, type SecurityKind } from './securities-base';

export interface WindowInfoHost
  extends Pick<BaseInfoHost, 'readPrivate' | 'report' | 'serverTime' | 'refreshMenu' | 'isBackOffice'> {
  readonly clock: Clock;
  readonly ipc: Ipc;
  readonly mirror?: Client<UtilityProcedures>;
  readonly dict: Pick<SystemDict, 'init'>;
  /** Starts a program by its name; `data` is the proxy that the user has chosen. */
  startWorker(program: string, data?: unknown): StartedWorker;
  readonly proxy?: unknown;
  /** The version of the terminal's content. */
  readonly contentVersion: string;
}

const QUOTE_RESTART = 1000;
/** After a login the user's own records and pages come first: the securities base is written for other programs. */
const SAVE_SECURITIES = 30_000;

/** What the trading window knows besides its trades, and its line to the quote workers. */
export interface WindowInfo extends Disposable {
  readonly cache: CacheStore;
  readonly notices: ResultNotices;
  readonly quotes: QuoteLine;
  readonly futuresQuotes: FuturesQuoteConnectionProxy;
  readonly codeList: CodeList;
  /** The local securities base; missing where there is no database. */
  readonly securitiesBase: KeptSecurities | undefined;
}

export function createWindowInfo(
  backend: Pick<Backend, 'api' | 'messages' | 'user' | 'channels' | 'timeoutReport'>,
  host: WindowInfoHost,
): WindowInfo {
  const { api, messages, user, channels, timeoutReport } = backend;
  const { clock, ipc, mirror, dict, proxy } = host;
  const owned = new DisposableStore();
  const login = owned.add(openMainWindowChannel(ipc));
  let fetchFile: BaseInfoHost['fetchFile'] | undefined;

  const cache = owned.add(
    new CacheStore({
      ...{ clock, user, mirror, readPrivate: host.readPrivate, report: host.report, serverTime: host.serverTime },
      isBackOffice: host.isBackOffice ?? false,
      callLBM: (funcid, params, options) => api.callLBMAsync(funcid, params, { ...options, isQuery: true }),
      callConnector: (call) => api.callConnectorAsync(call),
      fetchFile(url, md5) {
        if (!fetchFile) {
          const worker = host.startWorker('base-info-files', proxy);
          owned.add(toDisposable(() => worker.terminate()));
          fetchFile = createFileClient(worker.port);
        }
        return fetchFile(url, md5);
      },
      showLoading: (report) => login.post({ action: 'LoginInfoMsg', param: report }),
      emit: (event, value) => messages.emit(event, value),
      initDict: (rows) => dict.init(rows),
      refreshMenu: host.refreshMenu,
      markLogin() {
        const { lastLogin } = readLoginAnswer(user.PB_LOGIN_CALLBACK);
        const today = formatDate('yyyyMMdd', host.serverTime.now());
        messages.todayFirstLogin = String(lastLogin?.lastdate) !== today;
      },
    }),
  );

  const securitiesBase = mirror && owned.add(keepSecuritiesBase(cache, backend, mirror.db.sqliteDB, host));

  owned.add(
    messages.on(MSG_EVENTS.sysParamsLoaded, () => {
      timeoutReport.init(cache.sysParamValue(SYS_PARAMS.REPORT_TIMEOUT_FUNCID_CONFIG));
    }),
  );
  // whoever orders one of them next has to sign for it
  owned.add(messages.on(MSG_EVENTS.monitorStockUpdate, () => void cache.loadWatched()));
  const quotes = new QuoteLine(channels.quote, user);
  // the firm's parameters say where the quote servers are
  owned.add(messages.on(MSG_EVENTS.sysParamsLoaded, () => quotes.open()));
  owned.add(
    channels.quote.onLost(() => {
      quotes.close();
      owned.add(clock.after(QUOTE_RESTART, () => quotes.open()));
    }),
  );
  const futuresQuotes = new FuturesQuoteConnectionProxy(channels.ftquote);
  // whoever reads pushes need not know which line they came on
  owned.add(futuresQuotes.onPush((push) => messages.emit(PB_TOPIC.MSG_PUB, push)));
  owned.add(
    channels.ftquote.onLost(() => {
      futuresQuotes.workerLost();
      owned.add(clock.after(QUOTE_RESTART, () => futuresQuotes.connect()));
    }),
  );
  return {
    ...{ cache, quotes, futuresQuotes, securitiesBase },
    notices: new ResultNotices(messages, cache),
    codeList: new CodeList(quotes, clock),
    dispose: () => owned.dispose(),
  };
}

export interface KeptSecurities extends Disposable {
  /** Nobody needs it with this user's menus. */
  isNeeded(): boolean;
  count(): Promise<number>;
  /** Writes it anew from what the window knows. False when another terminal is writing it. */
  rewrite(): Promise<boolean>;
}

/**
 * Keeps the local securities base for the programs that need it: with an administration client, and where views have
 * windows of their own. Changes that others make there are followed here.
 */
function keepSecuritiesBase(
  cache: CacheStore,
  { messages, user }: Pick<Backend, 'messages' | 'user'>,
  database: BaseDatabase,
  { ipc, clock, serverTime, contentVersion }: WindowInfoHost,
): KeptSecurities {
  const owned = new DisposableStore();
  const notices = ipc.channel(AppConstants.sqliteDb.channelName);
  owned.add(toDisposable(() => notices.close()));
  const base = new SecuritiesBase(database, clock, notices);
  const isNeeded = () => user.PB_GPARAMS.g_apptype === AppConstants.APP_TYPE.MANAGER || user.hasMenu(...VIEW_MENU_SET);
  /** Whether all were written that weren't there. */
  const save = async () => {
    let isWritten = true;
    const day = formatDate('yyyyMMdd', serverTime.now());
    const { baseInfoCDNConfig: files } = cache.data;
    for (const [kind, funcid] of Object.entries(kinds) as [SecurityKind, number][]) {
      const records = cache[kind];
      if (!records.size) continue;
      const version = [1, contentVersion, day, files[funcid]?.md5 ?? '', records.size].join('_');
      const all = records.values();
      if (!(await base.save(kind, version, columnsOf(all), rowsOf(all)))) isWritten = false;
    }
    return isWritten;
  };
  const saveSoon = () => {
    if (!isNeeded()) {
      processLog.info('非管理端或者没有独立窗口子模块模块菜单权限，禁用 sdb');
      return;
    }
    const store = () => save().catch((error) => processLog.error('[sdb] the securities were not stored', error));
    owned.add(clock.after(SAVE_SECURITIES, () => void store()));
  };
  for (const event of [MSG_EVENTS.loginSuccess, MSG_EVENTS.securitiesRenewed]) owned.add(messages.on(event, saveSoon));
  owned.add(
    notices.onMessage((notice) => {
      if (!isWriteNotice(notice) || notice.table !== 'stockInfo') return;
      const actions = notice.action === 'delete' ? ['D'] : ['A', 'U'];
      for (const row of notice.datas) for (const action of actions) cache.updateStockCache(action, row);
    }),
  );
  return {
    isNeeded,
    count: () => base.getCount('stockInfo'),
    async rewrite() {
      for (const kind of Object.keys(kinds) as SecurityKind[]) await base.forget(kind);
      return save();
    },
    dispose: () => owned.dispose(),
  };
}

const kinds = {
  stockInfo: PB_LBM.QUERY_STOCK_INFO,
  futuresInfo: PB_LBM.QUERY_FUTURES_INFO,
  bondInfo: PB_LBM.QUERY_BOND_INFO,
} as const satisfies Record<SecurityKind, number>;

type BaseRecord = RowRecord | FuturesContractInfo;

function columnsOf(records: readonly BaseRecord[]): Set<string> {
  const kinds = new Map(records.map((record) => [Object.getPrototypeOf(record), record]));
  return new Set([...kinds.values()].flatMap((record) => Object.keys(rowOf(record))));
}

function* rowsOf(records: readonly BaseRecord[]): Generator<TradeRow> {
  for (const record of records) {
    const row = rowOf(record);
    // the base needs a key for every row, which the firm doesn't always send
    yield { ...row, stkid: textOf(row['stkid']) || getStkid(row) };
  }
}

function rowOf(record: BaseRecord): TradeRow {
  return record instanceof RowRecord ? record.toJSON() : { ...record };
}
