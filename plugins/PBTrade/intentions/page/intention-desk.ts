/*
 * Keeps one intention order form per user id and builds the inbox list that feeds it. Opening an
 * inbox row runs take, which looks the intention up again in the trade cache, hands it to the
 * user's form and, once the form has accepted it, records it as read; a fault goes out through
 * onRefused instead. Form and inbox draw on the same cache of advices, and the read marks lie in a
 * config named after the user id.
 */
import { CacheStore, firmToday, host, User } from '@ob/renderer';
import {
  BusinessCatalog,
  BusinessType,
  Emitter,
  PBDicts as F,
  isRecord,
  liveSource,
  type Stock,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { openInForm } from '@ob/ui';
import { algoSelection } from '../../algorithms/page/algo-selections';
import { tradeCacheStore } from '../../data/page/trade-data';
import { byDay } from '../../lists/common/by-day';
import { cacheRecords, rowHost, tradePage } from '../../lists/page/list-host';
import type { AccountSelection, SendOrder } from '../../order-entry/common/contracts';
import { creditDesk } from '../../order-entry/page/credit-desk';
import { createOrderHost } from '../../order-entry/page/order-host';
import { getSDK } from '../../rules/common/order-sdk';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { intentionList, type ReadMarks } from '../common/intention-list';
import { IntentionOrderStore } from '../common/intention-order';
import { sendIntention } from './intention-send';
import { markedTime } from './marked-time';

// What the page of intentions stands on: one form for each user of the window, and the inbox that fills it.

const { intention_trade } = BusinessType;
/** The intention names the account. */
const nobody: AccountSelection = { accounts: [], onChange: new Emitter<void>().event, untick() {} };

const stores = new Map<unknown, IntentionOrderStore>();

/**
 * The uid is read at each call, so after a change of user the next call answers with another form,
 * while the former one stays in the map with what it held.
 */
export function getInstance(): IntentionOrderStore {
  const { uid } = User.PB_USERINFO;
  const known = stores.get(uid) ?? createStore();
  stores.set(uid, known);
  return known;
}

function createStore(): IntentionOrderStore {
  const algorithm = algoSelection(BusinessCatalog.intentionTrade);
  algorithm.setTradeSubType(intention_trade);
  // Built anew for each request: sendIntention reads selectSno when it is called, so the
  // instruction names the intention that stands in the form then. Store may be named before its
  // declaration as long as nothing is sent before the constructor returns.
  const send: SendOrder = (request, about) => sendIntention(store)(request, about);
  const store: IntentionOrderStore = new IntentionOrderStore({
    ...createOrderHost(nobody, send, intention_trade, algorithm),
    ...{ algorithm, credit: creditDesk(intention_trade), bonds: orderRulesRegistry.bond.trade },
    pledge: orderRulesRegistry.bond.pledge,
    intention: (advicesno) => tradeCacheStore.getAdvice().get(textOf(advicesno)),
    loadStock: async (market, stkcode) =>
      (await CacheStore.getStocksAsync([{ market, stkcode }]))[0] as Stock | undefined,
    rulesOf: (order) => getSDK(orderRulesRegistry, tradeCacheStore, order),
  });
  return store;
}

// The inbox

const marks = () => host.configs.getInstance(`Trade_Intention_${User.PB_USERINFO.uid}`);
const READ = 'intentionReadObj';
/**
 * Anything stored that isn't a record counts as nothing read.
 */
const readMarks = (): ReadMarks => {
  const read = marks().get(READ);
  return isRecord(read) ? (read as ReadMarks) : {};
};

const records = liveSource(
  byDay(
    cacheRecords(() => tradeCacheStore.getAdvice(), storeEvent.AdviceChange),
    { clock: systemClock, today: firmToday },
  ),
);
const INBOX = 'IntentionInbox';

export const inbox = () =>
  tradePage(INBOX, () =>
    intentionList({
      ...{ ...rowHost, source: records, today: firmToday, open: openInForm((row) => void take(row)) },
      // Two decimals where the cache has no such stock or no precision for it; a precision of 0 is
      // kept.
      decimals: (row) => tradeCacheStore.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]))?.precision ?? 2,
      drawings: { [F.FN_UPDATETIME]: (row) => markedTime(row, readMarks()) },
    }),
  );

const refused = new Emitter<string>();
/** Why an intention could not be taken into the form. */
export const onRefused = refused.event;

async function take(row: TradeRow): Promise<void> {
  const advice = tradeCacheStore.getAdvice().get(textOf(row[F.FN_ADVICESNO]));
  if (!advice) return;
  const fault = await getInstance().setOrderData(advice);
  // Leaves before the mark is written, so a refused intention isn't recorded as read.
  if (fault) return refused.fire(fault);
  marks().set(READ, { [textOf(advice[F.FN_ADVICESNO])]: { modifytime: advice[F.FN_MODIFYTIME] ?? 0 } }, true);
  // After the marks: the time column draws from readMarks(), and a row pushed earlier would be
  // drawn with the old ones.
  inbox().rows.push([advice]);
  getInstance().form.focus('price');
}
