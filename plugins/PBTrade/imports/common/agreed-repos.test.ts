/*
 * Tests what is asked or remembered around the sending of agreed repos from a sheet: noted
 * outcomes, rates to be explained, and contracts declared twice. The rows are bare literals with
 * just the fields that the tested functions read, and the sender is a stub.
 */
import { bsFlagConst, TIMED_OUT } from '@ob/trade';
import { expect, test } from 'vitest';
import { SentAnswers } from '../../rules/common/sent-answers';
import { doubtOfContracts, type NoteDeclared, sendNoted, termsToExplain } from './agreed-repos';

test('what a sheet has declared about a contract without an answer is known to who declares it by hand', async () => {
  const sent = new SentAnswers();
  const note: NoteDeclared = (contract, caption, outcome) => sent.note(String(contract['kid']), caption, outcome);
  const declaration = {
    contract: { kid: 'c1' },
    isTried: true,
    // Answers as a request that timed out, so whether the declaration arrived stays open.
    send: async () => [{ errcode: TIMED_OUT, errmsg: '' }],
  };
  // A trial declares nothing, so nothing may be noted about the contract.
  await sendNoted({ declaration, caption: '提前终止', isTrial: true, input: {} }, note);
  expect(sent.about('c1')).toBe('');
  await sendNoted({ declaration, caption: '提前终止', isTrial: false, input: {} }, note);
  expect(sent.about('c1')).toBe('提前终止，结果未知');
});

test('a rate that the exchange wants explained is asked about, as where one is declared by hand', () => {
  const rowOf = (importLine: number, price: number) => ({
    importLine,
    declaration: { input: { market: '1', stkcode: '010107', bsFlag: bsFlagConst.XYZHG, price } },
  });
  expect(termsToExplain([rowOf(1, 0.02)], () => undefined)).toBe('');
  // a fraction is meant, and 2.5 was written for 2.5 per cent
  expect(termsToExplain([rowOf(1, 0.02), rowOf(2, 2.5)], () => undefined)).toMatch(/^第2行：.*5%以上/);
});

test('a sheet that declares something about one contract twice is asked about', () => {
  const rowOf = (importLine: number, kid: string, declared: string) => ({
    ...{ importLine, declared, declaration: { contract: { kid } } },
  });
  const rows = [rowOf(1, 'c1', '到期购回'), rowOf(2, 'c2', '到期购回'), rowOf(3, 'c1', '到期续做')];
  const { text } = doubtOfContracts(rows, () => ({ text: '', cameSince: () => [] }));
  expect(text).toBe('第3行：与第1行（到期购回）是同一合约，确定都申报？');
});
