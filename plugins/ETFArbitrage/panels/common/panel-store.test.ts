/*
 * Runs EtfPanelStore against a firm made up here, on a clock moved by hand. The firm tells
 * requests apart by their function number, and a test can change its price, make it refuse a
 * request or hold an answer back while the store is at work. What the store then shows is read
 * from its rows and faults, and in some tests handed to basketOrderOf to see whether an order
 * would come of it.
 */
import { ManualClock, type Stock, type TradeRow, toDisposable } from '@ob/trade';
import { expect, it } from 'vitest';
import type { EtfInfo } from '../../common/etf-store';
import { defaultSetting, priceWays, type TradeSetting } from '../../common/trade-setting';
import { basketOrderOf } from './basket-order';
import { EtfPanelStore } from './panel-store';
import type { EtfTag } from './tag-store';

/**
 * The fake firm compares these with the number of each request; a number it doesn't know gets an
 * empty answer, not an error.
 */
const [CONSTITUENTS, QUOTATIONS, ATP_HOLD] = [923008, 830035, 93922];
const etf = (ofcode: string) =>
  ({ market: '1', ofcode, etfcode0: ofcode, chaneltype: '0', tradestate: '1', ex_tradestate: '1' }) as EtfInfo;
const tag = (code: string): EtfTag => ({ tagId: code, label: code, value: code, market: '1', ofcode: code });
const shares = ['600000', '600001'];

/** A firm whose answers can be held back or refused, and a window of panels. */
async function open({ pathtype = 'm', holdings = [] as TradeRow[], held = Promise.resolve() } = {}) {
  const clock = new ManualClock(1);
  const asked: (readonly [number, TradeRow])[] = [];
  // Changed by the tests in mid-run. The held here delays quotations, while the argument of the
  // same name delays the holdings.
  const firm = { price: 10, refuses: new Set<number>(), held: undefined as Promise<void> | undefined };
  // Does nothing until the store has registered its listener, which setting then calls.
  let change: (event: { before: TradeSetting; now: TradeSetting }) => void = () => {};
  const account = { projectid: 7, pathtype, fundacct: '88', isCreditAsset: () => false };
  const store = new EtfPanelStore({
    clock,
    store: {
      ...{ tradeSetting: defaultSetting, updateStock() {} },
      getETFBaseInfo: (_market, code) => etf(code),
      onSettingsChange(listener) {
        change = listener;
        return toDisposable(() => {});
      },
    },
    async ask(funcid, params = {}) {
      asked.push([funcid, params as TradeRow]);
      // Read before any waiting, so an answer held back still carries the price of the moment it
      // was asked for.
      const { price } = firm;
      if (funcid === QUOTATIONS) await firm.held;
      if (funcid === ATP_HOLD) await held;
      // Looked at after the waiting: a refusal set meanwhile strikes a held request, too.
      if (firm.refuses.has(funcid)) return { errcode: 5, errmsg: '繁忙', data: [], more: [] };
      const { position_str = 0 } = params as { position_str?: number };
      // The code 159900 among the constituents stands for money. queryConstituents leaves it out,
      // so the tests expect the two shares alone.
      const data: Record<number, TradeRow[]> = {
        [CONSTITUENTS]: [...shares, '159900'].map((stkcode) => ({
          market: '1',
          stkcode,
          amount: 100,
          replaceflag: '1',
        })),
        [QUOTATIONS]: shares.map((stkcode) => ({ market: '1', stkcode, lastprice: price, saleprice1: price })),
        [ATP_HOLD]: holdings.slice(position_str, position_str + 300),
      };
      return { errcode: 0, errmsg: '', data: data[funcid] ?? [], more: [] };
    },
    cache: {
      getHKExchangeRate: () => ({ buy: 1, sale: 1, mid: 1 }),
      accounts: () => [account],
      // With no least quantity given, the 100 shares needed for one unit are bought as one lot.
      stock: () => ({ buyunit: 100, precision: 2, isSTI: () => false }) as unknown as Stock,
      getStocksAsync: async () => [],
      sysParamValue: () => '3000',
    },
    follow: () => toDisposable(() => {}),
  });
  const tags = ['510050', '510300'].map(tag);
  store.follow(tags, tags[0]);
  // Moves no time, but lets the answers to the first requests arrive.
  await clock.advanceAsync(0);
  const prices = () => store.calcConstituentData.map(({ buyPrice }) => buyPrice);
  return {
    clock,
    store,
    tags,
    firm,
    asked,
    prices,
    setting: (now: TradeSetting) => change({ before: defaultSetting, now }),
  };
}

it('keeps the panel in front up to date, and no other', async () => {
  const { clock, store, tags, firm, asked, prices } = await open();
  expect(store.calcConstituentData.map(({ stkcode }) => stkcode)).toEqual(shares);
  firm.price = 11;
  await clock.advanceAsync(3000);
  expect(prices()).toEqual([11, 11]);
  store.follow(tags, tags[1]);
  await clock.advanceAsync(0);
  await clock.advanceAsync(3000);
  const polled = () => asked.filter(([funcid]) => funcid === QUOTATIONS).map(([, { ofcode }]) => ofcode);
  // Each panel is asked for once on coming to the front and once more three seconds later; the
  // first gets no further request after the change.
  expect(polled()).toEqual(['510050', '510050', '510300', '510300']);
  store.see(false);
  await clock.advanceAsync(30_000);
  expect(polled()).toHaveLength(4);
  store.see(true);
  // Checked without moving the clock: being seen again asks at once and doesn't wait for the next
  // turn.
  expect(polled()).toHaveLength(5);
});

