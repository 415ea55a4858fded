/*
 * Drives a Confirmation without a screen: rows are tried, ticked, edited and followed, and the
 * tests read which lines would go out and why confirming is refused. open supplies a clock that
 * moves only by advance, and a tryRow whose promises stay pending until a test answers them
 * through asked. Trials land in asked in the order they were started, so tests address them by
 * index. Tests that construct a Confirmation themselves pass no tryRow, so nothing is tried there.
 */
import { type LbmAnswer, ManualClock, type TradeRow, toDataset } from '@ob/trade';
import { observable, runInAction } from 'mobx';
import { expect, test } from 'vitest';
import type { RulesCache } from '../../rules/common/order-form';
import { Confirmation, type ConfirmationHost, TRIAL_LIMIT } from './confirmation';

const cache = {
  quote: () => ({ maxrisevalue: 11, maxdownvalue: 9 }),
  stock: () => ({ priceunit: 0.01 }),
} as unknown as RulesCache;
const row = { projectid: 1, pricemode: '2', opType: 'Sale', price: 10, qty: 300, money: 3000, remark: '超出可用' };

/** Answers come when the test gives them. */
function open(rows: readonly TradeRow[] = [row, { ...row, projectid: 2 }], more: Partial<ConfirmationHost> = {}) {
  const clock = new ManualClock();
  const asked: {
    row: TradeRow;
    answer: (result: string, errmsg?: string) => Promise<void>;
    fail: () => Promise<void>;
  }[] = [];
  const tryRow = (tried: TradeRow) =>
    new Promise<LbmAnswer>((resolve) => {
      asked.push({
        row: tried,
        async answer(result, errmsg = '') {
          // In these tests "2" bans a row, "1" only warns and "0" lets it pass, while an errmsg
          // holds the row back even with "0" or "1".
          const summary = toDataset(['result', 'warncount', 'summary', 'errmsg'], [[result, 1, '仓位过高', errmsg]]);
          resolve({ errcode: 0, data: [{ ...summary, rownum: 1, colnum: 4 }] } as unknown as LbmAnswer);
          // Gives the handlers behind tryRow their turn, so that the verdict is in place when the
          // test goes on.
          await Promise.resolve().then();
        },
        async fail() {
          resolve({ errcode: -1, errmsg: '风控服务不可用' } as LbmAnswer);
          await Promise.resolve().then();
        },
      });
    });
  const confirmation = new Confirmation(rows, { clock, cache, tryRow, remarkOf: () => '', ...more });
  return { clock, asked, confirmation, lines: confirmation.lines };
}

test('nothing is confirmed while rows are tried; what the rules ban doesn’t go out, until they let it pass', async () => {
  const { asked, confirmation, lines } = open();
  confirmation.startTrial();
  expect([confirmation.trial, confirmation.refusal]).toEqual(['pending', '结束后才能确认']);
  await asked[0]!.answer('2');
  await asked[1]!.answer('1');
  // A ban counts as success too: the trial fails only when a verdict has no level, which means
  // that nobody judged the row.
  expect([confirmation.trial, confirmation.refusal, lines[0]!.verdict!.reason]).toEqual(['success', '', '仓位过高']);
  expect(confirmation.chosen).toEqual([lines[1]]);
  // Ticking a held line is ignored. With the other one taken out, nothing is left to order.
  confirmation.tick(lines[0]!, true);
  confirmation.tick(lines[1]!, false);
  expect(confirmation.refusal).toBe('没有可下达的指令');
  confirmation.startTrial();
  await asked[2]!.answer('0');
  await asked[3]!.answer('0');
  // the user's own decision stands
  expect(confirmation.chosen).toEqual([lines[0]]);
});

test('what may be there already isn’t ordered by an Enter too many', () => {
  const { clock, confirmation } = open([row], { tryRow: undefined, doubt: () => '可能重复' });
  // who presses on in a hurry, as the firm is slow, has read nothing
  for (let press = 0; press < 6; press++) {
    // Each early press starts the reading time again, so six steps of 240, 1440 in all, don't free
    // the order. One undisturbed wait of 500 does.
    clock.advance(240);
    expect(confirmation.refusal).toBe('请先核对是否重复');
    confirmation.pressedEarly();
  }
  clock.advance(500);
  expect(confirmation.refusal).toBe('');
  // With nothing left to read, a press no longer starts the wait again.
  confirmation.pressedEarly();
  expect(confirmation.refusal).toBe('');
});

test('an order that gets no answer while the next one is asked about stands there, and is read before a key agrees', () => {
  // The host reads this variable through a closure, so assigning it changes what the next
  // lookAgain finds.
  let doubt = '';
  const { clock, confirmation } = open([row], { tryRow: undefined, doubt: () => doubt });
  expect([confirmation.refusal, confirmation.lookAgain()]).toEqual(['', false]);
  doubt = '可能重复';
  expect([confirmation.lookAgain(), confirmation.refusal]).toEqual([true, '请先核对是否重复']);
  clock.advance(500);
  // it has arrived: what he has read stays
  doubt = '';
  // An empty doubt is no news, so lookAgain returns false and leaves the former text in place.
  expect([confirmation.lookAgain(), confirmation.refusal, confirmation.doubt]).toEqual([false, '', '可能重复']);
});

