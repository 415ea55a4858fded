/*
 * Tests how an application form treats rates, days and repeated applications while answers from
 * the lender are still on their way. A fake lender collects each question about rates and answers
 * when the test says so, which lets a test type, choose or change the day between question and
 * answer. The questions are reached by their order in asked, so asked[0] is the one that a form
 * sends when it is created with a client and a security. Some tests call mayBorrowAgain directly,
 * and one checks the same rule for rates in SecurityMerge.
 */
import { type Day, findNextTradeDay, isTradeDay, type TradeRow } from '@ob/trade';
import { expect, it, vi } from 'vitest';
import { type ApplyDesk, LendingApplyForm } from './apply-form';
import type { LendingResult } from './connector';
import { mayBorrowAgain, openStatuses, REPEATED, UNHEARD } from './demands';
import { LendingHub } from './lending-hub';
import { type LendingDays, lendingValidators } from './lending-rules';
import { SecurityMerge } from './source-merge';

const calendar = { min: 0, max: 0 };
/**
 * A fixed Friday; the next weekday is Monday, 20240108, which the tests use as tomorrow's trading
 * day.
 */
const days: LendingDays = {
  today: () => '20240105',
  businessDay: () => '20240105',
  isTradeDay: (day: Day) => isTradeDay(calendar, day),
  nextTradeDay: (day: Day) => findNextTradeDay(calendar, day),
};
const stock = { stkcode: '600020', market: '1', name: '凤梧银行' };

/** A lender who answers about rates when he is told to. */
function lender() {
  const asked: { duration: string; answer(rate: number): Promise<void> }[] = [];
  const result = (data: readonly TradeRow[]): LendingResult => ({
    ...{ _req: { data: { jparams: {} } }, errcode: 0, errmsg: '', res: { code: 0, data } },
  });
  // Apart from the rates, everything answers at once and without objection: no least quantity, no
  // open demands, no doubt. A test overrides what it needs.
  const service = {
    queryLendingRates: ({ duration }: { duration: string }) =>
      new Promise<LendingResult>((resolve) =>
        asked.push({
          duration,
          async answer(rate) {
            // One rate for all the terms that were asked about together: 0.07 to a question about
            // 7 and 14 would give both terms 7 percent.
            resolve(result(duration.split(',').map((one) => ({ duration: one, rate }))));
            // Gives the code that waits for the answer time to run, so that a test can look at the
            // form right after answer().
            await vi.waitFor(() => {});
          },
        }),
      ),
    queryLeastRange: async () => undefined,
    queryBorrowerWhiteList: async () => result([]),
    queryOpenDemands: async () => ({ rows: [], fault: '' }),
    submitLendingDemand: async () => result([]),
    doubtAbout: () => () => '',
  };
  const hub = new LendingHub(service, () => []);
  const desk = { service, hub, rules: lendingValidators(days), days, agrees: async () => true, told() {} };
  // The cast goes through unknown because the service has only the methods that these tests reach.
  return { asked, desk: desk as unknown as ApplyDesk & ConstructorParameters<typeof SecurityMerge>[0] };
}

it('leaves a rate that was typed while the lender was still asked', async () => {
  const { asked, desk } = lender();
  const apply = new LendingApplyForm(desk, { clientId: '1', stock, demandNum: '100' });
  apply.tick('7', true);
  apply.type('7', { rate: '9' });
  // Arrives after 9 was typed. The lender's 7 percent becomes lastRate for both terms, but
  // replaces the rate only where nothing was typed.
  await asked[0]!.answer(0.07);
  const [, week, fortnight] = apply.form.values.durations;
  expect([week, fortnight]).toMatchObject([
    { rate: '9', lastRate: '7' },
    { rate: '7', lastRate: '7' },
  ]);
});

it('asks once about what has gone out another way while the lender was asked', async () => {
  let isOut = false;
  const row = { clientId: '1', demandCode: '600020' };
  const queryOpenDemands = async () => {
    const rows = isOut ? [row] : [];
    // The first answer is empty and later ones hold the row, as if the demand had gone out in
    // between.
    isOut = true;
    return { rows, fault: '', parts: [] };
  };
  const desk = { service: { queryOpenDemands }, days };
  const agrees = vi.fn(async (_question: string) => true);
  const repetition = { clients: ['1'], doubt: () => REPEATED, isSame: () => true };
  // The doubt and the lender's later answer both speak of the same repetition, yet the user is
  // asked a single time.
  expect([await mayBorrowAgain(desk, repetition, agrees), agrees.mock.calls]).toEqual([true, [[REPEATED]]]);
});

it('asks once more about what arrives while its user reads that nobody knows, also where the lender doesn’t say what he has', async () => {
  const queryOpenDemands = async () => ({ rows: [], fault: '维护中', parts: [] });
  const questions: string[] = [];
  // push returns the new length, so the first question is agreed to and the second refused.
  const agrees = async (question: string) => questions.push(question) === 1;
  // Turns from unheard to repeated as soon as one question has been put, that is, while the user
  // is reading it.
  const doubt = () => (questions.length ? REPEATED : UNHEARD);
  const repetition = { clients: ['1'], doubt, isSame: () => true };
  expect(await mayBorrowAgain({ service: { queryOpenDemands }, days }, repetition, agrees)).toBe(false);
  expect(questions).toEqual([UNHEARD, REPEATED]);
});

