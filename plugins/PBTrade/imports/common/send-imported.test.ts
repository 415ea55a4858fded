/*
 * Checks which rows sendImported lets out and how it forms requests from them. Baskets are the
 * point: one goes out whole or not at all, whether its user held a part back or a colleague placed
 * it meanwhile. Within a basket, rows are split by account, with one request for each.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, it, vi } from 'vitest';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { heldAsPlaced } from './placed-before';
import { sendImported } from './send-imported';

it('sends no basket of which a part was held back after the question', async () => {
  const asked = ['甲', '甲', '乙', ''].map((group_no, kid) => ({ kid, group_no, projectid: 1 }));
  const sent: unknown[] = [];
  const send = async ({ datas = [] }) => {
    sent.push(datas);
    return [{ errcode: 0 }];
  };
  // The first row of 甲 is held back: two were asked about and one is left, so that one stays. 乙 is
  // complete, and the row without a number stands alone.
  const outcomes = await sendImported({ clock: new ManualClock(0), asked, send }, asked.slice(1), ({ kid }) => ({
    datas: [{ kid }],
  }));
  expect(outcomes.map(({ state }) => state)).toEqual(['kept', 'done', 'done']);
  expect(sent).toEqual([[{ kid: 2 }], [{ kid: 3 }]]);
});

it('keeps what a colleague has sent while its user read the last question, with its whole basket', async () => {
  const asked = ['甲', '甲', '', ''].map((group_no, at) => ({
    kid: at,
    group_no,
    projectid: 1,
    stkcode: '1',
    qty: at + 1,
  }));
  const instrs: TradeRow[] = [];
  const host = { clock: new ManualClock(0), instrs: () => instrs, note: () => '', confirm: async () => true };
  const { kept, cameSince } = await heldAsPlaced(host, asked);
  expect(kept).toBeUndefined();
  // These match the rows with quantities 1 and 3. The first takes the other row of 甲 with it, the
  // third stays alone, and only the fourth goes out.
  instrs.push({ projectid: 1, stkcode: '1', instrqty: 1 }, { projectid: 1, stkcode: '1', instrqty: 3 });
  const send = vi.fn(async () => [{ errcode: 0 }]);
  // a confirmation has rows of its own
  const chosen = asked.map((row) => ({ ...row }));
  // The copies are found again by what they contain, not by identity.
  const outcomes = await sendImported({ clock: host.clock, asked, cameSince, send }, chosen, () => ({ datas: [] }));
  // Rows that came since are put after all others, so the outcomes are sorted before they are
  // compared.
  expect(outcomes.map(({ row, state }) => `${row['kid']} ${state}`).sort()).toEqual([
    '0 kept',
    '1 kept',
    '2 kept',
    '3 done',
  ]);
  expect(send).toHaveBeenCalledTimes(1);
});

it('tells the firm of each account what it shall check there, and of one whose rows differ to check all', async () => {
  // One basket over three accounts, the third with two rows whose flags differ.
  const asked = [1, 2, 3, 3].map((projectid, kid) => ({ kid, group_no: '甲', projectid }));
  const flags = ['1', undefined, '1', '2'];
  const sent: unknown[] = [];
  const send = async ({ datas = [], params = {} }: InstrOrderRequest) => {
    sent.push([datas.length, params['avlcheckflag']]);
    return [{ errcode: 0 }];
  };
  const outcomes = await sendImported({ clock: new ManualClock(0), asked, send }, asked, (row) => ({
    datas: [row],
    params: { avlcheckflag: flags[Number(row['kid'])] },
  }));
  // The third request asks for all checks, as its rows want 1 and 2. The second, where none is
  // wanted, is left without a flag.
  expect(sent).toEqual([
    [1, '1'],
    [1, undefined],
    [2, '0'],
  ]);
  expect(outcomes.map(({ state }) => state)).toEqual(['done', 'done', 'done', 'done']);
});
