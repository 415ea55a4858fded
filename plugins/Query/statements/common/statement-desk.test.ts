/*
 * Tests `StatementDesk` together with the functions on files that it relies on, against a made-up
 * firm. `deskAt` builds the desk from the states, signatures and refusals of a `Firm` and records
 * what the desk asks for. Its `ask` goes the way of a user's click: `prepare` first, then
 * `checkStatementsGenerated` on the tasks that come back. The files kept live on between calls, so
 * a second `ask` meets what the first one applied for.
 */
import { PB_LBM, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { expect, test } from 'vitest';
import { StatementDesk } from './statement-desk';
import { checkStatementsGenerated, reasonOf, type StatementAction, type StatementFile } from './statement-files';

const assetDate = '20260501-20260529';
const rowOf = (pty_id: string, kid = pty_id): TradeRow => ({ kid, pty_id, assetDate });
const file = (applyId: string, pty_id: string, status: StatementFile['status'], fileType: 'pdf' | 'excel' = 'pdf') => ({
  ...{ applyId, pty_id, status, fileType, assetDate },
});

interface Firm {
  files?: StatementFile[];
  /** By application. One that is missing isn't known any more. */
  states?: Record<string, string>;
  /** By customer; an error instead of a state. */
  signed?: Record<string, string | Error>;
  /**
   * Thrown at every application; questions about states are still answered.
   */
  refuses?: Error;
}

function deskAt({ files = [], states = {}, signed = {}, refuses }: Firm) {
  const applied: string[] = [];
  const askedBy: string[] = [];
  const askedAbout: string[] = [];
  let kept: readonly StatementFile[] = files;
  const desk = new StatementDesk({
    kept: {
      get: () => kept,
      set: (next) => {
        kept = next;
      },
    },
    async askStatements(interface_id, body) {
      if (interface_id === PB_LBM.STATEMENT_ACCOUNT_ASSET_QUERY_FILE_STATUS) {
        askedAbout.push(...(body['applyIds'] as string[]));
        // Tells all states whatever was asked; the desk ignores numbers that it didn't ask about.
        // A number that was asked about but is missing here makes the desk drop the file.
        return Object.entries(states).map(([applyId, status]) => ({ applyId, status }));
      }
      // Recorded before the refusal, so refused applications are listed too.
      applied.push(`${textOf(body['pty_id'])} ${textOf(body['fileType'])}`);
      if (refuses) throw refuses;
      // The first application gets 101, the second 102; the tests count on these numbers.
      return { applyId: 100 + applied.length };
    },
    async signatureOf({ pty_id, row }) {
      askedBy.push(textOf(row['fundacct']));
      // A customer without an entry gives '', which the desk takes as not signed.
      const state = signed[pty_id] ?? '';
      if (state instanceof Error) throw state;
      return state;
    },
  });
  /** What the user sees. */
  const ask = async (customers: readonly string[], action: StatementAction = 'download') => {
    const tasks = await desk.prepare(
      customers.map((pty_id, at) => rowOf(pty_id, String(at))),
      action,
    );
    const notice = checkStatementsGenerated(tasks, action);
    // With no notice, undefined passes through. Otherwise each task becomes short text, so that a
    // test can compare customer and reason at once.
    return notice && { ...notice, missing: notice.missing.map((task) => `${task.pty_id} ${reasonOf(task)}`) };
  };
  // `files` is a function because `kept` is replaced at each change; a plain property would go on
  // showing the first list.
  return { desk, applied, askedBy, askedAbout, ask, files: () => kept };
}

test('signs by an account that the terminal knows, though the firm keeps another one after it', async () => {
  const { desk, askedBy } = deskAt({ signed: { A: '2' } });
  // Both rows belong to A, but only the first has a `fundacct`. It must win although the other
  // comes later.
  await desk.prepare([{ ...rowOf('A', '1'), fundacct: '881' }, rowOf('A', '2')], 'download');
  expect(askedBy).toEqual(['881']);
});

test('asks about the files of the period alone: those of a year are thousands', async () => {
  const earlier = { ...file('1', 'A', 'generated'), assetDate: '20260401-20260430' };
  const { desk, askedAbout } = deskAt({ files: [earlier, file('2', 'A', 'generated')], states: { 2: 'generated' } });
  await desk.prepare([rowOf('A')], 'download');
  // The states leave out file 1, so had it been asked about, it would have been dropped. That it
  // is still there shows it was left alone.
  expect([askedAbout, desk.files]).toMatchObject([['2'], [{ applyId: '1' }, { applyId: '2' }]]);
});

test('who has all files hears nothing, and nothing is applied for', async () => {
  // The file is kept as generating, and the firm says that it is done. The state is asked for
  // before anything is decided, so no notice comes up.
  const { ask, applied } = deskAt({ files: [file('1', 'A', 'generating')], states: { 1: 'generated' } });
  expect(await ask(['A', 'A'])).toBeUndefined();
  expect(applied).toEqual([]);
});

test('of two customers, one of whom has signed, both files of that one are applied for, once', async () => {
  const { ask, applied, files } = deskAt({
    signed: { A: '1', B: '2' },
    states: { 101: 'generating', 102: 'generating' },
  });
  expect(await ask(['A', 'A', 'B'], 'export')).toEqual({
    lines: [
      '对账单需先生成，才能导出。',
      '以下对账单尚未生成，不可导出；',
      '未签署风险揭示书账户的对账单，需签署后才可申请生成。',
      '已签署风险揭示书账户的对账单已自动帮您申请生成。',
    ],
    missing: ['A 生成中', 'A 生成中', 'B 未签署风险揭示书'],
    buttons: ['sign'],
  });
  // Only the export was wanted at first, but the PDF was applied for along with it. It is under
  // way as 101, so wanting it now adds no application.
  await ask(['A'], 'download');
  expect(applied).toEqual(['A pdf', 'A excel']);
  expect(files()).toMatchObject([{ applyId: '101' }, { applyId: '102' }]);
});

// Each case gives its name, the firm, the customers and the expected part of the notice.
test.each<[string, Firm, string[], object]>([
  [
    'nobody has signed',
    { signed: { A: '2', B: '3' } },
    ['A', 'B'],
    { lines: [expect.any(String), expect.stringContaining('全部产品/账户未签署')], missing: [], buttons: ['sign'] },
  ],
  [
    'all have signed and nothing is there',
    { signed: { A: '1', B: '1' } },
    ['A', 'B'],
    { lines: [expect.any(String), expect.stringContaining('已自动帮您申请生成')], missing: [], buttons: ['close'] },
  ],
  [
    'the firm refuses the application',
    { signed: { A: '1' }, refuses: new Error('系统忙') },
    ['A'],
    { lines: expect.not.arrayContaining([expect.stringContaining('已自动')]), missing: ['A 申请生成失败：系统忙'] },
  ],
  [
    'nobody answers the application',
    { signed: { A: '1' }, refuses: new Error('超时', { cause: TIMED_OUT }) },
    ['A'],
    { missing: ['A 申请生成后没有收到应答，可能已受理'], buttons: ['close'] },
  ],
  [
    'nobody knows who has signed, but a file is there',
    { files: [file('1', 'A', 'generated')], states: { 1: 'generated' }, signed: { B: new Error('超时') } },
    ['A', 'B'],
    { missing: ['B 签署状态查询失败：超时'], buttons: ['goOn'] },
  ],
  [
    'a file is there whose customer has not signed any more',
    { files: [file('1', 'A', 'generated')], states: { 1: 'generated' }, signed: { B: '2' } },
    ['A', 'B'],
    { missing: ['B 未签署风险揭示书'], buttons: ['sign', 'goOn'] },
  ],
])('when %s, the user hears just that', async (_, firm, customers, told) => {
  // `toMatchObject` skips properties that a case leaves out, but an array that is given must match
  // in length as well.
  expect(await deskAt(firm).ask(customers)).toMatchObject(told);
});

test('what failed or is forgotten is applied for anew; what is there of the other kind stays', async () => {
  const files = [file('1', 'A', 'generating'), file('2', 'A', 'generated', 'excel'), file('3', 'B', 'generating')];
  // the firm keeps no file for ever
  files.push(file('4', 'C', 'generated'));
  // Files 3 and 4 have no state here, which means that the firm has forgotten them.
  const states = { 1: 'generate_fail', 2: 'generated' };
  const { ask, applied, files: kept } = deskAt({ files, states, signed: { A: '1', B: '1', C: '2' } });
  expect(await ask(['A', 'B', 'C'])).toMatchObject({ missing: ['A 生成中', 'B 生成中', 'C 未签署风险揭示书'] });
  // A's PDF failed and its Excel file is there, so only the PDF is wanted. B's forgotten PDF
  // leaves him with neither, so both are. C lost his file too, but hasn't signed.
  expect(applied).toEqual(['A pdf', 'B pdf', 'B excel']);
  // 101 takes the place of the failed file 1, and files 3 and 4 are gone.
  expect(kept().map(({ applyId, status }) => `${applyId} ${status}`)).toEqual([
    ...['2 generated', '101 generating', '102 generating', '103 generating'],
  ]);
});
