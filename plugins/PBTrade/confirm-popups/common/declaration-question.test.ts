/*
 * Opens declaration questions against a hand-moved clock and a counted send, to check when a press
 * goes out and when it doesn't. The tests change the shared input or the variables that the doubts
 * read, then press or leave. A held press gives undefined; one that reaches declare gives refused,
 * kept or done. A doubt that is news holds the next press, so the tests let 500 pass on the clock
 * before one that should count.
 */
import { type Doubt, ManualClock, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { DeclarationQuestion } from './declaration-question';
import { NEXT_DAY } from './send-order';

function open(doubtAbout: (rows: readonly TradeRow[]) => Doubt<TradeRow>, day = () => '') {
  const clock = new ManualClock(0);
  // The question asks input() again at each look and press and gets this same object, so writing
  // to it is how a test fills in the form.
  const input: TradeRow = { projectid: '', market: '1', stkcode: '175302', bsFlag: 'FB', price: 100, num: 10 };
  const send = vi.fn(async () => [{ errcode: 0, errmsg: '' }]);
  const question = new DeclarationQuestion(
    { input: () => input, ready: async (sent) => ({ sent, row: sent }), send },
    { clock, cache: {} as never, isTried: false, trace() {}, doubtAbout, day },
  );
  return { clock, input, send, question };
}

test('what was to be declared on one day isn’t on the next: its dates and its interest are others', async () => {
  let day = '20270108';
  const { input, send, question } = open(
    () => ({ text: '', cameSince: () => [] }),
    () => day,
  );
  input['projectid'] = 1001;
  day = '20270111';
  expect([await question.press(), send.mock.calls.length]).toMatchObject([{ state: 'refused', reason: NEXT_DAY }, 0]);
});

test('who chooses an account of which nobody knows whether it has answered already reads that before a key agrees', async () => {
  const { clock, input, send, question } = open(([row]) => ({
    text: row?.['projectid'] ? '可能重复' : '',
    cameSince: () => [],
  }));
  // the same words about another account are new, too
  for (const projectid of [1001, 1002]) {
    input['projectid'] = projectid;
    question.termsChanged();
    // Account and side are joined to the doubt's text, as in 可能重复,1001,FB. With 1002 that differs
    // from what was read last, so the press is held again; the quantity isn't part of it.
    expect([await question.press(), send.mock.calls.length]).toEqual([undefined, 0]);
    clock.advance(500);
  }
  // who works on below it by quick keys hasn't read it
  question.workedOn();
  expect([await question.press(), send.mock.calls.length]).toEqual([undefined, 0]);
  clock.advance(500);
  // another quantity says nothing new
  input['num'] = 20;
  question.termsChanged();
  expect((await question.press())?.state).toBe('done');
});

test('what comes into doubt while the question is open, and arrives while its user reads that, isn’t ordered once more', async () => {
  let [isInDoubt, hasCome] = [false, false];
  const { clock, input, send, question } = open(() => {
    // Fixed when the doubt is made: the one from the opening finds nothing later, the one
    // termsChanged adds does. The refusal below needs the question to have kept the later one.
    const isWatched = isInDoubt;
    return { text: isInDoubt ? '可能重复' : '', cameSince: (rows) => (isWatched && hasCome ? rows : []) };
  });
  isInDoubt = true;
  input['projectid'] = 1001;
  question.termsChanged();
  clock.advance(500);
  hasCome = true;
  expect([(await question.press())?.state, send.mock.calls.length]).toEqual(['refused', 0]);
});

test('what comes into doubt while the question is open is read before a key agrees, also when that is while it is checked', async () => {
  let doubt = '';
  const { clock, input, send, question } = open(() => ({ text: doubt, cameSince: () => [] }));
  input['projectid'] = 1001;
  doubt = '可能重复';
  question.lookAgain();
  expect([question.orderDoubt, await question.press()]).toEqual(['可能重复', undefined]);
  clock.advance(500);
  // nobody has told of it yet
  doubt = '2笔可能重复';
  // The press has to come first in this array: its own second look fetches the new text, which
  // orderDoubt shows only afterwards.
  expect([await question.press(), question.orderDoubt]).toMatchObject([{ state: 'kept' }, '2笔可能重复']);
  expect(await question.press()).toBeUndefined();
  expect(send).not.toHaveBeenCalled();
  clock.advance(500);
  expect((await question.press())?.state).toBe('done');
});

test('who says no to what arrives while he reads is asked before he declares the same, and of what he declares nobody asks', async () => {
  let [isUnknown, isFound] = [true, false];
  const doubtAbout = (): Doubt<TradeRow> => ({
    text: isUnknown || isFound ? '可能重复' : '',
    // Being asked leaves a mark: isFound is shared by the questions that asked() opens, so the
    // text of the next one shows whether leave() has called this.
    cameSince(rows) {
      isFound ||= !isUnknown;
      return isFound ? rows : [];
    },
  });
  const asked = () => open(doubtAbout);
  const { question } = asked();
  isUnknown = false;
  question.leave();
  expect(asked().question.orderDoubt).toBe('可能重复');

  [isUnknown, isFound] = [true, false];
  const next = asked();
  next.clock.advance(500);
  expect((await next.question.press())?.state).toBe('done');
  isUnknown = false;
  next.question.leave();
  expect(asked().question.orderDoubt).toBe('');
});
