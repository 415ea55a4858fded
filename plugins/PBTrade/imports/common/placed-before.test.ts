/*
 * Checks how rows of a sheet are compared with the instructions of the day, by account, security,
 * side and quantity. It covers the plain search, the doubt that is put to the user, and the
 * outcomes when he declines.
 */
import { instr_status_const, ManualClock, PBDicts } from '@ob/trade';
import { expect, it } from 'vitest';
import { doubtAbout, heldAsPlaced, placedBefore } from './placed-before';

it('knows rows again that have gone out today, and not those that were taken back', () => {
  const row = { projectid: 1, market: '1', stkcode: '600000', bsflag: '0B' };
  const instrs = [
    { ...row, instrqty: 100 },
    { ...row, instrqty: 200, [PBDicts.FN_EX_INSTRSTATUS]: instr_status_const.canceled, matchqty: 0 },
  ];
  // Text and numbers mix here, as in sheets, and have to match all the same. The 200 was canceled
  // with nothing matched, so it may be ordered again.
  const rows = ['100', 200, 300].map((qty) => ({ ...row, projectid: '1', qty }));
  expect(placedBefore(instrs, rows)).toEqual([rows[0]]);
});

it('knows rows whose records come while their user reads that nobody can tell yet', () => {
  const row = { projectid: 1, market: '1', stkcode: '600000', bsflag: '0B' };
  const instrs = [{ ...row, instrqty: 100 }];
  const rows = [100, 200, 300].map((qty) => ({ ...row, qty }));
  const { text, cameSince } = doubtAbout(() => instrs, rows, '今日指令正在加载');
  expect(text).toBe(
    '其中1行与今日已有的指令相同（账户、证券、方向和数量），可能已经下达过。今日指令正在加载，无法核对全部3行是否已经下达过。是否仍要继续？',
  );
  // The list grows after the question was made. The 100 was already in that question and is not
  // reported again; only the 200 is new.
  instrs.push({ ...row, instrqty: 200 });
  expect(cameSince(rows)).toEqual([rows[1]]);
  expect(doubtAbout(() => [], rows, '').text).toBe('');
});

it('tells whoever sends a mended sheet again which of its rows the day has already', async () => {
  const row = { projectid: 1, market: '1', stkcode: '600000', bsflag: '0B' };
  const instrs = () => [{ ...row, instrqty: 100 }];
  const host = { clock: new ManualClock(0), instrs, note: () => '', confirm: async () => false };
  const { kept } = await heldAsPlaced(
    host,
    [100, 200].map((qty) => ({ ...row, qty })),
  );
  // The user declined, so neither row goes, but only the first is named as placed.
  expect(kept?.map(({ reason }) => reason)).toEqual(['今日已有相同的指令', '已取消']);
});
