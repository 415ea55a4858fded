/*
 * Drives the panels for bank transfers and for allocations between counters against a practice
 * firm, and compares what they tell with the firm's own accounts and moves. One firm, one window
 * and one clock serve all the tests, so money that a test moves is still moved in the next; tests
 * therefore count from a `before` or `count` of their own. Patience runs on the manual clock and
 * ends when a test advances it, whereas `vi.waitFor` and `setTimeout` wait in real time. Faults
 * added to the firm make it answer late, twice or not at all.
 */
import {
  type Asset,
  AtpTransDirection,
  accountBusiFlag,
  add,
  BankTransferDirection,
  type Callback,
  FundTransferType,
  getDatasetValue,
  type LbmAnswer,
  ManualClock,
  numberOf,
  PB_LBM,
  TIMED_OUT,
  type TradeRow,
} from '@ob/trade';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { CONTENT_FILES, type StationFile } from '../../../../base/backend/common/content-files';
import { encryptLoginSecret } from '../../../../base/backend/node/login-cipher';
import type { Fault } from '../../../../practice/common/faults';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { BankTransfer } from '../common/bank-transfer';
import { type Centre, FundAllocation } from '../common/fund-allocation';
import { type MoneyNotice, moveMoney, type Notify, Running } from '../common/secret-request';

// Money from banks to accounts and back, and between counters: what the panel says, the firm's books, its flows and the
// balances that it pushes are held against each other.

const [TRADED, ON_CREDIT, TWO_CENTRES] = [1001, 1003, 1008];
/**
 * A transfer into securities and a question for the bank's balance take `BANK`; a transfer to the
 * bank and an allocation take `OWN`. The table below sends `OWN` into securities to get the
 * refusal of a wrong password.
 */
const [BANK, OWN] = ['123456', '654321'];
const { toSecurities, toBank } = BankTransferDirection;
/**
 * Shared by the firm and the panels, so that one `advance` moves the time of both.
 */
const clock = new ManualClock(Date.now());
let firm: TestFirm;
let key: string;
let window: Awaited<ReturnType<TestFirm['open']>>;
/** Holds the cipher texts back. */
let encrypting: Promise<unknown> | undefined;

// The key is read from the stations file that this firm serves, so `protect` encrypts with the key
// of the firm under test and not with one written down here.
beforeAll(async () => {
  firm = await startFirm(clock);
  const stations = await fetch(`${firm.practice.origin}/${CONTENT_FILES.stations}`);
  key = ((await stations.json()) as StationFile).login_public_key;
  window = await firm.open();
});
afterAll(async () => {
  window.line.close();
  await firm.stop();
});
// Accounts and moves are left as they are. `mockClear` forgets the calls but not an answer queued
// with a `Once` method, so a test has to use up those it queues, or the next one gets them.
beforeEach(() => {
  firm.practice.faults.clear();
  keptDoubts.clear();
  mayRepeat.mockClear();
  encrypting = undefined;
});

/** Keeps what is told, and what was taken back. */
function keepNotices() {
  const notices: MoneyNotice[] = [];
  const takenBack: MoneyNotice[] = [];
  // Taking a notice back doesn't remove it from `notices`: it is listed in `takenBack` too, so a
  // test can compare what was told with what was withdrawn.
  const notify: Notify = (notice) => {
    notices.push(notice);
    return () => takenBack.push(notice);
  };
  return { notices, takenBack, notify };
}

/**
 * Says no unless a test queues another answer, so a repeated transfer stops at the question by
 * default. The unused parameters give `mock.calls` its types, from which `isDone` is read later.
 */
