/*
 * Connects the lists of credit subjects, and the renewal of their data, to the trade cache. `host`
 * answers from what the cache holds at the moment, while `news` tells when that has changed;
 * `describeSubjects` gives both to the records behind a list. `subjectSync` supplies the request
 * for one account and the loading that brings its lists into the cache.
 */
import { liveSource, PB_LBM, storeEvent, systemClock, textOf } from '@ob/trade';
import { accountLoads, ask, tradeCacheStore } from '../../data/page/trade-data';
import { rowHost } from '../../lists/page/list-host';
import { getCreditCashPublicEnableQty, getRzRqIntrRateByMarketStkcode } from '../../rules/common/credit-calc';
import { type SubjectNews, SubjectRecords } from '../common/subject-records';
import { SubjectSync } from '../common/subject-sync';
import { type SubjectHost, type SubjectKind, subjectList } from '../common/subjects';

const host: SubjectHost = {
  ...rowHost,
  subjects: () => tradeCacheStore.getAsset().filter((account) => account.isCreditAsset()),
  reserved: () => tradeCacheStore.getCreditPrivateStk().values(),
  stockName: (market, stkcode) => textOf(tradeCacheStore.stock(market, stkcode)?.name),
  rates: ({ projectid, market, stkcode }) =>
    getRzRqIntrRateByMarketStkcode(tradeCacheStore, projectid, textOf(market), textOf(stkcode)),
  lendable: ({ pathtype, market, stkcode }) =>
    getCreditCashPublicEnableQty(tradeCacheStore, textOf(pathtype), textOf(stkcode), textOf(market)),
};

const news: SubjectNews = {
  lists: accountLoads.onCreditLists,
  pools: (listener) => tradeCacheStore.on(storeEvent.PublicCreditStkEnableQtyChange, listener),
  reserved: (listener) => tradeCacheStore.on(storeEvent.CreditPrivateStkChange, listener),
};

/**
 * Returns a function, so the records are made only when a list is described, and anew for each
 * description.
 */
export const describeSubjects = (kind: SubjectKind) => () =>
  subjectList(kind, host, liveSource(new SubjectRecords(kind, host, news)));

export const subjectSync = new SubjectSync({
  clock: systemClock,
  request: (projectid) => ask(PB_LBM.REALOAD_SUBJECT_DATA, { projectid }),
  async reload(projectid) {
    const account = tradeCacheStore.asset(projectid);
    // An unknown account counts as not loaded, without any request. The event below is sent either
    // way.
    const isLoaded = account !== undefined && (await accountLoads.reloadCreditLists(account));
    tradeCacheStore.emit(storeEvent.CalcCreditPrivateStkChange);
    return isLoaded;
  },
});
