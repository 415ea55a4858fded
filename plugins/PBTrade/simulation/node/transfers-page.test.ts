/*
 * Works the transfer form in a simulated browser, now with care and now in a hurry, while calls
 * fail and orders stall. A wish is typed by type, sent by send, and judged by comparing the words
 * on the page with the count at the exchange before and after. Quantities tie all of this
 * together: isOf recognises a transfer by direction and quantity, so no two wishes may share one.
 * After the random steps a last transfer is left waiting, its shares are taken away, and the user
 * must still hear of the refusal. At the end no careful wish may have moved more often than it was
 * meant.
 */
import { bsFlagConst, PB_LBM, type TradeRow, textOf as textIn } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { choose, labelled, readQuestion } from './dialogs.testing';
import { textOf } from './eye.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Collateral moves between the two accounts of a client, and back. Each quantity is known by itself: it moves once, unless its user says
// that he means it again, and what he is told of it is so.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI];
/**
 * Milliseconds of simulated time. send looks every 100, which makes 1500 looks before it complains
 * of silence.
 */
const PATIENCE = 150_000;
/** The account for shares comes first. */
const pairs = [
  [1009, 1010],
  [1021, 1022],
] as const;
const CODES = ['600000', '600010', '600020'];
/** Moved once, at the end. */
const LAST = '600030';
const { DBPHR, DBPHC } = bsFlagConst;
/**
 * The first match wins, so the order counts: a text with both 未知 and 成功 is unknown, not done. The
 * last pattern takes any other text as a refusal, so new wording for a success has to be added
 * above it.
 */
const verdicts = [
  [/本次未下达|未发送/, 'unsent'],
  [/没有应答|未知|未收到/, 'unknown'],
  [/划转指令已下达|成功/, 'done'],
  [/./, 'refused'],
] as const;

/**
 * The quantity is the identity of a wish. It starts at 101 and grows by one, so the third wish is
 * for 103.
 */
interface Wish {
  readonly pair: (typeof pairs)[number];
  readonly isInto: boolean;
  readonly code: string;
  readonly qty: number;
  /** So many times he has said that he means it. */
  meant: number;
  /**
   * The last verdict, empty until he has heard something. Anything but done leaves the wish open
   * to be tried again.
   */
  said: string;
}

