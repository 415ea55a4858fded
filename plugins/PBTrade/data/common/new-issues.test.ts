/*
 * Tries out how the day's new issues, the allotments and the quotas get into the trade cache, and
 * above all that "not known" stays apart from "none". The firm's answers are held back until a
 * case gives them, so it can let them fail or overtake each other. The clock starts at noon, and
 * half a day more brings the next date.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { CalcFlow } from './calc-flow';
import { NewIssues } from './new-issues';
import { type BaseInfo, TradeCacheStore } from './trade-cache-store';

/**
 * Local time, as the day is worked out from local dates too; month 5 is June. Twelve hours later
 * it is midnight of the next day.
 */
const NOON = new Date(2026, 5, 10, 12).getTime();
/**
 * The main card of account 1 by default; what is given in more goes over it.
 */
const card = (more: TradeRow) => ({ projectid: 1, secuid: 'B1', mainflag: '0', ...more });

function open(testStocks?: unknown) {
  const clock = new ManualClock(NOON);
  const cache = new TradeCacheStore({ data: { asset: [], fund: [] } } as unknown as BaseInfo);
  const flow = new CalcFlow({ clock, cache, instructionProjects: {}, mustRestart() {} });
  cache.feed(flow);
  // One entry per question still open. Calling it with rows answers the question, calling it with
  // a text makes it fail with that text.
  const answers: ((rows: TradeRow[] | string) => void)[] = [];
  const ask = () =>
    new Promise<{ errcode: number; errmsg: string; data: TradeRow[]; more: TradeRow[][] }>((resolve) =>
      answers.push((told) =>
        resolve(
          typeof told === 'string'
            ? { errcode: -1, errmsg: told, data: [], more: [] }
            : { errcode: 0, errmsg: '', data: told, more: [] },
        ),
      ),
    );
  const loadShareholders = vi.fn(async () => {});
  const issues = new NewIssues({ ask, clock, cache, testStocks, loadShareholders });
  return { clock, cache, flow, issues, answers, loadShareholders };
}

test('a failed question is no empty day, and the latest answer counts', async () => {
  const { issues, answers, cache } = open('[{"stkcode":"9"}]');
  const first = issues.load();
  answers.shift()!('繁忙');
  await first;
  // After a failure today stays undefined, not an empty list, and even the test security is not
  // shown.
  expect([issues.today, issues.fault]).toEqual([undefined, '新股信息加载失败：繁忙']);
  // Both questions are open at once and the second is answered first. The late answer belongs to
  // an older question number and is dropped.
  const [late, next] = [issues.load(), issues.load()];
  answers[1]!([{ stkcode: '2' }]);
  await next;
  answers[0]!([{ stkcode: '1' }]);
  await late;
  expect([issues.today, issues.fault]).toEqual([[{ stkcode: '2' }, { stkcode: '9' }], '']);
  expect(cache.getIPOToday()).toBe(issues.today);
});

test('who has won nothing is told apart from who can not be told', async () => {
  const { issues, answers, cache } = open();
  const asked = issues.loadAllotments();
  answers.shift()!('繁忙');
  // The caller gets the error, and the same text stays in allotmentFault for whoever shows it.
  await expect(asked).rejects.toThrow('中签信息加载失败：繁忙');
  expect(issues.allotmentFault).toBe('中签信息加载失败：繁忙');
  const again = issues.loadAllotments();
  answers.shift()!([{ stkcode: '1' }]);
  await again;
  expect([issues.allotmentFault, cache.getIpoMateHit()]).toEqual(['', [{ stkcode: '1' }]]);
});

test("at midnight yesterday's issues and quotas are gone", async () => {
  const { issues, answers, cache, clock, loadShareholders } = open();
  cache.receive({ topic: 'asset', data: [{ kid: 'a', projectid: 1, t1insassetavl: 5 }] });
  cache.setStkholder([card({ market: '1', newstkqty: 3000, newstiqty: '' }), card({ market: '0', newstkqty: 0 })]);
  const detail = cache.getFundProjectComb(1)!;
  // A quota of 0 is an answer and stays 0; undefined means that nobody has told it.
  const quotas = () => ['SH', 'SZ', 'STI'].map((place) => detail[`FN_EX_LIMIT_QTY_${place}`]);
  expect(quotas()).toEqual([3000, 0, undefined]);
  const loading = issues.load();
  answers.shift()!([]);
  await loading;
  // Still the same day, so no question goes out.
  issues.followDay();
  expect([issues.today, answers]).toEqual([[], []]);
  clock.advance(12 * 3600 * 1000);
  // whoever notices it first
  void issues.load();
  // load has set the new day before its first await, so this call sees no change. Otherwise quotas
  // and issues would be asked for twice.
  issues.followDay();
  expect(loadShareholders).toHaveBeenCalledOnce();
  expect([issues.today, answers.length, quotas()]).toEqual([undefined, 1, [undefined, undefined, undefined]]);
  // who has the page open asks for both again: at midnight the firm may not know them yet
  void issues.renew();
  expect([answers.length, loadShareholders.mock.calls.length]).toEqual([2, 2]);
});

test('what nobody has told of quotas stays unknown when money is pushed', () => {
  const { cache, flow, clock } = open();
  flow.runInstrCalcInterval();
  cache.receive({ topic: 'asset', data: [{ kid: 'a', projectid: 1, t1insassetavl: 5 }] });
  // Time for the calculation started above to run. It fills buybal with 0 but must not do the same
  // to the quota.
  clock.advance(3000);
  const detail = cache.getFundProjectComb(1)!;
  expect([detail['buybal'], detail['FN_EX_LIMIT_QTY_SH']]).toEqual([0, undefined]);
  // of several cards the main one says it
  const other = card({ market: '1', secuid: 'F1', mainflag: '1', newstkqty: 1 });
  // 500 is the main card's number alone: the other card's 1 is neither added nor taken instead.
  cache.setStkholder([card({ market: '1', newstkqty: 500 }), other]);
  expect(detail['FN_EX_LIMIT_QTY_SH']).toBe(500);
});
