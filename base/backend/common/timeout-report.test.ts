/*
 * Runs `TimeoutReport` on a clock moved by hand, so a call takes exactly the milliseconds that a
 * test gives it, and collects the rows written for the firm.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import type { ClientLogRow } from './client-log';
import { TimeoutReport } from './timeout-report';

function open(config: string) {
  const clock = new ManualClock(Date.UTC(2026, 0, 5));
  const rows: ClientLogRow[] = [];
  const report = new TimeoutReport(
    clock,
    () => 7,
    (late) => rows.push(...late),
  );
  report.init(config);
  const call = (funcID: number, takes: number) => {
    const msgID = `m${funcID}`;
    report.startTiming({ msgID, funcID });
    clock.advance(takes);
    report.stopTiming({ msgID });
  };
  return { clock, rows, report, call };
}

it('reports a call once, when it was answered after its limit', () => {
  const { clock, rows, report, call } = open('[{"funcid":"30002, 30004","timeout":"3000"},{"funcid":1,"timeout":"x"}]');
  call(30002, 2999);
  call(30004, 3001);
  call(1, 1);
  call(44050, 99_999);
  report.startTiming({ msgID: 'unanswered', funcID: 30002 });
  clock.advance(30_000);
  // 30002 stays 1 ms below its limit and 30004 passes it by 1 ms. The timeout "x" counts as 0, so
  // even 1 ms is late. 44050 has no limit, and the unanswered call has no duration to report.
  expect(rows.map(({ id, diy2 }) => [id, diy2])).toEqual([
    ['30004', 3001],
    ['1', 1],
  ]);
  expect(rows[0]).toMatchObject({ type: '190', sno: 'm30004', projectid: 0, diy1: 7 });
  expect(JSON.parse(rows[0]!.info)).toMatchObject({ timeout: 3000, time: expect.stringMatching(/^\d{17}$/) });
});

it.each(['', 'broken', '{}', '[1]'])('times nothing when the firm sets no limits: %j', (config) => {
  // '{}' parses but is no list, and '[1]' is a list whose entry is no record.
  const { clock, rows, call } = open(config);
  call(30002, 99_999);
  clock.advance(30_000);
  expect(rows).toEqual([]);
});
