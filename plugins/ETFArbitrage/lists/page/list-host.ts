/*
 * Supplies the lists of the window with their data: the records stored on this machine, narrowed
 * to the user's present accounts, and the prices and rates that value them. `dayHost` serves the
 * day's lists and `holdingsHost` builds on it for holdings. The latter joins the shared `holdings`
 * records with `values`, which works out their worth from the quotes of `etfStore`. All of this is
 * made once for the module, so tabs that use it share the same records.
 */
import { api, CacheStore, localRecords, lookAtPrices, systemDict, User } from '@ob/renderer';
import {
  accountOption,
  type Disposable,
  DisposableStore,
  type HoldingsHost,
  HoldingValues,
  isHKMarket,
  isOneOf,
  joined,
  marketType,
  mul,
  numberOf,
  PB_LBM,
  PBDicts,
  processLog,
  type RecordTables,
  recordLoaders,
  SchemeManageAction,
  schemeParams,
  systemClock,
  type TableSource,
  TIMED_OUT,
  type TradeRow,
  textOf,
  valuedSource,
} from '@ob/trade';
import { schemeActionsOf, toast } from '@ob/ui';
import { dayNews, etfChannel, etfStore, getHKExchangeRate } from '../../page/stores';
import type { DayHost } from '../common/day-lists';
import { TableRecords } from '../common/table-records';

// What the lists of the window stand on: the records on this machine, and the window's own quotes.

/**
 * Without the accounts that were taken from the user: their records stay on this machine as they were then, and nobody tells
 * of them any more.
 */
function tables(): RecordTables {
  const { getKeys, getTradeRecord, getDataCount } = localRecords.tables();
  // The accounts are read at each call of `tables`, so a new call sees accounts that were added or
  // taken away since.
  const own = isOneOf(
    PBDicts.FN_PROJECTID,
    CacheStore.getAllAsset().map((account) => accountOption(account).value),
  );
  // A filter may come as bare text or with its parameters. Both are brought to one form and joined
  // with the condition on accounts, which stands alone when no filter was given.
  const query: typeof getKeys.query = ({ filter, ...question }) => {
    const asked = typeof filter === 'string' ? { text: filter, params: [] } : filter;
    return getKeys.query({ ...question, filter: joined([...(asked ? [asked] : []), own], ' AND ') });
  };
  // Only the search for keys is narrowed. The other two functions are handed on as they are.
  return { getKeys: { ...getKeys, query }, getTradeRecord, getDataCount };
}

/**
 * A change of the accounts alters what `tables` lets through even when no record was written, so
 * it calls the listener too. Disposing of the result ends both subscriptions.
 */
function onWritten(kind: TableSource['kind'], listener: () => void): Disposable {
  const own = new DisposableStore();
  own.add(localRecords.onWritten(kind, listener));
  own.add(etfChannel.on('CacheAssetInfoChange', listener));
  return own;
}

export const dayHost: DayHost = {
  ...{ tables, clock: systemClock, news: dayNews, uid: () => User.PB_USERINFO.uid },
  onWritten(kind, listener) {
    const own = new DisposableStore();
    own.add(onWritten(kind, listener));
    // sums keep what each row came to
    own.add(CacheStore.onHongKongRate(listener));
    return own;
  },
  account: (projectid) => CacheStore.asset(projectid),
  accounts: () => CacheStore.getAllAsset(),
  dict: (name, code) => systemDict.nameOf(name, code),
  stock: (market, stkcode) => CacheStore.stock(market, stkcode),
  yuanFor(market, isSale) {
    // The rates are crossed on purpose: a sale takes the `buy` rate and a purchase the `sale`
    // rate, as they are named from the side of whoever changes the money. Other markets count in
    // yuan already, hence 1.
    if (!isHKMarket(market)) return 1;
    const { buy, sale } = getHKExchangeRate(market);
    return isSale ? buy : sale;
  },
  // what they add is for businesses that have no place here
  ...{ instruction: () => undefined, order: () => undefined, trader: () => ({}) },
};

const recordsOf = (kind: TableSource['kind'], complete?: (rows: readonly TradeRow[]) => Promise<void>) =>
  new TableRecords(kind, {
    ...{ tables, clock: systemClock, news: dayNews, ...(complete && { complete }) },
    onWritten: (listener) => onWritten(kind, listener),
  });

/**
 * The firm tells codes alone, and this page knows only the securities that it has come across. What a fund over the counter
 * is worth stands under another name in what is pushed.
 */