it('drops an answer for a panel that isn’t in front any more', async () => {
  const { clock, store, tags, firm, prices } = await open();
  let answer = () => {};
  // The next quotation request of the first panel will hang on this promise.
  firm.held = new Promise((resolve) => {
    answer = resolve;
  });
  firm.price = 99;
  await clock.advanceAsync(3000);
  // The request already waiting keeps its promise; those of the second panel are answered straight
  // away.
  firm.held = undefined;
  firm.price = 12;
  store.follow(tags, tags[1]);
  await clock.advanceAsync(0);
  // The late answer brings 99 for the first panel. Both panels have the same shares, so it would
  // show as 99 in the second if it were taken.
  answer();
  await clock.advanceAsync(0);
  expect(prices()).toEqual([12, 12]);
});

it('asks again for constituents that didn’t come, while somebody sees the panel', async () => {
  const { clock, store, tags, firm, prices } = await open();
  firm.refuses.add(CONSTITUENTS);
  store.follow(tags, tags[1]);
  await clock.advanceAsync(0);
  expect([store.fault, prices()]).toEqual(['成分券加载失败：繁忙', []]);
  // The firm would answer again from here on, yet half a minute out of sight brings no rows.
  store.see(false);
  firm.refuses.clear();
  await clock.advanceAsync(30_000);
  expect(prices()).toEqual([]);
  // Refused once more, so that the rows must come from a later try and not from the one made on
  // being seen.
  firm.refuses.add(CONSTITUENTS);
  store.see(true);
  await clock.advanceAsync(0);
  firm.refuses.clear();
  await clock.advanceAsync(10_000);
  expect([store.fault, prices()]).toEqual(['', [10, 10]]);
});

it('says that prices are old, and lets nobody order a basket by them', async () => {
  const { clock, store, firm, prices } = await open();
  const wish = () =>
    basketOrderOf({
      ...{ side: 'buy', kind: 'basket', panel: store.currentETF, etf: store.currentBaseInfo, profitSno: '3' },
      ...{ rows: store.calcConstituentData, isPriceFresh: store.isPriceFresh(), heldFault: store.heldFault },
    });
  // One unit needs 100 of each share at 10. The empty object stands for the second row, whose
  // content isn't compared here.
  expect(wish()).toMatchObject({ order: { projectid: '7', profit_sno: '3', rows: [{ price: 10, qty: 100 }, {}] } });
  firm.refuses.add(QUOTATIONS);
  await clock.advanceAsync(3000);
  // The prices that came before stay on show when a poll fails, but no order is made by them.
  expect([store.pricesFault, prices(), wish()]).toMatchObject([/行情中断/, [10, 10], { fault: /不是最新/ }]);
  firm.refuses.clear();
  await clock.advanceAsync(3000);
  expect([store.pricesFault, 'order' in wish()]).toEqual(['', true]);
  // Nobody polls while the panel is out of sight, so after a minute the last prices no longer
  // count as fresh, though no request has failed.
  store.see(false);
  await clock.advanceAsync(60_000);
  expect('fault' in wish()).toBe(true);
});

it('orders nothing by holdings before they are there', async () => {
  let answer = () => {};
  const held = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // An account of this path type has its holdings read page by page through the request that waits
  // here.
  const { clock, store } = await open({ pathtype: 'a', held });
  // prices have come, and the user goes on
  store.set({ isUseInventory: true });
  const fault = () =>
    basketOrderOf({
      ...{ side: 'buy', kind: 'basket', panel: store.currentETF, etf: store.currentBaseInfo, profitSno: '' },
      ...{ rows: store.calcConstituentData, isPriceFresh: store.isPriceFresh(), heldFault: store.heldFault },
    });
  // constituentRow takes unknown holdings for none and would buy the whole basket, even shares the
  // account has. Hence the order is refused although the prices are there.
  expect([store.calcConstituentData[0]?.buyPrice, fault()]).toMatchObject([10, { fault: /持仓未知/ }]);
  answer();
  await clock.advanceAsync(0);
  expect('order' in fault()).toBe(true);
});

it('finds what is held behind the first page, too', async () => {
  // One more than a page takes. The holding that matters comes last, so it is found only if the
  // second page is asked for.
  const holdings = Array.from({ length: 301 }, (_, at) => ({
    ...{ security_id: at === 300 ? '600001' : `x${at}`, available_qty: 100, etf_redemption_qty: 40 },
  }));
  const { store } = await open({ pathtype: 'a', holdings });
  store.set({ isUseInventory: true, isSellByAvailableCount: true });
  // The first share isn't held: all 100 are bought and none can be sold. Of the second, 100 less
  // the 100 held leaves nothing to buy, and the sale is bound to the 40 that can go.
  const amounts = () => store.calcConstituentData.map(({ buyAmount, sellAmount }) => [buyAmount, sellAmount]);
  await expect.poll(amounts).toEqual([
    [100, 0],
    [0, 40],
  ]);
});

it('a saved setting changes what it is about in all panels, and leaves the rest as each has it', async () => {
  const { store, setting } = await open();
  store.set({ priceRange: '7', buyType: 'B', sellType: 'B' });
  store.setConstituent(store.calcConstituentData[0]!, { buyType: 'C', sellType: 'C' });
  // Just the way of buying differs from the setting before. It replaces B in the panel and C at
  // the constituent, while both ways of selling and the price range stay as they were set.
  setting({ ...defaultSetting, buy_default: priceWays.buy[3]! });
  expect(store.currentETF).toMatchObject({
    settings: { priceRange: '7', buyType: 'D', sellType: 'B' },
    constituentSettings: { '1:600000': { buyType: 'D', sellType: 'C' } },
  });
});
