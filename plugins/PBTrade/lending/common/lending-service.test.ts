/*
 * Checks that the service remembers what it has sent, so that sending the same again raises a
 * doubt. The host here is a stub that keeps only the callback of the newest request, and a test
 * decides when that one is answered. This makes it possible to ask for doubts while a request is
 * still under way.
 */
import { type LbmAnswer, ManualClock } from '@ob/trade';
import { expect, it, vi } from 'vitest';
import { importedDemand, REPEATED, UNHEARD } from './demands';
import { LendingService } from './lending-service';

function open() {
  let answered = (_: unknown, __: LbmAnswer) => {};
  const service = new LendingService({
    ...{ clock: new ManualClock(), showMessage() {}, writeLogBatch() {}, accountOf: () => undefined, newId: () => '' },
    callConnector: (_funcid, _params, hear) => (answered = hear as typeof answered),
    callObop() {},
  });
  // The lender's own answer travels as a JSON string inside an envelope whose `errcode` is 0, so a
  // refusal is told by the inner `code`.
  const answer = (told: object) =>
    answered({ data: { jparams: {} } }, { errcode: 0, data: { data: JSON.stringify(told) } } as never);
  return { service, answer };
}

it('what arrives, or is on its way, while the lender is asked whether he has it speaks against sending it again', async () => {
  const { service, answer } = open();
  const demand = importedDemand({
    ...{ clientId: '1', demandCode: '600020', demandNum: '100', duration: '7', rate: '9', beginDate: '20240105' },
  });
  // Sends at once but answers only when the returned function is called, which leaves room for
  // questions in between.
  const send = (told: object) => {
    const sending = service.submitLendingDemand(demand);
    return () => {
      answer(told);
      return sending;
    };
  };
  // A refused demand leaves no doubt behind, so the ones below stem from the second sending alone.
  await send({ code: 1, message: '可用不足' })();
  const hear = send({ code: 0 });
  const doubt = service.doubtAbout([demand]);
  expect(doubt()).toBe(UNHEARD);
  await hear();
  // The outcome is noted in a promise of its own, which may settle after the sending does, hence
  // the wait.
  await vi.waitFor(() => expect(doubt()).toBe(REPEATED));
  // A question asked now counts the arrived demand as known before, so it raises nothing.
  expect(service.doubtAbout([demand])()).toBe('');
});

it('a loan that the lender may have made longer already is asked about before he is asked again', async () => {
  const { service, answer } = open();
  const loan = { clientId: '1', compactId: '7' };
  const sending = service.submitContractExtensions([loan]);
  // Only contract 7 is under way, so the text counts one of the two.
  const { text, cameSince } = service.doubtAboutExtensions([loan, { ...loan, compactId: '8' }]);
  expect(text).toMatch(/^1条合约/);
  answer({ code: 0 });
  await sending;
  expect(cameSince([loan])).toEqual([loan]);
});
