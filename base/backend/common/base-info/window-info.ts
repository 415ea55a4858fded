import type { Client } from '../../../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../../../shared/common/procedures';
import type { SystemDict } from '../../../../shared/common/system-dict';
import type { Ipc } from '../../../../shell/common/types';
import type { Clock } from '../../../core/common/clock';
import { formatDate } from '../../../core/common/date';
import { type Disposable, DisposableStore, toDisposable } from '../../../core/common/lifecycle';
import { SYS_PARAMS } from '../../../core/common/vocabulary/sys-params';
import type { Backend } from '../backend';
import { readLoginAnswer } from '../login-answer';
import { openMainWindowChannel } from '../login-channel';
import { MSG_EVENTS } from '../msg-events';
import { CodeList } from '../quote/code-list';
import { FuturesQuoteConnectionProxy } from '../quote/futures-quote-proxy';
import { QuoteLine } from '../quote/quote-line';
import { ResultNotices } from '../result-notices';
import { TimeoutReport } from '../timeout-report';
import type { StartedWorker } from '../worker-channels';
import { CacheStore } from './cache-store';
import { createFileClient } from './file-client';
import type { BaseInfoHost } from './host';

export interface WindowInfoHost extends Pick<BaseInfoHost, 'readPrivate' | 'report' | 'serverTime' | 'refreshMenu'> {
  readonly clock: Clock;
  readonly ipc: Ipc;
  readonly mirror?: Client<UtilityProcedures>;
  readonly dict: Pick<SystemDict, 'init'>;
  /** Starts a program by its name; `data` is the proxy that the user has chosen. */
  startWorker(program: string, data?: unknown): StartedWorker;
  readonly proxy?: unknown;
}

/** What the trading window knows besides its trades, and its line to the quote workers. */
export interface WindowInfo extends Disposable {
  readonly cache: CacheStore;
  readonly notices: ResultNotices;
  readonly timeoutReport: TimeoutReport;
  readonly quotes: QuoteLine;
  readonly futuresQuotes: FuturesQuoteConnectionProxy;
  readonly codeList: CodeList;
}

export function createWindowInfo(
  backend: Pick<Backend, 'api' | 'messages' | 'user' | 'channels'>,
  host: WindowInfoHost,
): WindowInfo {
  const { api, messages, user, channels } = backend;
  const { clock, ipc, mirror, dict, proxy } = host;
  const owned = new DisposableStore();
  const login = owned.add(openMainWindowChannel(ipc));
  let fetchFile: BaseInfoHost['fetchFile'] | undefined;

  const cache = owned.add(
    new CacheStore({
      ...{ clock, user, mirror, readPrivate: host.readPrivate, report: host.report, serverTime: host.serverTime },
      callLBM: (funcid, params, options) => api.callLBMAsync(funcid, params, options),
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

  const uid = () => user.PB_USERINFO.uid;
  const timeoutReport = owned.add(new TimeoutReport(clock, uid, (rows) => api.writeOBLog(rows)));
  owned.add(
    messages.on(MSG_EVENTS.sysParamsLoaded, () => {
      timeoutReport.init(cache.sysParamValue(SYS_PARAMS.REPORT_TIMEOUT_FUNCID_CONFIG));
    }),
  );
  const quotes = new QuoteLine(channels.quote, user);
  return {
    ...{ cache, timeoutReport, quotes },
    notices: new ResultNotices(messages, cache),
    futuresQuotes: new FuturesQuoteConnectionProxy(channels.ftquote),
    codeList: new CodeList(quotes, clock),
    dispose: () => owned.dispose(),
  };
}
