/*
 * Runs the stores and the channel of the arbitrage page, without drawing it, against a simulated
 * trading window, and looks for baskets that are sent twice, lost or wrongly reported. openView
 * joins the two by a line that copies and delays what crosses it; its press turns a wish into an
 * order, and read answers the question that the trading window then shows. The list of wishes is
 * the measure: look compares it with the instructions and orders at the exchange after each step.
 * Random steps press, press again, operate on instructions or begin a page anew while calls may
 * fail. Then the calls recover, purchases that aren't there are pressed again, and the gathered
 * faults are returned.
 */
import {
  bsFlagConst,
  Emitter,
  type EtfBasketOrder,
  instr_status_const,
  PB_LBM,
  sleep,
  type TradeRow,
  toDisposable,
  toldOf,
} from '@ob/trade';
import { EtfChannel, type EtfLine } from '../../../ETFArbitrage/common/etf-channel';
import { EtfStore } from '../../../ETFArbitrage/common/etf-store';
import { basketOrderOf } from '../../../ETFArbitrage/panels/common/basket-order';
import { EtfPanelStore } from '../../../ETFArbitrage/panels/common/panel-store';
import { question, readable } from './layout.testing';
import { openWindow, simulatePages } from './window.testing';
import type { World } from './world.testing';

// ETF arbitrage: its window says what its user wants, the trading window asks him and sends it. Baskets are bought and sold, and ETFs made
// of them and given back. Either page is closed, or loaded anew, at any moment; he presses again when nothing seems to come of it.

const USER = 100001;
const accounts = [1001, 1013];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
/** One creation unit. */
const UNITS = 100_000;
const { ZQMR, ZQMC, ETFSG, ETFSH } = bsFlagConst;
/** A button of a panel counts once within this time. */
const ONCE = 3000;

type Answer = (payload: unknown, view: { vmc: { viewId: number } }) => unknown;
interface Views {
  readonly answers: ReadonlyMap<string, Answer>;
  readonly left: Emitter<number>;
  postMessage(message: { topic: string; payload?: unknown }, viewId?: number): void;
}

type Pressed = Pick<EtfBasketOrder, 'side' | 'kind'> & { readonly projectid: number; readonly count: number };

/**
 * Counts up with each opened view, so that a message addressed to a closed one doesn't reach its
 * successor.
 */
let lastView = 100;

