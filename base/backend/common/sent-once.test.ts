/*
 * Drives `SentOnce` through silent, late and refused answers and checks what the user is asked and
 * what goes out. Each test supplies the question callback and the call itself, so it decides both
 * on yes or no and on when an answer comes. Late answers go through the listener that the call
 * receives. Where a test gives a `kept` store together with an `unknown` answer, doubts are stored
 * there under a digest as well; otherwise they live in the `SentOnce` instance alone.
 */
import { expect, test, vi } from 'vitest';
import { TIMED_OUT } from './calls';
import { SentOnce } from './sent-once';

/**
 * Stands in for the store that outlives the page. A test that passes its own set can look into it,
 * or share it between several instances.
 */
const keptIn = (kept = new Set<string>()) => ({
  has: (about: string) => kept.has(about),
  set: (about: string, isDoubtful: boolean) => void (isDoubtful ? kept.add(about) : kept.delete(about)),
});

/**
 * Asked while the last try isn't known to be made; the wording with '已成功' replaces it once that
 * try's success was heard.
 */
const UNHEARD = '上一次相同的提交没有收到应答，可能已经生效。请先核对，确定再次提交？';

test('a change that nobody has answered goes out again only when its user says so, until one was taken', async () => {
  const [questions, sent]: [string[], number[]] = [[], []];
  let says = false;
  const changes = new SentOnce(async () => {
    questions.push('again?');
    return says;
  });
  const send = (errcode: number, amount = 100) =>
    changes.send(7, { amount }, async () => {
      sent.push(amount);
      return { errcode };
    });
  await send(TIMED_OUT);
  // its fate is still unknown
  expect(await send(0)).toEqual({ errcode: TIMED_OUT });
  await send(0, 200);
  // Only the second call asked. The amount is part of what makes a change the same, so 200 goes
  // out unasked.
  expect([questions.length, sent]).toEqual([1, [100, 200]]);
  says = true;
  await send(5);
  await send(0);
  await send(0);
  // The refusal (5) settles nothing about the silent first try, so the next send asks again. The 0
  // after it empties the list of tries, and the last send goes out without a fourth question.
  expect([questions.length, sent]).toEqual([3, [100, 200, 100, 100, 100]]);
});

test.each([
  ['made', 0, [1]],
  ['refused', 5, [1, 2]],
])(
  'a change of which is heard late, while its user reads that nobody knows, that it was %s',
  async (_, errcode, sent) => {
    let hear = (_: { errcode: number }) => {};
    const questions: string[] = [];
    const changes = new SentOnce(async (question) => {
      // The fate of the first try arrives while its question is still open, before the yes is
      // returned.
      if (!questions.length) hear({ errcode });
      questions.push(question);
      return true;
    }, keptIn());
    const tries: number[] = [];
    const send = (answer: number) =>
      changes.send(
        7,
        { amount: 100 },
        async (heard) => {
          hear = heard;
          tries.push(tries.length + 1);
          return { errcode: answer, errmsg: '' };
        },
        { errcode: TIMED_OUT, errmsg: '' },
      );
    await send(TIMED_OUT);
    const told = await send(0);
    // With 0 the yes no longer counts: it was given to a doubt, and a repeat would now be a second
    // execution, so nothing goes out. With 5 the first try is struck off and the yes stands, so
    // try 2 is made.
    expect([tries, told.errmsg]).toEqual([sent, errcode ? '' : '上一次相同的提交已成功，未再次提交']);
    // whoever wants it once more has read that, and is asked about it
    expect(await send(0)).toMatchObject({ errcode: 0 });
    expect(questions).toEqual(errcode ? [UNHEARD] : [UNHEARD, '上一次相同的提交已成功。请先核对，确定再次提交？']);
  },
);

