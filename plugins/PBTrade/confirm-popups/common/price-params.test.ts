import { ManualClock, PriceMode, PriceType, type TradeRow } from '@ob/trade';
import { autorun } from 'mobx';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import type { RulesCache } from '../../rules/common/order-form';
import { Confirmation } from './confirmation';
import { calcInstrPrice, PriceParamStore } from './price-params';
import { PriceTerms, RowQuotes } from './price-terms';

const { LIMIT_PRICE, MARKET_PRICE, FOLLOW_PRICE, ANY_PRICE } = PriceMode;
const quote = { lastprice: 10, saleprice2: 10.4, buyprice2: 9.6, maxrisevalue: 10.2, maxdownvalue: 9.8 };
const row = { market: '1', stkcode: '600000', bsflag: '0B', instrprice: 10.1 };
const isNew = { isChiNext: () => true, isInIPOFirstFiveDay: () => true };

test.each<[string, string, string, TradeRow, object, number]>([
  ['the latest price unless something else is chosen', '', '', row, quote, 10],
  ['a level of the other side, within the limits', FOLLOW_PRICE, 'B', row, quote, 10.2],
  ['the same for a sale', FOLLOW_PRICE, 'B', { ...row, bsflag: '0S' }, quote, 9.8],
  ['an unknown flag buys', FOLLOW_PRICE, 'B', { ...row, bsflag: '??' }, quote, 10.2],
  ['no limits', FOLLOW_PRICE, 'B', row, { ...quote, maxrisevalue: 0, maxdownvalue: undefined }, 10.4],
  ['nobody sells: the last price', FOLLOW_PRICE, 'A', row, { ...quote, saleprice1: 0 }, 10],
  ['nobody buys', FOLLOW_PRICE, 'A', { ...row, bsflag: '0S' }, { ...quote, buyprice1: 0 }, 10],
  ['the own side, before the first trade', FOLLOW_PRICE, 'F', row, { ...quote, lastprice: 0, closeprice: 9.9 }, 9.9],
  ['no price at all', FOLLOW_PRICE, 'A', row, { maxdownvalue: 9.8 }, 0],
  ['its own price', LIMIT_PRICE, '', row, quote, 10.1],
  ['the market makes it', MARKET_PRICE, '', row, quote, 0],
  ['any price', ANY_PRICE, '', row, quote, 0],
])('%s', (_name, priceMode, priceType, given, known, price) => {
  expect(calcInstrPrice({ quote: () => known }, given, { priceMode, priceType })).toBe(price);
});

test.each([
  [
    'the STAR market’s own kinds elsewhere',
    {},
    { priceMode: MARKET_PRICE, shMktPrice: PriceType.SHI },
    '当前市价不支持非科创板股票',
  ],
  ['the market price of a new share', isNew, { priceMode: MARKET_PRICE }, '创业板股票上市前五日不支持市价交易'],
  ['the limits of a new share', isNew, { priceType: PriceType.RAISE_LIMIT_PRICE }, '创业板前五日无涨跌停价'],
])('%s can’t be ordered, and that is told', (_name, security, stored, tips) => {
  const cache = { stock: () => securityOf(security), isRegistration: () => false } as unknown as RulesCache;
  const store = new PriceParamStore(cache, [row], stored);
  expect([store.preventDoOrder, store.tips]).toEqual([true, tips]);
  store.choose({ priceMode: LIMIT_PRICE });
  expect([store.preventDoOrder, store.tips.slice(0, 3), store.sent.priceType]).toEqual([false, '限价：', '9']);
});

test('what becomes of all rows is told where it does of all', () => {
  const stock = (_market: string, stkcode: string) => securityOf({ stktype: stkcode === '110001' ? 'C' : '0' });
  const cache = { stock, isRegistration: () => false } as unknown as RulesCache;
  const store = new PriceParamStore(cache, [row, { ...row, stkcode: '110001' }]);
  expect(store.tips).toContain('跟盘价：所有指令明细');
  store.choose({ bondPriceMode: LIMIT_PRICE });
  expect(store.tips).toBe('');
});

test('repos are priced with the bonds: a chase tells the firm so', () => {
  const cache = { stock: () => securityOf({ stktype: 'G' }), isRegistration: () => false } as unknown as RulesCache;
  const store = new PriceParamStore(cache, [row], { priceMode: MARKET_PRICE });
  store.choose({ bondPriceMode: LIMIT_PRICE });
  expect([store.groups, store.modesOf('bond'), store.paramsOf(row).priceMode]).toEqual([
    ['bond'],
    [LIMIT_PRICE, FOLLOW_PRICE],
    LIMIT_PRICE,
  ]);
});

test('options have market orders of their own, and no limit price', () => {
  const cache = { stock: () => undefined, isRegistration: () => false } as unknown as RulesCache;
  const { choices, groups, tips } = new PriceParamStore(cache, [row], {}, 'stockOptionAdditionOrder');
  expect([choices.priceMode, choices.priceType, choices.shMktPrice, groups]).toEqual(['3', 'M', 'm', ['option']]);
  expect(tips).toContain('委托追单');
});

