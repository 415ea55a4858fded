/*
 * Simulates a user who answers quotes, declarations and agreed repos from the lists of three
 * platforms while answers get lost. A table of kinds says where each list is, which action to
 * click and which question comes last. `open` brings up the list, `answer` clicks a row, goes
 * through the questions and returns both what the user was told and how many orders have come to
 * the exchange. `answerWithCare` compares the two and repeats an answer whose fate is unknown,
 * which must not double it. Hurried answers in between only cause disorder.
 */
import { PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { carelessHand, pressOn } from './careless.testing';
import { canAgree, titleOf } from './dialogs.testing';
import { textOf } from './eye.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// What others offer on the platforms of two exchanges, and declare to an account, is answered from the lists, and agreed repos are ended
// there: each answer goes to the row that was clicked, for as much as was typed, once, and its user is told what became of it.

const [USER, APPROVER] = [100001, 100010];
const [ACCOUNT, OTHER] = [1001, 1013];
const BOND = '148002';
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
/**
 * In the world's milliseconds, and counted down by 100 for each look; the longer waits within a
 * look aren't counted, so an answer may take more time than this.
 */
const PATIENCE = 150_000;

/**
 * One way through the page, from the tab to the last question. The texts are compared with what
 * the page shows, so a changed title there has to be changed here too.
 */
interface Kind {
  readonly tab: string;
  readonly list: string;
  readonly action: string;
  /** Its last question. */
  readonly asks: string;
  /** All of it, and once. */
  readonly isWhole?: boolean;
  /** Found by its number. */
  readonly isDeclared?: boolean;
}
const kinds: readonly Kind[] = [
  { tab: '上海固收平台', list: '申报行情', action: 'quoteClick', asks: '点击成交确认' },
  { tab: '上海固收平台', list: '合并申报行情', action: 'quoteMerge', asks: '合并申报确认', isWhole: true },
  { tab: '深圳固收平台', list: '成交行情', action: 'quoteDJCJ', asks: '点击成交确认' },
  ...(
    [
      ['quoteXSCJ', '协商成交确认'],
      ['refuseXSCJ', '协商成交拒绝'],
    ] as const
  ).map(([action, asks]) => ({ tab: '深圳固收平台', list: '申报行情', action, asks, isWhole: true, isDeclared: true })),
  { tab: '上海协议回购', list: '到期协议', action: 'expiredPurchase', asks: '到期购回', isWhole: true },
  { tab: '上海协议回购', list: '未到期协议', action: 'earlyStop', asks: '提前终止', isWhole: true },
];
/** Beside their forms. */
const LISTS = ['平台行情', '未结算协议'].map((name) => `[aria-label=${name}]`);

simulatePages('quotes page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const { offers } = exchange.agreedTrades;
  offers.count = 12;
  const offered = (['click', 'merge', 'match'] as const).flatMap((board) => offers.all(board).flat());
  // A security that is offered on several boards stands here once, so each account gets its
  // million of it once.
  const bonds = new Set([
    ...offered.map(({ security }) => security),
    exchange.security({ market: '0', stkcode: BOND }),
  ]);
  for (const account of [ACCOUNT, OTHER])
    for (const bond of bonds) exchange.accounts.get(account)!.hold(bond, 1_000_000);
  if (chance(40)) {
    const [standard] = firm.practice.workflows.of(ACCOUNT);
    // Keeps the first stage of the account's workflow and puts the approver behind it. This
    // happens before the window opens, so the page meets the workflow already changed.
    firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [APPROVER]] });
    tell('an approver is asked');
  }
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  let count = 0;

  /** What the exchanges offer, beside the form. */
  const desk = () => {
    let place: Element | null | undefined = seen(LISTS.join());
    // Climbs from the list's header to the nearest element that also holds a grid body, since the
    // rows aren't inside the labelled part. Without such a list `rows` is empty.
    while (place && !place.querySelector('.TbodyWrap')) place = place.parentElement;
    return place;
  };
  // Rows of other kinds only have to be visible; a repo must also read as 正回购 and 已生效.
  const rows = () =>
    [...(desk()?.querySelectorAll<HTMLElement>('.GridRow') ?? [])].filter(
      // who has lent waits for the other side
      (one) => isSeen(one) && (!/协议.回购/.test(readable(one)) || /正回购 .*已生效/.test(readable(one))),
    );
  const open = async (own: Hand, { tab, list, isDeclared }: Kind, number: string) => {
    await window.openMenu('固收指令');
    // Waits for the tab up to 300 times half a second, which is 150 seconds of the world's time.
    for (let left = 300; left > 0 && !named('.order-tabs *', tab); left--) await pass(500);
    await own.click(named('.order-tabs *', tab));
    await pass(1000);
    // what is to be known of repos is told once
    await tidyUp(world, hand);
    // Compared by its beginning, because a label may go on after the name. That also keeps 申报行情
    // from matching 合并申报行情.
    await own.click(
      [...document.querySelectorAll(LISTS.map((name) => `${name} label`).join())].find(
        (one) => isSeen(one) && readable(one).startsWith(list),
      ),
    );
    await pass(between(300, 3000));
    const ask = named('button', '查询 Enter');
    if (isDeclared) {
      // Looked for only in the form around the query button, as the order form beside it may have
      // fields of the same name.
      const field = (name: string) => ask?.closest('form')?.querySelector(`[data-field=${name}] input`);
      await fill(own, field('cbpconfer_id'), number);
      for (const [name, text] of [
        ['projectid', fundAccountOf({ projectid: ACCOUNT })],
        ['stock', BOND],
      ] as const) {
        await fill(own, field(name), text);
        await pass(500);
        await own.press('Enter');
        await pass(300);
      }
    }
    if (ask) await own.click(ask);
    await pass(3000);
  };
  const declare = () => {
    // The counter is shared with the amounts, so neither repeats. In a first careful answer the
    // declaration gets number 31 for a quantity of 100, and the answer's `num` is then 20.
    const number = String(30 + ++count);
    const line = {
      projectid: OTHER,
      market: '0',
      stkcode: BOND,
      bsflag: 'BO',
      pricemode: '2',
      price: 101.5,
      amount: 0,
    };
    // Names the user's account as the other side; the declaration goes straight to the exchange,
    // from another user and another account.
    const more = { trdrivaltrader: `Z${ACCOUNT}`, trdrivalinvestor: `I${ACCOUNT}`, cbpconfer_id: number };
    const [done] = exchange.place([{ ...line, qty: 100 * count, more }], { uid: 100015, name: '' });
    tell(`somebody declares ${number} to him ${done!.errmsg}`);
    return number;
  };

  /** He clicks a quote, fills in his answer, reads each question and hears what becomes of it. */
  const answer = async ({ tab, asks, action, isWhole, isDeclared }: Kind, row: HTMLElement, num: number) => {
    // Both are noted before the click, so that older orders and older messages aren't taken for
    // this answer.
    const [before, heard] = [exchange.instrs.size, told.length];
    await hand.click(row.querySelector('[role=gridcell]'));
    await pass(300);
    await hand.click(seen(`[data-action=${action}]`));
    let [isFilled, isPressed] = [false, false];
    // Only orders that this user gave count, which leaves out what others place meanwhile.
    const came = () => [...exchange.instrs.values()].slice(before).filter((one) => one.directoperid === USER).length;
    const say = (said: string, text = '') => {
      tell(`${said} ${text}; ${came()} have come`);
      return { said, came: came(), text };
    };
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      if (!asked) {
        // During the first three seconds a missing question may just not have opened yet. Later,
        // or once the last one was agreed to, it means that the matter is over.
        if (left > PATIENCE - 3000 && !isPressed) continue;
        await pass(500);
        const text = told.slice(heard).join(' ');
        // A message that the result is unknown outweighs the rest. Otherwise a closed form means
        // done if the last question was agreed to, and kept if it wasn't.
        return say(/结果未知/.test(text) ? 'unknown' : isPressed ? 'done' : 'kept', text);
      }
      const isLast = titleOf(asked) === asks;
      // The last question stays open while the order is on its way. Only a refusal in a form that
      // is no longer busy ends the wait; else it lasts until the form closes or patience runs out.
      if (isPressed) {
        const refusal = [...asked.querySelectorAll('.refusal, .tm-form-message')].map(readable).join('');
        if (!refusal || asked.querySelector('[aria-busy=true]')) continue;
        await hand.press('Escape');
        return say(/未知|未收到应答/.test(refusal) ? 'unknown' : 'refused', refusal);
      }
      if (isLast && !isFilled) {
        // Filled once, and then the loop starts over, so that the question is read with the new
        // values in it. Fields that this kind doesn't have are passed over.
        isFilled = true;
        const [account, qty] = ['projectid', 'num'].map((name) => asked.querySelector(`[data-field=${name}] input`));
        if (account) {
          await fill(hand, account, fundAccountOf({ projectid: ACCOUNT }));
          await pass(500);
          await hand.press('Enter');
        }
        // its face value
        if (qty) await fill(hand, qty, String(num * 100));
        continue;
      }
      await pass(between(600, 3000));
      const text = textOf(asked);
      // If another question took its place while he was reading, or a trial is still being
      // calculated, he reads again. Otherwise his key would agree to something he hasn't read.
      if (question() !== asked || /试算中/.test(text)) continue;
      if (isLast && tab === '深圳固收平台' && !isDeclared && !text.includes('结算方式'))
        faults.push(`${asks} doesn't say how it is settled`);
      // He agrees only if the form lets him and warns of nothing. The last question must also show
      // his amount: for a `num` of 20 it has to contain 2000. Kinds that are taken whole are
      // exempt, as their amount isn't his to choose.
      const isMeant =
        canAgree(asked) &&
        !/不能下达|请选择|已提交过|已对该合约|可能重复/.test(text) &&
        (!isLast || isWhole || text.includes(`${num * 100}`));
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${text.slice(0, 300)}`);
      await hand.press(isMeant ? 'Enter' : 'Escape');
      if (!isMeant) return say('kept', text.slice(0, 100));
      // Agreeing to an earlier question only leads on to the next; the order counts as sent after
      // the last one.
      isPressed = isLast;
    }
    return say('silent');
  };
  const answerWithCare = async () => {
    const kind = pick(kinds);
    const number = kind.isDeclared ? declare() : '';
    const num = 10 * ++count;
    tell(`${kind.list}, ${kind.asks} ${num}`);
    await open(hand, kind, number);
    const row = pick(rows().slice(0, 8));
    if (!row) return tell('there are none');
    // its code and name, and in Shenzhen its side
    const wordsOf = (one: HTMLElement) =>
      readable(one)
        .split(' ')
        .slice(0, 3)
        .join(' ')
        .replace(/ [\d.]+$/, '');
    // The row is found again by these words and not by its element, which may be gone after a
    // reload. A number at their end is cut off, since it can change between two looks.
    const [text, words] = [readable(row), wordsOf(row)];
    tell(`clicks ${text}`);
    // Added up over all tries, because the rule is one order for the whole wish: a lost answer
    // followed by a second try that also arrives makes 2, and is a fault.
    let total = 0;
    for (let times = between(1, 3); times > 0; times--) {
      const same = rows().find((one) => wordsOf(one) === words);
      if (!same) return;
      // Aimed at the order call itself: its answer is lost or comes late, so the user can't know
      // whether the order arrived.
      if (chance(35)) firm.practice.faults.add({ kind: pick(['lose', 'late']), funcid: calls[0]!, ms: 60_000 });
      const { said, came, text: reason } = await answer(kind, same, num);
      total += came;
      const name = `${kind.asks} ${num} of ${text}`;
      if (total > 1) faults.push(`${name} is there ${total} times`);
      if (said === 'silent') faults.push(`nobody says what became of ${name}`);
      if (said === 'done' && !came) faults.push(`${name} was told as done, and isn't there: ${reason}`);
      // The opposite mistake to the one above: he was told that nothing went out, yet the exchange
      // has it. For 'unknown' neither is checked, as both may be true.
      if (/refused|kept/.test(said) && came) faults.push(`${name} was told as ${said}, and is there: ${reason}`);
      // a declaration may stand there until his answer is approved; what was asked for about a contract is marked in its list
      if (said !== 'unknown' && !(said === 'done' && kind.isWhole && kind.tab.endsWith('平台'))) return;
      // A reload takes away what the page remembered of the first try, so the second has to be
      // stopped by what the firm knows. The list must then be opened again with the same number.
      if (chance(30)) {
        await window.reload(world.isSudden());
        await open(hand, kind, number);
      }
      await pass(pick([100, 5000, 60_000]));
    }
  };
  const answerInHurry = async () => {
    const kind = pick(kinds);
    tell(`in a hurry: ${kind.list}, ${kind.asks}`);
    // The hurried hand may find no row, action or question. Whatever fails on the way is told and
    // not counted as a fault, and the presses below follow in any case.
    const begin = async () => {
      await open(quick, kind, kind.isDeclared ? declare() : '');
      await quick.click(rows()[0]?.querySelector('[role=gridcell]'));
      await quick.click(seen(`[data-action=${kind.action}]`));
      await pass(between(100, 3000));
      await fill(
        quick,
        question()?.querySelector('[data-field=projectid] input'),
        fundAccountOf({ projectid: ACCOUNT }),
      );
    };
    await begin().catch(({ message }) => tell(`gave up: ${message}`));
    await pressOn(world, quick, 5);
  };

  for (let step = between(4, 9); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: USER, accounts: [ACCOUNT] });
    const stays = await tidyUp(world, hand);
    // Something that can't be closed is a fault of its own, and it would also cover the lists for
    // the next deed.
    if (stays) faults.push(`it can't be closed: ${stays}`);
    await pick([answerWithCare, answerWithCare, answerWithCare, answerInHurry])();
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  // Comes last, when no more answers are harmed by new steps, so that what the window shows can be
  // compared in peace.
  faults.push(...(await closeWhenCalm(world, window, [ACCOUNT], 60_000)));
  return faults;
});
