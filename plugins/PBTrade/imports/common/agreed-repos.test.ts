import { TIMED_OUT } from '@ob/trade';
import { expect, test } from 'vitest';
import { SentAnswers } from '../../rules/common/sent-answers';
import { type NoteDeclared, sendNoted } from './agreed-repos';

test('what a sheet has declared about a contract without an answer is known to who declares it by hand', async () => {
  const sent = new SentAnswers();
  const note: NoteDeclared = (contract, caption, outcome) => sent.note(String(contract['kid']), caption, outcome);
  const declaration = {
    contract: { kid: 'c1' },
    isTried: true,
    send: async () => [{ errcode: TIMED_OUT, errmsg: '' }],
  };
  await sendNoted({ declaration, caption: '提前终止', isTrial: true, input: {} }, note);
  expect(sent.about('c1')).toBe('');
  await sendNoted({ declaration, caption: '提前终止', isTrial: false, input: {} }, note);
  expect(sent.about('c1')).toBe('提前终止，结果未知');
});
