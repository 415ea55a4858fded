import { ManualClock, type Told, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { FundActivation } from './fund-activation';

const settled = () => new Promise((resolve) => setTimeout(resolve));

test('an account that was activated is seen so at once, and asked for when its counter has told the firm', async () => {
  const clock = new ManualClock();
  const synced: TradeRow[] = [];
  let [asked, answer] = [0, {}] as [number, Partial<Told>];
  const unit = (projectid: number, fundid: number, acctstatus: string) => ({
    ...{ projectid, fundid: String(fundid), exfundacct: `88${projectid}`, fundacct: `88${projectid}`, acctstatus },
  });
  const data = [unit(1001, 501, '0'), unit(1006, 501, '1'), unit(1018, 502, '1')];
  const store = new FundActivation({
    clock,
    ask: async () => {
      asked++;
      return { errcode: 0, errmsg: '', data, more: [], ...answer };
    },
    sync: async (request) => synced.push(request),
    serverGroupOf: (projectid) => (String(projectid) === '1006' ? 3 : undefined),
  });
  const states = () => store.rows.map(({ projectid, acctstatus }) => `${projectid} ${acctstatus}`);
  await store.load();
  expect(states()).toEqual(['1018 1', '1006 1', '1001 0']);
  const done = store.activated('1006');
  expect(states()).toEqual(['1018 1', '1006 0', '1001 0']);
  await done;
  expect(synced).toEqual([{ fundid: 501, fundacct: '881006', servergroup: 3 }]);
  clock.advance(1999);
  expect(asked).toBe(1);
  // what was known stays when the firm doesn't answer
  answer = { errcode: -1, errmsg: '服务忙', data: [] };
  clock.advance(1);
  await settled();
  expect([asked, store.fault, store.rows.length]).toEqual([2, '服务忙', 3]);
  await store.activated('1018');
  store.dispose();
  clock.advance(2000);
  expect(asked).toBe(2);
});
