import { processLog } from '../process-log';
import { PB_LBM } from './function-ids';

// What is loaded during login, and how the login window lists it. The numbers of the states cross the login channel.

/** The queries that fill the base cache, with the names that the user reads. */
export const PBSourceMapping: readonly { readonly funcid: number; readonly name: string }[] = [
  { funcid: PB_LBM.QUERY_EXPIREDATE, name: '交易日期表' },
  { funcid: PB_LBM.QUERY_STOCK_INFO_TYPE, name: '证券类别属性' },
  { funcid: PB_LBM.QUERY_DICT, name: '字典信息' },
  { funcid: PB_LBM.QUERY_STOCK_INFO_STOP_FLAG, name: '证券停牌信息' },
  { funcid: PB_LBM.QUERY_STOCK_INFO, name: '证券信息' },
  { funcid: PB_LBM.QUERY_BOND_INFO, name: '债券信息' },
  { funcid: PB_LBM.QUERY_FUTURES_INFO, name: '期货基础信息' },
  { funcid: PB_LBM.QUERY_STOCKOPTION_INFO, name: '股票期权基础信息' },
  { funcid: PB_LBM.CACHE_FUND, name: '产品信息' },
  { funcid: PB_LBM.CACHE_ASSET, name: '资产单元信息' },
  { funcid: PB_LBM.QUERY_HK_EXCHANGE_RATE, name: '港股汇率' },
  { funcid: PB_LBM.SYS_PARAM, name: '系统参数配置' },
  { funcid: PB_LBM.QUERT_WORK_FLOW, name: '工作流缓存' },
  { funcid: PB_LBM.QUERY_WORK_FLOW_ONLINE, name: '工作流节点消息' },
  { funcid: PB_LBM.CONTINUOUS_AUCTION_TIME, name: '连续竞价时间' },
  { funcid: PB_LBM.USER_PRE_LOGIN_CHECK, name: '用户预登录检查' },
  { funcid: PB_LBM.USER_LOGIN, name: '用户登录' },
  { funcid: PB_LBM.QUERY_UNIVERSAL_CONFIG, name: '查询综合交易配置' },
  { funcid: PB_LBM.OB_LOGDETAIL_WRITE, name: '日志流水保存' },
  { funcid: PB_LBM.SYS_STATUS, name: '系统状态' },
  { funcid: PB_LBM.QUERY_CLIENT_VERSION, name: '版本信息' },
  { funcid: PB_LBM.DEFAULT_SHOW_ALGO_QUERY, name: '查询默认展示算法' },
];

/** Reads both ways. */
export enum statusMapping {
  progressing = -1,
  success = 0,
  fail = 1,
  pushing = 2,
  pushingDone = 3,
  /** Counts in the list, but is not shown. */
  prepareSubinfo = 4,
}

export const statusText: Readonly<Record<statusMapping, string>> = {
  [statusMapping.progressing]: '加载中',
  [statusMapping.success]: '成功',
  [statusMapping.fail]: '加载失败',
  [statusMapping.pushing]: '推送中',
  [statusMapping.pushingDone]: '推送完成',
  [statusMapping.prepareSubinfo]: '准备订阅',
};

export const statusColor: Readonly<Partial<Record<statusMapping, string>>> = {
  [statusMapping.success]: '#0CC58E',
  [statusMapping.fail]: '#F74C58',
  [statusMapping.pushingDone]: '#0CC58E',
};

const MARKETS: Readonly<Record<string, string>> = {
  '0': '深交所',
  '1': '上交所',
  '8': '沪股通',
  G: '深股通',
  D: '大商所',
  F: '中金所',
  H: '上期所',
  Z: '郑商所',
  '9': '北交所',
  W: '场外基金',
};

export interface LoadEntry {
  readonly name: string;
  readonly status: statusMapping;
  readonly funcid?: number;
  readonly market?: string;
}

/** What the main window tells the login window: one query's state, or (`type` "customize") named items of any kind. */
export interface LoadReport {
  readonly funcid?: number;
  readonly status?: number;
  readonly market?: string;
  readonly type?: string;
  readonly payload?: readonly (Omit<LoadEntry, 'status'> & { readonly status?: number })[];
}

export interface LoadProgress {
  /** The newest first. */
  readonly entries: readonly LoadEntry[];
  readonly latest?: LoadEntry;
}

/** The name with its market, as the login window shows it. */
export function loadCaption({ name, market }: LoadEntry): string {
  const marketName = MARKETS[market ?? ''];
  return marketName ? `${name} ${marketName}` : name;
}

/** The list after a report: a known entry changes its state in place, a new one goes to the front. */
export function applyLoadReport(progress: LoadProgress, report: LoadReport): LoadProgress {
  if (report.type === 'customize') {
    return (report.payload ?? []).reduce<LoadProgress>(
      (before, item) =>
        put(
          before,
          { ...item, status: knownStatus(item.status ?? report.status) },
          (other) => other.name === item.name,
        ),
      progress,
    );
  }
  const { funcid, market } = report;
  return put(progress, entryOf(report), (other) => other.funcid === funcid && other.market === market);
}

/** A query's report as the list shows it. */
export function entryOf({ funcid, market, status }: LoadReport): LoadEntry {
  const name = PBSourceMapping.find((source) => source.funcid === funcid)?.name ?? String(funcid);
  return { funcid, name, status: knownStatus(status), market };
}

function put(progress: LoadProgress, entry: LoadEntry, isSame: (other: LoadEntry) => boolean): LoadProgress {
  const index = progress.entries.findIndex(isSame);
  const latest = { ...progress.entries[index], ...entry };
  processLog.info(`[loginInfoMessage] ${loadCaption(latest)} ${statusText[latest.status]}`);
  return { entries: index < 0 ? [latest, ...progress.entries] : progress.entries.with(index, latest), latest };
}

/** A query that failed may report the back end's error number as its state. */
function knownStatus(status: number | undefined): statusMapping {
  return status !== undefined && status in statusText ? status : statusMapping.fail;
}
