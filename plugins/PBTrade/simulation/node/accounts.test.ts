import { PriceMode } from '@ob/trade';
import { expect, it } from 'vitest';
import { accountRight } from '../../../../practice/node/account-right.testing';
import { differences } from '../../data/node/books.testing';
import { openDesk, userStore } from './desk.testing';
import { openWorld, type World } from './world.testing';

// Accounts that are taken from their user and given back, barred from trading, told of by a firm that doesn't say what it has stopped
// telling: whatever a window shows of them is so, or it says that it may not be.

const USER = 100_001;
const ACCOUNT = 1001;

/** Somebody orders for the account, wherever he sits. */
function place({ firm, pick }: World, projectid: number): void {
  const stkcode = pick(['600000', '600001', '600005']);
  const price = Number(firm.securities.get(`1:${stkcode}`)!['closeprice']);
  const line = { market: '1', stkcode, projectid, bsflag: '0B', pricemode: PriceMode.LIMIT_PRICE, price };
  firm.practice.exchange.place([{ ...line, qty: 100, amount: 0, more: {} }], { uid: 100_010, name: '' });
}

it.each([
  ['at once', true, 0],
  ['at once, and nothing has happened to it before', false, 0],
  ['during an outage', true, 5000],
  ['during an outage, and nothing has happened to it before', false, 5000],
])('an account that is taken and given back %s is told of again', async (_when, isUsed, gap) => {
  const world = await openWorld(1);
  const { firm, pass } = world;
  const desk = await openDesk(world, userStore(world), String(USER));
  const right = accountRight(firm.practice, USER, ACCOUNT);
  if (isUsed) place(world, ACCOUNT);
  await pass(10_000);
  if (gap) firm.practice.faults.add({ kind: 'drop', ms: gap });
  await pass(100);
  right.take();
  right.give();
  await pass(gap + 2000);
  place(world, ACCOUNT);
  await pass(15_000);
  expect([differences(firm.practice, desk.cache, [ACCOUNT]), desk.cache.lacksRecords(ACCOUNT)]).toEqual([{}, false]);
  desk.close();
  await world.stop();
});
