/*
 * Connects the shared condition logic to this window's caches, request service, popups and user.
 * Orders sent through `conditionDesk` pass its `manageConditionOrder`, which also tells those who
 * keep track of unknown outcomes and of twins. `conditionQuestions` draws on the unknown ones when
 * it asks about new orders. These objects are made once when the module loads, and in this order:
 * the desk must exist before the import sheet is opened on it.
 */
import { CacheStore, CodeList, User, WorkflowStore } from '@ob/renderer';
import {
  BusinessType,
  buildStkid,
  canTrade,
  eitherDoubt,
  filterFundsOf,
  marketType,
  PriceMode,
  raceTimeout,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { confirm, openImport, Popup, toast } from '@ob/ui';
import { conditionLoads, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { tradedAccounts } from '../../data/page/traded-accounts';
import type { TradeAccount } from '../../order-entry/common/account-ticks';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { searchSecurities } from '../../order-entry/page/order-host';
import { type ConditionImportHost, conditionImport, conditionLooks } from '../common/condition-import';
import { ConditionQuestions } from '../common/condition-questions';
import type { ConditionRow } from '../common/condition-row';
import { thrownOutToday } from '../common/price-limits';
import { TwinConditions } from '../common/twins';
import { besideUnknownOrders, leavesBesideOrders } from '../common/unheard';
import { unheardConditions } from './unheard-conditions';

// Condition orders of this window: for whom they may be placed, and how they reach the firm.

/** Those that the user may place condition orders for. */
export const conditionAccounts = (): readonly TradeRow[] =>
  filterFundsOf(tradedAccounts(), CacheStore.data.fund, BusinessType.condition_order).filter(
    (account) => !User.isFreeAccoutUser() || canTrade(account as unknown as TradeAccount, { isAgency: true }),
  ) as unknown as TradeRow[];

let allowed: { readonly of: unknown; readonly ids: ReadonlySet<string> } | undefined;
/** A sheet has thousands of lines, and a user hundreds of accounts. */
function isAllowed(projectid: string): boolean {
  const of = tradedAccounts();
  // Compared by identity: the set is kept until `tradedAccounts()` hands out another object, so
  // that a sheet of 5000 lines needn't filter the accounts 5000 times.
  if (allowed?.of !== of) {
    allowed = { of, ids: new Set(conditionAccounts().map((account) => textOf(account['projectid']))) };
  }
  return allowed.ids.has(projectid);
}

/** What the exchange would have against them today, or ''. */
async function priceDoubt(rows: readonly ConditionRow[]): Promise<string> {
  const priced = rows.filter(({ price_mode, stkcode }) => price_mode === PriceMode.LIMIT_PRICE && stkcode);
  // Keyed by market and code, so 300 lines for one security ask for one quote.
  const stocks = new Map(priced.map(({ market, stkcode }) => [`${market}:${stkcode}`, { market, stkcode }]));
  // without an answer the prices of the cache are enough
  if (stocks.size) await raceTimeout(tradeRequestService.queryQuote([...stocks.values()]), SEARCH);
  return thrownOutToday(tradeCacheStore, rows);
}

export const twinConditions = new TwinConditions({ clock: systemClock, cache: tradeCacheStore });

export const conditionQuestions = new ConditionQuestions({
  ...{ cache: tradeCacheStore, clock: systemClock, loads: conditionLoads, priceDoubt, confirm },
  // Two sources can raise the doubt: condition orders whose outcome is unknown, and orders sent at
  // once for the same account, security and side.
  doubtAbout: (orders) =>
    eitherDoubt(unheardConditions.doubtAbout(orders), besideUnknownOrders(tradeCacheStore.untold, orders)),
  choose: (content, choices, disableEnter) =>
    new Promise((resolve) => {
      let chosen: readonly ConditionRow[] | undefined;
      const popup = Popup.show({
        ...{ title: '重复提示', modal: true, style: { width: 520 }, disableEnter, content },
        buttons: [...choices.map(({ label }) => label), '取消'],
        // Buttons count from 0 and the cancel button comes last: with two choices a press of 2
        // finds none, and `chosen` stays undefined. Enter counts as the first choice.
        onBtnClick(press) {
          chosen = choices.find((_, at) => at === (press === 'enter' ? 0 : press))?.rows;
          return true;
        },
        // Answered on closing and not on the press, so the promise also settles when the popup
        // goes away without a button.
        popupWillClose: () => resolve(chosen),
      });
      // another one keeps it from opening: nobody was asked
      if (popup.isClosed) resolve(undefined);
    }),
  warn: (content) => void toast({ type: 'warning', content, duration: 0 }),
});

export const conditionDesk: ConditionImportHost & { accounts(): readonly string[] } = {
  ...{ cache: tradeCacheStore, clock: systemClock, isAllowed, isFreeUser: () => User.isFreeAccoutUser() },
  account: (projectid) => tradeCacheStore.asset(projectid),
  accounts: () => conditionAccounts().map((account) => textOf(account['projectid'])),
  nextOperator: (projectid, bsflag, market) => WorkflowStore.getNextId(projectid, bsflag, market) ?? '',
  // The order is sent once, and those who keep track share the promise that the caller gets. They
  // are told before the answer is there, as the doubt begins when the order leaves.
  manageConditionOrder(order) {
    const answering = tradeRequestService.manageConditionOrder(order);
    unheardConditions.note(order, answering);
    leavesBesideOrders(tradeCacheStore.untold, order);
    void twinConditions.note(order, answering);
    return answering;
  },
  chosen: (rows) => conditionQuestions.chosen(rows as readonly ConditionRow[]),
};

/** The rows of a sheet are there as long as the window is. */
export const conditionSheet = openImport(conditionImport(conditionDesk), conditionLooks);

const INDEX = '13';
const SEARCH = 4000;
const markets: Readonly<Record<string, string>> = { sh: marketType.sh, sz: marketType.sz };

/** What prices can be waited for: securities, and indices, which only the quote service knows. */
export async function searchWatched(text: string): Promise<readonly ChosenSecurity[]> {
  // Started before the other search is awaited, so that both run side by side. When it takes too
  // long it gives nothing, and the securities are shown without indices.
  const found = raceTimeout(CodeList.find(text), SEARCH);
  const securities = await searchSecurities(text, { admits: ({ market, stkcode }) => hasId(market, stkcode) });
  const indices = ((await found) ?? []).flatMap(({ market, code, name, type1 }) => {
    // An index of a market that `markets` doesn't have is dropped.
    const own = textOf(type1) === INDEX ? markets[market] : undefined;
    return own ? [{ market: own, stkcode: code, name }] : [];
  });
  const isOwn = ({ stkcode }: ChosenSecurity) => stkcode === text;
  const all = [...indices, ...securities];
  // Full matches of the typed code come first: for '000001' whatever has that code leads, then the
  // rest, with indices ahead of securities in both groups.
  return [...all.filter(isOwn), ...all.filter((one) => !isOwn(one))];
}

const hasId = (market: string, stkcode: string) => /(SS|SZ|GG|SG|NT)$/.test(buildStkid(market, stkcode));