const mayRepeat = vi.fn(async (_about: string, _isDone: boolean) => false);
/** Of the user's today: a page that comes next has it, too. */
const keptDoubts = new Map<string, boolean>();
const secretHost = () => ({
  clock,
  commonRquest: (...given: Parameters<typeof window.requests.commonRquest>) => window.requests.commonRquest(...given),
  async protect(password: string) {
    // Goes straight on while `encrypting` is undefined; a pending promise keeps the request from
    // leaving until the test resolves it.
    await encrypting;
    return encryptLoginSecret(password, key);
  },
  // The tests end this patience with `clock.advance(5000)`, so the two numbers have to stay equal.
  patience: () => 5000,
  mayRepeat,
  kept: { has: (about: string) => keptDoubts.get(about) === true, set: keptDoubts.set.bind(keptDoubts) },
  accounts: (): readonly Asset[] =>
    window.cache.getAsset().filter(({ busiflag }) => busiflag !== accountBusiFlag.futures),
});

async function openTransfer() {
  const { notices, takenBack, notify } = keepNotices();
  const transfer = new BankTransfer({ ...secretHost(), notify });
  await transfer.load();
  const choose = async (direction: typeof toSecurities | typeof toBank, bank: string, projectid = TRADED) => {
    transfer.turn(direction);
    // Out of an account, the product is chosen first and its balance awaited, because the amount
    // is filled in from it and checked against it. Into securities, the account comes with the
    // bank's entry.
    if (direction === toBank) {
      transfer.chooseProduct(String(projectid));
      await vi.waitFor(() => expect(transfer.fetchable).toBeDefined());
    }
    transfer.chooseBank(transfer.banks.find(({ label }) => label === `${bank}/${projectid}`)!.value);
  };
  const fill = (amount: string, password: string) => {
    transfer.changeAmount(amount);
    transfer.typePassword(password);
  };
  return { transfer, notices, takenBack, choose, fill };
}

const account = (projectid: number) => firm.practice.exchange.accounts.get(projectid)!;
/**
 * `no` is the place of the bank in the project's list; the tests here read the first one.
 */
const atBank = (projectid: number, no = 0) => {
  const { money } = firm.practice;
  const { project } = account(projectid);
  return money.atBank(project, money.banksOf(project)[no]!);
};

/**
 * Asks through the window's own line, as a panel would. At most 100 rows are requested: with more
 * flows than that on one account, the sum in `expectAgreement` would no longer add up.
 */
async function flowsOf(projectid: number): Promise<TradeRow[]> {
  const params = { accounts: String(projectid), request_num: 100 };
  const { jdata } = await window.line.api.callLBMAsync(PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD, params);
  return getDatasetValue(jdata, 0);
}

/** What the firm has pushed, its flows and its books say the same of the account. */
async function expectAgreement(projectid: number): Promise<void> {
  const { available } = account(projectid);
  // The push arrives in its own time and is waited for; the flows are asked for after it.
  await vi.waitFor(() => expect(numberOf(window.cache.asset(projectid)!.detail!['t1insassetavl'])).toBe(available));
  // The newest flow is expected first, as its `post_balance` has to be the balance of now. An
  // account without flows fails here.
  const [last, ...earlier] = await flowsOf(projectid);
  expect(numberOf(last!['post_balance'])).toBe(available);
  // Adds what has come and gone to an opening balance of 100,000,000, so it suits accounts that
  // began with that. After 2,500,000.50 came in, the sum has to be 102,500,000.50; once the same
  // has gone back, 100,000,000 again.
  const moved = add(0, ...[last!, ...earlier].map((row) => numberOf(row['occur_balance'])));
  expect(add(100_000_000, moved)).toBe(available);
}

