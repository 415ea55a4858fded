/*
 * Checks the preferred-share forms and the answer to a declaration against stub rules. The cases
 * cover the flags of each side, the order in which an answer is refused, when an earlier
 * confirmation raises a doubt, and which accounts may transfer.
 */
import { accountBusiFlag, instr_status_const, opTypeConst } from '@ob/trade';
import { expect, test } from 'vitest';
import { doubtOfOnce } from '../../rules/common/answered-once';
import type { NegotiatedTradeRules } from '../../rules/common/negotiated-trades';
import { SentAnswers } from '../../rules/common/sent-answers';
import { confirmationsAmong, PreferredAnswer } from './preferred-answer';
import { mayTransfer, preferredForms } from './preferred-shares';

const { Buy, Sale } = opTypeConst;
/**
 * Lets everything through, so the refusals seen below come from `PreferredAnswer` itself.
 */
const rules = { validate: () => ({ shouldDoOrder: true, errorMsg: '' }) } as unknown as NegotiatedTradeRules;

test('each kind of declaration has flags of its own', () => {
  const [mutual, priced] = preferredForms({ rules, serves: () => true });
  const flags = [mutual, priced].map((form) => [Buy, Sale].map((side) => form!.bsflagOf(side)));
  expect(flags).toEqual([
    ['1O', '1Q'],
    ['1G', '1H'],
  ]);
});

test.each([
  ['1O', Buy, '9I'],
  ['1G', Buy, '9I'],
  ['1Q', Sale, '9J'],
  ['1H', Sale, '9J'],
  ['9J', Sale, '9J'],
])('who confirms a declaration with %s sees the side that goes out', (bsflag, opType, bsFlag) => {
  const declaration = {
    bsflag,
    stkcode: '826001',
    orderprice: '100.5',
    num: 200,
    contactsno: '77',
    targetseat: '900501',
  };
  const answer = new PreferredAnswer(declaration, { rules, serves: () => true, stktype: () => 'y' });
  expect(answer.side).toBe(opType);
  expect(answer.input).toMatchObject({ opType, bsFlag, price: 100.5, contractNo: '77', targetSeat: '900501' });
  // nothing goes out before it is known for whom, and then for as much as was declared
  expect(answer.refusal).toBe('请选择【产品/账户】');
  // The quantity needs no typing: the form took over the declared 200.
  answer.form.set({ projectid: 1012 });
  expect(answer.refusal).toBe('');
  answer.form.set({ num: '100' });
  expect(answer.refusal).toBe('数量须与对方申报的200股一致');
});

test.each([
  ['waits for a dealer', {}, '已有确认指令'],
  ['was carried out', { matchqty: 200 }, '已有确认指令'],
  ['was cancelled', { FN_EX_INSTRSTATUS: instr_status_const.canceled }, ''],
  ['answers another number', { contractno: '78' }, ''],
])('a declaration of which a confirmation %s', (_what, more, text) => {
  const instr = { market: '9', stkcode: '826001', bsflag: '9I', targetseat: '900501', contractno: '77', instrqty: 200 };
  // The agreed number is a number here and text in the instruction; the match has to hold all the
  // same.
  const declaration = { stkcode: '826001', targetseat: '900501', contactsno: 77 };
  // Each case lays its own fields over one unmatched confirmation, so a changed `contractno` alone
  // makes the search come back empty.
  const found = () => confirmationsAmong([{ ...instr, matchqty: 0, ...more }], declaration);
  const once = { key: '77', found, nameOf: () => '已有确认指令', question: (before: string) => before };
  // Nothing has been put into the new `SentAnswers`, so the text depends on the found instructions
  // alone. The cancelled one is found too, yet raises no doubt.
  expect(doubtOfOnce(new SentAnswers(), once).text).toBe(text);
});

test('who may only look at an account transfers nothing for it, also when he opens it in the list beside the form', () => {
  const account = { busiflag: accountBusiFlag.stock, projectid: 1012 };
  // Without agency the passwords play no part, and `traded` alone decides for this stock account.
  const may = (traded: readonly unknown[]) => mayTransfer(account, { isAgency: false, traded });
  expect([may(['1012']), may([1013])]).toEqual([true, false]);
});
