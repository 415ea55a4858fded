/*
 * Drives CreditContractSelectStore through its public calls, with contracts from a fixture map, a
 * query stub and a hand-moved clock. A test names accounts and a security with offer, ticks keys,
 * then reads what is still selected once the list has been built anew. Rows come from the cache
 * map or, for accounts of path type 'a', from the awaited query. Throttled work needs the clock
 * moved, and answers need pending promises to run, before anything is expected.
 */
import { Emitter, ManualClock, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { SearchFilterCatalog } from '../../lists/common/filters';
import { CreditAccount } from '../../rules/common/credit.testing';
import { CreditContractSelectStore } from './contract-selection';

const account = (projectid: number, pathtype = 'm') => new CreditAccount({ projectid, pathtype });
const [first, second, kept] = [account(1), account(2), account(3, 'a')];
const bank = { market: '1', stkcode: '600000' };
const other = { market: '1', stkcode: '600001' };

/**
 * `over` is spread last, so it wins over the defaults.
 */
const contract = (kid: string, projectid: number, over: TradeRow = {}): TradeRow => ({
  ...{ kid, projectid, ...bank, contract_type: '1', contract_status: '0', cash_type: '2' },
  ...{ unrepaid_contract_qty: 1200, total_unrepaid_contract_amt: 300.5, ...over },
});
const all = [
  contract('a', 1),
  contract('b', 2, { unrepaid_contract_qty: 300.5 }),
  contract('c', 1, other),
  contract('loan', 1, { contract_type: '0' }),
  contract('done', 1, { contract_status: '4' }),
  contract('pushed', 3),
];

function open(opType: string, query = async (): Promise<TradeRow[]> => [contract('asked', 3)]) {
  // Rows are copied for each store, so ending a contract in one test leaves `all` unchanged for
  // the next.
  const contracts = new Map(all.map((row) => [row['kid'] as string, { ...row }]));
  const changed = new Emitter<void>();
  const clock = new ManualClock(0);
  const store = new CreditContractSelectStore('instr_contract', opType, {
    ...{ clock, query, rows: { account: () => undefined, accounts: () => [], dict: () => '' } },
    cache: {
      getCreditContract: () => contracts,
      // The event name is ignored: one fire reaches both listeners of watch, the one that lists
      // again and the one that asks counters.
      on: (_event, listener) => changed.event(() => listener(undefined as never)),
    },
    catalog: (tabIndex) => new SearchFilterCatalog({ now: () => new Date(0) } as never, { tabIndex }),
  });
  const tick = (...kids: string[]) => store.ticks.setAll(kids, true);
  const ticked = () => store.selected.map(({ kid }) => kid);
  return { store, contracts, tick, ticked, changed, clock };
}

test('a contract stays ticked only while it is in the list', () => {
  const { store, contracts, tick, ticked, changed, clock } = open('ContractBuy');
  store.offer({ accounts: [first, second], ...bank });
  tick('a', 'b');
  expect([ticked(), store.unrepaidContractQty]).toEqual([['a', 'b'], 1500.5]);
  store.offer({ accounts: [first], ...bank });
  expect(ticked()).toEqual(['a']);
  // Now 'c' is listed and 'a' has left, which takes its tick away; listing 'a' again below brings
  // it back unticked.
  store.offer({ accounts: [first], ...other });
  expect(ticked()).toEqual([]);
  store.offer({ accounts: [first], ...bank });
  expect(ticked()).toEqual([]);
  // and one that somebody else ends meanwhile goes too
  tick('a');
  store.watch();
  contracts.get('a')!['contract_status'] = '4';
  changed.fire();
  clock.advance(1000);
  expect(ticked()).toEqual([]);
});

test('loans are repaid by the sale of anything, and are no contracts of securities', () => {
  const { store, tick, ticked } = open('ContractSale');
  store.offer({ accounts: [first], ...bank });
  // 'a' has type '1', which a sale doesn't give back, so its tick counts for nothing. 'loan'
  // outlasts the change of security because codes are compared for a buy alone.
  tick('loan', 'a');
  store.offer({ accounts: [first], ...other });
  expect([ticked(), store.totalUnrepaidContractAmt]).toEqual([['loan'], 300.5]);
});

test('a counter that keeps its contracts to itself is asked for them', async () => {
  const { store, tick, ticked } = open('ContractBuy');
  store.offer({ accounts: [kept], ...bank });
  // setImmediate runs after the queued promise callbacks, so the answer is in the list by then.
  await Promise.resolve().then(() => new Promise(setImmediate));
  tick('asked', 'pushed');
  expect(ticked()).toEqual(['asked']);
});

test('a counter that takes its time is heard, though there are trades all the while', async () => {
  const answers: ((rows: TradeRow[]) => void)[] = [];
  const { store, tick, ticked, changed, clock } = open(
    'ContractBuy',
    () => new Promise((resolve) => answers.push(resolve)),
  );
  store.offer({ accounts: [kept], ...bank });
  store.watch();
  // The first question stays open throughout. Those from watch and from the three trades fold into
  // one waiting question, which goes out when answers[0] is resolved.
  for (let trades = 0; trades < 3; trades++) {
    changed.fire();
    await clock.advanceAsync(3000);
  }
  expect(answers).toHaveLength(1);
  answers[0]!([contract('asked', 3)]);
  await clock.advanceAsync(0);
  tick('asked');
  expect([ticked(), answers.length]).toEqual([['asked'], 2]);
  // what it says last counts
  answers[1]!([]);
  await clock.advanceAsync(0);
  expect([ticked(), answers.length]).toEqual([[], 2]);
});

test('what an account owes on another day is asked for again where its counter didn’t say', async () => {
  const query = vi.fn(async () => [contract('asked', 3)]);
  const { store } = open('ContractBuy', query);
  store.offer({ accounts: [kept], ...bank });
  // offer has already put its own question, so the rejection falls to the first renew; the second
  // gets the usual rows.
  query.mockRejectedValueOnce(new Error('没有应答'));
  await expect(store.renew()).rejects.toThrow('没有应答');
  const before = query.mock.calls.length;
  await store.renew();
  expect(query.mock.calls.length).toBe(before + 1);
});
