import { api, CacheStore, host, MsgManager, User, WorkflowStore } from '@ob/renderer';
import { ALL_BSFLAG, ALL_MARKET, storeEvent, systemClock, type TradeRow, textOf } from '@ob/trade';
import { AlgoManager } from '../common/algo-manager';
import { type RequestHost, TradeRequestService } from '../common/request-service';
import { TraceStage } from '../common/trace-marks';
import { onSystemInfo, readSystemInfo } from './system-info';
import { tradeCacheStore } from './trade-data';

const requestHost: RequestHost = {
  ...{ clock: systemClock, cache: tradeCacheStore, api, anyFlag: { bsflag: ALL_BSFLAG, market: ALL_MARKET } },
  nextOperator: (projectid, bsflag, market) => WorkflowStore.getNextId(projectid, bsflag, market) ?? '',
  userId: () => User.PB_GPARAMS.g_userid,
  machine() {
    const part = (name: string) => new RegExp(`\\b${name}\\[(.*?)\\]`).exec(User.PB_GPARAMS.g_stationaddr)?.[1] ?? '';
    return { ip: part('IP'), mac: part('MAC') };
  },
  sendNotice: ({ topic, subType, message }) => MsgManager.sendNotice(topic, subType, named(message)),
  ...(readSystemInfo && { readSystemInfo }),
};

/** The push side writes the message, and knows neither options nor what was looked up since the login. */
function named(message: TradeRow): TradeRow {
  const [market, stkcode] = [textOf(message['market']), textOf(message['stkcode'])];
  const security = CacheStore.stockInfo.get(market, stkcode) ?? CacheStore.stockOption.get(market, stkcode);
  return security ? { ...message, stkname: security.name, stktype: security.stktype } : message;
}

/** The window's one way to ask the firm for anything about its trades. */
export const tradeRequestService = new TradeRequestService(requestHost);
onSystemInfo((report) => tradeRequestService.ctpLogin(report));
/** The same for instructions that algorithms carry out. */
export const algoManager = new AlgoManager(requestHost);

/** There is a question for each customer: the login's own come first. */
const AGREEMENTS_AFTER = 15_000;

/** Which accounts have to sign again by now: they may have done so since the login. */
export const renewAgreements = (): Promise<void> =>
  tradeRequestService.queryAgreementResignList((rows) => tradeCacheStore.setAgreementResignList(rows));

function loadAgreements(): void {
  const user = User.PB_USERINFO.uid;
  systemClock.after(AGREEMENTS_AFTER, () => {
    if (user !== User.PB_USERINFO.uid || !host.loginInfo.getTradeLoginId()) return;
    void renewAgreements();
  });
}
MsgManager.on(MsgManager.event.loginFinish, loadAgreements);
if (host.loginInfo.getTradeLoginId()) loadAgreements();

tradeCacheStore.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) => {
  for (const row of rows) tradeRequestService.trace.mark(TraceStage.pushed, row);
});
tradeCacheStore.on<readonly TradeRow[]>(storeEvent.CalcConditionOrderChange, (rows) => {
  for (const row of rows) tradeRequestService.conditionArrived(row);
});