async function completeHoldings(rows: readonly TradeRow[]): Promise<void> {
  const securityIn = (row: TradeRow) => ({
    market: textOf(row[PBDicts.FN_MARKET]),
    stkcode: textOf(row[PBDicts.FN_STKCODE]),
  });
  // Keyed by market and code, so a security that three accounts hold is asked for once.
  const wanted = new Map(rows.map(securityIn).map((security) => [Object.values(security).join(':'), security]));
  // A failure is only logged. The rows then go on with the names they have, and the rest of the
  // completion still takes place.
  await CacheStore.getStocksAsync([...wanted.values()]).catch((error: unknown) => {
    processLog.warn('[ETF套利] names of holdings', error);
  });
  // The rows are changed in place; nothing is returned.
  for (const row of rows) {
    const { market, stkcode } = securityIn(row);
    row[PBDicts.FN_STKNAME] = CacheStore.stock(market, stkcode)?.name ?? row[PBDicts.FN_STKNAME];
    if (market !== marketType.CW) continue;
    // `??=` fills only what is null or undefined, so a value of 0 that was told stays 0.
    row[PBDicts.FN_MKTVALUE] ??= row[PBDicts.FN_STKMKTVALUE];
    const [held, price] = [numberOf(row[PBDicts.FN_STKHOLDQTY]) || 0, numberOf(row[PBDicts.FN_COSTPRICE]) || 0];
    // Without a cost of its own, a fund gets quantity times cost price: 1000 held at 1.05 makes
    // 1050. A missing quantity or price counts as 0.
    row[PBDicts.FN_COST] ??= mul(held, price);
  }
}

export const holdings = recordsOf('stkhold', completeHoldings);
/** The accounts' money. */
export const balances = recordsOf('asset');

export function balanceOf(projectid: unknown): TradeRow | undefined {
  // Compared as text, so an id matches whether it comes as a number or as a string.
  for (const row of balances.all()) if (textOf(row[PBDicts.FN_PROJECTID]) === textOf(projectid)) return row;
  return undefined;
}

const values = new HoldingValues({
  ...{ clock: systemClock, records: holdings, look: lookAtPrices },
  cache: {
    asset: (projectid) => CacheStore.asset(projectid),
    stock: (market, stkcode) => CacheStore.stock(market, stkcode),
    bond: (market, stkcode) => CacheStore.bond(market, stkcode),
    quote: (market, stkcode) => etfStore.getStock(market, stkcode),
    getHKExchangeRate,
  },
  onQuote: (listener) => etfStore.onQuote(listener),
  query: (projects) => api.queryHoldQryQuote(projects as readonly number[]),
  loadBonds: (bonds) => CacheStore.querySimpleBondInfoBatch(bonds),
  loadFutures: () => CacheStore.queryFuturesInfoAll(false, 5000),
});

/** An adviser or manager: he may cancel instructions and chase them. */
export const isPrivileged = () => User.posts().isFirstPoint;

const { InstrRecord } = recordLoaders(tables);
const schemes = schemeActionsOf({
  account: (projectid) => CacheStore.asset(projectid),
  instructions: async () => (await InstrRecord.getInstance().loadAllData('')).data,
  async manage(action, scheme) {
    const params = schemeParams(action, scheme, User.PB_USERINFO.uid);
    const { errcode, errmsg } = await api.callLBMAsync(PB_LBM.SCHEME_MANAGER_FUNC, params);
    const what = `组合“${textOf(scheme[PBDicts.FN_SCHEMENAME])}”${action === SchemeManageAction.MTL_SCHEME_DEL ? '删除' : '重命名'}`;
    // No answer in time is kept apart from failure, because the firm may have carried out the
    // request all the same. The user is told to look at the holdings and not that it failed.
    if (errcode === 0) toast({ type: 'success', content: `${what}成功` });
    else if (errcode === TIMED_OUT)
      toast({ type: 'warning', content: `${what}没有应答，结果未知，请稍后以持仓所示为准` });
    else toast({ type: 'error', content: `${what}失败：${errmsg || errcode}` });
  },
  isShown: () => User.posts().isFirstPoint || User.posts().isOA,
});

export function holdingsHost(open: (row: TradeRow) => void, hasSchemes: boolean): HoldingsHost {
  return {
    ...{ ...dayHost, source: valuedSource(values, holdings), open },
    stock: (market, stkcode) => CacheStore.stock(market, stkcode),
    actions: hasSchemes ? [schemes.rename, schemes.remove] : [],
    // `worth` must ask the same `values` that feed `source`, or a row and its sums could rest on
    // different prices.
    worth: (row) => values.of(row),
    // An account whose money isn't known yet has net assets of 0.
    netAsset: (projectid) => numberOf(balanceOf(projectid)?.[PBDicts.FN_NETASSET]) || 0,
  };
}

export const refreshHoldings = () => values.refresh();