test('rows move with the market until they have a price of their own, which begins where they were', () => {
  let heard = () => {};
  let lastprice = 10;
  const cache = {
    ...{ stock: () => securityOf(), isRegistration: () => false },
    quote: () => ({ ...quote, lastprice }),
  } as unknown as RulesCache;
  const store = new PriceParamStore(cache, [row]);
  const quotes = new RowQuotes(
    cache,
    (_stock, onQuote) => {
      heard = onQuote;
      return { dispose() {} };
    },
    [row],
    new ManualClock(),
  );
  const terms = new PriceTerms(cache, store, quotes, () => {});
  const confirmation = new Confirmation([{ ...row, kid: '7', price: 9, qty: 100 }], {
    ...{
      clock: new ManualClock(),
      cache,
      terms,
      renewed: (instr) => ({ ...instr, qty: 100 - Number(instr['matchqty']) }),
    },
  });
  const prices: unknown[] = [];
  const stop = autorun(() => prices.push(confirmation.lines[0]!.row['price']));
  lastprice = 10.1;
  heard();
  store.choose({ priceMode: LIMIT_PRICE });
  lastprice = 10.15;
  heard();
  confirmation.edit(confirmation.lines[0]!, 'price', '9.9');
  store.choose({ priceMode: FOLLOW_PRICE });
  stop();
  // what was typed is for limit prices only
  expect(prices).toEqual([10, 10.1, 10.1, 9.9, 10.15]);

  const match = (matchqty: number) => confirmation.follow(new Map([['7', { matchqty, instrqty: 100 }]]));
  match(40);
  expect(confirmation.chosen[0]!.row).toMatchObject({ qty: 60 });
  match(100);
  expect([confirmation.chosen, confirmation.refusal]).toEqual([[], '没有可下达的指令']);
});

test('nothing follows a market of which no quote has come', () => {
  let known: object | undefined;
  const cache = { ...{ stock: () => securityOf(), isRegistration: () => false }, quote: () => known };
  const store = new PriceParamStore(cache as unknown as RulesCache, [row]);
  const terms = new PriceTerms(cache as unknown as RulesCache, store, cache as never, () => {});
  const faultNow = (price = 0) => terms.faultOf(terms.applied({ ...row, price }));
  const before = [faultNow(), faultNow(9)];
  known = quote;
  const fault = '行情尚未到达，不能按跟盘价下达';
  expect([before, faultNow()]).toEqual([[fault, fault], '']);
  // the market makes the price, but nothing says what the order costs
  known = undefined;
  store.choose({ priceMode: MARKET_PRICE });
  expect([faultNow(), faultNow(9)]).toEqual(['行情尚未到达，不能按市价下达', '']);
});

test('nothing follows a price from when somebody last looked, before the next one comes or it is known that none does', () => {
  const cache = {
    ...{ stock: () => securityOf(), isRegistration: () => false, quote: () => ({ ...quote, isOld: true }) },
  } as unknown as RulesCache;
  const clock = new ManualClock();
  const open = () => {
    let hear = { onQuote() {}, onFault() {} };
    const follow = (_stock: unknown, onQuote: () => void, onFault: () => void) => {
      hear = { onQuote, onFault };
      return { dispose() {} };
    };
    const quotes = new RowQuotes(cache, follow, [row], clock);
    const terms = new PriceTerms(cache, new PriceParamStore(cache, [row]), quotes, () => {});
    const isFit = () => terms.faultOf(terms.applied({ ...row, price: 9 })) === '';
    return { isFit, hear };
  };
  const [quoted, missing, silent] = [open(), open(), open()];
  expect([quoted, missing, silent].map(({ isFit }) => isFit())).toEqual([false, false, false]);
  quoted.hear.onQuote();
  missing.hear.onFault();
  expect([quoted, missing, silent].map(({ isFit }) => isFit())).toEqual([true, true, false]);
  clock.advance(3000);
  expect(silent.isFit()).toBe(true);
});

test('a thousand rows are looked through once for the prices of all, not once for each', () => {
  const cache = {
    ...{ stock: () => securityOf(), isRegistration: () => false, quote: () => quote },
  } as unknown as RulesCache;
  const clock = new ManualClock();
  const hear: (() => void)[] = [];
  const rows = Array.from({ length: 1000 }, (_, at) => ({ ...row, stkcode: String(600_000 + (at % 50)), qty: 100 }));
  const follow = (_stock: unknown, onQuote: () => void) => {
    hear.push(onQuote);
    return { dispose() {} };
  };
  const quotes = new RowQuotes(cache, follow, rows, clock);
  const terms = new PriceTerms(cache, new PriceParamStore(cache, rows), quotes, () => {});
  const confirmation = new Confirmation(rows, { clock, cache, terms });
  const refusals: string[] = [];
  const stop = autorun(() => refusals.push(confirmation.lines.map(({ fault }) => fault).find(Boolean) ?? ''));
  for (const quoted of hear) quoted();
  clock.advance(200);
  stop();
  expect(refusals).toEqual(['行情尚未到达，不能按跟盘价下达', '']);
});
