/*
 * Fills in and sends declarations from a table of pages, then counts at the practice exchange how
 * often each has arrived. `declare` gives a declaration a number of its own, `send` plays the user
 * from the last key to the answer, and `there` finds the declaration again by that number. The
 * first word of what `send` returns decides what follows: after "unknown" the user waits and may
 * send once more, and at the end that word is held against the count. Before that, one form is
 * left open while its account is taken away and given back.
 */
import { bsFlagConst, marketType, PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { accountRight } from '../../../../practice/node/account-right.testing';
import { textOf } from './eye.testing';
import { fill } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// What is declared for one account, on the pages of three businesses. Its user presses again what has no answer, and says no when it may
// be there. He has each once, and is never told what isn't so.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
/** The terminal waits two minutes for an answer before it gives up. */
const PATIENCE = 150_000;

interface Page {
  readonly menu: string;
  readonly tab?: string;
  /** The form, where it isn't the first of its tab. */
  readonly way?: string;
  /** Its last question. */
  readonly asks: string;
  /** Where there are several. */
  readonly side?: string;
  /**
   * Typed into the form as its fund account, which `fundAccountOf` makes of this.
   */
  readonly account: number;
  readonly codes: readonly string[];
  /**
   * Added to the running number: the third declaration with 20,000 here is for 20,300.
   */
  readonly least?: number;
  /** What else it says, and where its quantity stands if not before that. Enter sends it from the last. */
  readonly more: Readonly<Record<string, string>>;
}
const bonds = { menu: '固收指令', account: 1002 } as const;
/**
 * The order of the keys is the order of typing, so the quantity comes after the price here. Inside
 * the simulation this name is hidden by the practice firm.
 */
const firm = { price: '101.5', num: '' };
const repo = { ratio: '90', price: '2.5', buybackDays: '7', trdrivaltrader: 'W001' };
/**
 * The first and the third entry are also used by their position below, for the holdings and for
 * the account that is lost, so they can't be moved alone.
 */
const pages: readonly Page[] = [
  { menu: '场外基金', asks: '场外基金赎回', side: '赎回', account: 1011, codes: ['000011', '000012'], more: {} },
  // an amount, and not less than the first one has to be
  { menu: '场外基金', asks: '场外基金申购', side: '申购', account: 1011, codes: ['000011'], more: {}, least: 20_000 },
  {
    ...{ menu: '新三板交易', asks: '互报成交申报', side: '买入', account: 1001, codes: ['826001', '826002'] },
    more: { price: '101.5', targetSeat: '010001', contractNo: '8801' },
  },
  {
    ...{
      menu: '新三板交易',
      way: '定价申报',
      asks: '定价申报',
      side: '买入',
      account: 1001,
      codes: ['826001', '826002'],
    },
    more: firm,
  },
  {
    ...{
      menu: '固收指令',
      tab: '大宗交易',
      asks: '协商成交',
      side: '买入',
      account: 1001,
      codes: ['600000', '600001'],
    },
    more: { targetSeat: '010001', contractno: '72' },
  },
  {
    ...{ menu: '固收指令', tab: '上海固收平台', asks: '协商成交申报', side: '买入', account: 1001, codes: ['175302'] },
    more: { price: '101.5', contactor: 'W001', contractNo: '73' },
  },
  {
    ...{ menu: '固收指令', tab: '深圳固收平台', asks: '协商成交申报', side: '买入', account: 1001, codes: ['148002'] },
    more: { price: '101.5', trdrivaltrader: 'W001', trdrivalinvestor: 'WI001', cbpconfer_id: '74', remark: '1' },
  },
  ...['意向申报', '定价申报'].map((way) => ({
    ...{ ...bonds, tab: '大宗交易', way, asks: way, side: '买入', codes: ['600000', '600001'] },
    more: { contactor: '周岚', contactinfo: '021' },
  })),
  {
    ...bonds,
    tab: '上海固收平台',
    way: '点击成交申报',
    asks: '点击成交申报',
    side: '卖出',
    codes: ['175301'],
    more: firm,
  },
  {
    ...bonds,
    tab: '深圳固收平台',
    way: '点击成交报价',
    asks: '点击成交申报',
    side: '卖出',
    codes: ['148301'],
    more: { ...firm, min_deal_amount: '10' },
  },
  { ...bonds, tab: '债券回售', asks: '债券回售', codes: ['110001'], more: {} },
  { ...bonds, tab: '债券回售', way: '债券转股/换股', asks: '债券转股/换股', codes: ['110001'], more: {} },
  {
    ...{ ...bonds, tab: '上海协议回购', asks: '成交申报确认', codes: ['175301', '175302'] },
    more: { ...repo, trdrivalcompany: '9001', trdrivaltradername: '江海证券自营' },
  },
  {
    ...{ ...bonds, tab: '深圳协议回购', asks: '初始交易确认', codes: ['148301', '148302'] },
    more: { ...repo, trdrivalinvestor: 'WI001', trdrivalcompany: '9001' },
  },
  {
    ...{ ...bonds, tab: '债券借贷', asks: '债券借贷初始交易确认', codes: ['148302'] },
    more: {
      ...{ price: '2.5', buybackDays: '7', pledged: '148301', instrqty: '1000', cbpconfer_id: '75' },
      ...{ trdrivaltrader: 'W001', trdrivalinvestor: 'WI001', trdrivalcompany: '9001' },
    },
  },
];

simulatePages('declared page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  // Redeeming needs something to redeem, so the account holds far more of each fund than the few
  // hundred that a run asks back.
  for (const stkcode of pages[0]!.codes)
    exchange.accounts.get(1011)!.hold(exchange.security({ market: marketType.CW, stkcode }), 1_000_000);
  // it can be put back, or become shares
  exchange.accounts
    .get(bonds.account)!
    .hold(exchange.security({ market: marketType.sh, stkcode: '110001' }), 1_000_000);
  const window = await openWindow(world);
  const { hand, told } = window;
  const faults: string[] = [];
  // Shared by all declarations and raised even when a page can't be opened, so no number is used
  // twice in a run.
  let count = 0;

  // Looked up anew at each call, since a reload or another menu puts a different form on the page.
  const form = () => seen('.order-form');
  const field = (name: string) => form()?.querySelector<HTMLInputElement>(`[data-field=${name}] input`);
  const fillIn = async (name: string, text: string) => {
    await fill(hand, field(name), text);
    await pass(400);
    // A combobox takes its choice with Enter. Other fields go without it, because Enter is also
    // the key that sends the form.
    if (field(name)?.role === 'combobox') await hand.press('Enter');
  };
  const open = async ({ menu, tab, way }: Page) => {
    await window.openMenu(menu);
    for (let left = 300; left && !form(); left--) await pass(500);
    const tabs = [...document.querySelectorAll('.order-tabs *')].filter(isSeen);
    // A tab and the elements inside it can have the same text; the last match in document order is
    // the innermost of them.
    if (tab) await hand.click(tabs.findLast((one) => readable(one) === tab));
    await pass(1000);
    // what is to be known of repos is told once
    await tidyUp(world, hand);
    const ways = [...document.querySelectorAll('[aria-label=申报方式] label')].filter(isSeen);
    // Without a way of its own a page gets the first one clicked, as an earlier declaration may
    // have left another chosen.
    if (ways.length) await hand.click(way ? ways.find((one) => readable(one) === way) : ways[0]);
    await pass(300);
  };
  /** Funds are bought for an amount. */
  const there = (num: number) =>
    [...exchange.instrs.values()].filter(
      (one) => num === (one.bsflag === bsFlagConst.JJSG ? Number(one['instramt']) : one.instrqty),
    ).length;

  /** From the last key on. `agrees`: else he says no. Gives what he is told, "no" for nothing sent. */
  const send = async ({ asks }: Page, num: number, agrees: (asked: string) => boolean) => {
    // Messages from before this point belong to earlier declarations and mustn't be read as the
    // answer to this one.
    const before = told.length;
    let isPressed = false;
    await hand.press('Enter');
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      const text = asked ? textOf(asked) : '';
      const isBusy = /处理中/.test(readable(form())) || form()?.querySelector('[aria-busy=true]');
      // Once he has agreed, a question that stays open is still at work until it shows a refusal
      // and is no longer busy. Pressing Enter here would send again.
      if (asked && isPressed) {
        const refusal = readable(asked.querySelector('.refusal'));
        if (!refusal || asked.querySelector('[aria-busy=true]')) continue;
        await hand.press('Escape');
        return `refused: ${refusal}`;
      }
      if (asked) {
        await pass(between(600, 3000));
        // The question may have changed while he read, or its trial may still be running. He then
        // looks again and doesn't answer what he hasn't read.
        if (question() !== asked || /试算中/.test(readable(asked))) continue;
        // who buys a fund signs for it first
        const unread = [...asked.querySelectorAll<HTMLInputElement>('label input[type=checkbox]')].find(
          (one) => !one.checked && /已阅读/.test(readable(one.closest('label'))),
        );
        if (unread) {
          await hand.click(unread);
          continue;
        }
        const isLast = asked.getAttribute('aria-label') === asks;
        // Earlier questions are simply agreed to. The last one has to name the number as a whole
        // word, so 100 isn't found in 1000, and `agrees` is asked after that has held.
        const isMeant = !isLast || (new RegExp(`\\b${num}\\b`).test(text) && agrees(text));
        isPressed = isLast && isMeant;
        if (isPressed) tell(`agrees to ${text.slice(0, 200)}`);
        await hand.press(isMeant ? 'Enter' : 'Escape');
      } else if (!isBusy) {
        await pass(500);
        const said = [readable(form()?.querySelector('.tm-form-message')), ...told.slice(before)].join(' ');
        // Goes before "done", because an outcome that nobody knows must lead to the second
        // attempt. "done" itself says just that he agreed and heard of nothing unknown; `declare`
        // checks the rest.
        if (/结果未知/.test(said)) return `unknown: ${said}`;
        return `${isPressed ? 'done' : 'no'}: ${said}`;
      }
    }
    // Time is up. Silence is a fault if he had agreed, and if he hadn't, nothing was sent.
    return isPressed ? 'silent' : 'no: ';
  };
  const declare = async (page: Page) => {
    const num = (page.least ?? 0) + 100 * ++count;
    await open(page);
    const sides = [...(form()?.querySelectorAll('[data-field=opType] label') ?? [])];
    const side = sides.find((one) => readable(one) === page.side);
    // a machine that has just woken takes no clicks
    if ((page.side && !side) || !field(Object.keys(page.more).at(-1) ?? 'num')) return tell(`can't open ${page.menu}`);
    if (side) await hand.click(side);
    await fillIn('stock', pick(page.codes));
    await fillIn('projectid', fundAccountOf({ projectid: page.account }));
    // The quantity is typed first unless the page gives it a place of its own, because a key that
    // is already there keeps its position.
    const values = 'num' in page.more ? page.more : { num: '', ...page.more };
    for (const [name, text] of Object.entries(values)) await fillIn(name, text || String(num));
    tell(`${page.menu} ${num}`);
    // Set after the form is filled, so the stall meets the sending and not the typing.
    const stalling = chance(35) ? firm.practice.faults.add({ kind: 'stall' }) : undefined;
    let said = await send(page, num, () => true);
    tell(`${said}; the firm has ${there(num)}`);
    if (said.startsWith('unknown')) {
      const heard = told.length;
      // A late answer may come in while he waits, and then he has no reason to send again.
      await pass(pick([0, 300, 5000, 60_000]));
      // who reads that it is there presses no more
      const isTold = told.slice(heard).some((one) => /成功/.test(one));
      if (isTold) tell(`he is told, and the form says ${readable(form()?.querySelector('.tm-form-message'))}`);
      // The stall ends when he comes to the last question again, so a second sending can get
      // through. He says no if that question warns of a duplicate, and the number must then still
      // be there once at most.
      const again = isTold
        ? 'done'
        : await send(page, num, (asked) => {
            stalling?.dispose();
            return !/可能重复/.test(asked);
          });
      tell(`once more: ${again}; the firm has ${there(num)}`);
      if (again.startsWith('no')) {
        // it was one Enter too many
        await pass(between(0, 500));
        // Said no, then hit Enter again by mistake: that alone mustn't send anything. `said` stays
        // "unknown", so the count may be 0 or 1.
        await hand.press('Enter');
        await pass(1000);
      } else said = again;
    }
    stalling?.dispose();
    const times = there(num);
    // Holds whatever he was told. After "unknown" it is the one check left, since both none and
    // one are then true.
    if (times > 1) faults.push(`${page.menu} ${num} is there ${times} times`);
    if (said === 'silent') faults.push(`nobody says what became of ${page.menu} ${num}`);
    if (said.startsWith('done') && !times) faults.push(`${page.menu} ${num} isn't there: ${said}`);
    if (/^(refused|no)/.test(said) && times) faults.push(`${page.menu} ${num} is there: ${said}`);
  };

  // what he has typed is for an account that he loses, and gets back
  const page = pages[2]!;
  const { account } = page;
  await open(page);
  await fillIn('projectid', fundAccountOf({ projectid: account }));
  const right = accountRight(firm.practice, 100001, account);
  // The order matters: the field has to be empty after the loss and filled again after the return,
  // without a key being pressed in between.
  for (const change of ['take', 'give'] as const) {
    right[change]();
    await pass(5000);
    const shown = field('projectid')?.value;
    if (Boolean(shown) !== (change === 'give')) faults.push(`${change} ${account}, and its field shows "${shown}"`);
  }

  // Goes on after a fault, so one run can gather several.
  for (let step = between(4, 9); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr']);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (chance(85)) await declare(pick(pages));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  await window.close();
  return faults;
});
