/*
 * Checks that a terminal's records agree with the firm's books while the user's right to an
 * account comes and goes. The table of cases covers one account that is taken and given back, with
 * and without an outage. The simulation then mixes such changes with orders, harmed calls, new
 * logins and reloaded pages, lets everything recover, and compares what each terminal shows. A
 * terminal that reports its records as ended is excused, since it doesn't claim to be up to date.
 */
import { PB_LBM, PriceMode } from '@ob/trade';
import { expect, it } from 'vitest';
import { LOOK_ANEW } from '../../../../base/backend/common/connector-sub';
import { accountRight } from '../../../../practice/node/account-right.testing';
import { differences } from '../../data/node/books.testing';
import { type Desk, openDesk, staleRecords, userStore } from './desk.testing';
import { openWorld, simulate, type World } from './world.testing';

// Accounts that are taken from their user and given back, barred from trading, told of by a firm that doesn't say what it has stopped
// telling: whatever a window shows of them is so, or it says that it may not be.

const USER = 100_001;
const ACCOUNT = 1001;

/** Somebody orders for the account, wherever he sits. */
function place({ firm, pick }: World, projectid: number): void {
  const stkcode = pick(['600000', '600001', '600005']);
  const price = Number(firm.securities.get(`1:${stkcode}`)!['closeprice']);
  const line = { market: '1', stkcode, projectid, bsflag: '0B', pricemode: PriceMode.LIMIT_PRICE, price };
  // Placed under another uid than `USER`, so the desk under test isn't the one that sends the
  // order.
  firm.practice.exchange.place([{ ...line, qty: 100, amount: 0, more: {} }], { uid: 100_010, name: '' });
}

// The last number is the outage in milliseconds; 0 means none. The flag says whether the account
// gets an order before it is taken.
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
  // The right changes 100 ms after the outage begins, well within its 5000 ms. The wait of `gap +
  // 2000` that follows ends after it, so the next order is placed with the connection free to
  // return.
  if (gap) firm.practice.faults.add({ kind: 'drop', ms: gap });
  await pass(100);
  right.take();
  right.give();
  await pass(gap + 2000);
  place(world, ACCOUNT);
  await pass(15_000);
  // Both halves matter: the records must equal the books, and the cache must no longer say that it
  // lacks any.
  expect([differences(firm.practice, desk.cache, [ACCOUNT]), desk.cache.lacksRecords(ACCOUNT)]).toEqual([{}, false]);
  desk.close();
  await world.stop();
});

const calls = [PB_LBM.CACHE_ASSET, PB_LBM.LOAD_INFO_SUB, PB_LBM.FIXED_MSG_LOAD];
const accounts = [1001, 1002, 1013, 1014];

simulate('accounts', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { practice } = firm;
  const store = userStore(world);
  const open = () => openDesk(world, store, String(USER));
  let desk: Desk = await open();
  /** Terminals that he has left open where he sat before. */
  const others: Desk[] = [];
  const changeRight = async () => {
    const account = pick(accounts);
    const right = accountRight(practice, USER, account);
    // `take` stands twice, so it makes up half of the draws.
    const change = pick(['take', 'take', 'bar', 'give'] as const);
    tell(`${account}: ${change}`);
    right[change]();
    // In the other cases the account stays as the change left it, until a later step happens to
    // give it back.
    if (chance(60)) {
      await pass(pick([0, 0, 50, 400, 3000]));
      tell(`${account}: given back`);
      right.give();
    }
  };
  for (let step = between(8, 24); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order', 'match', 'stkhold', 'asset']);
    if (chance(60)) await changeRight();
    if (chance(60)) place(world, pick(accounts));
    if (chance(4)) {
      tell('the firm has forgotten who is logged in');
      practice.faults.add({ kind: 'forget' });
      // Waits up to 60 seconds, one at a time, for the terminal to notice, and goes on as soon as
      // it has.
      for (let left = 60; left > 0 && desk.cache.recordsState !== 'ended'; left--) await pass(1000);
      tell(`his terminal: ${desk.cache.recordsState}`);
      desk.close();
      desk = await open();
    }
    if (chance(6)) {
      tell('he logs in at another terminal');
      // The old desk isn't closed: it keeps running beside the new one and is examined at the end.
      others.push(desk);
      desk = await open();
    } else if (chance(8)) {
      tell('the page begins anew');
      desk.close(true);
      desk = await open();
    }
    await pass(pick([0, 50, 1000, 5000, 15_000, 40_000]));
  }
  await pass(40_000);
  await world.recover(LOOK_ANEW + 90_000);
  // he is offered that
  desk.records!.reloader.reloadMsgData();
  // Only the current desk has been told to reload. The terminals left open have to be right
  // without it.
  await pass(60_000);
  // One more order for each account shows whether a desk still hears of it: one that has gone deaf
  // would lack at least this.
  for (const account of accounts) place(world, account);
  await pass(30_000);
  const faults: string[] = [];
  for (const [at, one] of [desk, ...others].entries()) {
    const name = at ? `the terminal that he left ${at}` : 'his terminal';
    const { recordsState } = one.cache;
    tell(`${name}: ${recordsState}`);
    // it says so
    if (recordsState === 'ended') continue;
    for (const fault of staleRecords(world, one, USER, accounts)) faults.push(`${name}: ${fault}`);
  }
  for (const one of [desk, ...others]) one.close(true);
  return faults;
});
