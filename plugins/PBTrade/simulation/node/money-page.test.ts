/*
 * Works the money page through a simulated window for 5 to 15 random steps and returns the faults
 * it gathers. A careful turn takes a wish, types it into the form and sends it, and the verdict
 * read from the page is kept in the wish, where it decides whether the wish may be taken up again.
 * A hurried turn types with the careless hand and judges nothing at once. Since no two wishes
 * share an amount, the number of moves the practice firm holds for an amount tells how often that
 * wish was carried out. That number is checked after each reading, and once more for all wishes
 * after recovery.
 */
import { PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { BANK_PASSWORD } from '../../../../practice/common/exchange/money-desk';
import { carelessHand, pressOn } from './careless.testing';
import { textOf } from './eye.testing';
import { fieldIn, fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Money from banks and back, and between the counters of an account, on the pages of its menu. Each amount is known by itself: it moves
// once unless its user says that he means it again, and what he is told of it is so.

const calls = [
  PB_LBM.FUND_TRANSFER_ACCOUNTS,
  PB_LBM.FUND_TRANSFER,
  PB_LBM.FUND_TRANSFER_ACCOUNTS,
  PB_LBM.FUND_TRANSFER,
];
const FUND_PASSWORD = '654321';
const PATIENCE = 150_000;
const ACCOUNTS = [1001, 1002, 1008, 1013];
const atBanks = { tab: '银证转账', amount: '转账金额', accounts: ACCOUNTS };
/** Others have one counter. */
const atCounters = { tab: '资金划拨', amount: '划转金额', accounts: [1002, 1008], secret: '交易密码' };
const ways = {
  银行转证券: { ...atBanks, secret: '银行密码' },
  证券转银行: { ...atBanks, secret: '资金密码' },
  资金划入: atCounters,
  资金划出: atCounters,
};
/**
 * The first pattern that matches wins, so a text with both 未发送 and 超时 counts as unsent, not
 * unknown. A text that matches none of them is taken by send as refused.
 */
const verdicts = [
  [/未再次提交|未发送/, 'unsent'],
  [/超时/, 'unknown'],
  [/成功/, 'done'],
] as const;

interface Wish {
  readonly way: keyof typeof ways;
  readonly account: number;
  readonly amount: number;
  /** So many times he has said that he means it. */
  meant: number;
  /**
   * Verdict of the last careful sending, empty until there is one. Anything but 'done' leaves the
   * wish open to being taken up again.
   */
  said: string;
}

simulatePages('money page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const window = await openWindow(world);
  const { hand } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const wishes: Wish[] = [];
  // The sign is dropped, so money that goes out counts under the same amount as money that comes
  // in.
  const moved = ({ amount }: Wish) => firm.practice.money.moves.filter((one) => Math.abs(one.amount) === amount).length;
  const panel = () => seen('.money-panel');

  const choose = async (own: Hand, caption: string, text: string) => {
    await fill(own, fieldIn(panel(), caption), text);
    await pass(between(50, 300));
    await own.press('Enter');
  };
  // Fills the form from the top, with pauses between. It resolves to true so that the caller can
  // tell a finished form from one given up, where its catch gives false.
  const type = async (own: Hand, { way, account, amount }: Wish) => {
    const form = ways[way];
    await window.openMenu('账户管理');
    await own.click(named('[role=tab]', form.tab));
    await pass(between(500, 2000));
    await own.click(named('.money-panel label, [role=tab]', way));
    await pass(300);
    // Only 银行转证券 starts from the bank account. The other ways start from the product account, and
    // 证券转银行 needs the bank account as well, further down.
    if (way === '银行转证券') await choose(own, '银行账户', `衡江银行/${account}`);
    else await choose(own, '产品账户', fundAccountOf({ projectid: account }));
    await pass(between(0, 2000));
    if (way === '证券转银行') await choose(own, '银行账户', `衡江银行/${account}`);
    await fill(own, fieldIn(panel(), form.amount), String(amount));
    await fill(own, fieldIn(panel(), form.secret), way === '银行转证券' ? BANK_PASSWORD : FUND_PASSWORD);
    return true;
  };
  // In 60% of the cases the latest wish not yet done is repeated with the same amount, which is
  // what could make money move twice. A new one gets 1000 plus the number of wishes before it:
  // 1000, then 1001, then 1002.
  const wish = (): Wish => {
    const again = wishes.filter(({ said }) => said !== 'done');
    if (again.length && chance(60)) return again.at(-1)!;
    const way = pick(Object.keys(ways) as Wish['way'][]);
    wishes.push({ way, account: pick(ways[way].accounts), meant: 1, amount: 1000 + wishes.length, said: '' });
    return wishes.at(-1)!;
  };

  /** He presses, and reads what becomes of it. */
  const send = async (wish: Wish): Promise<string> => {
    const form = textOf(panel()!);
    tell(`reads ${form}`);
    // The form is read back before Enter, because a slip in typing would send another account or
    // amount and spoil the count by amount. Such a form stays unsent.
    const isWanted = form.includes(fundAccountOf({ projectid: wish.account })) && form.includes(String(wish.amount));
    if (question() || !isWanted) return 'kept';
    // Taken before the first Enter, since a repeated wish may have moved earlier. With 1 before
    // and 2 afterwards, this sending accounts for 1.
    const before = moved(wish);
    await hand.press('Enter');
    // Only the polls of 100 ms use up the patience; the time spent thinking over a question comes
    // on top.
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      if (asked && /确定再次提交/.test(readable(asked))) {
        await pass(between(600, 5000));
        // He agrees to a repetition only while nothing has moved. Each consent raises meant by
        // one, so after one consent two moves are allowed: the first request may still arrive.
        const isMeant = !moved(wish) && chance(50);
        tell(`${isMeant ? 'agrees to' : 'leaves'} ${readable(asked)}`);
        if (isMeant) wish.meant++;
        await hand.press(isMeant ? 'Enter' : 'Escape');
        if (!isMeant) return 'kept';
        continue;
      }
      // While the panel says that a transfer is under way, its tip is not taken for an answer. A
      // question's text goes before the tip.
      const isBusy = /(转账|划转)中/.test(readable(panel()));
      const told = readable(asked) || (isBusy ? '' : readable(panel()?.querySelector('.money-tip')));
      if (!told) continue;
      const said = verdicts.find(([words]) => words.test(told))?.[1] ?? 'refused';
      const now = moved(wish) - before;
      tell(`${said}: ${told}; moved ${now} times`);
      // Done calls for exactly one new move, unsent and refused for none. An unknown end is not
      // judged here and is left to the count after recovery.
      if (said === 'done' && now !== 1) faults.push(`${wish.amount} was told as done, and moved ${now} times`);
      if (/unsent|refused/.test(said) && now) faults.push(`${wish.amount} was told as ${said}, and moved: ${told}`);
      return said;
    }
    faults.push(`nobody says what became of ${wish.amount}`);
    return 'silent';
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(25)) firm.practice.faults.add({ kind: 'lose', funcid: pick(calls) });
    if (chance(50)) world.harm(calls, ['asset'], { uid: 100001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (chance(60)) {
      // When typing is given up, nothing is sent and the wish keeps its former verdict.
      const one = wish();
      // a machine that has just woken up takes no clicks
      const isTyped = await type(hand, one).catch(({ message }) => tell(`gave up: ${message}`) ?? false);
      if (isTyped) one.said = await send(one);
    } else if (chance(70)) {
      const one = wish();
      // Nobody reads the questions that the hurried hand agrees to, so its moves can't be bounded.
      // The limit is lifted before typing begins and stays lifted if the wish is later sent with
      // care.
      one.meant = Number.POSITIVE_INFINITY;
      await type(quick, one)
        .then(async () => {
          await pressOn(world, quick, 3);
        })
        .catch(({ message }) => tell(`gave up: ${message}`));
    } else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  await world.recover(60_000);
  faults.push(...window.faults());
  // Too many moves are a fault here, too few are not: a wish may have been given up, refused or
  // lost.
  for (const one of wishes)
    if (moved(one) > one.meant)
      faults.push(`${one.amount} moved ${moved(one)} times, and was meant ${one.meant} times`);
  await window.close();
  return faults;
});
