/*
 * Runs `AlgoManager` against a host that notes each request and answers at once. It checks how
 * cancels are cut into batches, how operations are grouped by project, and how the next handler is
 * passed on. All parts share the list `sent`, so the later ones empty it before they send.
 */
import { type LbmAnswer, ManualClock, PB_LBM, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { AlgoManager } from './algo-manager';
import type { RequestHost } from './requests';

test('cancels go out by project, a thousand rows at a time, and each answer is accounted for', async () => {
  const sent: { funcid: number; params: TradeRow }[] = [];
  const host = {
    clock: new ManualClock(),
    api: {
      async callLBMAsync(funcid: number, params: TradeRow, { callback }: { callback(result: object): void }) {
        sent.push({ funcid, params });
        // The request is already in `sent` here, so a length of 2 means that the second one fails.
        // Only `errno` tells of it: `errcode` stays 0.
        const result = { jdata: { funcid, errno: sent.length === 2 ? -5 : 0 }, errcode: 0, errmsg: '' };
        callback(result);
        return result;
      },
    },
  } as unknown as RequestHost;
  const manager = new AlgoManager(host);
  // Row 3 alone belongs to 1002. That leaves 2500 rows for 1001, which make batches of 1000, 1000
  // and 500 before the single row.
  const rows = Array.from({ length: 2501 }, (_, index) => [index, 0, index === 3 ? 1002 : 1001]);
  const answers = await new Promise<LbmAnswer[]>((resolve) =>
    manager.cancelInstr({ instrstk: { keys: ['instrsno', 'instrsno_modi', 'projectid'], rows } }, (_, all) =>
      resolve(all),
    ),
  );
  const batches = sent.map(({ params }) => (params['instrstk'] as { rows: unknown[][] }).rows);
  expect(batches.map((batch) => [batch.length, new Set(batch.map((row) => row[2])).size])).toEqual([
    [1000, 1],
    [1000, 1],
    [500, 1],
    [1, 1],
  ]);
  // The failure keeps the place of its batch, and the batches after it are still sent.
  expect(answers.map(({ errno }) => errno)).toEqual([0, -5, 0, 0]);

  sent.length = 0;
  const lists = [1001, 1002, 1001].map((projectId) => ({ projectId }));
  await manager.algoOperate(1, { master_operate_list: lists });
  expect(sent).toEqual([
    { funcid: PB_LBM.STOP_ALGO_OPERATE, params: { master_operate_list: [lists[0], lists[2]] } },
    { funcid: PB_LBM.STOP_ALGO_OPERATE, params: { master_operate_list: [lists[1]] } },
  ]);

  sent.length = 0;
  const row = { projectid: 1001, instrsno: 7, market: '1', stkcode: '600000' };
  await manager.stopAlogo(row, 100002);
  await manager.restartAlogo(row, 100002);
  await manager.modifyAlgo(row, { params: {}, next: 100002 });
  await manager.stopAlogo(row);
  const operations = sent.map(({ params }) => (params['master_operate_list'] as TradeRow[])[0]!);
  expect(operations.map(({ transferoperid }) => transferoperid)).toEqual([100002, 100002, 100002, undefined]);
});
