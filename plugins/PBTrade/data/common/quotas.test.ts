import { expect, it } from 'vitest';
import { quotasOf } from './quotas';

it('reads an exchange’s quota on its own cards, though those of all markets have the columns', () => {
  const card = (market: string, newstkqty: unknown, newstiqty: unknown) => ({
    ...{ projectid: 1, mainflag: '0', market, newstkqty, newstiqty },
  });
  const cards = [card('1', 3000, 1500), card('0', 9500, 0), card('8', 0, 0), card('G', '0', '0'), card('9', 0, 0)];
  expect(quotasOf(cards).get('1')).toEqual({ sh: 3000, sz: 9500, sti: 1500 });
  expect(quotasOf(cards.slice(2)).get('1')).toBeUndefined();
});