test('a change that is known to be made is asked about as that, and a no leaves it at the one', async () => {
  let hear = (_: { errcode: number }) => {};
  const questions: string[] = [];
  // `push` returns the new length, so this is a no to the first question and a yes to the later
  // ones.
  const changes = new SentOnce(async (question) => questions.push(question) > 1);
  const tries: number[] = [];
  const send = (errcode: number) =>
    changes.send(
      7,
      { amount: 100 },
      async (heard) => {
        hear = heard;
        tries.push(errcode);
        return { errcode, fault: '' };
      },
      { errcode: TIMED_OUT, fault: '没有应答' },
      { errcode: 1, fault: '已成功，未再次提交' },
    );
  await send(TIMED_OUT);
  hear({ errcode: 0 });
  expect(await send(0)).toEqual({ errcode: 1, fault: '已成功，未再次提交' });
  // a refused second one takes nothing from the first
  expect(await send(5)).toEqual({ errcode: 5, fault: '' });
  // Asked about once more, as the success that was heard late stays in the list until a later try
  // is taken.
  expect(await send(0)).toEqual({ errcode: 0, fault: '' });
  const known = '上一次相同的提交已成功。请先核对，确定再次提交？';
  expect([questions, tries]).toEqual([
    [known, known, known],
    [TIMED_OUT, 5, 0],
  ]);
});

test('of a second try without an answer nobody says that it was made, as the first turned out to be while it was under way', async () => {
  const questions: string[] = [];
  const changes = new SentOnce(async (question) => questions.push(question) > 0);
  const tries: { hear(answer: { errcode: number }): void; end(answer: { errcode: number }): void }[] = [];
  const send = () =>
    changes.send(
      7,
      { amount: 100 },
      (hear) => new Promise<{ errcode: number }>((end) => void tries.push({ hear, end })),
    );
  for (const at of [0, 1]) {
    const answer = send();
    // The second call starts only after its question was answered, so its entry has to be waited
    // for.
    await vi.waitFor(() => expect(tries).toHaveLength(at + 1));
    // The first try turns out to be made while the second is under way. The second then ends in
    // silence and becomes the last one, and the wording of the question follows the last.
    if (at) tries[0]!.hear({ errcode: 0 });
    tries[at]!.end({ errcode: TIMED_OUT });
    await answer;
  }
  // Not awaited, because nobody ends this third call; only its question matters.
  void send();
  await vi.waitFor(() => expect(questions).toEqual([UNHEARD, UNHEARD]));
});

test('a change that turns out to be refused is in no doubt any more, unless it was tried again meanwhile', async () => {
  const questions: string[] = [];
  const inDoubt = new Set<string>();
  const changes = new SentOnce(async (question) => questions.push(question) > 0, keptIn(inDoubt));
  const heard: ((answer: { errcode: number }) => void)[] = [];
  const unknown = { errcode: TIMED_OUT };
  const call = async (hear: (typeof heard)[number]) => {
    heard.push(hear);
    return unknown;
  };
  const send = () => changes.send(7, { amount: 100 }, call, unknown);
  await send();
  // With no send under way, striking off the only try also removes the stored doubt.
  heard[0]!({ errcode: 5 });
  expect(inDoubt.size).toBe(0);
  await send();
  expect(questions).toEqual([]);
  await send();
  // Two tries are silent by now. Refusing the older one leaves the newer in doubt, so the next
  // send asks a second time.
  heard[1]!({ errcode: 5 });
  await send();
  expect(questions).toEqual([UNHEARD, UNHEARD]);
});

test('who presses again while the firm is slow gets the answer to the first press, unasked', async () => {
  let questions = 0;
  const sent: ((answer: { errcode: number }) => void)[] = [];
  const changes = new SentOnce(async () => questions++ > 0, keptIn());
  const send = () => {
    const call = () => new Promise<{ errcode: number }>((resolve) => void sent.push(resolve));
    return changes.send(7, { amount: 100 }, call, { errcode: TIMED_OUT });
  };
  const presses = [send(), send()];
  // The digest for the store is computed before the call, so `sent[0]` doesn't exist at first;
  // `waitFor` repeats the throwing callback until it does.
  await vi.waitFor(() => sent[0]!({ errcode: 0 }));
  expect(await Promise.all(presses)).toEqual([{ errcode: 0 }, { errcode: 0 }]);
  // what he presses when he has read that is another one
  void send();
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  expect(questions).toBe(0);
});