test('money comes from a bank and goes back, once however often the button is pressed', async () => {
  const { transfer, notices, choose, fill } = await openTransfer();
  await choose(toSecurities, '衡江银行');
  // the only account of the entry is chosen with it
  expect(transfer.selectedFund).toContain('8810010001');
  fill('2500000.5', BANK);
  for (let press = 0; press < 3; press++) {
    transfer.clickTransfer();
    // typing doesn't free the button
    fill('2500000.5', BANK);
  }
  await vi.waitFor(() => expect(notices).toHaveLength(1));
  expect(notices[0]).toMatchObject({ kind: 'done', about: expect.stringContaining('2,500,000.50元') });
  // `waitFor` is content with the first notice, so it is the books that show that one press of
  // three counted: 100,000,000 + 2,500,000.50 here and 20,000,000 − 2,500,000.50 at the bank.
  expect([account(TRADED).available, atBank(TRADED)]).toEqual([102_500_000.5, 17_499_999.5]);
  await expectAgreement(TRADED);

  await choose(toBank, '衡江银行');
  // The whole balance is offered as the amount. One cent more, 102,500,000.51, is then turned down
  // by the panel itself, and `clickTransfer` names the field to correct.
  expect([transfer.fetchable, transfer.amount]).toEqual([102_500_000.5, '102500000.50']);
  fill('102500000.51', OWN);
  expect([transfer.tip, transfer.clickTransfer()]).toEqual(['转出金额大于账户最大可转金额，请确认', 'amount']);
  fill('2500000.50', OWN);
  transfer.clickTransfer();
  expect(transfer.password).toBe('');
  await vi.waitFor(() => expect(notices).toHaveLength(2));
  // what can still leave is asked anew
  await vi.waitFor(() => expect(transfer.fetchable).toBe(100_000_000));
  expect([account(TRADED).available, atBank(TRADED)]).toEqual([100_000_000, 20_000_000]);
  await expectAgreement(TRADED);
});

const funcid = PB_LBM.FUND_TRANSFER_ACCOUNTS;
/**
 * The table's rows have to use these very objects: the test below finds them with `===` and
 * `includes`, which an equal copy wouldn't satisfy.
 */
const doubt = { kind: 'warn', text: '银证转账超时，请与柜台管理员确认资金银行转证券是否成功' };
const done = { kind: 'done', text: '银证转账成功' };

// The columns are the name, the fault, the bank, the password, the notices in their order and what
// the account gains. A lost answer still gains 1000, as the money moves and merely the word of it
// is missing; the two refusals gain nothing.
test.each<[string, Omit<Fault, 'funcid'> | undefined, string, string, object[], number]>([
  ['does it', undefined, '衡江银行', BANK, [done], 1000],
  ['answers late', { kind: 'late', ms: 400 }, '衡江银行', BANK, [doubt, done], 1000],
  ['is never heard', { kind: 'lose' }, '衡江银行', BANK, [doubt], 1000],
  ['answers twice', { kind: 'twice' }, '衡江银行', BANK, [done], 1000],
  ['refuses', undefined, '止水银行', BANK, [{ kind: 'error', text: '止水银行拒绝：超过单日转账限额' }], 0],
  ['knows another password', undefined, '衡江银行', OWN, [{ kind: 'error', text: '银行密码错误' }], 0],
])('a bank that %s', async (_name, fault, bank, password, told, moved) => {
  const { transfer, notices, takenBack, choose, fill } = await openTransfer();
  // Rows before this one have left their 1000 in the account, so both numbers are taken anew.
  const [before, count] = [account(TRADED).available, firm.practice.money.moves.length];
  if (fault) firm.practice.faults.add({ ...fault, funcid });
  await choose(toSecurities, bank);
  fill('1000', password);
  transfer.clickTransfer();
  // The password leaves the field with the press. It is back after a refusal or a timeout, which
  // is checked further down.
  expect([transfer.isRunning, transfer.password]).toEqual([true, '']);
  if (told[0] === doubt) {
    // The clock may move only once the firm has the transfer. If time ran out during the
    // encryption, `askWithSecret` would tell that nothing was sent, and there would be no doubt to
    // test.
    await vi.waitFor(() => expect(firm.practice.money.moves).toHaveLength(count + 1));
    clock.advance(5000);
    await vi.waitFor(() => expect(notices).toHaveLength(1));
    expect(transfer.isRunning).toBe(false);
  }
  await vi.waitFor(() => expect(notices).toMatchObject(told));
  // nothing comes behind it
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(notices).toHaveLength(told.length);
  // the answer ends the doubt
  expect(takenBack).toEqual(notices.slice(0, -1));
  expect([transfer.isRunning, account(TRADED).available]).toEqual([false, before + moved]);
  // who wasn't successful only presses again
  expect(transfer.password).toBe(told.includes(done) ? '' : password);
  transfer.leave();
  expect(transfer.password).toBe('');
  await expectAgreement(TRADED);
});

