import { ManualClock, oper_type, signAgreement, type TradeRow } from '@ob/trade';
import { beforeEach, expect, test } from 'vitest';
import { type FundInstr, FundSigning, type SignAnswer } from './fund-signing';

const { queryStatus, queryText, sign, openAcounnt, eSign } = oper_type;
const { fundEsSign, fundOpenAccount, fundManageTrade } = signAgreement;

const instr = (kid: string, account: string, prodta_no: string): FundInstr => ({
  ...{ kid, custid: `c${account}`, fundacct: `f${account}`, name: `产品/${account}`, prodta_no },
  ...{ taCompany: `公司${prodta_no}`, actionin: '022', stkcode: `00${kid}`, stktype: '8' },
});

let clock: ManualClock;
let asked: TradeRow[];
/** What the firm refuses: `agree_id oper_type sign_main_id`. */
let refused: Set<string>;
/**
 * Keys are `agree_id sign_main_id`, without the operation that `refused` has in the middle.
 */
let signedBefore: Set<string>;

const answerTo = (request: TradeRow): SignAnswer => {
  const { agree_id, oper_type: operation, sign_main_id, stkcode } = request;
  if (refused.has(`${agree_id} ${operation} ${sign_main_id}`)) return { errcode: -1, errmsg: '柜台繁忙', results: [] };
  // `reserve` travels as JSON text, and its `OrderId` comes from the security: `00a` gives `S00a`.
  const reserve = { OrderId: `S${stkcode}`, esignParams: { checkItems: [{ md5: 'm1' }], postParams: 'p1,p2' } };
  const agree_stat = signedBefore.has(`${agree_id} ${sign_main_id}`) ? '1' : '2';
  const text = { agree_title: `协议${agree_id}`, agree_content: '<p>文本</p>', agree_version: '3' };
  return { errcode: 0, errmsg: '', results: [[{ ...text, agree_stat, reserve: JSON.stringify(reserve) }]] };
};
/**
 * The first `next` leaves step -1, so a flow returned from here has already asked for statuses and
 * texts.
 */
const begin = async (...instrs: FundInstr[]) => {
  const flow = new FundSigning(instrs, {
    clock,
    // Answers must keep the order of the requests, since the flow matches them by index.
    async ask(requests) {
      asked.push(...requests);
      return requests.map(answerTo);
    },
  });
  await flow.next();
  return flow;
};
/**
 * Repeats stay in, in the order sent, so a retry shows up as a second entry.
 */
const sent = (operation: oper_type) =>
  asked.filter((request) => request['oper_type'] === operation).map(({ sign_main_id }) => sign_main_id);

beforeEach(() => {
  clock = new ManualClock(0);
  [asked, refused, signedBefore] = [[], new Set(), new Set()];
});

test('signs, opens accounts and signs for each order; what was done once isn’t done again', async () => {
  signedBefore.add(`${fundEsSign} c1`).add(`${fundOpenAccount} f1_T1`);
  const flow = await begin(instr('a', '1', 'T1'), instr('b', '1', 'T2'));
  // nothing to sign for the client: he is led to the account that he lacks
  expect([flow.step, flow.mayGoOn, flow.consent]).toEqual([
    ...[1, false, '已阅读 《协议1005》 法律文件，确认是本人自主开户'],
  ]);
  // Without `read(true)` this does nothing, which the empty list below proves.
  await flow.next();
  expect(sent(openAcounnt)).toEqual([]);
  flow.read(true);
  await flow.next();
  expect([sent(eSign), sent(openAcounnt), flow.step]).toEqual([[], ['f1_T2'], 2]);

  flow.read(true);
  // Ticking isn't enough here: the five seconds must run out too.
  expect([flow.mayGoOn, flow.secondsLeft]).toEqual([false, 5]);
  clock.advance(5000);
  await flow.next();
  expect(flow.signed).toEqual(
    new Map([
      ['a', { order_id: 'S00a', prodta_no: 'T1' }],
      ['b', { order_id: 'S00b', prodta_no: 'T2' }],
    ]),
  );
  const [first] = asked.filter((request) => request['oper_type'] === sign);
  expect(first).toMatchObject({ agree_id: fundManageTrade, orderid: 'S00a', agree_version: '3' });
  // `m1` comes from `checkItems`, the other two from splitting `p1,p2` at the comma.
  expect(JSON.parse(String(first!['reserve']))).toEqual({
    esignParams: { m1: 'checked', p1: 'checked', p2: 'checked' },
  });
});

test('of three accounts one can’t be opened: it alone is tried again, or stays behind', async () => {
  for (const client of ['c1', 'c2', 'c3']) signedBefore.add(`${fundEsSign} ${client}`);
  refused.add(`${fundOpenAccount} ${openAcounnt} f2_T2`);
  const flow = await begin(instr('a', '1', 'T1'), instr('b', '2', 'T2'), instr('c', '3', 'T3'));
  flow.read(true);
  await flow.next();
  expect(flow.result?.failed).toBe('1 家基金公司开户失败：公司T2');
  await flow.retry();
  // The last entry is the retry: the two accounts that were opened aren't sent again.
  expect(sent(openAcounnt)).toEqual(['f1_T1', 'f2_T2', 'f3_T3', 'f2_T2']);
  await flow.next();
  expect(flow.step).toBe(2);
  flow.read(true);
  clock.advance(5000);
  refused.add(`${fundManageTrade} ${sign} c3`);
  await flow.next();
  refused.clear();
  await flow.retry();
  // `b` was dropped at the accounts; `c` failed once at signing, but its retry went through.
  expect([...flow.signed.keys()]).toEqual(['a', 'c']);
});

test('who doesn’t get one of the agreements goes on without those instructions', async () => {
  refused.add(`${fundEsSign} ${queryText} c2`);
  const flow = await begin(instr('a', '1', 'T1'), instr('b', '2', 'T1'));
  expect(flow.result).toMatchObject({ isSigned: false, failed: '1 个账户协议初始化失败，不能进行电签：产品/2' });
  await flow.next();
  // This `next` only dismisses the failure; the agreement that did arrive is still to be signed,
  // so the step stays 0.
  expect([flow.step, flow.agreements.length]).toEqual([0, 1]);
  await flow.next();
  expect([flow.step, sent(eSign)]).toEqual([1, ['c1']]);
});

test('when all fails nothing goes on', async () => {
  refused.add(`${fundEsSign} ${eSign} c1`);
  const flow = await begin(instr('a', '1', 'T1'));
  await flow.next();
  expect(flow.fault).toMatch(/柜台繁忙$/);
  await flow.next();
  await flow.retry();
  // With a fault set and no `result`, neither `next` nor `retry` sends anything, so each list
  // keeps its single entry.
  expect([flow.signed.size, sent(eSign), sent(queryStatus)]).toEqual([0, ['c1'], ['c1']]);
});
