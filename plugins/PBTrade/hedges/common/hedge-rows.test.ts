/*
 * Feeds both instructions of one hedge into a `HedgeIndex` and checks the row made of them: its
 * status text, and whether the monitoring list accepts it.
 */
import { PBDicts as F } from '@ob/trade';
import { expect, it, vi } from 'vitest';
import { HedgeIndex } from '../../data/common/hedge-index';
import { basisMonitorList, hedgeRow } from './hedge-rows';

it.each([
  ['waits for its basis, and can be started, also when a share of it was ordered by hand', 2, true, '监控中'],
  ['is executed', 4, false, '执行中'],
])('a hedge that %s', (_name, status, isWaiting, text) => {
  const findStart = vi.fn(async () => '');
  const index = new HedgeIndex(findStart);
  const row = { instrtype: '2', ishedgestategy: '1', hedgeuuid: 'h', hedgeparams: JSON.stringify({ status }) };
  const ordered = { [F.FN_EX_INSTRSTATUS]: '08' };
  // Only the stock leg carries an instruction status, yet the expected text follows the status in
  // `hedgeparams`.
  index.take({ ...row, ...ordered, kid: '1_0_600000', instrsno: 1, instrsno_modi: 0, market: '1', stkcode: '600000' });
  index.take({ ...row, kid: '2_0_IF', instrsno: 2, instrsno_modi: 0, market: 'F', stkcode: 'IF' });
  const shown = hedgeRow({ accountName: () => '', quote: () => undefined }, index.UUIDMap['h']!);
  // Only `accepts` is asked of the list, so its source can be empty.
  const list = basisMonitorList({ source: {} as never, actions: [], open() {} });
  expect([list.accepts!(shown), shown[F.FN_EX_ALGOSTATUS_S]]).toEqual([isWaiting, text]);
  // the firm's log has nothing of it before
  expect(findStart).toHaveBeenCalledTimes(isWaiting ? 0 : 1);
});
