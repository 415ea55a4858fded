import { ManualClock } from '@ob/trade';
import { expect, it } from 'vitest';
import { sendImported } from './send-imported';

it('sends no basket of which a part was held back after the question', async () => {
  const asked = ['甲', '甲', '乙', ''].map((group_no, kid) => ({ kid, group_no, projectid: 1 }));
  const sent: unknown[] = [];
  const send = async ({ datas = [] }) => {
    sent.push(datas);
    return [{ errcode: 0 }];
  };
  const outcomes = await sendImported({ clock: new ManualClock(0), asked, send }, asked.slice(1), ({ kid }) => ({
    datas: [{ kid }],
  }));
  expect(outcomes.map(({ state }) => state)).toEqual(['kept', 'done', 'done']);
  expect(sent).toEqual([[{ kid: 2 }], [{ kid: 3 }]]);
});
