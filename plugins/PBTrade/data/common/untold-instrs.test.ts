/*
 * Checks how sent instructions count until a record, a refusal or a release removes them, with
 * hand-set times in ms instead of a clock. The tests send requests, feed in answers, records or
 * completeUntil in a chosen order, and read what still counts, what is in doubt and whose callback
 * was called. The order matters: a record finds only a request still held under its id, and a
 * request is over only once completeUntil has passed its closing time. That time is 60 s after
 * sending where nothing moves it.
 */
import { TIMED_OUT, toDataset } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { doubtOfOrders } from '../../confirm-popups/common/send-order';
import { UntoldInstrs } from './untold-instrs';

const columns = ['projectid', 'market', 'stkcode', 'bsflag', 'instrqty', 'ori_paramvalue'];
/**
 * Each line needs a value in ori_paramvalue: traceable drops lines without one, and they would
 * never count.
 */
const lines = ['600000', '600010'].map((code) => [1001, '1', code, '0B', 300, '{"Base":{"msgid":"a"}}']);
/**
 * The kid follows from the code, so two calls with one code are the same record told twice. The
 * message id is fixed to a, so requests sent under other ids aren't matched by these records.
 */
const record = (stkcode: string) => ({
  ...{ kid: `7_0_${stkcode}SS`, projectid: 1001, market: '1', stkcode, bsflag: '0B' },
  ori_param_value_instr_stk: '{"Base":{"msgid":"a"}}',
});

test('what was sent counts until a record takes its place, it is refused, or the records are complete without it', () => {
  const untold = new UntoldInstrs();
  const codes = () => untold.rows.map(({ stkcode }) => stkcode);
  // Sending under the same id again starts a fresh entry with an empty set of seen kids, so
  // records of an earlier round don't block later ones.
  const send = () => untold.sending('a', { instrstk: toDataset(columns, lines), schemeid: 3 }, 0, () => 100);
  send();
  expect(untold.rows[0]).toMatchObject({ stkcode: '600000', instrqty: 300, schemeid: 3, fundid: 100 });
  // told several times
  for (const code of ['600010', '600010']) untold.arrived(record(code));
  expect(codes()).toEqual(['600000']);
  untold.arrived(record('600000'));
  expect(codes()).toEqual([]);

  send();
  // Results are matched to lines by position, which works only while no record has come: after
  // that, a partial refusal leaves the rows alone.
  untold.answered('a', { errcode: 0, results: [[{ errmsg: '' }, { errmsg: '停牌' }]], isHasConvert: true }, 500);
  expect(codes()).toEqual(['600000']);
  untold.answered('a', { errcode: 5, errmsg: '柜台繁忙' }, 500);
  expect(codes()).toEqual([]);

  send();
  // A timeout doesn't close the request: it stays open until 60_000, so records complete until
  // 59_000 prove nothing yet.
  untold.answered('a', { errcode: TIMED_OUT }, 10_000);
  untold.completeUntil(59_000);
  expect(codes()).toHaveLength(2);
  // 60_500 is past the closing time, but the account's records are lacking, so the rows stay. The
  // next call passes no such predicate, which lifts that.
  untold.completeUntil(60_500, true, (projectid) => projectid === 1001);
  expect(codes()).toHaveLength(2);
  untold.completeUntil(61_000);
  expect(codes()).toEqual([]);
});

