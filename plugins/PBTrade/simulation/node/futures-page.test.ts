import { bsFlagConst, isFtMarket, PB_LBM } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { actOn, type ListAction, takeBack } from './day-lists.testing';
import { choose, labelled } from './dialogs.testing';
import { named } from './fields.testing';
import { question, readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Futures on their page: lots are opened by the form, by Enter or by one of its four buttons, and closed, added to or moved to a later
// contract from the list of what is held, one or several, also while a colleague closes the same ones. Each order is there once, is told
// as it is, and nothing reaches the firm that its user hasn't read.

const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC],
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_INSTR_CANCEL],
];
const { MRKC, MCKC, MRPC, MCPC } = bsFlagConst;
const ACCOUNTS = [1004, 1016];
const CODES = ['IF2703', 'T2705', 'rb2702', 'm2702', 'IF2704'];
const SIDES = { 买入开仓: MRKC, 卖出开仓: MCKC } as const;
/** What their buttons are called, where each side has its own. */
const FOUR_KEYS: Readonly<Record<string, string>> = { 买入开仓: '买开', 卖出开仓: '卖开' };
const LATER = 'IF2704';
const ofHoldings = { tab: /^持仓$/ };
const close: ListAction = { ...ofHoldings, key: 'clean-stk-hold', asks: '平仓确认', told: '平仓：' };
const add: ListAction = { ...ofHoldings, key: 'add-stk-hold', asks: '加仓确认', told: '加仓：' };

