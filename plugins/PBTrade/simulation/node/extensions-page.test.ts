/*
 * Asks on a user's page for extensions of contracts in two accounts, some lent by a lender and
 * some owed there, and returns the faults it has found. Each contract is a wish that counts how
 * often its user has meant it and keeps what he was told last. A step picks a wish, opens its
 * form, and then either reads and answers each question or presses on in a hurry. Verdicts are
 * compared at once with what lender and credit desk hold. After a time of recovery, no contract
 * may be extended more often than it was meant.
 */
import { PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { carelessHand, pressOn } from './careless.testing';
import { canAgree, choose, labelled, readQuestion, tickRows, titleOf } from './dialogs.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Contracts that shall end later: loans of money and shares in their list, and what the lender has lent on his page. Each is asked for
// once, unless its user says that he means it again, and what he is told of it is so.

const calls = [
  ...[PB_LBM.QUERY_BONDS_JIN_DEV_DOORDER, PB_LBM.SECURITIESLENDING_CONTRACT_EXTEND],
  ...[PB_LBM.QUERY_BONDS_JIN_DEV_DOORDER, PB_LBM.SECURITIESLENDING_CONTRACT_EXTEND],
  ...[PB_LBM.QUERY_BONDS_JIN_DEV_RIGHT, PB_LBM.REFCASHCOMPACT_EXTEND_RATE],
];
/** The lender answers within two minutes, or not at all. */
const PATIENCE = 300_000;
/** Where their contracts are listed. */
const lists = { 1010: '两融合约', 1022: '柜台合约' };
const ACCOUNTS = [1010, 1022] as const;
/**
 * The first that fits wins, so a single unknown row outweighs failures, and a failure outweighs
 * successes. A count must begin with 1 to 9: "1 条成功, 0 条失败" is done, as the 0 doesn't count as a
 * failure.
 */
const verdicts = [
  [/[1-9]\d* ?条结果未知/, 'unknown'],
  [/[1-9]\d* ?条失败/, 'refused'],
  [/[1-9]\d* ?条成功/, 'done'],
] as const;

interface Wish {
  readonly isLent: boolean;
  readonly account: keyof typeof lists;
  /** As its list has it. */
  readonly number: string;
  /** So many times he has said that he means it. */
  meant: number;
  /**
   * Empty until he has been answered once, then the latest verdict: done, refused, unknown, kept
   * or silent. It decides whether the next try is a new wish.
   */
  said: string;
}

simulatePages('extensions page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { credit, lender } = firm.practice.exchange;
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const wishes = ACCOUNTS.flatMap((account): Wish[] => {
    const lent = credit.loans.of(account, 20270104).map(({ compactId }) => ({ isLent: true, number: compactId }));
    const own = [...credit.contracts.values()].filter(({ projectid }) => projectid === account);
    const owed = own.map((one) => ({ isLent: false, number: String(one['contract_sno']) }));
    return [...lent, ...owed].map((one) => ({ ...one, account, meant: 0, said: '' }));
  });
  // For a loan each extension at the lender counts, so doubles show. For the others it counts
  // contracts marked as extended, so a second extension of the same one doesn't raise it.
  const found = ({ isLent, account, number }: Wish) =>
    isLent
      ? [...lender.extensions.values()].filter(({ loan }) => loan.compactId === number).length
      : [...credit.contracts.values()].filter(
          (one) => one.projectid === account && one['contract_sno'] === number && credit.extended.has(one.kid),
        ).length;

  /** Up to the form. */
  const open = async (own: Hand, { isLent, account, number }: Wish): Promise<boolean> => {
    // Changes the page only if it shows the other kind. The button for loans lies behind the
    // credit contracts, so that label is clicked first, with time for each view to appear.
    if (isLent !== (seen('.securitiesLending') !== undefined)) {
      await window.openMenu('单券指令');
      if (isLent) {
        await own.click(named('[role=radiogroup] label', '信用合约'));
        await pass(500);
        await own.click(named('button', '专项融券'));
        await pass(2000);
      } else await own.click(named('button', '返回下单 Esc'));
      await pass(1000);
    }
    await own.click(named('[role=radiogroup] label', isLent ? '合约明细' : '信用合约'));
    await pass(500);
    if (!isLent) await own.click(named('[role=radiogroup] label', lists[account]));
    if (!isLent && account === 1022) {
      await pass(300);
      await choose(world, own, labelled(document.body, '信用账户'), fundAccountOf({ projectid: account }));
    }
    await pass(between(500, 2000));
    const shown = [...document.querySelectorAll<HTMLElement>('.list-tab')].filter(isSeen);
    const list = shown.findLast((one) => readable(one).includes('合约编号'));
    // The spaces around the number keep 12 from being found in 112 or 123.
    const isThere = await tickRows(own, list, [isLent ? ` ${number} ` : `-03 ${number} `]);
    await pass(600);
    await own.click(named('button', isLent ? '批量券源展期 ( 1 )' : '展期'));
    return isThere;
  };

  /** He reads each question, and hears what becomes of it. */
  const answer = async (wish: Wish): Promise<string> => {
    const { isLent, number } = wish;
    const [before, heard] = [found(wish), told.length];
    // Only loans need a term, so for the others it counts as set from the start.
    let [isSet, isPressed] = [!isLent, false];
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      if (!question()) {
        // With no question open for over five seconds and nothing agreed to, nothing was sent.
        // Once he has agreed, silence only means waiting, up to the end of his patience.
        if (!isPressed && left < PATIENCE - 5000) return tell(`kept: ${told.slice(heard)}`) ?? 'kept';
        continue;
      }
      const asked = await readQuestion(world);
      const text = readable(asked);
      const isBusy = asked?.querySelector('footer [aria-busy=true]') || /处理中|查询中|加载中/.test(text);
      if (!asked || isBusy) continue;
      // A result is known by its title or its buttons, not by its text, since a question may speak
      // of earlier results too.
      if (/结果|导出/.test(`${titleOf(asked)} ${readable(asked.querySelector('footer'))}`)) {
        const said = verdicts.find(([words]) => words.test(text))?.[1] ?? 'silent';
        const now = found(wish) - before;
        tell(`${said}: ${text}; there are ${now} more`);
        if (said === 'done' && !now) faults.push(`${number} was told as done, and isn't: ${text}`);
        if (said === 'refused' && now) faults.push(`${number} was told as refused, and is done: ${text}`);
        // The lender's newest extension has to be the one just made, and its days must stand in
        // the result, after the rate: 30 days are looked for as "% 30 ".
        const last = isLent && said === 'done' ? [...lender.extensions.values()].at(-1) : undefined;
        if (last && !text.includes(`% ${last.days} `)) faults.push(`${number} goes on for ${last.days} days: ${text}`);
        if (said === 'silent') break;
        return said;
      }
      const isDoubtful = /此前的展期申请结果未知/.test(text);
      const field = labelled(asked, '展期期限');
      if (!isSet && field) {
        await fill(hand, field, String(between(20, 60)));
        // it sets all rows
        await hand.press('Enter');
        // The question is read anew at the next turn, so that he agrees to it with the term in it.
        isSet = true;
        continue;
      }
      // If an earlier request is in doubt, he agrees only when none has arrived, and then half the
      // time. Agreeing raises meant, since both requests may be carried out in the end.
      const isMeant = canAgree(asked) && (!isDoubtful || (!found(wish) && chance(50)));
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${text.slice(0, 300)}`);
      if (isMeant && isDoubtful) wish.meant++;
      await hand.press(isMeant ? 'Enter' : 'Escape');
      if (!isMeant) return 'kept';
      isPressed ||= field !== undefined;
    }
    faults.push(`nobody says what became of ${number}: ${readable(question())}`);
    return 'silent';
  };

  for (let step = between(4, 12); step > 0; step--) {
    // One of six entries is drawn, and two calls stand there twice, so each of these is lost twice
    // as often as either of the others.
    if (chance(25)) firm.practice.faults.add({ kind: 'lose', funcid: pick(calls) });
    if (chance(40)) world.harm(calls, ['credit.contract'], { uid: 100001, accounts: ACCOUNTS });
    // the lender takes up to two minutes, and his question stays open as long
    for (let left = 150; left > 0 && question()?.querySelector('footer [aria-busy=true]'); left--) await pass(1000);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    const unknown = wishes.filter(({ said }) => /unknown|kept/.test(said));
    // Wishes without a clear end are taken up again more often than chance would, as asking a
    // second time is where doubles arise.
    const one = unknown.length && chance(60) ? pick(unknown) : pick(wishes);
    const isCareful = chance(60);
    if (isCareful || chance(60)) {
      tell(`${isCareful ? 'wants' : 'in a hurry for'} ${JSON.stringify(one)}`);
      // A careful try adds one, but not after an unknown outcome: there only his answer to the
      // doubtful question does. In a hurry nobody counts the presses, so the number becomes
      // infinite and this contract can no longer fail the last check.
      one.meant = isCareful ? one.meant + (/unknown/.test(one.said) ? 0 : 1) : Number.POSITIVE_INFINITY;
      // a machine that has just woken takes no clicks
      const isOpen = await open(isCareful ? hand : quick, one).catch(({ message }) => void tell(`gave up: ${message}`));
      if (isOpen && isCareful) one.said = await answer(one);
      if (!isCareful) await pressOn(world, quick, 6);
    } else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 3000, 15_000]));
  }
  // Requests still on their way get time to arrive before the final count, or a late double would
  // be missed.
  await world.recover(3 * 60_000);
  faults.push(...window.faults());
  for (const one of wishes)
    if (found(one) > one.meant)
      faults.push(`${one.number} is extended ${found(one)} times, and was meant ${one.meant} times`);
  await window.close();
  return faults;
});