test('a transfer whose time ran out before its password was encrypted is never sent', async () => {
  const { transfer, notices, choose, fill } = await openTransfer();
  const count = firm.practice.money.moves.length;
  let encrypt = () => {};
  // The executor runs at once, so `encrypt` is the promise's resolver before the next statement.
  encrypting = new Promise<void>((resolve) => (encrypt = resolve));
  await choose(toSecurities, '衡江银行');
  fill('1000', BANK);
  transfer.clickTransfer();
  // Exactly the patience: the timer fires within `advance`, so the notice is there without
  // waiting.
  clock.advance(5000);
  expect(notices).toMatchObject([{ kind: 'error', text: expect.stringContaining('未发送') }]);
  // The cipher text is ready now, but `send` finds the request given up and returns. The 100 ms
  // give a transfer that went out after all the time to show up in `moves`.
  encrypt();
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([firm.practice.money.moves.length, notices.length]).toEqual([count, 1]);
});

test('a balance that comes after another account was chosen is dropped', async () => {
  const { transfer } = await openTransfer();
  transfer.turn(toBank);
  // Meant for the query of the first account, which is overtaken by that of the second.
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.ACCOUNT_QUICK_QUERY, ms: 200 });
  transfer.chooseProduct(String(TRADED));
  // on ATP it is the money at UF20 that can leave
  transfer.chooseProduct(String(ON_CREDIT));
  expect(transfer.tip).toBe('需提前将资金从ATP划拨到UF20，再从UF20转出到银行');
  await vi.waitFor(() => expect(transfer.fetchable).toBe(3_000_000));
  // Outlasts the 200 ms of the held answer. Had it been taken, `fetchable` would show the money of
  // `TRADED` instead of 3,000,000.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([transfer.fetchable, transfer.amount]).toEqual([3_000_000, '3000000.00']);

  const [first, second] = transfer.entries;
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.ACCOUNT_AMOUNT_QUERY, ms: 100 });
  transfer.chooseQueried(first!.id);
  transfer.typeQueryPassword(`${BANK}7`);
  transfer.queryBankAcount();
  // Another entry is chosen while the bank is still being asked. The query ends, yet neither its
  // balance nor its tip may appear beside the new entry; leaving the panel, below, has the same
  // effect.
  transfer.chooseQueried(second!.id);
  await vi.waitFor(() => expect(transfer.isQuerying).toBe(false));
  expect([transfer.balance, transfer.queryTip]).toEqual([undefined, '']);
  transfer.chooseQueried(first!.id);
  transfer.typeQueryPassword(BANK);
  transfer.queryBankAcount();
  await vi.waitFor(() => expect(transfer.queryTip).toBe('余额查询成功'));
  expect([transfer.balance, transfer.queryPassword]).toEqual([atBank(TRADED), '']);

  // nor is it one of later
  transfer.typeQueryPassword(BANK);
  transfer.queryBankAcount();
  transfer.leave();
  await vi.waitFor(() => expect(transfer.isQuerying).toBe(false));
  expect([transfer.balance, transfer.queryTip]).toEqual([undefined, '']);
});

test('an amount that was typed before the balance came is the one that goes', async () => {
  const { transfer } = await openTransfer();
  // Holds the balance back until the amount is typed. A balance that arrives fills in the whole
  // sum, as in the first test, and must not do so over 1000.
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.ACCOUNT_QUICK_QUERY, ms: 100 });
  transfer.turn(toBank);
  transfer.chooseProduct(String(TRADED));
  transfer.changeAmount('1000');
  await vi.waitFor(() => expect(transfer.fetchable).toBeDefined());
  expect(transfer.amount).toBe('1000');
});