it('asks once more where the lender turns out to have it while its user reads that nobody knows', async () => {
  const { desk } = lender();
  const [questions, rows]: [string[], TradeRow[]] = [[], []];
  let doubt = '';
  // Written onto the service itself, which the form still shares after desk is spread below.
  Object.assign(desk.service, {
    doubtAbout: () => () => doubt,
    async queryOpenDemands() {
      // it goes out another way while the lender says what he has
      doubt = '结果未知';
      return { rows, fault: '' };
    },
  });
  const taken = {
    ...{ id: '5', clientId: '1', orderStatus: openStatuses[0], demandCode: '600020' },
    ...{ demandNum: 100, durations: '7', rates: '0.09' },
  };
  const submit = vi.spyOn(desk.service, 'submitLendingDemand');
  const agrees = async (_: string, question: string) => {
    questions.push(question);
    const isFirst = questions.length === 1;
    // The lender returns this same array, so the next time he is asked he has the application.
    if (isFirst) rows.push(taken);
    return isFirst;
  };
  const apply = new LendingApplyForm({ ...desk, agrees }, { clientId: '1', stock, demandNum: '100' });
  apply.tick('7', true);
  apply.type('7', { rate: '9' });
  await apply.form.submit();
  // Agreeing to the first question doesn't cover the second: it is refused, and nothing may have
  // been submitted.
  expect([questions, submit.mock.calls]).toEqual([['结果未知', '存在重复的券源申请，确认是否继续?'], []]);
});

it('offers for other days never the rate of those before', async () => {
  const { asked, desk } = lender();
  const apply = new LendingApplyForm(desk, { clientId: '1', stock, demandNum: '100' });
  const other = () => apply.form.values.durations.at(-1)!;
  apply.tick('OTHERS', true);
  apply.type('OTHERS', { duration: '45' });
  const asking = apply.handleOtherRateQuery();
  expect(asked.at(-1)!.duration).toBe('45');
  // at(-1), because asked[0] is the form's own first question, which stays unanswered here.
  await asked.at(-1)!.answer(0.08);
  await asking;
  expect(other().rate).toBe('8');
  // The 8 was the lender's rate for 45 days and not typed, so new days clear it, and a ticked term
  // without a rate blocks the form.
  apply.type('OTHERS', { duration: '5' });
  expect([other().rate, apply.onValidate()]).toEqual(['', { isBlock: true, errMsg: '请输入融券借入的费率' }]);

  // an answer about 5 days isn't one about 50
  const late = apply.handleOtherRateQuery();
  // Typing other days drops the question that is still open, so the 3 percent that come for 5 days
  // are ignored.
  apply.type('OTHERS', { duration: '50' });
  await asked.at(-1)!.answer(0.03);
  await late;
  expect(other()).toMatchObject({ duration: '50', rate: '', lastRate: '' });

  // The same rule for a line merged from sources: a rate told for 45 days is gone once the line
  // says 5.
  const merge = new SecurityMerge(desk, [{ kid: 'a', stockCode: '600020', duration: '1-182' }], 'T1', '1');
  const [line] = merge.lines;
  merge.type(line!, { borrow_duration: '45', borrow_num: '100' });
  const checking = merge.checkDuration(line!);
  await asked.at(-1)!.answer(0.08);
  await checking;
  expect(line!.borrow_rate).toBe('8');
  merge.type(line!, { borrow_duration: '5' });
  expect([line!.borrow_rate, merge.validateSubmitData()]).toEqual(['', '请输入融券借入的费率']);
});

it('wants a source for tomorrow from tomorrow on, with nothing that was said of another one, and the next one today', async () => {
  const { desk } = lender();
  const apply = new LendingApplyForm(desk, { clientId: '1', stock, leastNum: '500', lastBeginDate: '20240108' });
  // Not awaited: the values are set before take first waits, so they can be read on the next line.
  // Another security clears the least quantity and the latest day.
  void apply.take({ stock: { ...stock, stkcode: '600100' }, demandNum: 900, beginDate: '20240108' });
  expect(apply.form.values).toMatchObject({ beginDate: '20240108', leastNum: '', lastBeginDate: '' });
  apply.tick('7', true);
  apply.type('7', { rate: '9' });
  expect(await apply.form.submit()).toBe(true);
  // The begin date was that of the source just sent, so it falls back to the first possible day,
  // today, and the quantity is emptied.
  expect(apply.form.values).toMatchObject({ beginDate: '20240105', demandNum: '' });
});

it('wants nothing from yesterday on when it has stood open overnight, and has the rates of the day beside those that were typed', async () => {
  const { asked, desk } = lender();
  let today = '20240105';
  const apply = new LendingApplyForm({ ...desk, days: { ...days, today: () => today } }, { clientId: '1', stock });
  await asked[0]!.answer(0.07);
  apply.tick('7', true);
  apply.type('7', { rate: '9' });
  // The form asks for the day through a function that reads this variable, so the change is a
  // night gone by.
  today = '20240108';
  const begun = apply.beginDay();
  await asked[1]!.answer(0.08);
  await begun;
  const [, week, fortnight] = apply.form.values.durations;
  // The begin date has moved on. The typed 9 stays with the new 8 beside it as lastRate, while the
  // untouched term takes the 8.
  expect([apply.form.values.beginDate, week!.rate, week!.lastRate, fortnight!.rate]).toEqual([today, '9', '8', '8']);
});

it('has the rate of another security that is chosen while the day begins, and not what was typed for the one before', async () => {
  const { asked, desk } = lender();
  const apply = new LendingApplyForm(desk, { clientId: '1', stock });
  await asked[0]!.answer(0.07);
  apply.type('7', { rate: '9' });
  const begun = apply.beginDay();
  // Chosen before asked[1] is answered. The form asks again for the new security, which makes the
  // earlier question void and forgets the typed 9.
  apply.form.set({ stock: { ...stock, stkcode: '600100' } });
  await asked[1]!.answer(0.08);
  await begun;
  await asked[2]!.answer(0.05);
  // Neither the 8 that came for the former security nor the typed 9 is left.
  expect(apply.form.values.durations[1]).toMatchObject({ rate: '5', lastRate: '5' });
});