test('an account whose opening nobody has answered is the same with its password enciphered anew, and several changes are one question', async () => {
  let questions = 0;
  const changes = new SentOnce(async () => {
    questions++;
    return false;
  });
  const sent: number[] = [];
  const open = (exfundacct: number, trdpwd: string, pwdvaliddays = 30) =>
    changes.send(7, { exfundacct, trdpwd, pwdvaliddays }, async () => {
      sent.push(exfundacct);
      return { errcode: TIMED_OUT };
    });
  await Promise.all([open(1, 'a'), open(2, 'b')]);
  // Values whose names end in `pwd` are blanked for the comparison, so 'c' is the same change as
  // 'a'. Both sends join one open question, whose no holds for both.
  await Promise.all([open(1, 'c'), open(2, 'd')]);
  expect([questions, sent]).toEqual([1, [1, 2]]);
  // another one
  await open(1, 'a', 60);
  // The name `pwdvaliddays` doesn't end in `pwd`, so its value counts: 60 instead of 30 makes
  // another change, sent unasked.
  expect([questions, sent]).toEqual([1, [1, 2, 1]]);
});

test('a yes to what nobody knows of one change is none to what is known to be made of another one beside it', async () => {
  const hear = new Map<number, (answer: { errcode: number }) => void>();
  const questions: string[] = [];
  const changes = new SentOnce(async (question) => questions.push(question) === 1);
  const sent: number[] = [];
  const open = (account: number) =>
    changes.send(7, { account }, async (heard) => {
      hear.set(account, heard);
      sent.push(account);
      return { errcode: TIMED_OUT };
    });
  await Promise.all([1, 2, 3].map(open));
  hear.get(2)!({ errcode: 0 });
  await Promise.all([1, 2, 3].map(open));
  // Accounts 1 and 3 share the yes. Account 2 waits until that question is closed, then gets its
  // own and a no, so it isn't sent again.
  expect([questions, sent]).toEqual([
    [UNHEARD, '上一次相同的提交已成功。请先核对，确定再次提交？'],
    [1, 2, 3, 1, 3],
  ]);
});

test('what nobody has answered is asked about by the next page of the window, too, until it was taken', async () => {
  const inDoubt = new Set<string>();
  const kept = keptIn(inDoubt);
  const questions: boolean[] = [];
  const [unknown, done] = [{ errcode: TIMED_OUT }, { errcode: 0 }];
  const sendFromNewPage = (answer: { errcode: number }, says = false) => {
    const ask = async () => questions.push(says) > 0 && says;
    // A new instance remembers nothing itself, so what it asks about can only come from `kept`.
    return new SentOnce(ask, kept).send(7, { amount: 100 }, async () => answer, unknown);
  };
  const answers = [await sendFromNewPage(unknown), await sendFromNewPage(done), await sendFromNewPage(done, true)];
  expect([...answers, await sendFromNewPage(done)]).toEqual([unknown, unknown, done, done]);
  // The no left the doubt stored; the yes, followed by 0, removed it, so the fourth page didn't
  // ask.
  expect(questions).toEqual([false, true]);
  // one that was refused is settled; one whose page went before its answer isn't
  expect([await sendFromNewPage({ errcode: 5 }), await sendFromNewPage(done)]).toEqual([{ errcode: 5 }, done]);
  await new Promise<void>((isSent) => {
    // This promise never settles. `isSent` tells only that the call has begun, and by then the
    // doubt is already stored.
    const never = () => new Promise<typeof done>(() => isSent());
    void new SentOnce(async () => false, kept).send(7, { amount: 100 }, never, unknown);
  });
  expect(await sendFromNewPage(done)).toEqual(unknown);
  // that is on the disk, and says nothing of the client whom it is about
  expect(inDoubt.size).toBe(1);
  expect([...inDoubt].join()).not.toContain('amount');
});
