/*
 * Plays a login at which the firm's first answer fails and a later one brings the saved contracts.
 * The manual clock stands in for the wait between questions, and kept for the settings that are
 * saved. What was added in between must stay in front, and nothing may be written before the firm
 * has answered.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { type FocusItem, followedItems } from './focus-list';

const item = (code: string): FocusItem => ({ name: `50ETF购${code}`, code, exchange: 908 });
const codes = (items: unknown) => (items as FocusItem[]).map(({ code }) => code);

test('contracts that are followed are there at the next login, and none are lost where the firm tells them late', async () => {
  const clock = new ManualClock(0);
  const saved = [{ paramname: 'focusList', paramvalue: JSON.stringify([item('1'), item('2')]) }];
  let answer = { errcode: -1, errmsg: '没有应答', data: [] as TradeRow[] };
  const ask = vi.fn(async () => ({ ...answer, results: [answer.data] }));
  const kept: TradeRow = {};
  const settings = {
    getClientSetting: (name: string) => kept[name],
    setClientSetting: (values: TradeRow) => Object.assign(kept, values),
  };
  const followed = followedItems({ clock, ask: ask as never, userId: () => 100001, settings });
  followed.add(item('3'));
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(1));
  // saved when the user leaves, in the place of what the firm has
  expect(kept).toEqual({});
  answer = { errcode: 0, errmsg: '', data: saved };
  await vi.waitFor(() => {
    // Advanced on each try, because the next question is scheduled only after the failed answer
    // has been handled, and its own answer takes a further turn.
    clock.advance(30_000);
    expect(codes(followed.items)).toEqual(['3', '1', '2']);
  });
  // Writing is allowed by now, so the removal reaches the settings at once.
  followed.remove(item('1'));
  expect(codes(kept['focusList'])).toEqual(['3', '2']);
});
