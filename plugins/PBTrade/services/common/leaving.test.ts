import { expect, it } from 'vitest';
import { leaveQuestion } from './leaving';

const none = { waiting: 0, processing: 0, isScanning: false };
const idle = { hedges: 0, chases: 0, pieces: 0, rows: 0, queued: 0, imports: none, tasks: none };

it('asks who has agreed already only about what still runs', () => {
  const agreed = { closeSystem: false, isAgreed: true };
  expect(leaveQuestion(agreed, idle)).toBeUndefined();
  expect(leaveQuestion({ closeSystem: false }, idle)?.rows).toEqual([]);
  expect(leaveQuestion(agreed, { ...idle, chases: 2 })?.rows).toEqual([{ name: '自动追单', counts: ['2条'] }]);
});
