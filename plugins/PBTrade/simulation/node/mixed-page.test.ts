/*
 * Lets one user get each wish through whichever page he likes, and checks that it isn't there
 * twice. A Way bundles how a page is opened, filled in and sent, and its common Answer lets
 * orderOnce go from one page to the next until one says done. isUnknown is shared by all of them:
 * once an outcome is in doubt, agrees turns down questions about repetition. comeBack leaves forms
 * half filled in and returns to them in a hurry. At the end the window is closed, and the wishes
 * of orderOnce are counted at the firm.
 */
import { join } from 'node:path';
import { bsFlagConst, CoProgressStatus, PB_LBM, type TradeRow } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { carelessHand, pressOn } from './careless.testing';
import { buttonIn, canAgree, choose, labelled, readQuestion, titleOf } from './dialogs.testing';
import { fill } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { type Answer, faultsOfAnswer, orderForm, seen, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// One user orders the same security for the same account wherever that can be done, and goes from one page to the next: with a form
// that he has half filled in, with a question that is still to come, without an answer, after a reload, and beside a colleague who
// wants the same. He has each order once, whichever way it went, and is told what is so.

const [USER, COLLEAGUE] = [100_008, 100_001];
const CODES = ['600000', '600005'];
const [ORDINARY, ON_CREDIT] = [1001, 1003];
const POPUP = '.QuickOrder-Wrap';
const PATIENCE = 150_000;
const { INSTR_ORDER_MULTI, MANAGE_CONDITION_ORDER, RISK_PRECALC } = PB_LBM;
/**
 * INSTR_ORDER_MULTI makes up three of the five, so an even pick lands on it most often.
 */
const calls = [INSTR_ORDER_MULTI, INSTR_ORDER_MULTI, INSTR_ORDER_MULTI, MANAGE_CONDITION_ORDER, RISK_PRECALC];
const { started, running } = CoProgressStatus;
const { ZQMR } = bsFlagConst;

interface Wish {
  readonly code: string;
  readonly qty: number;
}
/**
 * A full try calls open, type and send in this order; comeBack uses the first two alone.
 */
interface Way {
  readonly name: string;
  open(): Promise<unknown>;
  /** Without the key that sends. */
  type(wish: Wish): Promise<unknown>;
  send(wish: Wish): Promise<Answer>;
}

simulatePages('mixed page', async (world) => {
  const { pick, between, chance, tell, pass, firm, clock } = world;
  const { baskets, exchange, securities, conditions } = firm.practice;
  // Chosen once for the whole run. It decides on the tabs, on the form of the popup, and on
  // whether the simple page is among the ways.
  const account = pick([ORDINARY, ORDINARY, ON_CREDIT]);
  const isOnCredit = account === ON_CREDIT;
  const fund = fundAccountOf({ projectid: account });
  // A basket with 100 shares of a single security lets a basket order be counted like any other
  // order of that security.
  for (const stkcode of CODES)
    baskets.create(
      { indexname: `只有${stkcode}`, righttype: '1' },
      [{ market: '1', stkcode, qty: 100 }],
      USER,
      securities,
    );
  const window = await openWindow(world, String(USER), false, ['StockTrade', 'StockQuote']);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  let count = 0;

  const closeOf = (stkcode: string) => exchange.security({ market: '1', stkcode })!.close;
  /** Of this wish nobody knows whether it is there: he doesn't mean it once more. What he is asked about others he has looked up. */
  let isUnknown = false;
  // Until a try ends in doubt, no question is turned down here. Afterwards one about a possible
  // repetition or an unknown result is, or the same wish could go out twice.
  const agrees = (asked: string) => !isUnknown || !/可能重复|结果未知/.test(asked);
  /** What he has of it at the firm, also what waits there for a price. */
  const there = ({ code, qty }: Wish) =>
    [...exchange.instrs.values()].filter(
      (one) => one.directoperid === USER && one.projectid === account && one.stkcode === code && one.instrqty === qty,
    ).length +
    conditions
      .of(new Set([account]))
      .filter((one) => one['qty'] === qty && [started, running].includes(one.strategy_status as never)).length;

  // change is spread last, so a page can replace single steps and keep the rest: simple brings its
  // own open, basket its own type and send.
  const pageWay = (name: string, menu: string, tab: string, change: Partial<Way> = {}): Way => {
    const form = orderForm(world, hand);
    const meant = ({ code, qty }: Wish) => ({ accounts: [account], side: '买入', code, qty });
    return {
      name,
      async open() {
        await window.openMenu(menu);
        await pass(500);
        await form.open(tab);
        await pass(300);
      },
      type: (wish) => form.type(meant(wish)),
      send: (wish) => form.send(meant(wish), (asked) => tell(`agrees to ${asked.slice(0, 300)}`), { agrees }),
      ...change,
    };
  };
  const basket = (): Way => {
    const form = orderForm(world, hand);
    const label = (text: string) =>
      [...(form.form()?.querySelectorAll('label') ?? [])].find((one) => readable(one) === text);
    return pageWay('basket', '篮子指令', isOnCredit ? '信用篮子' : '普通篮子', {
      async type({ code, qty }) {
        await form.tick([account]);
        await hand.click(label('买入'));
        await hand.click(label('篮子'));
        await form.fill('stock', `只有${code}`);
        await hand.press('Enter');
        // Wishes are multiples of 100, so this is a whole number: 2100 shares are 21 baskets.
        await form.fill('num', String(qty / 100));
        await pass(between(300, 3000));
      },
      send: ({ code }) =>
        form.send(
          { accounts: [account], code: `只有${code}`, qty: 1 },
          (asked) => tell(`agrees to ${asked.slice(0, 300)}`),
          { agrees },
        ),
    });
  };
  /** The account is chosen once, and stays. */
  const sit = async (field: HTMLElement | undefined) => {
    // If the field already shows his fund account, it is left alone, as the keys below would
    // choose anew.
    if ((field as HTMLInputElement | undefined)?.value.includes(fund)) return;
    await hand.click(field);
    await hand.type(fund);
    await pass(300);
    await hand.press('Enter');
    await pass(300);
  };
  const simple: Way = pageWay('simple', '简易交易', '', {
    async open() {
      await window.openMenu('简易交易');
      await pass(500);
      // Waits at most 300 times 500 ms, two and a half minutes, for the busy sign to go before the
      // account is chosen.
      for (let left = 300; left && seen('.simple-trade[aria-busy=true]'); left--) await pass(500);
      await sit(seen('.simple-top .account input'));
      await hand.click(
        [...document.querySelectorAll('.simple-top [role=radiogroup] label')].find(
          (one) => isSeen(one) && readable(one) === '买入',
        ),
      );
    },
  });
  const fast = (): Way => {
    // Bound to the side that is marked active. Both open and type press F1 before a field of the
    // order is filled in.
    const form = orderForm(world, hand, undefined, '.fast-side.active');
    return {
      name: 'fast',
      async open() {
        await window.openMenu('快速下单');
        await pass(500);
        await sit(seen('.fast-desk [aria-label=交易账户]'));
        await hand.press('F1');
      },
      async type({ code, qty }) {
        await hand.press('F1');
        await form.fill('stock', code);
        await pass(1000);
        await form.fill('num', String(qty));
        await form.fill('price', closeOf(code).toFixed(2));
        await pass(600);
      },
      // No account is named here, because sit has already put it into the desk.
      send: ({ code, qty }) =>
        form.send({ accounts: [], code, qty }, (asked) => tell(`agrees to ${asked.slice(0, 300)}`), { agrees }),
    };
  };
  const condition: Way = {
    name: 'condition',
    async open() {
      await window.openMenu('条件单');
      await pass(1000);
      await tidyUp(world, hand);
      await hand.click(buttonIn(seen('.condition-desk'), /新建条件单/));
    },
    async type({ code, qty }) {
      // Without the dialog nothing is typed. send then finds no account in it and answers 'kept'
      // without pressing a key.
      const form = question();
      if (titleOf(form) !== '新建条件单') return;
      await choose(world, hand, labelled(form, '产品/账户'), exchange.accounts.get(account)!.project.projectname);
      // most of them fire at once
      await fill(hand, labelled(form, '触发价格'), (closeOf(code) * pick([0.92, 0.92, 1.05])).toFixed(2));
      await choose(world, hand, labelled(form, '证券'), code);
      await fill(hand, labelled(form, '价格'), closeOf(code).toFixed(2));
      await fill(hand, labelled(form, '数量'), String(qty));
    },
    async send() {
      const form = question();
      // an account that he may not use any more isn't offered
      const isTyped = labelled(form, '产品/账户')?.value.includes(exchange.accounts.get(account)!.project.projectname);
      if (!isTyped) return { said: 'kept', text: 'the form is for another account' };
      const before = told.length;
      await hand.press('Enter');
      for (let left = PATIENCE; left > 0; left -= 100) {
        await pass(100);
        const news = told.slice(before).join(' ');
        // The form may be gone after sending. Then only the messages since Enter can tell, and
        // without a word of submission the outcome is 'silent', which orderOnce takes as doubt.
        if (!isSeen(form!)) return { said: /已提交\d+条条件单/.test(news) ? 'done' : 'silent', text: news };
        if (question() !== form) {
          const read = await readQuestion(world);
          if (!read) continue;
          const isMeant = canAgree(read) && agrees(readable(read));
          tell(`${isMeant ? 'agrees to' : 'leaves'} ${readable(read)}`);
          await hand.press(isMeant ? 'Enter' : 'Escape');
          continue;
        }
        const text = `${readable(form!.querySelector('.condition-orders tbody'))} ${readable(form!.querySelector('.say'))}`;
        // The order of these tests matters where the text holds several of the words: an unknown
        // result outweighs success, and success outweighs failure.
        if (/结果未知/.test(text)) return { said: 'unknown', text };
        if (/已提交/.test(text)) return { said: 'done', text };
        if (/失败/.test(text)) return { said: 'refused', text };
        const isBusy = form!.querySelector<HTMLButtonElement>('footer button')?.disabled;
        // Right after Enter the button may not be disabled yet. So 'kept' isn't given before the
        // round with 149400 left, which is at least 700 ms after the key.
        if (!isBusy && left < PATIENCE - 500) return { said: 'kept', text: `${text} ${news}` };
      }
      return { said: 'silent', text: readable(question()) };
    },
  };
  /** From the menu of a price, whatever page is below it. */
  const atPrice = (): Way => {
    const form = orderForm(world, hand);
    const meant = ({ code, qty }: Wish) => ({ accounts: [account], code, qty });
    return {
      name: 'at a price',
      open: () => window.openMenu('账户管理'),
      async type({ code, qty }) {
        // The path is put together at run time, so the type checker doesn't follow it. The
        // signature in the cast is written by hand, and has to be kept in step with
        // openQuickOrder.
        const quotes = join(import.meta.dirname, '../../../StockQuote/quick-orders/page/quick-orders.tsx');
        const { openQuickOrder } = (await import(/* @vite-ignore */ quotes)) as {
          openQuickOrder(entry: object, stock: object, price: string): void;
        };
        const entry = { form: isOnCredit ? 'QuickCredit' : 'QuickTrade', opType: 1 };
        openQuickOrder(entry, { market: 'sh', code, name: '' }, closeOf(code).toFixed(2));
        await pass(between(300, 2000));
        await form.tick([account]);
        await form.fill('num', String(qty));
      },
      send: (wish) =>
        form.send(meant(wish), (asked) => tell(`agrees to ${asked.slice(0, 300)}`), { agrees, inside: POPUP }),
    };
  };
  // The order matters: comeBack leaves out the two dialogs by slice(2), so they have to stay the
  // first two.
  const ways = [
    // these two are dialogs, which have to be left before anything else is done
    ...[condition, atPrice()],
    ...[pageWay('order page', '单券指令', isOnCredit ? '担保品买卖' : 'A股'), basket(), fast()],
    ...(isOnCredit ? [] : [simple]),
  ];

  /** What his lists show him. */
  const isShown = async ({ code, qty }: Wish) => {
    // Looks into the page's own cache, not at the firm. For a condition order the quantity is
    // enough, since no two wishes share one.
    const { tradeCacheStore: cache } = await import('../../data/page/trade-data');
    const isOwn = (one: TradeRow) => Number(one['projectid']) === account && Number(one['directoperid']) === USER;
    return (
      [...cache.getInstr().values()].some(
        (one) => isOwn(one) && one['stkcode'] === code && Number(one['instrqty']) === qty,
      ) || [...cache.getConditionOrder().values()].some((one) => Number(one['qty']) === qty)
    );
  };
  const wishes: Wish[] = [];
  // The first wish is for 2100, the next for 2200. there and isShown tell wishes apart by this
  // number, so it mustn't come twice.
  const wish = (): Wish => ({ code: pick(CODES), qty: 100 * (20 + ++count) });
  const orderOnce = async () => {
    const wanted = wish();
    wishes.push(wanted);
    const name = `${wanted.qty} of ${wanted.code}`;
    tell(`wants ${name} for ${account}`);
    // Doubt belongs to one wish, and a new one starts without it.
    isUnknown = false;
    if (chance(25)) clock.after(between(0, 15_000), () => orderBeside(wanted));
    // Of four entries one stalls, two touch the answers and one leaves everything alone. With
    // 'answers' both calls that order are hit, as it isn't settled yet which page he will take.
    const [harm, ms] = [pick(['stall', 'answers', 'answers', undefined]), pick([20_000, 60_000, 130_000])];
    if (harm === 'stall') firm.practice.faults.add({ kind: 'stall', ms });
    for (const funcid of harm === 'answers' ? [INSTR_ORDER_MULTI, MANAGE_CONDITION_ORDER] : [])
      firm.practice.faults.add({ kind: pick(['lose', 'late']), funcid, ms });
    for (let left = between(2, 5); left > 0; left--) {
      // The lists are his way out of doubt: what he finds there he doesn't order again on another
      // page.
      if (isUnknown && (await isShown(wanted))) return tell('finds it in his lists');
      const way = pick(ways);
      tell(`tries ${way.name}`);
      // Noted before the try, because an order from an earlier one may arrive meanwhile. Say the
      // first ended unknown, and the second is 'kept' while the firm has one: that one may be the
      // first's, so it isn't held against the second.
      const wasUnknown = isUnknown;
      const begin = async () => {
        await way.open();
        await way.type(wanted);
        return way.send(wanted);
      };
      // what he wants to click may have gone
      const { said, text } = await begin().catch(({ message }): Answer => ({ said: 'kept', text: message }));
      const times = there(wanted);
      tell(`${way.name}: ${said} "${text}"; the firm has ${times}`);
      // what comes late is of an earlier try
      if (!wasUnknown || !/refused|unsent|kept/.test(said))
        faults.push(...faultsOfAnswer(`${name} (${way.name})`, { said, text }, [times]));
      // Once in doubt, the wish stays so. A later try that is refused says nothing about the
      // earlier one.
      isUnknown ||= said === 'unknown' || said === 'silent';
      await tidyUp(world, hand);
      if (said === 'done') break;
      if (chance(20)) await window.reload(world.isSudden());
      await pass(pick([100, 1000, 15_000, 60_000]));
    }
  };
  // Goes straight to the exchange, without a page. there counts instructions of USER alone, so the
  // colleague's isn't taken for his.
  const orderBeside = ({ code, qty }: Wish) => {
    const line = { projectid: account, market: '1', stkcode: code, bsflag: ZQMR, pricemode: '2', price: closeOf(code) };
    const [done] = exchange.place([{ ...line, qty, amount: 0, more: {} }], { uid: COLLEAGUE, name: '' });
    tell(`a colleague orders ${qty} of ${code}, too ${done!.errmsg}`);
  };
  /** He fills in some of one form, goes to another page, comes back, and goes on with what he finds. */
  const comeBack = async () => {
    // The first is one of the pages, since a dialog would have to be left before he could go
    // elsewhere; the second may be any.
    const [one, other] = [pick(ways.slice(2)), pick(ways)];
    tell(`begins with ${one.name}, goes on with ${other.name}, and comes back in a hurry`);
    await one.open();
    // What he wants here isn't put into wishes, so the count at the end doesn't cover it. It is
    // left to window.faults and the checks on closing.
    await one.type(wish());
    await other.open();
    if (chance(50)) await other.type(wish());
    if (chance(50)) await quick.press('Enter');
    await pass(between(0, 1000));
    await one.open();
    await pressOn(world, quick);
  };

  for (let step = between(5, 12); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order', 'strategy.info'], { uid: USER, accounts: [account] });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // An error in comeBack ends that attempt and not the run. orderOnce catches its own within a
    // try, and reads it as 'kept'.
    if (chance(65)) await orderOnce();
    else await comeBack().catch(({ message }) => tell(`gave up: ${message}`));
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  tell(`${exchange.instrs.size} instructions`);
  faults.push(...(await closeWhenCalm(world, window, [account])));
  // None at all is no fault here, since a wish may have been refused or given up. More than one
  // means that a later try added to an earlier one.
  for (const one of wishes)
    if (there(one) > 1) faults.push(`${one.qty} of ${one.code} was wanted once, and is there ${there(one)} times`);
  return faults;
});