test('who comes back finds what he filled in, without the password and with the balance of now', async () => {
  const { transfer, choose, fill } = await openTransfer();
  await choose(toBank, '衡江银行');
  fill('1000', OWN);
  transfer.leave();
  const { entryId, projectid, amount, password, fetchable } = transfer;
  expect([password, fetchable]).toEqual(['', undefined]);
  // Changes the account while the panel is left, so that a balance remembered from before would
  // differ by 5. The 5 are brought back at the end for the tests that share the account.
  account(TRADED).bring(-5);
  await transfer.load();
  await vi.waitFor(() => expect(transfer.fetchable).toBe(account(TRADED).available));
  expect(transfer).toMatchObject({ entryId, projectid, amount, tip: '' });
  // The password is the first thing missing, so what was filled in before is still accepted.
  expect([transfer.entry, transfer.refusal?.at]).toEqual([expect.anything(), 'password']);
  account(TRADED).bring(5);
});

test('money that may have moved moves again only when its user says so', async () => {
  const { transfer, notices, choose, fill } = await openTransfer();
  const { moves } = firm.practice.money;
  const count = moves.length;
  await choose(toSecurities, '衡江银行');
  const send = () => {
    fill('3000', BANK);
    transfer.clickTransfer();
  };
  firm.practice.faults.add({ kind: 'lose', funcid });
  send();
  await vi.waitFor(() => expect(moves).toHaveLength(count + 1));
  clock.advance(5000);
  await vi.waitFor(() => expect(notices).toMatchObject([doubt]));
  // The first try stands as a doubt, so this one asks, is told no and ends without a move.
  send();
  await vi.waitFor(() => expect(transfer.isRunning).toBe(false));
  expect([mayRepeat.mock.calls.length, moves.length]).toEqual([1, count + 1]);
  // With a yes the transfer goes out as the second move. Its success clears its own doubt and the
  // older one, so the send after it isn't asked about: two questions and three moves in all.
  mayRepeat.mockResolvedValueOnce(true);
  send();
  await vi.waitFor(() => expect(notices).toMatchObject([doubt, done]));
  // its answer has come: the next one is another
  send();
  await vi.waitFor(() => expect(notices).toHaveLength(3));
  expect([mayRepeat.mock.calls.length, moves.length]).toEqual([2, count + 3]);
});

test('a late answer ends the doubt about its own transfer alone', async () => {
  let transfers = new Running();
  const answers: Callback[] = [];
  // Collects the callbacks instead of asking the firm, so that the test decides when each request
  // is answered, and in which order.
  const host = { ...secretHost(), commonRquest: () => (_: unknown, callback: Callback) => void answers.push(callback) };
  const send = async (count: number) => {
    const request = { funcid, passwords: [BANK], params: () => ({}) };
    void moveMoney(host, transfers, '3000', request, ({ state }) => (state === 'unknown' ? 'warn' : 'done'));
    // `moveMoney` waits for the question and for the encryption before it asks, so the callback of
    // this try exists only from here on.
    await vi.waitFor(() => expect(answers).toHaveLength(count));
  };
  const answerLater = () => {
    let answer = (_: LbmAnswer) => {};
    const later = new Promise<LbmAnswer>((resolve) => {
      answer = resolve;
    });
    // `hear` was attached to `later` when the timeout was told, so it has run by the time an
    // `await` on the returned promise goes on. The timeout therefore has to be given before `come`
    // is called.
    const come = () => {
      answer({ errcode: 0, data: [] });
      return later;
    };
    return { later, come };
  };
  const first = answerLater();
  await send(1);
  answers[0]!(null, { errcode: TIMED_OUT, later: first.later });
  mayRepeat.mockResolvedValueOnce(true);
  await send(2);
  answers[1]!(null, { errcode: TIMED_OUT });
  // Try 1 is done late. It stays in the doubts, as its user may not have read that, and try 2,
  // which timed out for good, stays beside it.
  await first.come();
  mayRepeat.mockResolvedValueOnce(true);
  // Asked because of 1 and 2; without an answer, 3 joins them. The new `Running` knows none of
  // these and learns from `keptDoubts` that there is a doubt, which it counts as try 0.
  await send(3);
  expect(mayRepeat).toHaveBeenCalledTimes(2);
  // nobody has answered that one when its user logs in anew
  transfers = new Running();
  mayRepeat.mockResolvedValueOnce(true);
  await send(4);
  expect(mayRepeat).toHaveBeenCalledTimes(3);
  // A prompt success of the new page's first try clears it together with 0, so the next send goes
  // out without a question and the calls stay at 3.
  answers[3]!(null, { errcode: 0, data: [] });
  await send(5);
  expect(mayRepeat).toHaveBeenCalledTimes(3);
  // it comes while the next one is on its way, of which a new page has to know
  const second = answerLater();
  answers[4]!(null, { errcode: TIMED_OUT, later: second.later });
  mayRepeat.mockResolvedValueOnce(true);
  await send(6);
  await second.come();
  // The late success belongs to the try before. The one sent since is still open, so the kept
  // doubt must not be erased.
  expect(keptDoubts.get('3000')).toBe(true);
});

