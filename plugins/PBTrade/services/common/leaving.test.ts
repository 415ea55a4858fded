/*
 * Checks when a user who leaves is asked, and with which words and rows. Each case changes one
 * field of an idle state, so what appears in the question comes from that field alone.
 */
import { expect, it } from 'vitest';
import { leaveQuestion } from './leaving';

const none = { waiting: 0, processing: 0, isScanning: false };
const nothing = { hedges: 0, chases: 0, pieces: 0, rows: 0, queued: 0, unanswered: 0, strategies: 0 };
const idle = { ...nothing, imports: none, tasks: none };

it('asks who has agreed already only about what still runs', () => {
  const agreed = { closeSystem: false, isAgreed: true };
  // The same idle state still brings up the question, with no rows, for somebody who hasn't agreed
  // yet.
  expect(leaveQuestion(agreed, idle)).toBeUndefined();
  expect(leaveQuestion({ closeSystem: false }, idle)?.rows).toEqual([]);
  expect(leaveQuestion(agreed, { ...idle, chases: 2 })?.rows).toEqual([{ name: '自动追单', counts: ['2条'] }]);
});

it('says that an order without an answer may be carried out after its user has left', () => {
  const { text, rows } = leaveQuestion({ closeSystem: true }, { ...idle, unanswered: 2 })!;
  // Unanswered orders get no row, as leaving doesn't end them: they go before the closing
  // question.
  expect([text, rows]).toEqual(['2笔指令已发出，尚无应答，退出后仍可能成交。确定要退出当前系统?', []]);
});

it.each([
  [2, '2个策略实例在策略平台运行，退出后继续交易。确定要退出当前用户?'],
  [undefined, '策略实例是否在运行未知，在运行的退出后继续交易。确定要退出当前用户?'],
])('says that strategies go on without their user: %s', (strategies, text) => {
  expect(leaveQuestion({ closeSystem: false }, { ...idle, strategies })).toMatchObject({ text, rows: [] });
});