test('a row that was wrong at first is tried as soon as it is right, and doesn’t go out against the rules', async () => {
  const { asked, confirmation, lines } = open([{ ...row, price: 0 }]);
  confirmation.startTrial();
  // A faulty row is left out of the trial: tryRow isn't called, and the row's own fault is the
  // refusal.
  expect([asked.length, confirmation.refusal]).toEqual([0, '请输入正确的价格']);
  confirmation.edit(lines[0]!, 'price', '10');
  // edit only stores the text. Leaving the field is what starts the trial of this line.
  confirmation.typedIn(lines[0]!);
  expect(confirmation.refusal).toBe('结束后才能确认');
  await asked[0]!.answer('2');
  expect(confirmation.chosen).toEqual([]);
});

test.each([
  ['', ''],
  [' with what was typed meanwhile', '200'],
])('a row whose price comes after the trial is one that has to be tried yet%s', async (_, qty) => {
  const price = observable.box(0);
  const terms = {
    refusal: '',
    tips: '',
    choice: '',
    agreed() {},
    applied: (one: TradeRow) => ({ ...one, price: price.get() }),
  };
  const { asked, confirmation, lines } = open([row], { terms });
  confirmation.startTrial();
  if (qty) {
    confirmation.edit(lines[0]!, 'qty', qty);
    confirmation.typedIn(lines[0]!);
  }
  expect([asked.length, confirmation.untried.length]).toEqual([0, 0]);
  // The price arrives through the terms and not through edit, so typed and left are still the same
  // object. That is how untried tells this row from one in which the user is still typing.
  runInAction(() => price.set(10));
  expect(confirmation.untried).toEqual(lines);
  confirmation.startTrial(confirmation.untried);
  // Starting the trial gives the line a pending verdict, which takes it off the untried list at
  // once.
  expect([asked.length, confirmation.untried.length, confirmation.trial]).toEqual([1, 0, 'pending']);
});

test('what the user took out stays out, though the rules banned it in between', async () => {
  const { asked, confirmation, lines } = open();
  // The user's choice is kept in isWanted and a ban in isHeld, so the later pass lifts the ban
  // without ticking the line.
  confirmation.tick(lines[0]!, false);
  for (const result of ['2', '0']) {
    confirmation.startTrial();
    // splice empties the list, so the second round answers its own trials only.
    for (const { answer } of asked.splice(0)) await answer(result);
  }
  expect(confirmation.chosen).toEqual([lines[1]]);
});

test('what the firm would refuse stays behind, though its risk rules let it pass, until another quantity does', async () => {
  const { asked, confirmation, lines } = open([1, 2, 3].map((projectid) => ({ ...row, projectid })));
  confirmation.startTrial();
  await asked[0]!.answer('1', '可用资金不足');
  await asked[1]!.answer('1');
  await asked[2]!.fail();
  // The firm's message stands before the risk summary in the joined reason.
  expect(lines[0]!.verdict!.reason).toBe('可用资金不足；仓位过高');
  // a warning may go, and what nobody could judge
  expect([confirmation.chosen, confirmation.trial]).toEqual([lines.slice(1), 'fail']);
  // A held row can still be edited, and the trial of the new quantity may free it.
  confirmation.edit(lines[0]!, 'qty', '100');
  confirmation.typedIn(lines[0]!);
  await asked[3]!.answer('0');
  expect(confirmation.chosen).toHaveLength(3);
  confirmation.edit(lines[1]!, 'qty', '900');
  confirmation.typedIn(lines[1]!);
  await asked[4]!.answer('0', '可用资金不足');
  // nothing leaves the hands that work on it
  expect(lines.map(({ isHeld, isLast }) => [isHeld, isLast])).toEqual([
    [false, true],
    [true, false],
    [false, false],
  ]);
});

test('a trial without an answer frees the order and says so; a late answer still counts for the row that was tried', async () => {
  const { clock, asked, confirmation, lines } = open();
  confirmation.startTrial();
  await asked[1]!.answer('0');
  // The timeout replaces the pending verdict with one that has no level, so the trial counts as
  // failed and confirming is no longer refused.
  clock.advance(TRIAL_LIMIT);
  expect([confirmation.trial, confirmation.refusal, confirmation.trialFault]).toEqual(['fail', '', '风控试算超时']);
  // Nothing was tried since, so the trial number still matches and the late ban is taken.
  await asked[0]!.answer('2');
  expect(confirmation.chosen).toEqual([lines[1]]);
});

test('another quantity at any price still costs something', () => {
  const { confirmation, lines } = open([{ ...row, pricemode: '4', price: 0 }]);
  confirmation.edit(lines[0]!, 'qty', '200');
  // The price stays 0 here, so the money is scaled from what the form reckoned: 3000 / 300 * 200 =
  // 2000.
  expect(lines[0]!.row).toMatchObject({ price: 0, qty: 200, money: 2000 });
});

