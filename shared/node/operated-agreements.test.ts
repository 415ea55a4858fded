import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { OperatedAgreements } from './operated-agreements';

const log = mkdtempSync(join(tmpdir(), 'operated-'));
afterAll(() => rmSync(log, { recursive: true, force: true }));

test('every mark is kept once, in its order, for its day, user and business', () => {
  const told: string[] = [];
  const kept = new OperatedAgreements(log);
  kept.onMark(({ contractSno }) => told.push(contractSno));
  const list = { day: '20260105', uid: '7', businessType: 'sh_repurchase' };
  for (const contractSno of ['A1', 'A7', 'A1']) kept.mark({ ...list, projectId: '1001', contractSno });
  const path = join(log, 'OutStandingAgreement', '20260105', '7_sh_repurchase.json');
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ operatedAgreements: [{ 1001: 'A1' }, { 1001: 'A7' }] });
  expect(told).toEqual(['A1', 'A7', 'A1']);
  expect(new OperatedAgreements(log).all(list)).toEqual([
    { projectId: '1001', contractSno: 'A1' },
    { projectId: '1001', contractSno: 'A7' },
  ]);
  expect(kept.all({ ...list, day: '20260106' })).toEqual([]);
});

test('a file that is no list begins anew, and one that can not be written is heard of', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const kept = new OperatedAgreements(log);
  const list = { day: '20260107', uid: '7', businessType: 'sh_repurchase' };
  const folder = join(log, 'OutStandingAgreement', '20260107');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, '7_sh_repurchase.json'), '{"operatedAgreements":');
  kept.mark({ ...list, projectId: '1', contractSno: 'A' });
  expect(kept.all(list)).toHaveLength(1);
  writeFileSync(join(log, 'OutStandingAgreement', '20260108'), '');
  expect(() => kept.mark({ ...list, day: '20260108', projectId: '1', contractSno: 'A' })).toThrow();
});