test('money whose answer comes while its user reads that there is none doesn’t move again', async () => {
  const { transfer, notices, choose, fill } = await openTransfer();
  const { moves } = firm.practice.money;
  const count = moves.length;
  await choose(toSecurities, '衡江银行');
  const send = () => {
    fill('3100', BANK);
    transfer.clickTransfer();
  };
  firm.practice.faults.add({ kind: 'late', funcid, ms: 500 });
  send();
  await vi.waitFor(() => expect(moves).toHaveLength(count + 1));
  clock.advance(5000);
  await vi.waitFor(() => expect(notices).toMatchObject([doubt]));
  // Holds the question open until the late success is in, then says yes. `moveMoney` compares
  // again after the question and tells that nothing was sent. The 500 ms fit into the second that
  // `waitFor` waits by default.
  mayRepeat.mockImplementationOnce(async () => {
    await vi.waitFor(() => expect(notices).toMatchObject([doubt, done]));
    return true;
  });
  send();
  await vi.waitFor(() => expect(notices).toHaveLength(3));
  expect([notices[2]?.text, transfer.isRunning, moves.length]).toEqual([
    '上一次相同的提交已成功，未再次提交',
    false,
    count + 1,
  ]);
  // he is asked about the one that he knows of, until he has sent another
  send();
  await vi.waitFor(() => expect(transfer.isRunning).toBe(false));
  mayRepeat.mockResolvedValueOnce(true);
  send();
  await vi.waitFor(() => expect(notices).toHaveLength(4));
  send();
  await vi.waitFor(() => expect(notices).toHaveLength(5));
  // The first question came while nothing was known, the other two after the success. The last
  // send isn't asked about, as the one before it succeeded promptly; the moves are the late one
  // and these two.
  expect([mayRepeat.mock.calls.map(([, isDone]) => isDone), moves.length]).toEqual([[false, true, true], count + 3]);
});

test('who was told that money may have moved is asked before he moves the same, also once its late answer has come', async () => {
  const { transfer, notices, choose, fill } = await openTransfer();
  const { moves } = firm.practice.money;
  const count = moves.length;
  await choose(toSecurities, '衡江银行');
  const send = () => {
    fill('3200', BANK);
    transfer.clickTransfer();
  };
  firm.practice.faults.add({ kind: 'late', funcid, ms: 500 });
  send();
  await vi.waitFor(() => expect(moves).toHaveLength(count + 1));
  clock.advance(5000);
  await vi.waitFor(() => expect(notices).toMatchObject([doubt, done]));
  // The late success leaves the doubt standing, so the same transfer is asked about with `isDone`
  // true. The default no keeps the moves at one.
  send();
  await vi.waitFor(() => expect(transfer.isRunning).toBe(false));
  expect([mayRepeat.mock.calls.map(([, isDone]) => isDone), moves.length]).toEqual([[true], count + 1]);
});