test('what the user typed is what goes out, and it is tried again; an answer to the old row is none to the new one', async () => {
  const { asked, confirmation, lines } = open([row]);
  // Without terms or typing the line hands out the panel's own object, not a copy, hence toBe.
  expect(lines[0]!.row).toBe(row);
  confirmation.startTrial();
  confirmation.edit(lines[0]!, 'price', '10.5');
  confirmation.edit(lines[0]!, 'qty', '200');
  confirmation.typedIn(lines[0]!);
  // Leaving the field again starts nothing, because what is typed is still the object that was
  // last tried.
  confirmation.typedIn(lines[0]!);
  const changed = { projectid: 1, price: 10.5, qty: 200, money: 2100, inputNum: 200, numType: '1', remark: '' };
  expect(asked.map(({ row }) => row)).toMatchObject([{ price: 10 }, changed]);
  // This answers the first trial, but the line is at its second by now, so the ban is dropped.
  await asked[0]!.answer('2');
  expect(confirmation.trial).toBe('pending');
  await asked[1]!.answer('0');
  expect(confirmation.chosen.map((line) => line.row)).toMatchObject([changed]);
  // The panel's row is never written to; typed values go into a new object.
  expect(row).toMatchObject({ price: 10, qty: 300 });
});

// The first two block confirming, the others only warn: 11.01 lies above the limit of 11, and
// 10.005 falls between two steps of 0.01.
test.each([
  ['price', '', '请输入正确的价格', ''],
  ['qty', '0', '请输入正确的数量', ''],
  ['price', '11.01', '', '指定价格超过涨跌停, 如继续下单, 会导致交易废单, 请核实。'],
  ['price', '10.005', '', '价格不符合最小变动单位, 如继续下单, 会导致交易废单, 请核实。'],
] as const)('%s "%s"', (field, text, refusal, warning) => {
  const { confirmation, lines } = open([row]);
  confirmation.edit(lines[0]!, field, text);
  expect([confirmation.refusal, refusal ? '' : confirmation.warning]).toEqual([refusal, warning]);
});

test('an instruction that ends while its cancel is confirmed is not cancelled', () => {
  const instr = { kid: 'a', instrqty: 300, matchqty: 0, FN_EX_INSTRSTATUS: '1', FN_EX_CURRENT_INSTROPERTYPE: '1' };
  const confirmation = new Confirmation([instr, { ...instr, kid: 'b' }], {
    ...{ clock: new ManualClock(), cache, isPlaced: true },
  });
  // Pushes are matched by kid, so the instruction b, which isn't in the map, stays as it was.
  confirmation.follow(new Map([['a', { ...instr, matchqty: 100 }]]));
  expect(confirmation.chosen.map(({ row }) => row['matchqty'])).toEqual([100, 0]);
  // All 300 are traded now, so the instruction is over and its line held. The tick below can't
  // bring it back.
  confirmation.follow(new Map([['a', { ...instr, matchqty: 300 }]]));
  expect(confirmation.chosen.map(({ row }) => row['kid'])).toEqual(['b']);
  confirmation.tick(confirmation.lines[0]!, true);
  expect(confirmation.chosen).toHaveLength(1);
});

test('trades that are taken back have ended, and go out with what is typed for them', () => {
  const traded = { kid: 'a', instrqty: 300, matchqty: 300, FN_EX_INSTRSTATUS: '8' };
  const terms = {
    applied: (row: TradeRow) => ({ ...row, number: '7' }),
    refusal: '',
    tips: '',
    choice: '',
    agreed() {},
  };
  // isOfTrades keeps follow from shutting out an instruction for having ended. The number comes
  // from applied, which placed rows pass through too.
  const confirmation = new Confirmation([traded], {
    ...{ clock: new ManualClock(), cache, terms, isPlaced: true, isOfTrades: true },
  });
  confirmation.follow(new Map([['a', traded]]));
  expect([confirmation.refusal, confirmation.chosen[0]?.row]).toEqual(['', { ...traded, number: '7' }]);
});

test('what becomes known of a row leaves what was typed into it', () => {
  const offer = { kid: '1-600010', projectid: 1, qty: 0, price: 0, stkholdqty: '', unrepaid_contract_qty: 500 };
  const remarkOf = ({ qty, stkholdqty }: TradeRow) => (Number(qty) > Number(stkholdqty) ? '超过可还数量' : '');
  const confirmation = new Confirmation([offer], { clock: new ManualClock(), cache, remarkOf, isOptional: true });
  const [line] = confirmation.lines;
  confirmation.edit(line!, 'qty', '300');
  // learn changes only the source of the line, so the typed 300 survives and the remark is worked
  // out anew against 200.
  confirmation.learn(new Map([['1-600010', { stkholdqty: 200 }]]));
  expect(line!.row).toMatchObject({ qty: 300, stkholdqty: 200, remark: '超过可还数量' });
});
