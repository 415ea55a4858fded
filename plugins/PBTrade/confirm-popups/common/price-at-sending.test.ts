/*
 * Checks which price `priceAtSending` settles on, and what doubt it tells, for fresh, old and
 * absent quotes. The quote says 11 and the instruction 10 or 9, so the price alone shows where it
 * came from.
 */
import type { TradeCache, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { priceAtSending } from './price-at-sending';

const instr = { market: '1', stkcode: '600000', bsflag: '0B', instrprice: 10, directdate: 20260105, directtime: 93000 };
/**
 * These 17 digits exceed the range of exact integers, where numbers of this size lie 4 apart.
 * Ending in 000 they are multiples of 8, so they are kept exactly.
 */
const at = (time: string, isOld: boolean) => ({ lastprice: 11, time: Number(`20260105${time}000`), isOld });
const follow = { priceMode: '3', priceType: 'M' };

test.each<[string, TradeRow | undefined, typeof follow, number, string]>([
  ['the market says it', at('100000', false), follow, 11, ''],
  ['an old quote, younger than the instruction', at('093100', true), follow, 11, '按09:31:00的11委托'],
  ['an old quote from before the instruction', at('092900', true), follow, 10, '行情已停止更新而按指令价10委托'],
  ['no quote', undefined, follow, 10, '600000没有行情而按指令价10委托'],
  ['what the exchange prices needs none', undefined, { priceMode: '1', priceType: 'D' }, 10, ''],
])('%s', (_name, quote, choice, price, doubt) => {
  const cache = { quote: () => quote } as unknown as Pick<TradeCache, 'quote'>;
  // An empty doubt is compared as it is, since `stringContaining('')` would accept any text.
  expect(priceAtSending(cache, instr, choice)).toMatchObject({ price, doubt: doubt && expect.stringContaining(doubt) });
});

test.each<[string, TradeRow | undefined, number, string]>([
  ['an old quote is all there is', at('092900', true), 11, '按09:29:00的11委托'],
  ['nothing is known', undefined, 0, '没有行情，也没有指令价'],
])('what was sold at the market’s price isn’t chased at the lowest of the day: %s', (_name, quote, price, doubt) => {
  const cache = { quote: () => quote } as unknown as Pick<TradeCache, 'quote'>;
  // With this `pricemode` the 9 doesn't count as a named price, so even a quote from before the
  // instruction wins with 11, and without a quote the price is 0.
  const sold = { ...instr, bsflag: '0S', pricemode: '1', instrprice: 9 };
  expect(priceAtSending(cache, sold, follow)).toEqual({ price, isOwn: false, doubt: expect.stringContaining(doubt) });
});

test('an instruction whose time has milliseconds is held against an old quote like others', () => {
  const cache = { quote: () => at('092900', true) } as unknown as Pick<TradeCache, 'quote'>;
  // Eight digits are padded to 093000123, which is 09:30:00.123. The quote of 09:29:00 is older,
  // so the instruction's 10 counts.
  expect(priceAtSending(cache, { ...instr, directtime: 93000123 }, follow).price).toBe(10);
});