test('what the complete records show nothing of has never arrived, at a firm whose records name their requests', () => {
  const untold = new UntoldInstrs();
  const missing: string[] = [];
  const request = { instrstk: toDataset(columns, lines) };
  const sales = { instrstk: toDataset(columns, [[1001, '1', '600000', '0S', 300, '{}']]) };
  const send = (id: string) =>
    untold.sending(
      id,
      request,
      0,
      () => 100,
      (isSure) => void (isSure && missing.push(id)),
    );
  // No record has yet shown that this kind names its requests, so the callback gets isSure false
  // and nothing is pushed.
  send('b');
  untold.completeUntil(61_000);
  expect(missing).toEqual([]);
  // it may wait there all the same
  expect(untold.rows).toHaveLength(2);
  // The record for a makes its kind, market and side known as named. Only then is the absence of
  // b, which has the same ones, sure; a itself is dropped because part of it came.
  for (const id of ['a', 'b']) send(id);
  untold.arrived(record('600000'));
  untold.completeUntil(61_000);
  expect(missing).toEqual(['b']);
  // what was carried out a moment ago may have lost its push: the firm is asked once more
  untold.served('b', 70_000, (isSure) => void (isSure && missing.push('b, served')));
  // The closing time is now 70_000 and must be strictly earlier than the check, so this one is too
  // early. The next check is due 10 s after closing, at 80_000.
  untold.completeUntil(70_000);
  expect([missing.length, untold.wantsCheck(79_000), untold.wantsCheck(80_000)]).toEqual([1, false, true]);
  untold.completeUntil(80_000);
  expect(missing.splice(1)).toEqual(['b, served']);
  // the firm sends the open ones alone
  send('c');
  // The time never goes backwards: 80_000 still holds, so c is over at once. Its callback gets
  // false, and being told once, it isn't called again by the whole set below.
  untold.completeUntil(61_000, false);
  // nor has anybody seen a record of these
  untold.sending(
    'd',
    sales,
    0,
    () => 100,
    (isSure) => void (isSure && missing.push('d')),
  );
  untold.completeUntil(61_000);
  expect(missing).toEqual(['b']);
});

test('an order without an answer counts on the next page, too, until a record shows it or its user says that it isn’t there', () => {
  const before = new UntoldInstrs();
  for (const id of ['a', 'b', 'c']) before.sending(id, { instrstk: toDataset(columns, lines) }, 0, () => 100);
  before.answered('c', { errcode: 0 }, 5000);
  before.answered('b', { errcode: TIMED_OUT }, 10_000);
  const unanswered = (at: number) => before.unanswered(at).map(({ id }) => id);
  // At 10_000 a is still open and b is in doubt, while c was closed by its answer at 5000. By
  // 70_000 a has run out without ever being marked, so only b is left.
  expect([unanswered(10_000), unanswered(70_000)]).toEqual([['a', 'b'], ['b']]);

  const next = new UntoldInstrs();
  const told = vi.fn();
  next.onDoubt(told);
  // Callbacks don't survive JSON; restore gives each order a new one that marks it as lost. It
  // also closes them at 0, so the first later check can do so.
  next.restore(JSON.parse(JSON.stringify(before.unanswered(10_000))), 0);
  expect([next.rows.length, next.lost]).toEqual([4, []]);
  const again = ['0B', '0S'].map((bsflag) => ({ projectid: 1001, market: '1', stkcode: '600000', bsflag, qty: 100 }));
  expect(next.doubtfulIn(again)).toEqual(again.slice(0, 1));
  // Only the shares are compared, so the empty market and code of the basket line don't matter.
  const basket = { projectid: 1001, market: '', stkcode: '', bsflag: '0B', shares: again };
  expect(next.doubtfulIn([basket])).toEqual(again.slice(0, 1));
  next.completeUntil(1000);
  next.completeUntil(2000);
  // Two calls, one for each order becoming lost at 1000. The check at 2000 adds none, since both
  // were looked at already.
  expect([next.rows.length, next.lost.map(({ id }) => id), told.mock.calls.length]).toEqual([4, ['a', 'b'], 2]);
  for (const code of ['600000', '600010']) next.arrived(record(code));
  expect(next.lost.map(({ id }) => id)).toEqual(['b']);
  next.release('b');
  expect([next.rows, next.lost]).toEqual([[], []]);

  next.restore(before.unanswered(10_000), 3000);
  for (const id of ['a', 'b']) next.lose(id);
  told.mockClear();
  // Releasing several ids in one call fires once, not once per id.
  next.release('a', 'b');
  expect([next.lost, told.mock.calls.length]).toEqual([[], 1]);
});

