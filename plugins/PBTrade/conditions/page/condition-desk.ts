import { CacheStore, CodeList, firmToday, host, User, WorkflowStore } from '@ob/renderer';
import {
  askAgain,
  askReader,
  BusinessType,
  buildStkid,
  canTrade,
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
import type { TradeAccount } from '../../order-entry/common/account-ticks';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { searchSecurities } from '../../order-entry/page/order-host';
import { keptDoubts } from '../../rules/common/kept-doubts';
import { type ConditionImportHost, conditionImport, conditionLooks } from '../common/condition-import';
import type { ConditionRow } from '../common/condition-row';
import { placedBefore } from '../common/placed-before';
import { beyondLimits } from '../common/price-limits';
import { type ConditionSubject, toldSince, UnheardConditions } from '../common/unheard';

// Condition orders of this window: for whom they may be placed, and how they reach the firm.

/** Those that the user may place condition orders for. */
export const conditionAccounts = (): readonly TradeRow[] =>
  filterFundsOf(tradeCacheStore.getAsset(), CacheStore.data.fund, BusinessType.condition_order).filter(
    (account) => !User.isFreeAccoutUser() || canTrade(account as unknown as TradeAccount, { isAgency: true }),
  ) as unknown as TradeRow[];

let allowed: { readonly of: unknown; readonly ids: ReadonlySet<string> } | undefined;
/** A sheet has thousands of lines, and a user hundreds of accounts. */
function isAllowed(projectid: string): boolean {
  const of = tradeCacheStore.getAsset();
  if (allowed?.of !== of) {
    allowed = { of, ids: new Set(conditionAccounts().map((account) => textOf(account['projectid']))) };
  }
  return allowed.ids.has(projectid);
}

/** What speaks against their prices today, or ''. */
async function priceDoubt(rows: readonly ConditionRow[]): Promise<string> {
  const priced = rows.filter(({ price_mode, stkcode }) => price_mode === PriceMode.LIMIT_PRICE && stkcode);
  const stocks = new Map(priced.map(({ market, stkcode }) => [`${market}:${stkcode}`, { market, stkcode }]));
  // without an answer the prices of the cache are enough
  if (stocks.size) await raceTimeout(tradeRequestService.queryQuote([...stocks.values()]), SEARCH);
  return beyondLimits(tradeCacheStore, priced);
}

const unheard = new UnheardConditions(keptDoubts(host.privateStorage, firmToday, 'Condition'));

/** Who wants what may be there already has to say so. `isMeant`: what else he is asked. */
export async function mayRepeat(
  orders: readonly ConditionSubject[],
  isMeant = async (): Promise<boolean> => true,
): Promise<boolean> {
  const ask = (doubt: string) => confirm({ message: `${doubt}是否仍要提交？`, confirmText: '仍然提交' });
  const cameSince = await askAgain(unheard.doubtAbout(orders), ask, systemClock);
  if (!cameSince || !(await isMeant())) return false;
  const { length } = cameSince(orders);
  if (length) toast({ type: 'warning', content: toldSince(length, orders.length - length), duration: 0 });
  return !length;
}

export const meansPrices = (rows: readonly ConditionRow[]): Promise<boolean> =>
  mayRepeat(rows, async () => {
    const message = await priceDoubt(rows);
    return (
      !message || confirm({ title: '价格超出涨跌停', message: `${message}是否仍按此提交？`, confirmText: '仍然提交' })
    );
  });

export const conditionDesk: ConditionImportHost & { accounts(): readonly string[] } = {
  ...{ cache: tradeCacheStore, clock: systemClock, isAllowed, isFreeUser: () => User.isFreeAccoutUser() },
  account: (projectid) => tradeCacheStore.asset(projectid),
  accounts: () => conditionAccounts().map((account) => textOf(account['projectid'])),
  nextOperator: (projectid, bsflag, market) => WorkflowStore.getNextId(projectid, bsflag, market) ?? '',
  manageConditionOrder(order) {
    const answering = tradeRequestService.manageConditionOrder(order);
    unheard.note(order, answering);
    return answering;
  },
  async chosen(sheet) {
    const rows = sheet as readonly ConditionRow[];
    // it takes a while: what is there already is looked up after it
    const doubt = await priceDoubt(rows);
    const placed = () => placedBefore(rows, tradeCacheStore.getConditionOrder().values());
    const before = placed();
    // who comes back at once knows none of them yet
    const isKnown = conditionLoads.isKnown && !rows.some(({ projectid }) => tradeCacheStore.lacksRecords(projectid));
    const doubtful = isKnown ? conditionLoads.note : '已有的条件单尚未加载，无法核对是否重复';
    const note = doubtful && `${doubtful}。`;
    const { text: again, cameSince } = unheard.doubtAbout(rows);
    const message = `共${rows.length}条条件单，条件满足时系统将自动下达指令。${note}${again}${doubt}`;
    const askAll = async () =>
      (await confirm({ title: '条件单下达确认', message: `${message}是否确定下达？` })) ? rows : undefined;
    const ask = () => (before.size ? chosenAgain(rows, before, message, again !== '') : askAll());
    const chosen = await (before.size || again || note ? askReader(ask, systemClock) : ask());
    if (!chosen) return undefined;
    // their answers or their records have come
    const came = new Set<TradeRow>([...cameSince(chosen), ...[...placed()].filter((row) => !before.has(row))]);
    const going = new Set(chosen.filter((row) => !came.has(row)));
    const held = chosen.length - going.size;
    if (held) toast({ type: 'warning', content: toldSince(held), duration: 0 });
    return going;
  },
};

/** Who lost sight of a sheet while it was on its way wants the rest of it. */
function chosenAgain(
  rows: readonly ConditionRow[],
  before: ReadonlySet<TradeRow>,
  message: string,
  isDoubtful: boolean,
): Promise<readonly ConditionRow[] | undefined> {
  const rest = rows.filter((row) => !before.has(row));
  const choices = [
    ...(rest.length ? [{ label: `只下达其余${rest.length}条`, rows: rest }] : []),
    { label: '全部下达', rows },
  ];
  return new Promise((resolve) => {
    let chosen: readonly ConditionRow[] | undefined;
    const popup = Popup.show({
      // nobody orders by a key what may be there already
      ...{ title: '重复提示', modal: true, style: { width: 520 }, disableEnter: !rest.length || isDoubtful },
      buttons: [...choices.map(({ label }) => label), '取消'],
      content: `${message}其中${before.size}条与已有的条件单相同，可能已经下达过。`,
      onBtnClick(press) {
        chosen = choices.find((_, at) => at === (press === 'enter' ? 0 : press))?.rows;
        return true;
      },
      popupWillClose: () => resolve(chosen),
    });
    // another one keeps it from opening: nobody was asked
    if (popup.isClosed) resolve(undefined);
  });
}

/** The rows of a sheet are there as long as the window is. */
export const conditionSheet = openImport(conditionImport(conditionDesk), conditionLooks);

const INDEX = '13';
const SEARCH = 4000;
const markets: Readonly<Record<string, string>> = { sh: marketType.sh, sz: marketType.sz };

/** What prices can be waited for: securities, and indices, which only the quote service knows. */
export async function searchWatched(text: string): Promise<readonly ChosenSecurity[]> {
  const found = raceTimeout(CodeList.find(text), SEARCH);
  const securities = await searchSecurities(text, { admits: ({ market, stkcode }) => hasId(market, stkcode) });
  const indices = ((await found) ?? []).flatMap(({ market, code, name, type1 }) => {
    const own = textOf(type1) === INDEX ? markets[market] : undefined;
    return own ? [{ market: own, stkcode: code, name }] : [];
  });
  const isOwn = ({ stkcode }: ChosenSecurity) => stkcode === text;
  const all = [...indices, ...securities];
  return [...all.filter(isOwn), ...all.filter((one) => !isOwn(one))];
}

const hasId = (market: string, stkcode: string) => /(SS|SZ|GG|SG|NT)$/.test(buildStkid(market, stkcode));