test('a late answer is no word about the transfer that was sent since', async () => {
  const { allocation, notices } = openAllocation(FundTransferType.out, 'atpsz');
  await allocation.selectedIndex(String(ON_CREDIT));
  const send = (amount: string) => {
    allocation.changeAmount(amount);
    allocation.typePassword(OWN);
    allocation.doTransfer();
  };
  const moves = () => firm.practice.money.moves.length;
  const count = moves();
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.FUND_TRANSFER, ms: 300 });
  send('1000');
  await vi.waitFor(() => expect(moves()).toBe(count + 1));
  clock.advance(5000);
  await vi.waitFor(() => expect(allocation.isRunning).toBe(false));
  expect(allocation.tip).toContain('超时');
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.FUND_TRANSFER, ms: 600 });
  send('2000');
  // The answer to 1000 arrives while 2000 is on its way. It is told as a notice, and the panel
  // keeps running with an empty tip until its own answer comes.
  await vi.waitFor(() => expect(notices).toMatchObject([{ kind: 'done', about: expect.stringContaining('1,000.00') }]));
  expect([allocation.isRunning, allocation.tip]).toEqual([true, '']);
  await vi.waitFor(() => expect(allocation.tip).toBe('资金划转成功'));
  expect([allocation.isRunning, moves()]).toEqual([false, count + 2]);

  // balances are those of the account that is named
  void allocation.selectedIndex(String(TWO_CENTRES));
  // Checked without awaiting the choice: the balances of the account before have to be gone at
  // once, not when the new ones arrive.
  expect(allocation.balances).toEqual({});
});

test('the password for money that may have moved is gone once it is known to have', async () => {
  const { allocation } = openAllocation(FundTransferType.out, 'atpsz');
  await allocation.selectedIndex(String(ON_CREDIT));
  const { moves } = firm.practice.money;
  const count = moves.length;
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.FUND_TRANSFER, ms: 300 });
  allocation.changeAmount('3000');
  allocation.typePassword(OWN);
  allocation.doTransfer();
  await vi.waitFor(() => expect(moves).toHaveLength(count + 1));
  clock.advance(5000);
  // After the timeout the password is back for another try. The late success has to take it away
  // again, or one press could send the same once more.
  await vi.waitFor(() => expect(allocation).toMatchObject({ isRunning: false, password: OWN }));
  await vi.waitFor(() => expect(allocation.tip).toBe('资金划转成功'));
  expect(allocation.password).toBe('');
});

function openAllocation(transferType: '1' | '2', centre: Centre) {
  const said: string[] = [];
  const { notices, notify } = keepNotices();
  // One row for each of two markets, which makes the account one with two centres. The panel gets
  // this very array, so a row that a test removes is missing for the panel, too.
  const holders = [
    { projectid: TWO_CENTRES, market: '1' },
    { projectid: TWO_CENTRES, market: '0' },
  ];
  const allocation = new FundAllocation(transferType, {
    ...secretHost(),
    ...{ tradingCentre: () => centre, holders: () => holders, wantsTip: async () => true },
    ...{ say: (text) => said.push(text), notify },
  });
  const move = async (amount: string) => {
    allocation.changeAmount(amount);
    allocation.typePassword(OWN);
    allocation.doTransfer();
    // The second press falls into the running transfer and must not move the amount twice; the
    // balances that the caller compares would show it.
    allocation.doTransfer();
    await vi.waitFor(() => expect(allocation.isRunning).toBe(false));
    // nobody has read yet what came of it
    allocation.doTransfer();
    expect(allocation.isRunning).toBe(false);
    return allocation.tip;
  };
  return { allocation, said, notices, holders, move };
}

