/*
 * Checks when an answer to an already answered quote needs a second yes. A quote and the day's
 * instructions go into beginAnswer, and the question that comes back is compared, an empty text
 * meaning that nothing was asked. The table finds earlier answers among the instructions; the last
 * test hands one SentAnswers from call to call, so that an answer counts before its record exists.
 */
import { instr_status_const, last_order_flag_const, ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { SentAnswers } from '../../rules/common/sent-answers';
import type { Quote } from './quote-answer';
import { beginAnswer } from './repeated-answers';
import { mergedQuote } from './shanghai-quotes';
import { shenzhenQuote } from './shenzhen-quotes';

const declaration = { projectid: 1001, stock_code: '148002', exec_id: '1', cbpconfer_id: '31', entrust_bs: '2' };
/**
 * The account is text here and a number in the declaration; the two still match because both sides
 * are compared as text.
 */
const taken = {
  projectid: '1001',
  stkcode: '148002',
  exec_id: '1',
  cbpconfer_id: '31',
  bsflag: 'BP',
  instrqty: 100,
};
const merged = { stock_code: '019501', cbpconfer_id: '2000', entrust_bs: '1' };
/**
 * A merged declaration is found again by contractno and bsflag: entrust_bs 1 is a purchase, so its
 * answer sells, which is FS.
 */
const joined = { stkcode: '019501', contractno: '2000', bsflag: 'FS', instrqty: 100 };
const [confirmed, refused] = [false, true].map((isRefused) => shenzhenQuote(declaration, 'XSCJ', isRefused));

/** What he is asked before he answers. */
async function askedOf(quote: Quote, instrs: readonly TradeRow[], sent = new SentAnswers()): Promise<string> {
  let asked = '';
  const ask = async (question: string) => {
    asked = question;
  };
  await beginAnswer({ sent, ask, clock: new ManualClock(), instructions: () => instrs }, quote);
  return asked;
}

test.each<[string, Quote, TradeRow, RegExp]>([
  ['taken from another window', confirmed!, taken, /已提交过/],
  ['refused after it was taken', refused!, taken, /已提交过/],
  ['without a number', mergedQuote({ ...merged, cbpconfer_id: '' }), { ...taken, stkcode: '019501' }, /^$/],
  ['of another account', confirmed!, { ...taken, projectid: '1013' }, /^$/],
  ['another one under the same number', confirmed!, { ...taken, exec_id: '2' }, /^$/],
  ['whose answer was taken back', confirmed!, { ...taken, FN_EX_INSTRSTATUS: instr_status_const.canceled }, /^$/],
  ['that merges', mergedQuote(merged), joined, /固收/],
  ['whose other side is answered', mergedQuote({ ...merged, entrust_bs: '2' }), joined, /^$/],
])('a declaration is answered once: one %s', async (_name, quote, instr, asks) => {
  expect(await askedOf(quote, [instr])).toMatch(asks);
});

test('who has just taken a declaration is asked before he refuses it, though no record has come, and not when that came to nothing', async () => {
  const sent = new SentAnswers();
  const host = { sent, ask: async () => true, clock: new ManualClock(), instructions: () => [] };
  for (const quote of [confirmed!, mergedQuote(merged)])
    (await beginAnswer(host, quote))!.note({ row: {}, state: 'done', reason: '' });
  // Refusal and confirmation differ in bsFlag, which beginAnswer leaves out of its key, so what is
  // noted here also holds for the refusal.
  expect(await askedOf(refused!, [], sent)).toMatch(/协商成交确认/);
  // Now the record is there, as a waste order, and the noted answer no longer raises a question.
  expect(await askedOf(refused!, [{ ...taken, lastorderflag: last_order_flag_const.wasteOrder }], sent)).toBe('');
  // one number stands for both sides
  expect(await askedOf(mergedQuote({ ...merged, entrust_bs: '2' }), [], sent)).toBe('');
});
