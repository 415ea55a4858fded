/*
 * Plays a user who repays cash loans and gives back borrowed securities through the order page,
 * while the firm stalls and calls go wrong at random. A wish carries a quantity of its own, by
 * which the same intention can be found again in the exchange's instructions and in the page's
 * lists. A step closes leftover dialogs, then either types and sends a wish, types one in a hurry,
 * or reloads the page. What the page tells is compared with what the exchange holds, and at the
 * end no wish may be there more often than its user meant. Contradictions are gathered in one list
 * of faults, which is what the run returns.
 */
import { bsFlagConst, PB_LBM, type TradeRow, textOf as textIn } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { carelessHand, pressOn } from './careless.testing';
import { textOf } from './eye.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Loans are paid off and borrowed securities given back in the lists of contracts, those that the firm pushes and those that counters
// tell. Each quantity is known by itself: it goes back once, unless its user says that he means it again.

const { XJHK, XQHQ } = bsFlagConst;
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
const PATIENCE = 150_000;
/**
 * `last` is the label of the question whose agreement really sends the order. For 现券还券 that is
 * 还券确认, so agreeing to a question with another label doesn't yet start the wait for an outcome.
 */
const kinds = {
  现金还款: { bsflag: XJHK, last: '现金还款' },
  现券还券: { bsflag: XQHQ, last: '还券确认' },
};
/** Of which counter, and what they have borrowed. */
const owners = [
  { account: 1010, list: '两融合约', codes: ['603030', '603040'] },
  { account: 1003, list: '柜台合约', codes: ['603020', '603030'] },
  { account: 1015, list: '柜台合约', codes: ['603020', '603030'] },
];
/**
 * The first match wins, so the order matters: a text with both 失败 and 结果未知 counts as unknown, and
 * 成功 counts as done only if no doubt or failure is mentioned beside it.
 */
const verdicts = [
  [/结果未知|未收到应答|没有应答/, 'unknown'],
  [/未再次|未发送|未下达/, 'unsent'],
  [/被拒|失败/, 'refused'],
  [/成功/, 'done'],
] as const;

interface Wish {
  readonly kind: keyof typeof kinds;
  readonly owner: (typeof owners)[number];
  readonly code: string;
  /**
   * Differs from wish to wish, and so serves as its identity.
   */
  readonly qty: number;
  /** So many times he has said that he means it. */
  meant: number;
  /**
   * Empty until an attempt has ended or the order is seen in the lists. Anything but 'done' leaves
   * the wish open to another try.
   */
  said: string;
}

