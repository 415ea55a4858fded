import { api, CacheStore, firmClock, firmToday, MsgManager, sensorsStat } from '@ob/renderer';
import { askReader, findNextTradeDay, isTradeDay, processLog, SensorsCustomEvent, textOf } from '@ob/trade';
import { confirm, ShowMessageBox } from '@ob/ui';
import { seenAccounts } from '../../data/page/seen-accounts';
import { searchSecurities } from '../../order-entry/page/order-host';
import { doubtsOfToday } from '../../rules/page/doubts-of-today';
import { LendingHub, type LendingSecurity } from '../common/lending-hub';
import { type LendingDays, lendingValidators } from '../common/lending-rules';
import { LendingService } from '../common/lending-service';
import { isBorrowed } from '../common/supply';

// What the screens of borrowed securities stand on in this window.

export const creditAccounts = () => seenAccounts().filter((account) => account.isCreditAsset());
export const accountOf = (clientId: string) => creditAccounts().find(({ custid }) => textOf(custid) === clientId);

export const service = new LendingService({
  clock: firmClock,
  callConnector: (funcid, params, answered, limits) => MsgManager.callConnector(funcid, params, answered, limits),
  callObop: (request, answered, timeout, replyOnTimeout) =>
    api.callObop({ ...request }, answered, timeout, replyOnTimeout),
  showMessage: ShowMessageBox,
  writeLogBatch: (rows) => api.writeOBLog(rows),
  accountOf,
  newId: () => crypto.randomUUID(),
  kept: doubtsOfToday('Lending'),
});

export const hub = new LendingHub(service, creditAccounts);

export const days: LendingDays = {
  today: firmToday,
  businessDay: firmToday,
  isTradeDay: (day) => isTradeDay(CacheStore.data.tradeCalendar, day),
  nextTradeDay: (day) => findNextTradeDay(CacheStore.data.tradeCalendar, day),
};
export const rules = lendingValidators(days);

export const agrees = (title: string, message: string): Promise<boolean> => confirm({ title, message });

/** Whether the same may go out again. The lender is asked first, and his answer comes while its user types on. */
export const agreesAgain = (title: string, message: string): Promise<boolean> =>
  askReader(() => agrees(title, message), firmClock);

/** For fields in which a security is looked up. */
export const searchBorrowed = {
  search: (text: string): readonly LendingSecurity[] | Promise<readonly LendingSecurity[]> =>
    searchSecurities(text, { admits: isBorrowed }),
  news: CacheStore.stockInfo.onChange,
};

const LOG = '[PBTrade][securitiesLending]';
export const note = (text: string): void => processLog.info(`${LOG}${text}`);

const { SECURITYlENDING_BATCH_APPLY, SECURITYlENDING_BATCH_EXTEND } = SensorsCustomEvent;
type Channel = 'securitySourceEmpty' | 'securitySource' | 'applyDetailRepeal' | 'import';
type Step = 'showPopup' | 'doOrder' | 'result';

/** What users do here, for the firm's statistics. */
export function count(
  channel: Channel,
  step: Step,
  result?: { readonly length: number; readonly begun: number },
): void {
  sensorsStat.customEvent(SECURITYlENDING_BATCH_APPLY, {
    ...{ Ombrel_subAction: step, Ombrel_subChannel: channel },
    ...(result && { Ombrel_batchDataLength: result.length, Ombrel_takeTime: firmClock.passed() - result.begun }),
  });
}

export const countExtension = (step: Step): void =>
  sensorsStat.customEvent(SECURITYlENDING_BATCH_EXTEND, { Ombrel_subAction: step, Ombrel_subChannel: 'import' });
