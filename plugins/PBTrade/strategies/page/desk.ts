import { api, CacheStore, host, MsgManager, pageContext, User } from '@ob/renderer';
import {
  ANSWER_LIMIT,
  type Disposable,
  Emitter,
  isRecord,
  numberOf,
  PB_LBM,
  PB_MENU,
  SYS_PARAMS,
  systemClock,
  type TradeRow,
  toldOf,
} from '@ob/trade';
import { ShowMessageBox } from '@ob/ui';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { ask } from '../../data/page/trade-data';
import { countRunning, StrategyInstanceLogs, StrategyInstances } from '../common/instances';
import { type FileInfo, type FileJob, type FileReport, type FileWork, instanceIn } from '../common/platform';
import { StrategyFileStore } from '../common/strategy-files';

// What the window has of the strategy platform: one of each, and for whoever is logged in.

const changes = new Emitter<number>();
export const platformHost = {
  clock: systemClock,
  ask,
  // what hasn't left soon never does, however long its answer may take
  send: async (funcid: number, params: object, timeout = ANSWER_LIMIT) =>
    toldOf(await api.callLBMAsync(funcid, params, { timeout, givesUpAfter: ANSWER_LIMIT })),
  work,
  show: (title: string, text: string) => void ShowMessageBox(title, text),
  service: () => pageContext().env['NOVRA_FILE_SERVICE_URL'] || CacheStore.sysParamValue(SYS_PARAMS.FILE_SERVICE_URL),
  onInstance: (listener: (sno: number) => void): Disposable => changes.event(listener),
};

/** The strategies of the user's organisation, and the one that a page is about. */
class StrategyList {
  strategyList: readonly TradeRow[] = [];
  /** 0 for all of them, less until somebody has chosen. */
  selectSno = -1;
  note = '';

  constructor() {
    makeObservable(this, { strategyList: observableRef, selectSno: observableRef, note: observableRef });
  }

  get selected(): TradeRow | undefined {
    return this.strategyList.find((row) => numberOf(row['strategy_sno']) === this.selectSno);
  }

  select(sno: number): void {
    runInAction(() => {
      this.selectSno = sno;
    });
  }

  async queryStategyList(): Promise<void> {
    const { errcode, errmsg, data } = await ask(PB_LBM.CMBL_KELVOSTRATEGYQUERY, { strategy_sno: 0 });
    runInAction(() => {
      this.note = errcode ? `策略查询失败：${errmsg}` : '';
      if (!errcode) this.strategyList = data;
      if (this.selectSno && !this.selected) this.selectSno = numberOf(this.strategyList[0]?.['strategy_sno']) || -1;
    });
  }
}

/** Each of the two pages has its own choice. */
export const strategyLists = { manage: new StrategyList(), trade: new StrategyList() };
export const strategyFileStore = new StrategyFileStore(platformHost);
export const strategyInstanceListStore = new StrategyInstances(platformHost);
export const strategyInstanceLogStore = new StrategyInstanceLogs(platformHost);

/** Whoever leaves doesn't wait longer, in ms. */
const COUNT_LIMIT = 1000;

/** How many of the user's instances trade, whoever has started them; nothing when the platform doesn't say so soon. */
export async function runningInstances(): Promise<number | undefined> {
  if (!User.hasMenu(PB_MENU.STRATEGY_TRADE)) return 0;
  const asked = { strategy_sno: 0, instance_sno: 0 };
  const { errcode, data } = await ask(PB_LBM.STRATEGY_INSTANCE_QUERY, asked, COUNT_LIMIT);
  return errcode ? undefined : countRunning(data);
}

const owned = host.pluginStore.ownedBy('PBTrade');
owned.add(
  MsgManager.on(MsgManager.event.instanceLog, (rows) => {
    if (Array.isArray(rows)) strategyInstanceLogStore.incrData(rows.filter(isRecord));
  }),
);
owned.add(
  MsgManager.on(MsgManager.event.instanceChange, (rows) => {
    changes.fire(instanceIn(rows));
    void strategyInstanceListStore.queryData();
  }),
);

/** A thread for each job, which ends with it. */
function work(job: FileJob, onPercent?: (percent: number) => void): FileWork {
  const { port, terminate } = pageContext().startWorker('strategy-files', job);
  let stop = () => {};
  const done = new Promise<readonly FileInfo[]>((resolve, reject) => {
    stop = () => reject(new Error('已终止'));
    port.onClose(() => reject(new Error('文件传输中断，请重试')));
    port.onMessage((message) => {
      const report = message as FileReport;
      if ('percent' in report) onPercent?.(report.percent);
      else if ('fault' in report) reject(new Error(report.fault));
      else resolve(report.files);
    });
  }).finally(terminate);
  return { done, stop };
}
