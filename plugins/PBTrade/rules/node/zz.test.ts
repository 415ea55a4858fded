/*
 * Runs a range of credit, share and bond orders at three sizes each, and prints what the form said
 * next to what the firm did. The cases are gathered first, from fixed purchases and from what the
 * accounts hold. Each run then notes the account's figures, sends the order, notes them again and
 * cancels everything. The result is a table for reading: no outcome is asserted.
 */
import { bsFlagConst as f, ManualClock, numTypeConst, outcomeOf, PriceMode, type TradeRow, toldOf } from '@ob/trade';
import { afterAll, beforeAll, test } from 'vitest';
import { AccountLoads } from '../../data/common/account-loads';
import type { OrderInput } from '../common/order-form';
import { tabRequests } from '../common/order-request';
import { startFirm, type TestFirm } from './firm.testing';

const clock = new ManualClock(Date.now());
let firm: TestFirm;
let w: Awaited<ReturnType<TestFirm['open']>>;
beforeAll(async () => {
  firm = await startFirm(clock);
  w = await firm.open();
});
afterAll(async () => {
  w.line.close();
  await firm.stop();
});
/**
 * Real time, unlike the manual clock: it gives the firm and the line a moment to settle.
 */
const wait = (ms: number) => new Promise((r) => setTimeout(r, ms));

test('sweep', async () => {
  const { rules, bond, cache, line } = w;
  const loads = new AccountLoads({
    cache,
    ask: async (funcid, params = {}) => toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true })),
    subscribeTopic: () => ({ dispose() {} }),
    refreshAccounts: async () => ({ errcode: 0, errmsg: '' }),
  });
  // The credit accounts are loaded before any case is built, as the rules reckon from the cache.
  await loads.setUp([1003, 1004, 1010, 1022].map((id) => cache.asset(id)!));
  const r = rules as any,
    b = bond as any;
  const out: string[] = [];
  // Markets are compared as text, so '0' and '1' pass. Holdings with nothing available are left
  // out, as there would be nothing to sell.
  const holdings = (id: number) => cache.holdingsIn(id).filter((h: any) => Number(h.t0stkavl) > 0 && h.market < '2');
  const cases: [string, any, number, string, string, string, string][] = [];
  for (const id of [1003, 1010, 1022]) {
    for (const [name, op, flag] of [
      ['担保买', 'Buy', f.ZQMR],
      ['融资', 'MarginBuy', f.RZMR],
      ['融券', 'MarginSale', f.RQMC],
    ] as const)
      cases.push([name + id, r.crdt, id, '1', '600010', op, flag]);
    // An account without a suitable holding simply adds no selling or repaying cases.
    const h: any = holdings(id)[0];
    if (h)
      for (const [name, op, flag] of [
        ['担保卖', 'Sale', f.ZQMC],
        ['卖券还款', 'ContractSale', f.MQHK],
        ['买券还券', 'ContractBuy', f.MQHQ],
      ] as const)
        cases.push([name + id, r.crdt, id, h.market, h.stkcode, op, flag]);
  }
  // Types '1' and '2' go to the bond rule with 3S. Type 'C' goes to the same rule but keeps 0S,
  // like the shares.
  for (const h of holdings(1001).slice(0, 6) as any[])
    cases.push([
      '卖' + h.stkcode + h.stktype,
      h.stktype === '2' || h.stktype === '1' || h.stktype === 'C' ? b.trade : r.instr.common,
      1001,
      h.market,
      h.stkcode,
      'Sale',
      h.stktype === '2' || h.stktype === '1' ? '3S' : '0S',
    ]);
  for (const [name, rule, id, market, code, opType, bsflag] of cases) {
    const security = firm.securities.get(`${market}:${code}`) as any;
    const close = Number(security.closeprice);
    const isSale = opType.includes('Sale');
    // Sales ask 5% above the close and purchases bid 2% below it: a close of 10 gives 10.50 or
    // 9.80. ContractBuy counts as a purchase.
    const price = Number((close * (isSale ? 1.05 : 0.98)).toFixed(2));
    for (const kind of ['small', 'most', 'over']) {
      const account = firm.practice.exchange.accounts.get(id)!;
      const asset = cache.asset(id)!;
      const state = () => {
        const a: any = account.assetRow();
        return [
          't1insassetavl',
          'fin_enable_quota',
          'slo_enable_quota',
          'credit_enable_margin',
          'assure_enbuy_balance',
        ].map((k) => Number(a[k]) || 0);
      };
      // Taken anew for each size, so that the differences printed belong to one order alone.
      const before = state();
      const base: OrderInput = {
        market,
        stkcode: code,
        price,
        priceMode: PriceMode.LIMIT_PRICE,
        opType,
        bsflag,
        numType: numTypeConst.NUM_TYPE,
        funds: [{ asset }],
        raiseLimitPrice: close * 1.1,
        downLimitPrice: close * 0.9,
      } as any;
      const most = rule.calcNumMoneyAvail({ ...base, num: 100 });
      // 'over' goes 100 beyond the most the form offers: if that is 1,200, then 1,300 is sent.
      const num = kind === 'small' ? 100 : kind === 'most' ? most.numAvail : most.numAvail + 100;
      const input = { ...base, num } as OrderInput;
      // The form's verdict is only recorded. The order is sent regardless, so the firm's answer
      // can be set beside it.
      const told = rule.validate(input).errMsg;
      const rows = rule.calcOrderData(input);
      const row = rows[0];
      const [request] = tabRequests(rows);
      const [answer] = await rules.instr.common.instrOrderMulti(request!);
      await wait(30);
      const after = state();
      out.push(
        [
          name,
          kind,
          `${code} price ${price} qty ${row?.qty} told ${row?.money} moved ${before.map((x, i) => (x - after[i]!).toFixed(0)).join('/')}`,
          most.placeholder,
          `v:${told}`,
          `r:${row?.remark}`,
          outcomeOf(answer!),
          (answer as any).errmsg ?? '',
        ].join(' | '),
      );
      // Cancels every instruction on the exchange, so that money and quota tied up by one run do
      // not lower the next one's limits.
      for (const instr of firm.practice.exchange.instrs.values())
        firm.practice.exchange.cancelInstr(instr.instrsno, instr.stkid, {}, { uid: 1, name: '' } as any);
      await wait(30);
    }
  }
  console.log('SWEEP\n' + out.join('\n'));
}, 120000);