test.each<[string, (untold: UntoldInstrs) => void, number]>([
  ['its record comes', (untold) => untold.arrived(record('600000')), 1],
  ['the firm says that it has it', (untold) => untold.answered('a', { errcode: 0 }, 12_000), 1],
  ['the firm refuses it', (untold) => untold.answered('a', { errcode: 5 }, 12_000), 0],
  ['its user says that it isn’t there', (untold) => untold.release('a'), 0],
  ['nothing is heard', () => {}, 0],
])(
  'who is asked about an order that may be there repeats it, or not, by what he is told meanwhile: %s',
  (_, then, came) => {
    const untold = new UntoldInstrs();
    untold.sending('a', { instrstk: toDataset(columns, lines) }, 0, () => 100);
    untold.answered('a', { errcode: TIMED_OUT }, 10_000);
    const again = ['0B', '0S'].map((bsflag) => ({ projectid: 1001, market: '1', stkcode: '600000', bsflag, qty: 100 }));
    // The watch notes how much each order has brought so far, so it has to start before the news
    // comes.
    const cameSince = untold.watchDoubts();
    then(untold);
    expect(cameSince(again)).toEqual(again.slice(0, came));
    // Asking doesn't use up the news: the same watch gives the same result again, here through a
    // basket.
    expect(cameSince([{ bsflag: '0B', shares: again }])).toHaveLength(came);
    // what he has read of before is no question any more
    expect(untold.watchDoubts()(again)).toEqual([]);
    const inDoubt = () => untold.doubtfulIn(again).length;
    // but whether he means it once more is, until he has sent it all the same
    if (came) {
      expect(inDoubt()).toBe(came);
      // Sending the same side clears it from what was found and from the news, which is what ends
      // the question.
      untold.sending('b', { instrstk: toDataset(columns, lines) }, 20_000, () => 100);
      expect(inDoubt()).toBe(0);
    }
  },
);

