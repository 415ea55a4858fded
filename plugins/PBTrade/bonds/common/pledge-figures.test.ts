/*
 * Plays a counter that answers for account 1 and fails for account 2, and records who is asked, to
 * pin down when pledge figures are asked for again.
 */
import type { KeptAccount, Told, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { PledgeFigures } from './pledge-figures';

test('a pledge that has changed is asked about once more, and who says nothing is named with the reason', async () => {
  const accounts = [1, 2].map(
    (projectid) =>
      ({
        projectid,
        fundname: '稳健',
        projectname: projectid,
        pathtype: 'm',
        isCreditAsset: () => false,
      }) as KeptAccount,
  );
  const asked: unknown[] = [];
  // What the counter has stored; changing it later plays a counter that has caught up with a
  // pledge.
  let stored = 500;
  const ask = async (_: number, params: object = {}): Promise<Told> => {
    const { projectid } = params as TradeRow;
    asked.push(projectid);
    const data = [{ exchange_type: '1', stock_code: '019508', store_amount: stored, single_conc_ratio: 0.5 }];
    return projectid === 1
      ? { errcode: 0, errmsg: '', data, more: [] }
      : { errcode: -1, errmsg: '柜台忙', data: [], more: [] };
  };
  const figures = new PledgeFigures(ask, (projectid) => accounts.find((one) => one.projectid === projectid));
  const pledge = (projectid: number, impawn_qty: number) =>
    figures.of({ projectid, market: '1', stkcode: '019508', impawn_qty });
  // A timer fires after all pending microtasks, so the queued reload and its awaits are through by
  // then.
  const settled = () => new Promise((resolve) => setTimeout(resolve));
  await figures.load(accounts);
  expect(figures.note).toBe('稳健/2的质押评级和集中度未能查询：柜台忙');
  // Neither look causes a question: 500 fits what is stored, and account 2 already has a reason
  // for its silence.
  expect([pledge(1, 500), pledge(2, 500)]).toMatchObject([{ single_conc_ratio: 0.5 }, undefined]);
  await settled();
  expect(asked).toEqual([1, 2]);
  stored = 400;
  // 400 differs from the 500 told before, which queues one reload of account 1.
  pledge(1, 400);
  await settled();
  expect(pledge(1, 400)).toMatchObject({ store_amount: 400 });
  // a counter that hasn't heard of a change yet isn't asked again and again
  for (let times = 0; times < 3; times++) {
    // 300 never fits the stored 400, yet only the first round asks; that is the last 1 in the list
    // below.
    pledge(1, 300);
    await settled();
  }
  expect(asked).toEqual([1, 2, 1, 1]);
});