simulatePages('repayments page', async (world) => {
  const { pick, between, chance, tell, pass, firm, clock } = world;
  const { exchange } = firm.practice;
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const wishes: Wish[] = [];
  // The code isn't compared: account, direction and quantity are enough, because no two wishes in
  // the list share a quantity.
  const isOf = ({ kind, owner, qty }: Wish, { projectid, bsflag, instrqty }: TradeRow) =>
    Number(projectid) === owner.account && textIn(bsflag) === kinds[kind].bsflag && Number(instrqty) === qty;
  // Counts at the exchange, whatever the page believes, so a duplicate shows as 2.
  const found = (wish: Wish) => [...exchange.instrs.values()].filter((one) => isOf(wish, one as never)).length;
  /** What he has had no answer to may be in his lists by now. */
  const look = async () => {
    // Reads the page's own cache instead of the exchange: the user may know only what his page
    // could show him.
    const { tradeCacheStore } = await import('../../data/page/trade-data');
    const listed = [...tradeCacheStore.getInstr().values()];
    for (const one of wishes) if (listed.some((instr) => isOf(one, instr))) one.said = 'done';
  };
  const wish = async (): Promise<Wish> => {
    await look();
    const missing = wishes.filter(({ said }) => said !== 'done');
    // Often the latest open wish is tried again with its old quantity and an unchanged `meant`.
    // This is how an order with an unknown outcome could be sent twice.
    if (missing.length && chance(70)) return missing.at(-1)!;
    const owner = pick(owners);
    const kind = pick(Object.keys(kinds) as Wish['kind'][]);
    // The length is read before the push, so the first wish has quantity 11, the second 12, and so
    // on.
    wishes.push({ kind, owner, code: pick(owner.codes), qty: 11 + wishes.length, meant: 1, said: '' });
    return wishes.at(-1)!;
  };

  /** Up to the quantity. */
  const type = async (own: Hand, { kind, owner: { account, list }, code, qty }: Wish): Promise<boolean> => {
    if (!seen('.order-page')) await window.openMenu('单券指令');
    await own.click(named('[role=radiogroup] label', '信用合约'));
    await pass(300);
    await own.click(named('[role=radiogroup] label', list));
    await pass(between(300, 1500));
    // The list of counter contracts needs a credit account typed in and confirmed with Enter; for
    // 两融合约 that is left out.
    if (list === '柜台合约') {
      await fill(own, seen('[aria-label=信用账户]'), fundAccountOf({ projectid: account }));
      await pass(300);
      await own.press('Enter');
      await pass(500);
    }
    await own.click(named('button', kind));
    // Waits up to 20 times 500 ms, ten seconds, for the dialog with the contracts.
    for (let left = 20; left > 0 && !question(); left--) await pass(500);
    await pass(between(300, 3000));
    const { project } = exchange.accounts.get(account)!;
    const names = [project.fundname, project.projectname, ...(kind === '现券还券' ? [code] : [])];
    const rows = [...(question()?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
    // Names are compared as whole words of the row. The code is required only when securities are
    // given back; a cash loan is found by fund and project name alone.
    const row = rows.find((one) => names.every((name) => readable(one).split(' ').includes(name)));
    if (!row) tell(`no such row: ${readable(question())}`);
    if (row) await fill(own, row.querySelector('input'), String(qty));
    // False tells the caller that nothing was typed, so that it doesn't go on to send.
    return row !== undefined;
  };

  /** He presses, reads each question, and hears what becomes of it. */
  const send = async (wish: Wish): Promise<string> => {
    const { kind, qty } = wish;
    const { last } = kinds[kind];
    // Both are taken before the first press, so that earlier orders and earlier messages aren't
    // mistaken for the outcome of this attempt.
    const [before, heard] = [found(wish), told.length];
    // Minus infinity means that the last question hasn't been agreed to. It also makes the time
    // since then infinite, so the three seconds' pause below doesn't hold up the first questions.
    let pressedAt = Number.NEGATIVE_INFINITY;
    await hand.press('Enter');
    // `left` falls by 100 a round, and the time spent on reading questions isn't taken from it, so
    // the real wait can be longer than PATIENCE.
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      // The newest message about this kind counts, except those that only say it is under way
      // (正在).
      const text = told.slice(heard).findLast((one) => one.includes(`${kind}：`) && !one.includes(`${kind}：正在`));
      if (pressedAt > 0 && text) {
        const said = verdicts.find(([words]) => words.test(text))?.[1] ?? 'silent';
        const now = found(wish) - before;
        tell(`${said}: ${text}; there are ${now} more`);
        // 'done' needs at least one more order at the exchange, 'unsent' and 'refused' need none.
        // 'unknown' and 'silent' are compared with nothing here, as either state would fit them.
        if (said === 'done' && !now) faults.push(`${qty} was told as done, and isn't there: ${text}`);
        if (/unsent|refused/.test(said) && now) faults.push(`${qty} was told as ${said}, and is there: ${text}`);
        return said;
      }
      const asked = question();
      // More than three seconds after the start, with no question on screen and nothing agreed to,
      // the attempt ends as not sent.
      if (!asked && pressedAt < 0 && left < PATIENCE - 3000) return 'kept';
      // After the last agreement a dialog may still be on screen for a while; within three seconds
      // it isn't taken for a new question.
      if (!asked || clock.passed() - pressedAt < 3000) continue;
      await pass(between(600, 3000));
      // While he was reading, another question may have taken its place. He starts afresh, so that
      // he doesn't agree to something unread.
      if (question() !== asked) continue;
      const reads = textOf(asked);
      const isDoubtful = /可能/.test(readable(asked.querySelector('.doubt')));
      const canPress = [...asked.querySelectorAll('footer button')].some(
        (one) => !one.matches(':disabled') && !/取消|试算/.test(readable(one)),
      );
      // The trial calculation still runs and there is nothing to press yet, so he waits rather
      // than leaving.
      if (!canPress && /试算中/.test(reads)) continue;
      // He agrees only if his quantity stands there as a whole number (11 isn't found in 110). If
      // the question warns of a possible duplicate, the exchange must also have none yet, and even
      // then he agrees only sometimes.
      const isWanted =
        canPress && new RegExp(`\\b${qty}\\b`).test(reads) && (!isDoubtful || (!found(wish) && chance(30)));
      tell(`${isWanted ? 'agrees to' : 'leaves'} ${asked.getAttribute('aria-label')}: ${reads.slice(0, 500)}`);
      // The earlier order may still be on its way. If both arrive, there are 2, which `meant` now
      // allows.
      if (isWanted && isDoubtful) wish.meant++;
      if (isWanted && asked.getAttribute('aria-label') === last) pressedAt = clock.passed();
      await hand.press(isWanted ? 'Enter' : 'Escape');
      if (!isWanted) return 'kept';
    }
    faults.push(`nobody says what became of ${kind} ${qty}: ${readable(question())}`);
    return 'silent';
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(25)) {
      tell('orders wait at the firm');
      firm.practice.faults.add({ kind: 'stall', ms: between(10, 60) * 1000 });
    }
    if (chance(45))
      world.harm(calls, ['instr', 'asset'], { uid: 100001, accounts: owners.map(({ account }) => account) });
    // Runs before each step, as the previous one may have left a dialog open. What it returns
    // names something that refuses to close.
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    const isCareful = chance(55);
    if (isCareful || chance(65)) {
      const one = await wish();
      tell(`${isCareful ? 'wants' : 'in a hurry for'} ${JSON.stringify(one)}`);
      // Hasty presses can't be counted as intentions, so this wish is exempt from the final count,
      // even if it is later tried again with care.
      if (!isCareful) one.meant = Number.POSITIVE_INFINITY;
      // a machine that has just woken up takes no clicks
      const isTyped = await type(isCareful ? hand : quick, one).catch(
        ({ message }) => void tell(`gave up: ${message}`),
      );
      if (isTyped && isCareful) one.said = await send(one);
      // He presses on even when typing was given up. `said` stays as it was, and only `look` can
      // later find the order done.
      if (!isCareful) await pressOn(world, quick, 5);
    } else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 3000, 15_000]));
  }
  await world.recover(60_000);
  for (const owner of owners) {
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // This wish is typed but never sent, and isn't among `wishes`. It only shows that after the
    // recovery the contracts of each owner can still be opened and filled in.
    const isThere = await type(hand, { kind: '现券还券', owner, code: owner.codes[1]!, qty: 1, meant: 0, said: '' });
    if (!isThere) faults.push(`nobody can give back what ${owner.account} has borrowed`);
    await pass(3000);
  }
  faults.push(...window.faults());
  // Only too many is a fault here. Too few was judged in `send`, against what the user was told at
  // that time.
  for (const one of wishes)
    if (found(one) > one.meant)
      faults.push(`${one.kind} ${one.qty} is there ${found(one)} times, and was meant ${one.meant} times`);
  await window.close();
  return faults;
});