simulatePages('transfers page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  // All four accounts hold each stock, so that a transfer can go either way.
  for (const id of pairs.flat())
    for (const stkcode of [...CODES, LAST])
      exchange.accounts.get(id)!.hold(exchange.security({ market: '1', stkcode }), 50_000);
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const wishes: Wish[] = [];
  // Account and stock aren't compared. That is enough as long as quantities stay unique, and the
  // last transfer uses 99, which is below all the others.
  const isOf = ({ isInto, qty }: Wish, { bsflag, instrqty }: TradeRow) =>
    textIn(bsflag) === (isInto ? DBPHR : DBPHC) && Number(instrqty) === qty;
  const found = (wish: Wish) => [...exchange.instrs.values()].filter((one) => isOf(wish, one as never)).length;
  /** What he has had no answer to may be in his lists by now. */
  const isListed = async (wish: Wish) => {
    const { tradeCacheStore } = await import('../../data/page/trade-data');
    return [...tradeCacheStore.getInstr().values()].some((instr) => isOf(wish, instr));
  };
  // First brings the verdicts up to date from the list, since an unanswered transfer may have
  // arrived. Then he often returns to the latest open wish, which is what puts repeated sending to
  // the test; otherwise he makes a new one.
  const wish = async (): Promise<Wish> => {
    for (const one of wishes) if (await isListed(one)) one.said = 'done';
    const missing = wishes.filter(({ said }) => said !== 'done');
    if (missing.length && chance(60)) return missing.at(-1)!;
    const qty = 101 + wishes.length;
    wishes.push({ pair: pick(pairs), isInto: chance(50), code: pick(CODES), qty, meant: 1, said: '' });
    return wishes.at(-1)!;
  };
  // Undefined when no form is visible. It is looked up anew on each call because the form may
  // close or be drawn again between two steps.
  const panel = () => [...document.querySelectorAll<HTMLElement>('.credit-transfer-popup')].find(isSeen);

  const type = async (own: Hand, { pair: [general], isInto, code, qty }: Wish): Promise<void> => {
    // A form that is still open is used as it stands, with whatever was typed before.
    if (!panel()) {
      await window.openMenu('单券指令');
      await own.click(named('[role=tab]', '担保品买卖'));
      await pass(300);
      await own.click(named('button', '担保品划转'));
      await pass(between(300, 1000));
    }
    const { fundname, projectname } = exchange.accounts.get(general)!.project;
    const account = labelled(panel(), '普通账户');
    // Choosing is skipped if the account is right already.
    if (account?.value !== `${fundname}/${projectname}`) await choose(world, own, account, fundname);
    // The button shows the direction that is set, and a click turns it round. So it is clicked
    // when it shows the unwanted one: for a move into collateral that is 划出.
    if (named('button', isInto ? '划出 ⇄' : '划入 ⇄', panel()))
      await own.click(named('button', isInto ? '划出 ⇄' : '划入 ⇄', panel()));
    await pass(between(50, 300));
    await fill(own, labelled(panel(), `划转数量 ${code}`), String(qty));
  };

  /** What stands below the lists, and how that is meant. */
  const hear = (text = '') => ({ text, said: text && verdicts.find(([words]) => words.test(text))![1] });
  // A status about an earlier transfer is cut away, which leaves an empty text and so no verdict
  // for this one.
  const read = () => hear(readable(panel()?.querySelector('[role=status]')).replace(/^此前的.*/, ''));
  /** He presses, reads each question, and hears what becomes of it. */
  const send = async (wish: Wish): Promise<string> => {
    const { qty } = wish;
    const typed = textOf(panel()!);
    const { fundname } = exchange.accounts.get(wish.pair[0])!.project;
    const isWanted = [`${fundname}/`, wish.isInto ? '划入 ⇄' : '划出 ⇄'].every((one) => typed.includes(one));
    // Enter would send whatever the form holds, so account, direction and quantity are read back
    // first. The word boundaries keep 101 from being found inside 1010. The result kept means that
    // nothing new was learnt and the wish stays open.
    if (question() !== panel() || !isWanted || !new RegExp(`\\b${qty}\\b`).test(typed)) return 'kept';
    // If he has heard something before and the transfer is in his list by now, he doesn't press
    // again.
    if (wish.said && (await isListed(wish))) return 'done';
    // All three are taken before the key goes down. They separate what this press brings from the
    // instructions, the status text and the messages that were there already.
    const [before, stood, heard] = [found(wish), read().text, told.length];
    await hand.press('Enter');
    // Sometimes he closes the form early. The answer then has to reach him as a message, which the
    // loop below looks for.
    if (chance(20)) {
      await pass(pick([50, 500, 3000]));
      if (question() === panel() && !read().said) {
        tell('closes it before he is told');
        await hand.press('Escape');
      }
    }
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      // Another dialog lies above the form and waits for him.
      if (question() && question() !== panel()) {
        const asked = await readQuestion(world);
        if (!asked) continue;
        // He agrees to send again only while the exchange has nothing of this wish.
        const isMeant = /确定继续划转/.test(readable(asked)) && !found(wish) && chance(50);
        tell(`${isMeant ? 'agrees to' : 'leaves'} ${readable(asked)}`);
        // His consent raises the number of moves that the final check allows.
        if (isMeant) wish.meant++;
        await hand.press(isMeant ? 'Enter' : 'Escape');
        if (!isMeant) return 'kept';
        continue;
      }
      // With the form open its status counts. Once it is closed, the latest message since the
      // press does, except one saying that the transfer is still under way.
      const { text, said } = panel() ? read() : hear(told.slice(heard).findLast((one) => /划转：(?!正在)/.test(one)));
      // two presses at once are one
      const isKept = panel() && !said && !panel()!.querySelector('footer [aria-busy=true]');
      // After three seconds with an open form, no verdict and no busy button, the press has come
      // to nothing.
      if (isKept && left < PATIENCE - 3000) return 'kept';
      // what he was told before stands there until it goes out
      if (!said || (text === stood && left > PATIENCE - 3000)) continue;
      const now = found(wish) - before;
      tell(`${said}: ${text}; there are ${now} more`);
      // A verdict of unknown is not checked here, for either result agrees with it.
      if (said === 'done' && !now) faults.push(`${qty} was told as done, and isn't there: ${text}`);
      if (/unsent|refused/.test(said) && now) faults.push(`${qty} was told as ${said}, and is there: ${text}`);
      return said;
    }
    faults.push(`nobody says what became of ${qty}: ${readable(question())}`);
    return 'silent';
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(25)) {
      tell('orders wait at the firm');
      firm.practice.faults.add({ kind: 'stall', ms: between(10, 60) * 1000 });
    }
    if (chance(45)) world.harm(calls, ['instr', 'stkhold'], { uid: 100001, accounts: pairs.flat() });
    if (chance(50)) {
      const stays = await tidyUp(world, hand);
      if (stays) faults.push(`it can't be closed: ${stays}`);
    }
    const isCareful = chance(55);
    if (isCareful || chance(75)) {
      const one = await wish();
      tell(`${isCareful ? 'wants' : 'in a hurry for'} ${JSON.stringify(one)}`);
      // In a hurry he may press any number of times, and no count exceeds infinity, so the final
      // check lets these wishes pass.
      if (!isCareful) one.meant = Number.POSITIVE_INFINITY;
      // a machine that has just woken up takes no clicks
      const isTyped = await type(isCareful ? hand : quick, one).then(
        () => true,
        ({ message }) => tell(`gave up: ${message}`) ?? false,
      );
      // A wish typed in a hurry gets no verdict here; wish() finds it in the list later if it has
      // gone out.
      if (isTyped && isCareful) one.said = await send(one);
      if (!isCareful) await pressOn(world, quick, 5);
    } else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 3000, 15_000]));
  }
  await world.recover(60_000);
  faults.push(...(await window.stale(pairs.flat())));
  // nobody knows what becomes of one when he leaves the form, and it comes to nothing
  await tidyUp(world, hand);
  // This quantity and this stock are used by no earlier wish, so nothing before can be mistaken
  // for it.
  const last = { pair: pairs[0], isInto: true, code: LAST, qty: 99, meant: 1, said: '' };
  await type(hand, last);
  await pass(1000);
  // No duration is given; the stall lasts until dispose is called below.
  const stalling = firm.practice.faults.add({ kind: 'stall' });
  await hand.press('Enter');
  for (let left = PATIENCE; left > 0 && read().said !== 'unknown'; left -= 1000) await pass(1000);
  const isAwaited = read().said === 'unknown';
  // With the form gone, the refusal can reach him through a message alone.
  await hand.press('Escape');
  // The shares go while the order is still held up, so it meets an empty holding when it is let
  // through.
  exchange.accounts.get(last.pair[0])!.hold(exchange.security({ market: '1', stkcode: last.code }), 0);
  // Counted before the stall ends, so that a refusal told earlier can't satisfy the check.
  const heard = told.length;
  stalling.dispose();
  await pass(15_000);
  // Both halves are needed: he must have read that the result is unknown, and later that it was
  // refused.
  if (!isAwaited || !told.slice(heard).some((one) => /划转：被拒/.test(one)))
    faults.push(`nobody says that ${last.qty} was refused: ${told.slice(heard)}`);
  faults.push(...window.faults());
  // This is an upper limit. A wish that never moved is no fault, since he may have given it up.
  for (const one of wishes)
    if (found(one) > one.meant) faults.push(`${one.qty} moved ${found(one)} times, and was meant ${one.meant} times`);
  await window.close();
  return faults;
});
