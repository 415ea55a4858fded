/*
 * Sets what sell forms offer against what the books of a practice firm would let go, holding by
 * holding. The test first writes holdings into the books, then opens a window and asks the rules
 * for the number available in every stock that both sides know. Both answers go into parallel
 * lists, which must match row for row.
 */
import { ManualClock, numTypeConst, PriceMode, textOf } from '@ob/trade';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { shareholderRows } from '../../../../practice/common/base-info/accounts';
import { Securities } from '../../../../practice/common/securities';
import { seedProjects } from '../../../../practice/common/seed-projects';
import { startFirm, type TestFirm } from './firm.testing';

// What forms offer to sell is what the firm's books let go: on the shareholder card that the order deals with, and in no
// scheme.

/** With two cards, two on credit, and one with two schemes. */
const [DESK, SECOND, CREDIT, CREDIT_TOO, SCHEMES] = [1012, 1002, 1003, 1010, 1001];
let firm: TestFirm;

beforeAll(async () => {
  firm = await startFirm(new ManualClock(Date.now()));
});
afterAll(() => firm.stop());

test('forms offer what an order can sell', async () => {
  const { accounts } = firm.practice.exchange;
  const securities = new Securities(Date.now());
  const card = (at: number) => ({ secuid: `B88${DESK}00${at}`, market: '1' });
  // Writes straight to the exchange's own holding. This has to happen before the window opens, as
  // nothing later waits for a push.
  const hold = (code: string, at: number, qty: number) =>
    Object.assign(accounts.get(DESK)!.holding(securities.get('1', code)!, 'B', card(at)), {
      ...{ stkholdqty: qty, sellable: qty },
    });
  // one on the second card alone, and one that is told of there first
  hold('510050', 1, 300);
  hold('510060', 1, 500);
  hold('510060', 0, 200);
  const { cache, line, rules } = await firm.open();
  cache.setStkholder(shareholderRows(seedProjects()));
  const sale = (market: string, stkcode: string) => ({
    ...{ market, stkcode, price: 5, numType: numTypeConst.NUM_TYPE, opType: 'Sale', bsflag: '0S' },
    priceMode: PriceMode.LIMIT_PRICE,
  });

  const [offered, sellable]: [unknown[], unknown[]] = [[], []];
  for (const projectid of [DESK, SECOND, CREDIT, CREDIT_TOO, SCHEMES]) {
    const asset = cache.asset(projectid)!;
    for (const holding of cache.holdingsIn(projectid)) {
      const [market, stkcode] = [textOf(holding['market']), textOf(holding['stkcode'])];
      // A holding is skipped unless both the window and the practice securities know its stock.
      const security = cache.stock(market, stkcode) && securities.get(market, stkcode);
      if (!security) continue;
      const form = { ...sale(market, stkcode), funds: [{ asset }] };
      const { numAvail } = (asset.isCreditAsset() ? rules.crdt : rules.instr.common).calcNumMoneyAvail(form);
      offered.push([projectid, stkcode, numAvail]);
      sellable.push([projectid, stkcode, accounts.get(projectid)!.sellable(security, 'B')]);
    }
  }
  // With no card named, the form goes by card 0: 510050 has its 300 on card 1 only, so 0 is
  // offered, and 510060 offers 200.
  expect(offered).toContainEqual([DESK, '510050', 0]);
  expect(offered).toContainEqual([DESK, '510060', 200]);
  expect(offered).toEqual(sellable);
  // Naming card 1 turns the offer for 510060 from 200 into the 500 held there.
  const funds = [{ asset: cache.asset(DESK)!, secuidInfo: card(1) }];
  expect(rules.multiFund.trade.calcNumMoneyAvail({ ...sale('1', '510060'), funds }).numAvail).toBe(500);
  line.close();
});
