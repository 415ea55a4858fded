/*
 * Tests the compliance check against a fake host that picks its answer by the projectid of each
 * call. check runs one round and reports the questions put to the user, the parameters sent and
 * the result. By default each answer gets one row whose projectid is its index, so projectid 1 is
 * judged by answers[1]. An answer that is an Error is thrown, as when the call itself fails.
 */
import { bsFlagConst, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import type { RulesCache } from '../../rules/common/order-form';
import { type ComplianceAnswer, type ComplianceHost, checkComplianceRisk, withCompliance } from './compliance';

const row = { market: '1', stkcode: '600000', bsflag: '0B', qty: 100, price: 10, pricemode: '2' };
const good = { entrustStatus: 'normal', pellmarName: '', pellmarStatus: '4', serialNum: 'S1' };
/**
 * The name is what makes this a hit; the status only shows up in the recorded question.
 */
const hit = { ...good, pellmarName: '窗口期', pellmarStatus: '3' };

async function check(
  answers: unknown[],
  agrees: boolean,
  rows: TradeRow[] = answers.map((_, projectid) => ({ ...row, projectid })),
) {
  const asked: string[] = [];
  const params: TradeRow[] = [];
  // Records a question as its kind and projectid:pellmarStatus, such as "hits 1:3".
  const ask = (kind: string) => async (told: readonly ComplianceAnswer[]) => {
    asked.push(`${kind} ${told.map(({ projectid, pellmarStatus }) => `${projectid}:${pellmarStatus}`).join()}`);
    return agrees;
  };
  const host: ComplianceHost = {
    // on two cards, and a scheme has a part of it
    cache: {
      holdingsOf: () => [{ instrprebuyqty: 200 }, { instrprebuyqty: 100 }, { instrprebuyqty: 50, schemeid: 11 }],
    } as unknown as RulesCache,
    controlled: () => Array.from({ length: 5 }, (_, projectid) => ({ projectid, market: '1', stkcode: '600000' })),
    async callConnector(call) {
      params.push(call.params);
      const answer = answers[Number(call.params['projectid'])];
      if (answer instanceof Error) throw answer;
      return answer;
    },
    askAboutFailed: ask('failed'),
    askAboutHits: ask('hits'),
  };
  const result = await checkComplianceRisk(host, { orderData: rows });
  return { asked, params, result };
}

// The last pair is isCancelOrder and the number of answers kept. Stopping empties riskData, while
// agreeing keeps the answers of failed orders too.
test.each([
  ['nothing is hit', [good, good], true, [], [false, 2]],
  ['a rule is hit', [good, hit], true, ['hits 1:3'], [false, 2]],
  ['a rule is hit and the user stops', [good, hit], false, ['hits 1:3'], [true, 0]],
  ['no answer came', [good, { errcode: -109999, errmsg: '超时' }], false, ['failed 1:-1'], [true, 0]],
  ['the call failed', [new Error('line')], true, ['failed 0:-1'], [false, 1]],
  ['the answer can’t be read', ['<html>', good], true, ['failed 0:-2'], [false, 2]],
])('%s: no row passes unseen', async (_name, answers, agrees, questions, [isCancelOrder, told]) => {
  const { asked, result } = await check(answers as unknown[], agrees);
  expect(asked).toEqual(questions);
  expect([result.isCancelOrder, result.riskData.length]).toEqual([isCancelOrder, told]);
});

test('only what is under control is asked about, with what the account trades today besides', async () => {
  // Only the first row qualifies: the second has an account outside control, the third another
  // security, the fourth a flag that is neither a buy nor a sale.
  const rows = [
    { ...row, projectid: 0 },
    { ...row, projectid: 9 },
    { ...row, projectid: 1, stkcode: '600001' },
    { ...row, projectid: 2, bsflag: '05' },
  ];
  const { params } = await check([good], true, rows);
  // 400 is the order's 100 plus 200 and 100 from the holdings; the 50 with a schemeid stay out.
  expect(params).toMatchObject([{ projectid: 0, accumulatedQty: 400, pricetype: '9' }]);
});

test.each([
  ...[bsFlagConst.RZMR, bsFlagConst.MQHQ, bsFlagConst.ZXMQHQ],
  ...[bsFlagConst.RQMC, bsFlagConst.ZXRQMC, bsFlagConst.MQHK],
])('a credit account’s trade with the flag %s is asked about', async (bsflag) => {
  const { asked } = await check([hit], true, [{ ...row, projectid: 0, bsflag }]);
  expect(asked).toEqual(['hits 0:3']);
});

test('several orders of an account for one security have each what was said of it', async () => {
  const answers = ['S1', 'S2'].map((serialNum) => ({ ...good, serialNum }));
  const rows = answers.map(() => ({ ...row, projectid: 0 }));
  const { result } = await check(
    [
      {
        ...good,
        // Takes the next number from the queue when read, so one answer object serves two orders
        // with different numbers.
        get serialNum() {
          return answers.shift()?.serialNum;
        },
      },
    ],
    true,
    rows,
  );
  // Answers are matched by the identity of the order object first. By security alone both rows
  // would get S2, the last one in the map.
  expect(withCompliance(rows, result.riskData).map(({ serialNum }) => serialNum)).toEqual(['S1', 'S2']);
});