/** The window of ETF arbitrage, in the trading window that is there. */
async function openView(world: World, heard: () => void) {
  const { clock, tell, between, pass } = world;
  const { host, CacheStore, api } = await import('@ob/renderer');
  const views = host.views as unknown as Views;
  const viewId = ++lastView;
  const topics = new Map<string, Emitter<{ payload?: unknown }>>();
  const topicOf = (name: string) => {
    const known = topics.get(name) ?? new Emitter<{ payload?: unknown }>();
    topics.set(name, known);
    return known;
  };
  // Nothing is shared between the pages: a later change on one side doesn't show on the other.
  // JSON.parse would throw on undefined, so that is passed by.
  const copy = (value: unknown) => (value === undefined ? undefined : JSON.parse(JSON.stringify(value)));
  let isOver = false;
  // A message without a view id is meant for whoever listens. Opening another view on the same
  // host replaces this function, so the latest view is the one that hears.
  views.postMessage = ({ topic, payload }, to) => {
    if (!isOver && (to === undefined || to === viewId)) topicOf(topic).fire({ payload: copy(payload) });
  };
  const line: EtfLine = {
    on: (topic, listener) => topicOf(topic).event(listener),
    async request(topic, payload) {
      // Copied before the first delay, so the order arrives as it stood when it was sent, even if
      // the panel changes meanwhile.
      const told = copy(payload);
      await sleep(clock, between(1, 30));
      // what has left the page arrives, whatever becomes of it
      const answer = await views.answers.get(topic)?.(told, { vmc: { viewId } });
      await sleep(clock, between(1, 30));
      // A closed page gets no answer, not even an error: the promise stays open, and whatever
      // awaits it in the old page doesn't go on.
      return isOver ? new Promise(() => {}) : { payload: copy(answer) };
    },
    requestCacheSync: async () => undefined,
  };
  const ask = async (funcid: number, params: object = {}, timeout?: number) =>
    toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, timeout }));
  const channel = new EtfChannel(line, clock);
  const cache = {
    accounts: () => CacheStore.getAllAsset().filter(({ projectid }) => accounts.includes(Number(projectid))) as never,
    stock: (market: string, stkcode: string) => CacheStore.stock(market, stkcode) as never,
    getStocksAsync: (wanted: readonly { market: string; stkcode: string }[]) => CacheStore.getStocksAsync(wanted),
    sysParamValue: (id: number) => CacheStore.sysParamValue(id as never),
    getHKExchangeRate: () => ({ buy: 1, sale: 1, mid: 1 }) as never,
  };
  const store = new EtfStore({ clock, channel, ask, cache, user: { orgid: '1' }, since: () => '20270104' });
  const panels = new EtfPanelStore({
    ...{ clock, store, ask, cache },
    follow: () => toDisposable(() => {}),
  });
  // The message isn't matched to a certain order here; heard credits it to whatever was pressed
  // last.
  channel.on('ETFDoOrderCallBack', (kind) => {
    tell(`view: ${kind} went out`);
    heard();
  });
  channel.on<TradeRow>('ETFDoOrderError', ({ errmsg }) => tell(`view: ${errmsg}`));
  channel.onSilence((text) => tell(`view: ${text}`));
  const pressed = new Map<string, number>();
  // Begun after the listeners are in place, and not awaited, so the page can be used or closed
  // while it still loads.
  void store.init();
  return {
    ...{ store, panels, channel },
    /** What the buttons of a panel do. */
    async press({ side, kind, projectid, count }: Pressed): Promise<void> {
      // which ETFs there are may have come since
      panels.followDay();
      // Another account needs time to load before an order can be made of its data. The count is
      // set after that wait, for the panel that is then current.
      if (panels.currentETF?.projectid !== String(projectid)) {
        panels.choose({ projectid: String(projectid) });
        await pass(3000);
      }
      panels.set({ count: String(count) });
      const [now, button] = [clock.passed(), `${side}:${kind}`];
      // The time is kept by side and kind, whatever the account or count. After a press at 10000,
      // one at 12999 is dropped and one at 13000 counts. A new view starts with an empty map.
      if (now - (pressed.get(button) ?? Number.NEGATIVE_INFINITY) < ONCE) return;
      const { currentETF: panel, currentBaseInfo: etf, calcConstituentData: rows, heldFault } = panels;
      const isPriceFresh = panels.isPriceFresh();
      const wish = basketOrderOf({ side, kind, panel, etf, rows, profitSno: '', isPriceFresh, heldFault });
      if ('fault' in wish) return tell(`panel: ${wish.fault} ${panels.fault}`);
      // Noted after the check for a fault, so a press that sent nothing doesn't block the next
      // one.
      pressed.set(button, now);
      if (side === 'buy') channel.makeUpToTargetqty(wish.order);
      else channel.saleStkhold(wish.order);
    },
    close() {
      // Set before the trading window hears that the view has left, so what it posts in response
      // no longer arrives here.
      isOver = true;
      panels.see(false);
      views.left.fire(viewId);
    },
  };
}

