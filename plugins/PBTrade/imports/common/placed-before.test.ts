import { instr_status_const, PBDicts } from '@ob/trade';
import { expect, it } from 'vitest';
import { placedBefore } from './placed-before';

it('knows rows again that have gone out today, and not those that were taken back', () => {
  const row = { projectid: 1, market: '1', stkcode: '600000', bsflag: '0B' };
  const instrs = [
    { ...row, instrqty: 100 },
    { ...row, instrqty: 200, [PBDicts.FN_EX_INSTRSTATUS]: instr_status_const.canceled, matchqty: 0 },
  ];
  const rows = ['100', 200, 300].map((qty) => ({ ...row, projectid: '1', qty }));
  expect(placedBefore(instrs, rows)).toEqual([rows[0]]);
});