simulatePages('futures page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const window = await openWindow(world);
  const calm = orderForm(world, window.hand);
  const quick = carelessHand(world, window.hand);
  const hurried = orderForm(world, quick);
  const faults: string[] = [];
  const isSilent = chance(40);
  if (isSilent) {
    tell('wants no questions');
    const { Config } = await import('../../confirm-popups/page/config');
    for (const { settingHandler, popupKey } of [Config.pageConf.futureHoldSale, Config.pageConf.FuturesDoOrder])
      settingHandler.save(popupKey, 'noLongerRemind', true);
  }
  /** Its own buttons have the form's sides, and Shanghai closes today's lots or the earlier ones. */
  const hasFourKeys = chance(40);
  const settle = async () => {
    await window.openMenu('期货指令');
    await pass(500);
    await window.hand.click(seen('[title=期货设置]'));
    const closed = pick(['平昨', '平今']);
    for (const choice of [closed, hasFourKeys ? '四键下单' : '标准下单'])
      await window.hand.click(named('label', choice, question()));
    await window.hand.press('Enter');
    tell(`${closed}, ${readable(calm.form())}`);
  };
  /** Each order has a quantity of its own, more than anybody holds. */
  let count = 10;
  const wish = (): Typed => {
    const accounts = [...new Set([pick(ACCOUNTS), pick(ACCOUNTS)])];
    return { accounts, side: pick(Object.keys(SIDES)), code: pick(CODES), qty: ++count };
  };
  const instrsOf = ({ accounts, code, qty, side }: Typed) =>
    accounts.map(
      (id) =>
        [...exchange.instrs.values()].filter(
          ({ projectid, stkcode, instrqty, bsflag }) =>
            [projectid, stkcode, instrqty, bsflag].join() === [id, code, qty, SIDES[side as keyof typeof SIDES]].join(),
        ).length,
    );

  const judge = (name: string, answer: { said: string; text: string }, there: readonly number[]) => {
    tell(`${answer.said} "${answer.text}"; the firm has ${there} of ${name}`);
    faults.push(...faultsOfAnswer(name, answer, there));
  };
  const typed = (wanted: Typed) => {
    const order = calm.typed({ ...wanted, ...(hasFourKeys && { side: FOUR_KEYS[wanted.side!]! }) });
    return order && { ...order, side: wanted.side! };
  };
  const begin = ({ side }: Typed) =>
    hasFourKeys ? { begin: () => window.hand.click(seen(`.side-buttons [aria-label=${FOUR_KEYS[side!]}]`)) } : {};
  const orderWithCare = async () => {
    const wanted = wish();
    tell(`wants ${JSON.stringify(wanted)}`);
    await calm.type(wanted);
    const order = typed(wanted);
    if (!order) return tell(`it isn't what he wants: ${readable(calm.form())}`);
    const answer = await calm.send(order, (asked) => tell(`agrees to ${asked.slice(0, 400)}`), begin(order));
    judge(`${order.qty} of ${order.code}`, answer, instrsOf(order));
  };
  /** He wants it once, and orders again until his list has it. */
  const orderOnce = async () => {
    const wanted = wish();
    tell(`wants once ${JSON.stringify(wanted)}`);
    for (let times = between(2, 5); times > 0; times--) {
      const list = seen('.list-tab');
      if (list && readable(list).includes(` ${wanted.qty} `)) break;
      await calm.type(wanted);
      const order = typed(wanted);
      if (!order) break;
      const patience = pick([0, 1000, 150_000]);
      const agrees = (asked: string) => !/结果未知/.test(asked);
      const { said, text } = await calm.send(order, () => tell('agrees'), { patience, agrees, ...begin(order) });
      tell(`${said} "${text}"; the firm has ${instrsOf(order)}`);
      if (said === 'done') break;
      if (said === 'silent') {
        await window.reload(world.isSudden());
        await window.openMenu('期货指令');
      }
      await pass(pick([1000, 15_000, 60_000]));
      await tidyUp(world, window.hand);
    }
    const there = instrsOf(wanted);
    if (there.some((times) => times > 1)) faults.push(`${wanted.qty} was wanted once, and is there ${there}`);
  };
  const orderInHurry = async () => {
    const order = wish();
    tell(`in a hurry for ${JSON.stringify(order)}`);
    await hurried.type(order);
    await pressOn(world, quick);
  };
  const held = () =>
    ACCOUNTS.flatMap((id) => [...exchange.accounts.get(id)!.holdings.values()]).filter(
      ({ market, sellable, schemeid }) => isFtMarket(market) && sellable > 0 && !schemeid,
    );
  type Held = ReturnType<typeof held>[number];
  const rowOf = ({ projectid, stkcode, stkname, direction }: Held) => {
    const { fundname, projectname } = exchange.accounts.get(projectid)!.project;
    return `${fundname}/${projectname} ${stkcode} ${stkname} ${direction === 'B' ? '多头' : '空头'}`;
  };
  /** He has agreed to what may be there already: then it may be there once more than he wanted now. */
  let isRepeated = false;
  const willing = () => {
    isRepeated = false;
    const agrees = (asked: string) => {
      isRepeated ||= /此前结果未知/.test(asked);
      return true;
    };
    return { agrees };
  };
  /**
   * How often it was closed, or added to: a slip may have done the other one meanwhile. Of Shanghai the lots of today are closed apart
   * from the earlier ones.
   */
  const lotsSince = (before: number, { projectid, stkcode, direction }: Held, { key }: ListAction = close) => {
    const [opened, closed] = direction === 'B' ? [MRKC, MCPC] : [MCKC, MRPC];
    const flag = key === add.key ? opened : closed;
    const since = [...exchange.instrs.values()].slice(before);
    const own = since.filter((one) => one.projectid === projectid && one.stkcode === stkcode && one.bsflag === flag);
    const { length } = own.filter(({ td_close }) => td_close === own[0]!.td_close);
    return isRepeated && length === 2 ? 1 : length;
  };
  /** Somebody else closes a part of it meanwhile. */
  const colleague = ({ projectid, market, stkcode, direction, sellable }: Held) => {
    const bsflag = direction === 'B' ? MCPC : MRPC;
    const close = { ...{ projectid, market, stkcode, bsflag, td_close: '0' }, ...{ pricemode: '3', pricetype: 'P' } };
    exchange.place([{ ...close, qty: between(1, sellable), price: 0, amount: 0, more: {} } as never], {
      ...{ uid: 100_010, name: '' },
    });
  };
  const deal = async () => {
    // without a question he reads of both parts what they are together
    const rows = held().filter(({ earlier, sellable }) => !isSilent || !earlier || earlier === sellable);
    if (!rows.length) return;
    const some = [...new Set(chance(60) ? [pick(rows)] : [pick(rows), pick(rows), pick(rows)])];
    const way = chance(70) ? close : add;
    const names = some.map(rowOf);
    tell(`${way.told} ${names}`);
    // who isn't asked closes what there is
    if (!isSilent && some.length === 1 && chance(20)) colleague(some[0]!);
    const before = exchange.instrs.size;
    const answer = await actOn(world, window, { ...way, ...willing() }, names);
    const lots = some.map((one) => lotsSince(before, one, way));
    // an account may have been taken away with some of them
    judge(String(names), answer, some.length > 1 && answer.said === 'done' ? lots.filter(Boolean) : lots);
    const told = Number(/成功 (\d+) 条/.exec(answer.text)?.[1] ?? 0);
    if (exchange.instrs.size - before < told) faults.push(`${told} were told as done of ${names}: ${lots}`);
  };
  /** The same lots in a later contract, and then no more in this one. */
  const move = async () => {
    const one = held().find(({ stkcode }) => stkcode.startsWith('IF') && stkcode !== LATER);
    if (!one || isSilent) return;
    const [row, before, qty] = [rowOf(one), exchange.instrs.size, one.sellable];
    tell(`moves ${qty} of ${row}`);
    const change = (asked: HTMLElement) => choose(world, window.hand, labelled(asked, '合约名称'), '沪深指数2704');
    const answer = await actOn(world, window, { ...add, change }, [row]);
    const opened = [...exchange.instrs.values()].slice(before).filter(({ stkcode }) => stkcode === LATER);
    judge(`${qty} of ${LATER}`, answer, [opened.length]);
    if (opened.some(({ instrqty }) => instrqty !== qty)) faults.push(`${qty} were to be moved: ${opened[0]?.instrqty}`);
    if (answer.said !== 'done') return;
    await pass(1000);
    const since = exchange.instrs.size;
    judge(row, await actOn(world, window, { ...close, ...willing() }, [row]), [lotsSince(since, one)]);
  };
  /** A double click takes a holding to the form, which closes it. */
  const closeByForm = async () => {
    const rows = held();
    if (!rows.length) return;
    const one = pick(rows);
    const list = [...document.querySelectorAll('[role=radiogroup] label')].find((tab) => readable(tab) === '持仓');
    await window.hand.click(list);
    await pass(500);
    const row = [...document.querySelectorAll('.list-tab .GridRow')].find((line) =>
      readable(line).includes(rowOf(one)),
    );
    if (!row) return;
    tell(`double-clicks ${one.stkholdqty} of ${rowOf(one)}`);
    const cell = row.querySelector('.FN_EX_CONTRACT_ID');
    await window.hand.click(cell);
    await window.hand.click(cell);
    await pass(1500);
    if (/未打开|未执行/.test(window.told.at(-1) ?? '')) return;
    const before = exchange.instrs.size;
    const qty = Number(calm.field('num')?.value);
    const meant = { accounts: [one.projectid], code: one.stkcode, qty, side: '平' };
    if (!calm.typed(meant)) return;
    const answer = await calm.send(meant, (asked) => tell(`agrees to ${asked.slice(0, 400)}`), willing());
    // without a question nothing tells an Enter that has sent it from one that hasn't
    judge(rowOf(one), isSilent ? { ...answer, said: 'unknown' } : answer, [lotsSince(before, one)]);
  };

  await settle();
  for (let step = between(5, 15); step > 0; step--) {
    if (chance(40)) world.harm(calls, ['instr', 'stkhold'], { uid: 100_001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.order-form')?.querySelector('[data-field=hedgeflag]')) await window.openMenu('期货指令');
    await pass(500);
    if (chance(20)) await orderOnce();
    else if (chance(35)) await orderWithCare();
    else if (chance(45)) await deal();
    else if (chance(15)) await move();
    else if (chance(25)) await closeByForm();
    else if (chance(30)) faults.push(...(await takeBack(world, window)));
    else if (chance(80)) await orderInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    // who isn't asked closes what there is, also when that has just grown
    const hasGrown = (fault: string) => isSilent && /what has just come of .*平仓/.test(fault);
    faults.push(...window.faults().filter((fault) => !hasGrown(fault)));
    await pass(pick([100, 1000, 15_000]));
  }
  await world.recover(3 * 60_000);
  faults.push(...(await window.stale(ACCOUNTS)), ...window.faults());
  tell(`${exchange.instrs.size} instructions`);
  await window.close();
  return faults;
});