test('an order that comes into doubt and arrives while its user is asked about the next one isn’t repeated; one that is answered in time is', () => {
  for (const isLate of [true, false]) {
    const untold = new UntoldInstrs();
    untold.sending('a', { instrstk: toDataset(columns, lines) }, 0, () => 100);
    const cameSince = untold.watchDoubts();
    // Only the timeout puts the order on the list of doubts that the watch reads later; without it
    // the answer at 12_000 is ordinary.
    if (isLate) untold.answered('a', { errcode: TIMED_OUT }, 10_000);
    untold.answered('a', { errcode: 0 }, 12_000);
    const again = [{ projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', qty: 100 }];
    expect(cameSince(again)).toEqual(isLate ? again : []);
  }
});

test('an order that leaves, comes into doubt and arrives while its user is asked about the same one isn’t repeated', () => {
  const untold = new UntoldInstrs();
  const again = [{ projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', qty: 100 }];
  // The order doesn't exist yet when the watch starts, so everything it brings is counted from
  // zero.
  const { cameSince } = doubtOfOrders(untold, again);
  // as files and sheets send theirs meanwhile
  untold.sending('a', { instrstk: toDataset(columns, lines) }, 0, () => 100);
  untold.answered('a', { errcode: TIMED_OUT }, 10_000);
  expect(doubtOfOrders(untold, again).text).toMatch(/可能重复/);
  expect(cameSince(again)).toEqual([]);
  untold.arrived(record('600000'));
  expect(cameSince(again)).toEqual(again);
});

test('shares that may be locked already are in doubt in the account that has them', () => {
  const untold = new UntoldInstrs();
  // The lock is sent for 1053 but filed under its targetprojectid 1049. The side keeps its bsflag,
  // so 7I in the same account doesn't match.
  const line = [[1053, 1049, '1', '510010', '7H', '{}']];
  const keys = ['projectid', 'targetprojectid', 'market', 'stkcode', 'bsflag', 'ori_paramvalue'];
  untold.sending('a', { instrstk: toDataset(keys, line) }, 0, () => 100);
  untold.answered('a', { errcode: TIMED_OUT }, 10_000);
  const [lock, unlock] = ['7H', '7I'].map((bsflag) => ({ projectid: 1049, market: '1', stkcode: '510010', bsflag }));
  expect(untold.doubtfulIn([lock!, unlock!])).toEqual([lock]);
});

test('of a basket without an answer the rest counts while the firm may still be at it, on the next page, too', () => {
  const before = new UntoldInstrs();
  before.sending('a', { instrstk: toDataset(columns, lines) }, 0, () => 100);
  const next = new UntoldInstrs();
  next.restore(before.unanswered(5000), 20_000);
  next.arrived(record('600000'));
  // At 21_000 one record is new, so closing moves to 81_000. At 35_000 there is no further one, so
  // it stays there, and the next check is due at 91_000.
  for (const at of [21_000, 35_000]) next.completeUntil(at);
  expect(next.rows.map(({ stkcode }) => stkcode)).toEqual(['600010']);
  // no more of it comes: that was refused
  expect([next.wantsCheck(90_000), next.wantsCheck(91_000)]).toEqual([false, true]);
  next.completeUntil(91_000);
  expect(next.rows).toEqual([]);
});

test('the firm is asked for what is missing once when an answer fails, and once when none can come any more, until it tells', () => {
  const untold = new UntoldInstrs();
  // Steps through time in 5 s and notes when a check is wanted. Without isTold the check brings no
  // records, so it is wanted again after 15 s; now carries on between calls.
  const asks = (seconds: number, isTold = true) => {
    const asked: number[] = [];
    for (const end = now + seconds; now < end; now += 5) {
      if (!untold.wantsCheck(1000 * now)) continue;
      asked.push(now);
      if (isTold) untold.completeUntil(1000 * now);
    }
    return asked;
  };
  let now = 0;
  expect(asks(3600)).toEqual([]);
  now = 0;
  untold.sending('a', { instrstk: toDataset(columns, lines) }, 0, () => 100);
  // records are being loaded
  expect(asks(30, false)).toEqual([10, 25]);
  // The retry after 25 falls at 40 and is told. The last one is 10 s after closing at 60, and it
  // releases the order.
  expect(asks(3600)).toEqual([40, 70]);
  // the account was being loaded when the records were told, and has its own since
  let isLoading = true;
  untold.sending('b', { instrstk: toDataset(columns, lines) }, 1000 * now, () => 100);
  now += 75;
  // The predicate is kept and called again at each later look, so flipping isLoading alone makes
  // the order count as left out.
  untold.completeUntil(1000 * now, true, () => isLoading);
  expect(asks(60)).toEqual([]);
  isLoading = false;
  expect(asks(60)).toHaveLength(1);
  expect(untold.rows).toEqual([]);
});

const canceled = { instrstkstatus: '3' };
// The numbers are the rows in doubt at 20_000, 100_000 and 320_000; the last object changes the
// first record.
test.each<[string, Parameters<UntoldInstrs['answered']>[1] | undefined, object, readonly number[], object?]>([
  ['it was unknown', { errcode: TIMED_OUT }, {}, [1, 1, 0]],
  ['it was unknown, and he takes it back', { errcode: TIMED_OUT }, canceled, [0, 0, 0]],
  ['it was unknown, and had been taken back before a restart', { errcode: TIMED_OUT }, {}, [0, 0, 0], canceled],
  ['its answer came in time', undefined, {}, [0, 0, 0]],
])(
  'who fills in the same again while the first one arrives is asked about it: %s',
  (_, answer, change, asked, first) => {
    const untold = new UntoldInstrs();
    untold.sending('a', { instrstk: toDataset(columns, lines.slice(0, 1)) }, 0, () => 100);
    if (answer) untold.answered('a', answer, 10_000);
    // The only row is taken by this record, so the request is released and just the news of it can
    // still raise a question.
    untold.arrived({ ...record('600000'), ...first });
    // lists know that it is there
    expect(untold.doubtfulSides()).toEqual(new Set());
    // The same kid again: only a cancelled state has an effect, as it deletes the news with that
    // kid.
    untold.arrived({ ...record('600000'), ...change });
    const again = [{ projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', qty: 100 }];
    // News ages only through wantsCheck, from the first call that sees it: noticed at 20_000, it
    // is 80 s old at 100_000 and gone at 320_000, after exactly 300 s.
    const askedAt = (at: number) => {
      untold.wantsCheck(at);
      return untold.doubtfulIn(again).length;
    };
    expect([20_000, 100_000, 320_000].map(askedAt)).toEqual(asked);
  },
);
