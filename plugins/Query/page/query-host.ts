import {
  api,
  CacheStore,
  checkStockOption,
  firmClock,
  firmToday,
  host,
  MsgManager,
  systemDict,
  User,
} from '@ob/renderer';
import {
  answerFault,
  daysIn,
  errorText,
  type FormDays,
  goOnWithDays,
  isTradeDay,
  type ListDescription,
  type ListPage,
  type SharedFilterKey,
  SYS_PARAMS,
  systemClock,
  TIMED_OUT,
  type TradeRow,
  textOf,
  toldOf,
} from '@ob/trade';
import { pageOf, toast } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { callQueryConnector, type QueryConnectorRequest } from '../common/query-connector';
import type { ContractHost } from '../contracts/common/contract-query';
import type { SpecialFlowHost } from '../contracts/common/special-flows';
import type { FlowHost } from '../flows/common/flow-pages';
import type { HoldingHost } from '../holdings/common/holding-query';
import { queryRiskRules, type RiskLogHost } from '../logs/common/risk-log';
import type { OutsideHost } from '../outside/common/outside-counters';
import type { SecuritiesHost } from '../securities/common/security-queries';

// What the lists of this plugin stand on.

const MOST_ACCOUNTS = 100;

export type QueryHost = FlowHost &
  ContractHost &
  SecuritiesHost &
  SpecialFlowHost &
  HoldingHost &
  OutsideHost &
  RiskLogHost;

/** Of the firm's risk rules, by id. */
const riskRules = observable.box<Readonly<Record<string, string>>>({}, { deep: false });

/** There is one at most. */
let closeHint = () => {};

export const queryHost: QueryHost = {
  clock: systemClock,
  ask: async (funcid, params) =>
    toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, keepDatasetWithEmpty: true })),
  // these counters take as long as they take
  askOutside: async (funcid, params) =>
    toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, keepDatasetWithEmpty: true, timeout: -1 })),
  async askTables(funcid, params) {
    // rows name their securities
    await CacheStore.getdebounceFreeze();
    // many accounts over many days take as long as they take
    const options = { isQuery: true, keepDatasetWithEmpty: true, tryUpOneDataset: false, timeout: -1 };
    const answer = await api.callLBMAsync(funcid, params, options);
    const { errcode, data, req, jdata } = answer;
    if (errcode !== 0) {
      const reference = errcode === TIMED_OUT ? req?.msgID : jdata?.reqmsgid;
      throw new Error(answerFault(toldOf(answer)), { cause: { errcode, reference } });
    }
    return data as TradeRow[][];
  },
  assets: () => CacheStore.getAllAsset(),
  isTradeDay: (day) => isTradeDay(CacheStore.data.tradeCalendar, day),
  businessDate: firmToday,
  stktype: (market, stkcode) =>
    textOf((CacheStore.stock(market, stkcode) ?? CacheStore.stockOption.get(market, stkcode))?.stktype),
  hasAgreedNumbers: () => CacheStore.isOn(SYS_PARAMS.SZ_REPURCHASE_CBPCONFER_ID_SWITCH),
  account: (projectid) => CacheStore.asset(projectid),
  accounts: () => CacheStore.getAllAsset(),
  dict: (name, code) => systemDict.nameOf(name, code),
  codesOf: (name) =>
    Object.fromEntries((systemDict.dictMap[name] ?? []).map(({ subitem, subitemname }) => [subitem, subitemname])),
  askSystem: (request) => askQuerySystem(request),
  splitDate: () => textOf(CacheStore.sysParamValue(SYS_PARAMS.SPLIT_DATE)),
  // options are known apart
  stockName: (market, stkcode) =>
    CacheStore.stock(market, stkcode)?.name ?? CacheStore.stockOption.get(market, stkcode)?.name ?? '',
  option: (market, stkcode) => CacheStore.stockOption.get(market, stkcode),
  loadOptions: checkStockOption,
  isCredit: (projectid) => CacheStore.asset(projectid)?.isCreditAsset() ?? false,
  hint(text) {
    closeHint();
    closeHint = toast({ type: 'warning', content: text, duration: 5000 });
  },
  organisations: () =>
    Object.fromEntries(User.PB_USERORG.map(({ orgid, orgname }) => [textOf(orgid), textOf(orgname)])),
  riskRules: () => riskRules.get(),
  firmTime: () => new Date(firmClock.now()),
  mostAccounts: () => Number(CacheStore.sysParamValue(SYS_PARAMS.QUERY_ALLOWED_ACCOUNTS_NUM)) || MOST_ACCOUNTS,
};

/** Until they are there, and when they can't be had, the log is asked for all of them. */
export async function loadRiskRules(): Promise<void> {
  try {
    const rules = await queryRiskRules(queryHost);
    runInAction(() => riskRules.set(rules));
  } catch (error) {
    queryHost.hint(`风控规则未能载入，暂不能按规则查询：${errorText(error)}`);
  }
}

/** Asks another system of the firm, by way of the back end. */
export const askQuerySystem = (request: QueryConnectorRequest): Promise<TradeRow> =>
  callQueryConnector((...call) => MsgManager.callConnector(...call), request);

type Describe = (host: QueryHost) => ListDescription<SharedFilterKey>;

/** The days with which the form of each page has begun. */
const begun = new Map<string, { readonly page: ListPage; readonly describe: Describe; days: FormDays }>();

/** The one list of a name: what it was asked and what it found stay while other menus are looked at. */
export function queryPage(id: string, describe: Describe): ListPage {
  const page = pageOf(id, () => describe(queryHost));
  if (begun.get(id)?.page !== page) begun.set(id, { page, describe, days: daysIn(page.form) });
  return page;
}

const LOOK = 60_000;

let today = firmToday();

/** Whoever has left the terminal on overnight doesn't ask about the day before the last one. */
function followDays(): void {
  if (today === firmToday()) return;
  today = firmToday();
  for (const one of begun.values()) {
    const now = daysIn(one.describe(queryHost).query?.(() => {}));
    goOnWithDays(one.page.form, one.days, now);
    one.days = now;
  }
}
host.pluginStore.ownedBy('Query').add(systemClock.every(LOOK, followDays));
