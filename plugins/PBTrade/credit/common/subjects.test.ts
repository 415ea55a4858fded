/*
 * Checks the sync button's countdown and messages, the rows of the subject lists, and what the
 * record store tells its listeners. The sync runs on a manual clock and is answered by hand, so
 * each test decides whether an answer comes before or after the countdown ends. The list tests
 * share three accounts with the same security, which differ in their projectid and pathtype.
 */
import { Emitter, ManualClock, type Told, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { SubjectRecords } from './subject-records';
import { failed, idle, running, SubjectSync, succeeded } from './subject-sync';
import { lentAnew, type SubjectAccount, type SubjectHost, subjectKinds, subjectList } from './subjects';

function syncing() {
  const clock = new ManualClock();
  const answers: ((errcode: number) => void)[] = [];
  const loaded: string[] = [];
  const sync = new SubjectSync({
    clock,
    // A request stays open until the test calls its entry in answers with an errcode; zero means
    // success. Entries stand in the order of the requests.
    request: () =>
      new Promise<Told>((resolve) =>
        answers.push((errcode) => resolve({ errcode, errmsg: '柜台忙', data: [], more: [] })),
      ),
    async reload(projectid) {
      loaded.push(projectid);
      return true;
    },
  });
  const shown = () => [sync.caption, sync.tip];
  return { clock, answers, loaded, sync, shown };
}

test('a sync that succeeds says so for a second, and can be asked for again only after ten', async () => {
  const { clock, answers, loaded, sync, shown } = syncing();
  void sync.start('1');
  void sync.start('1');
  // The second start finds the countdown running and returns before it asks, so there is one
  // request. For the same reason choose refuses.
  expect([answers.length, ...shown(), sync.choose('乙')]).toEqual([1, '10s', running, false]);
  await clock.advanceAsync(3000);
  answers[0]!(0);
  await clock.advanceAsync(0);
  // Success doesn't stop the countdown: three of ten seconds have passed, so the caption is 7s
  // while the tip already tells of success.
  expect([...shown(), ...loaded]).toEqual(['7s', succeeded, '1']);
  await clock.advanceAsync(1000);
  expect(shown()).toEqual(['6s', '']);
  await clock.advanceAsync(6000);
  // No timer may be left over once the countdown has reached zero.
  expect([...shown(), clock.pending]).toEqual([idle, '', 0]);
});

test('a sync without an answer has failed until the answer comes', async () => {
  const { clock, answers, loaded, sync, shown } = syncing();
  void sync.start('1');
  await clock.advanceAsync(10_000);
  // The tenth tick finds the tip still at running and turns it into failed.
  expect(shown()).toEqual([idle, failed]);
  answers[0]!(0);
  await clock.advanceAsync(0);
  // The late answer still belongs to the latest request, so it replaces the failure.
  expect([...shown(), ...loaded]).toEqual([idle, succeeded, '1']);
  void sync.start('1');
  answers[1]!(-1);
  await clock.advanceAsync(0);
  // A refusal sets the countdown back to zero at once, so the user can choose again without
  // waiting ten seconds.
  expect(shown()).toEqual([idle, failed]);
  expect([sync.choose('乙'), ...shown()]).toEqual([true, idle, '']);
});

const target = { market: '1', stkcode: '600010', creditfundctrl: '0', creditstkctrl: '1', rzmarginrate: 1 };
const account = (projectid: number, pathtype: string) =>
  ({
    ...{ projectid, fundid: 1, pathtype, fundname: '产品', projectname: '信用' },
    allTargets: new Map([['1:600010', { ...target, pathtype, rqmarginrate: 0.5 }]]),
    allCollateral: new Map([['1:600010', { market: '1', stkcode: '600010', pledgerate: '0.7' }]]),
  }) as unknown as SubjectAccount;
const accounts = [account(1, 'm'), account(2, 'a'), account(3, 'o')];
const host: SubjectHost = {
  subjects: () => accounts,
  reserved: () => [],
  account: (projectid) => accounts.find((one) => one.projectid === projectid),
  accounts: () => accounts,
  dict: () => '',
  stockName: () => '',
  // Account 1 has no known rates, so its interest cells have to be empty and not zero.
  rates: ({ projectid }) => (projectid === 1 ? undefined : { rzintrrate: 0.065, rqintrrate: 0.085 }),
  lendable: () => 3000,
};

test.each([
  ['financing', [1, 2, 3], { slo_status: '正常', marginrate: '100.00%', FN_EX_FINANCING_RATE: '' }],
  // two counters lend nothing to everybody
  ['securities', [1], { slo_status: '暂停', marginrate: '50.00%', enable_qty: 3000, FN_EX_SECURITIES_RATE: '' }],
  ['cltrl', [1, 2, 3], { pledgerate: '70.00%', stkname: '600010', FN_EX_MARKET: '上交所' }],
] as const)('the list %s tells what accounts may trade', (kind, projects, shown) => {
  const rows = [...subjectKinds[kind].rows(host)];
  expect(rows.map(({ projectid }) => projectid)).toEqual(projects);
  const { values } = subjectList(kind, host, { open: () => ({ dispose() {} }) });
  // Runs every value function on the first row, which belongs to account 1. Its margin is 100.00%
  // from rzmarginrate 1 or 50.00% from rqmarginrate 0.5.
  const view = Object.fromEntries(Object.entries(values).map(([field, of]) => [field, of(rows[0]!)]));
  expect(view).toMatchObject(shown);
});

test('a pool that changes is told for each account that can borrow of it', () => {
  const pools: TradeRow[] = [{ pathtype: 'm', market: '1', stkcode: '600010' }];
  const [listed] = subjectKinds.securities.rows(host);
  expect([...lentAnew(host, pools)]).toEqual([listed]);
  // A pool for a code that is not among an account's targets gives no row.
  expect([...lentAnew(host, [{ ...pools[0]!, stkcode: '600020' }])]).toEqual([]);
});

test('an account that gets another list keeps the rows of the others', () => {
  const lists = new Emitter<SubjectAccount>();
  const none = new Emitter<readonly TradeRow[]>().event;
  const records = new SubjectRecords('cltrl', host, { lists: lists.event, pools: none, reserved: none });
  const heard: unknown[][] = [];
  records.onChange((changed) => heard.push([...changed].map(({ kid, isGone }) => [kid, isGone === true])));
  // Reading all rows first also makes the store remember each account's kids. Without that it
  // couldn't tell below that 600010 is gone.
  expect([...records.all()]).toHaveLength(3);
  const collateral = { market: '1', stkcode: '600030', pledgerate: '0.7' };
  lists.fire({ ...accounts[0]!, allCollateral: new Map([['1:600030', collateral]]) } as SubjectAccount);
  expect(heard).toEqual([
    [
      ['1:1:600030', false],
      ['1:1:600010', true],
    ],
  ]);
});