simulatePages('etf', async (world) => {
  const { firm, tell, pass, chance, pick, between } = world;
  const { exchange } = firm.practice;
  const window = await openWindow(world);
  const { hand } = window;
  /** What he has pressed last, and of what he has heard that it went out. */
  let latest: Pressed | undefined;
  // Holds the wish objects themselves, so has finds a wish by identity; a copy with equal fields
  // wouldn't count.
  const gone = new Set<Pressed | undefined>();
  const heard = () => void gone.add(latest);
  let view = await openView(world, heard);
  await pass(3000);
  // Chosen once for the whole run: later views open the same ETF, and the wishes stay comparable.
  const etf = pick(view.store.ETFArbitrageBaseInfo.slice(0, 3));
  const open = async () => {
    view.panels.follow([{ tagId: 'a', label: '', value: etf.etfcode0, market: etf.market, ofcode: etf.ofcode }], {
      tagId: 'a',
    } as never);
    await pass(4000);
  };
  await open();
  // Read before press has set a count. The checks below take each amount as that of one basket and
  // multiply it by the count of a wish.
  const shares = view.panels.calcConstituentData.map(({ stkcode, buyAmount }) => ({ stkcode, amount: buyAmount }));
  tell(`${etf.ofcode}: ${shares.map(({ stkcode, amount }) => `${amount} ${stkcode}`)}`);

  const faults = new Set<string>();
  const wishes: Pressed[] = [];
  const nameOf = ({ side, kind, projectid, count }: Pressed) => `${side} ${kind} ${count} for ${projectid}`;
  const isPurchase = ({ side, kind }: Pressed) => side === 'buy' && kind === 'basket';
  const flags = { buy: { basket: ZQMR, etf: ETFSG }, sell: { basket: ZQMC, etf: ETFSH } };
  // A basket is recognised by its first share alone. With 300 of that share in a basket, a wish
  // for 2 is the row of 600; a wish for 2 ETFs is the row of 200000. This works because no two
  // wishes of the same side and kind have the same count.
  const isOf = ({ side, kind, projectid, count }: Pressed, row: TradeRow) => {
    const [code, qty] = kind === 'etf' ? [etf.etfcode0, UNITS] : [shares[0]!.stkcode, shares[0]!.amount];
    const isMeant = row['stkcode'] === code && row['bsflag'] === flags[side][kind];
    return isMeant && Number(row['projectid']) === projectid && Number(row['instrqty']) === qty * count;
  };
  // Counts instructions of whatever status, so a basket that was cancelled still counts as having
  // arrived and isn't pressed again at the end.
  const there = (wish: Pressed) => [...exchange.instrs.values()].filter((row) => isOf(wish, row)).length;
  /** Since his last press. Of what the one before has come to he may hear only then. */
  let awaited: { readonly heard: number; readonly instrs: number; readonly isAlone: boolean } | undefined;
  const judge = () => {
    const text = window.told
      .slice(awaited?.heard)
      .findLast((one) => /^(买入篮子|卖出篮子|申购|赎回)：(成功|被拒) \d+ 条/.test(one));
    if (!awaited || !text) return;
    const there = exchange.instrs.size - awaited.instrs;
    // If three instructions came since the press and the last result speaks of refusals without a
    // success or an unknown outcome, that is a fault. With an earlier press still unanswered the
    // new instructions could belong to either, so nothing is concluded.
    if (awaited.isAlone && there && !/成功|未知/.test(text)) faults.add(`${there} are there, and he is told: ${text}`);
    awaited = undefined;
  };
  const look = () => {
    judge();
    // the orders of one make-up look alike there, as if each had a press of its own
    for (const fault of window.faults()) if (!fault.startsWith('nobody has read press')) faults.add(fault);
    for (const wish of wishes) {
      const instrs = [...exchange.instrs.values()].filter((row) => isOf(wish, row));
      // what was taken back may have been made up for
      const { length } = instrs.filter(({ instrstkstatus }) => instrstkstatus === instr_status_const.valid);
      if (length > 1) faults.add(`${nameOf(wish)} is there ${length} times`);
    }
    for (const projectid of accounts) {
      const baskets = wishes.filter((wish) => isPurchase(wish) && wish.projectid === projectid);
      for (const { stkcode, amount } of shares) {
        // Wishes for 1 and 3 baskets with 300 of a share allow 1200. What was cancelled is taken
        // off the orders, so an order of 900 with 400 cancelled counts as 500, and making up for
        // the rest is no fault.
        const wanted = baskets.reduce((sum, { count }) => sum + count * amount, 0);
        const bought = [...exchange.orders.values()]
          .filter((row) => row.projectid === projectid && row.stkcode === stkcode && row.bsflag === ZQMR)
          .reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
        if (bought > wanted) faults.add(`${bought} of ${stkcode} were bought for ${projectid}, and ${wanted} wanted`);
      }
    }
  };

  /** He reads what stands there, and agrees to what he has wanted. */
  let isCertain = false;
  const read = async () => {
    for (let time = 0; time < 4 && question(); time++) {
      await pass(pick([600, 1500, 4000, 35_000]));
      // Read after the wait, since the question may have gone or changed meanwhile; the answer
      // must fit what stands there now.
      const text = readable(question());
      if (!text) return;
      // A warning of a possible duplicate or an unknown result is declined during the run. At the
      // end isCertain lets it pass, because there he presses just for baskets that the exchange
      // doesn't have.
      const isMeant = !/没有可下达/.test(text) && (isCertain || !/可能重复|结果未知/.test(text));
      tell(`${isMeant ? 'Enter' : 'Escape'}: ${text.replace(/^.*备注 /, '')}`);
      await hand.press(isMeant ? 'Enter' : 'Escape');
      // A second Enter, pressed without reading, lands on whatever has followed the question.
      if (chance(20)) await hand.press('Enter');
      await pass(300);
    }
  };
  let { tradeCacheStore: cache } = await import('../../data/page/trade-data');
  const isShown = (wish: Pressed) => [...cache.getInstr().values()].some((row) => isOf(wish, row));
  const press = (wish: Pressed) => {
    tell(`presses ${nameOf(wish)}`);
    latest = wish;
    // isAlone is worked out before awaited is replaced, so it tells whether the previous press had
    // already been judged.
    awaited = { heard: window.told.length, instrs: exchange.instrs.size, isAlone: !awaited };
    return view.press(wish);
  };
  const operate = () => {
    const wish = pick(wishes.filter(({ kind }) => kind === 'basket'));
    const rows = [...cache.getInstr().values()];
    // isOf finds the row of the first share; its instruction number then leads to the other rows,
    // so the operation covers the whole basket.
    const numbers = new Set(rows.filter((row) => wish && isOf(wish, row)).map(({ instrsno }) => instrsno));
    const dataList = rows.filter(({ instrsno }) => numbers.has(instrsno));
    if (!dataList.length) return;
    const operation = pick(['cancelInstr', 'addInstr', 'issueOrders'] as const);
    tell(`${operation} ${dataList.length} of ${nameOf(wish!)}`);
    // without a question it would be pressed where nobody reads along
    view.channel.operateInstr({ operation, dataList, noLongerRemind: false });
  };
  // The caller closes the old view first. The cache is imported again because a reload may have
  // replaced the page's data, and isShown and operate read it through this variable.
  const begin = async () => {
    view = await openView(world, heard);
    ({ tradeCacheStore: cache } = await import('../../data/page/trade-data'));
    await pass(3000);
    await open();
  };

  for (let step = between(10, 30); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order', 'match'], { uid: USER, accounts });
    // While there are no wishes, the branches for pressing again and operating are passed over, so
    // 30 to 89 all begin the arbitrage window anew.
    const what = between(0, 99);
    if (what < 30) {
      // an ETF is made of what has been bought
      const bought = wishes.filter(there);
      const isBought = bought.length > 0;
      const wish = {
        side: chance(isBought ? 20 : 0) ? ('sell' as const) : ('buy' as const),
        kind: chance(isBought ? 35 : 0) ? ('etf' as const) : ('basket' as const),
      };
      // some wait in the market
      view.panels.set({ buyFloat: pick(['0', '0', '-0.3']) });
      // The count is one more than the number of earlier wishes of this side and kind, for either
      // account: the third purchase is for 3 baskets. That keeps the quantities apart for isOf.
      const one = {
        ...wish,
        projectid: wish.kind === 'etf' ? pick(bought).projectid : pick(accounts),
        count: 1 + wishes.filter(({ side, kind }) => side + kind === wish.side + wish.kind).length,
      };
      wishes.push(one);
      await press(one);
    } else if (what < 60 && wishes.length) {
      const wish = pick(wishes);
      // He presses again just when a complete list lacks the wish and he hasn't heard that it went
      // out. While the list is still loading, a missing row proves nothing, and pressing could
      // order twice.
      if (!isShown(wish) && !gone.has(wish) && cache.recordsState === 'complete') await press(wish);
    } else if (what < 80 && wishes.length) operate();
    else if (what < 90) {
      tell('the window of ETF arbitrage begins anew');
      view.close();
      await begin();
    } else {
      view.close();
      await window.reload(world.isSudden());
      await begin();
    }
    await pass(pick([50, 500, 3000, 12_000]));
    // Sometimes the question is left standing, and the next step happens on top of it.
    if (chance(85)) await read();
    look();
    await pass(pick([0, 500, 10_000, 60_000]));
  }
  await world.recover(3 * 60_000);
  isCertain = true;
  for (let time = 0; time < 3; time++) {
    await read();
    // Purchases are the wishes that must arrive in the end. Each is checked again in every round,
    // so one that has come meanwhile isn't pressed twice.
    for (const wish of wishes.filter(isPurchase)) {
      if (there(wish)) continue;
      await press(wish);
      await pass(4000);
      await read();
      await pass(20_000);
    }
  }
  look();
  for (const wish of wishes) {
    tell(`${nameOf(wish)}: ${there(wish)}`);
    if (isPurchase(wish) && !there(wish)) faults.add(`${nameOf(wish)} isn't there`);
    // Holds for sales and ETFs too: what the exchange has must also be in the trading window's own
    // records.
    if (there(wish) && !isShown(wish)) faults.add(`${nameOf(wish)} is there, and in no list`);
  }
  view.close();
  await window.close();
  return [...faults];
});