test('money of an account with two centres moves between them and UF20, and none is lost', async () => {
  const { SINGLE_PARTITIONS, ...ways } = AtpTransDirection;
  const balances = () => firm.practice.money.balances(account(TWO_CENTRES));
  const { in: into, out } = FundTransferType;
  // The columns are the direction, the panel's own centre, the counterpart, the expected way, and
  // the counters that give and receive. `into` makes the centre the receiver and `out` the giver,
  // so two panels can share one way, as with Shanghai to Shenzhen.
  const cases = [
    [into, 'atpsz', 'uf20', ways.UF20_TO_ATP_SHENZHEN, 'uf20', 'atpsz'],
    [into, 'atpsz', 'atpsh', ways.ATP_SHANGHAI_TO_SHENZHEN, 'atpsh', 'atpsz'],
    [into, 'atpsh', 'uf20', ways.UF20_TO_ATP_SHENGHAI, 'uf20', 'atpsh'],
    [into, 'atpsh', 'atpsz', ways.ATP_SHENZHEN_TO_ATP_SHANGHAI, 'atpsz', 'atpsh'],
    [out, 'atpsz', 'uf20', ways.ATP_SHENEN_TO_UF20, 'atpsz', 'uf20'],
    [out, 'atpsz', 'atpsh', ways.ATP_SHENZHEN_TO_ATP_SHANGHAI, 'atpsz', 'atpsh'],
    [out, 'atpsh', 'uf20', ways.ATP_SHANGHAI_TO_UF20, 'atpsh', 'uf20'],
    [out, 'atpsh', 'atpsz', ways.ATP_SHANGHAI_TO_SHENZHEN, 'atpsh', 'atpsz'],
  ] as const;
  for (const [type, centre, counterpart, way, from, to] of cases) {
    const { allocation, move } = openAllocation(type, centre);
    await allocation.selectedIndex(String(TWO_CENTRES));
    await allocation.chooseCounterpart(counterpart);
    // Taken anew in each round. Over the eight cases each counter gives as often as it receives,
    // so in the end the balances are back where they began.
    const before = balances();
    expect([allocation.getAtpTransDirection(), allocation.getEnableBalance()]).toEqual([way, `enable_balance_${from}`]);
    expect(await move('1000.25')).toBe('资金划转成功');
    const [left, come] = [`enable_balance_${from}`, `enable_balance_${to}`] as const;
    // 1000.25 is exact in binary, so plain subtraction and addition can be compared without
    // rounding.
    expect(balances()).toMatchObject({ [left]: before[left]! - 1000.25, [come]: before[come]! + 1000.25 });
    await vi.waitFor(() => expect(allocation.balances).toEqual(balances()));
  }
  await vi.waitFor(() => {
    const pushed = window.cache.asset(TWO_CENTRES)!.detail!;
    expect(numberOf(pushed['t1insassetavl'])).toBe(account(TWO_CENTRES).available);
  });
});

test('an account with one centre, a refusal, and a card that is missing', async () => {
  const single = openAllocation(FundTransferType.out, 'atpsz');
  await single.allocation.selectedIndex(String(ON_CREDIT));
  expect(single.allocation.getAtpTransDirection()).toBe(AtpTransDirection.SINGLE_PARTITIONS);
  // With a single centre the limit is what can be withdrawn, `fetch_balance_uft`, and not an
  // `enable_balance_` field as in the cases above.
  expect(single.allocation.getEnableBalance()).toBe('fetch_balance_uft');
  expect(await single.move('9999999999')).toBe('划拨金额大于转出方可用资金');
  expect(single.allocation.password).toBe(OWN);

  const { allocation, holders, said } = openAllocation(FundTransferType.in, 'atpsz');
  // Removes the row of market 1, the Shanghai card that the message asks for.
  holders.shift();
  await allocation.open();
  await allocation.selectedIndex(String(TWO_CENTRES));
  expect(said).toEqual(['当前ATP帐户为双中心，但未维护另一节点的上海股东号，请联系运营人员']);
  expect(allocation.isShowTip).toBe(true);
  // The tip goes by the manual clock, so it is shown until these 3000 ms are advanced.
  clock.advance(3000);
  expect(allocation.isShowTip).toBe(false);
});
