/*
 * Plays random sessions of one user at the lending page and gathers whatever contradicts the
 * lender's books. A step may lose or harm calls, and then takes a wish through `type` and `send`
 * with a careful hand, through `type` and hasty presses, or loads the window anew. `found` counts
 * the demands that the lender holds. It is compared with what the page told after a careful press
 * and, once everything has settled, with how often the user meant each wish.
 */
import { PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { accountRight } from '../../../../practice/node/account-right.testing';
import { carelessHand, pressOn } from './careless.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Securities are borrowed on their page: asked for in the form, or taken from the sources on offer. Each quantity is asked for once,
// unless its user says that he means it again, and what he is told of it is so.

const { SECURITIESLENDING_DEMANDPOST: POST, SECURITIESLENDING_DEMANDGET: GET } = PB_LBM;
const calls = [POST, POST, POST, GET];
/**
 * Runs down by 100 with each `pass(100)`, which makes 2000 turns, longer than the two minutes that
 * the lender may take.
 */
const PATIENCE = 200_000;
const ACCOUNTS = [1003, 1010, 1015];
const CODES = ['000040', '000010', '000020'];
/**
 * The first match wins, so the order counts: a text with both 超时 and 成功 is unknown, not done. The
 * last pattern takes whatever is left, which is why `send` may rely on a hit.
 */
const verdicts = [
  [/超时|未收到|没有应答|未知|无法识别/, 'unknown'],
  [/成功/, 'done'],
  [/./, 'refused'],
] as const;

/**
 * A wish is known by its quantity, which no other wish has, so a demand at the lender can be
 * traced back to it.
 */
interface Wish {
  readonly account: number;
  readonly code: string;
  readonly qty: number;
  /** From the sources. */
  readonly isOffered: boolean;
  /** So many times he has said that he means it. */
  meant: number;
  /**
   * Empty until a careful press has had its result. Anything but 'done' leaves the wish open to be
   * tried again.
   */
  said: string;
}

simulatePages('lending page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { lender } = firm.practice.exchange;
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const wishes: Wish[] = [];
  // The account isn't compared; the quantity is enough to tell the wishes apart.
  const found = ({ code, qty }: Wish) =>
    [...lender.demands.values()].filter((one) => one.security.code === code && one.qty === qty).length;
  const wish = (): Wish => {
    const missing = wishes.filter(({ said }) => said !== 'done');
    // In 60 of 100 cases he returns to the latest wish that wasn't told as done, which is how
    // repeats come about.
    if (missing.length && chance(60)) return missing.at(-1)!;
    // 1100 for the first wish, 1200 for the second: the length is read before the push, so no
    // quantity comes twice.
    const qty = 1100 + 100 * wishes.length;
    wishes.push({ account: pick(ACCOUNTS), code: pick(CODES), qty, isOffered: chance(50), meant: 1, said: '' });
    return wishes.at(-1)!;
  };

  const choose = async (own: Hand, place: Element | undefined, account: number) => {
    await fill(own, place?.querySelector('[aria-label=产品账户]'), fundAccountOf({ projectid: account }));
    await pass(300);
    await own.press('Enter');
  };
  const open = async (own: Hand) => {
    if (seen('.securitiesLending')) return;
    await window.openMenu('单券指令');
    await own.click(named('[role=radiogroup] label', '信用合约'));
    await pass(500);
    await own.click(named('button', '专项融券'));
    await pass(3000);
  };
  /** Up to the quantity. */
  const type = async (own: Hand, { account, code, qty, isOffered }: Wish): Promise<void> => {
    await open(own);
    const place = seen(isOffered ? '.lending-supply' : '.lending-form');
    await choose(own, place, account);
    const field = (name: string) => place?.querySelector(`[data-field=${name}] input`);
    if (!isOffered) {
      await fill(own, field('stock'), code);
      await pass(500);
      await own.press('Enter');
      await pass(between(500, 3000));
      const term = place?.querySelector<HTMLInputElement>('[aria-label="借入期限 7天"]');
      // A click on a term that is ticked already would clear it.
      if (!term?.checked) await own.click(term);
      await fill(own, field('demandNum'), String(qty));
      return;
    }
    // This and the two helpers below look at the grid anew at each call, since the clicks change
    // its rows.
    const rows = () => [...(place?.querySelectorAll<HTMLElement>('.GridRow') ?? [])].filter(isSeen);
    const ofCode = () => rows().filter((row) => readable(row).split(' ').includes(code));
    await pass(2000);
    // Words are compared whole, so '7' isn't found in '17'.
    const week = () => ofCode().find((row) => readable(row).split(' ').includes('7'));
    if (!week()) {
      await own.click(ofCode()[0]);
      await own.press('ArrowRight');
      await pass(500);
    }
    // Rows ticked earlier are cleared, or the quantity typed below could land in the field of
    // another one.
    for (const row of rows())
      if (row.matches('.checked') && row !== week()) await own.click(row.querySelector('.check_box'));
    if (!week()?.matches('.checked')) await own.click(week()?.querySelector('.check_box'));
    await own.click([...place!.querySelectorAll('button')].find((one) => readable(one).startsWith('券源融入')));
    await pass(1500);
    await fill(own, question()?.querySelector('[aria-label$=借入数量]'), String(qty));
  };

  /** He presses, reads each question, and hears what becomes of it. */
  const send = async (wish: Wish): Promise<string> => {
    // Both are noted before the press, so that older demands and messages aren't taken for its
    // result.
    const [before, heard] = [found(wish), told.length];
    tell(`presses at ${readable(question() ?? seen('.lending-form'))}`);
    await hand.press('Enter');
    // the first one ends what is typed into a list
    if (wish.isOffered) {
      await pass(between(600, 2000));
      await hand.press('Enter');
    }
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      // The latest message counts, and one that only says that it is still waiting is no answer.
      const text = told.slice(heard).findLast((one) => /券源(申请|融入)/.test(one) && !/正在等待/.test(one));
      if (text) {
        const said = verdicts.find(([words]) => words.test(text))![1];
        const now = found(wish) - before;
        tell(`${said}: ${text}; there are ${now} more`);
        // Only 'done' and 'refused' can be contradicted; an unknown outcome agrees with a demand
        // as well as with none.
        if (said === 'done' && !now) faults.push(`${wish.qty} was told as done, and isn't there: ${text}`);
        if (said === 'refused' && now) faults.push(`${wish.qty} was told as refused, and is there: ${text}`);
        return said;
      }
      const asked = question();
      const fault = readable(seen(asked ? '.lending-message.fault' : '.lending-form .tm-form-message'));
      // A message from before the press gets time to go: at 100 a turn, this first holds on the
      // twelfth turn, with 198,900 left.
      if (fault && left < PATIENCE - 1000) return tell(`kept: ${fault}`) ?? 'kept';
      const isBusy = seen('.lending-form [aria-busy=true]') !== undefined;
      // what was missing at his press has come since
      if (!asked && !wish.isOffered && !isBusy && left < PATIENCE - 5000) return 'kept';
      if (!asked) continue;
      // The popup of the sources is a question too, known by its field for the quantity. The keys
      // below are meant for confirmations and would send or close it.
      if (!/确定|确认|继续/.test(readable(asked)) || asked.querySelector('[aria-label$=借入数量]')) continue;
      await pass(between(600, 5000));
      // The question may have gone or changed while he was reading, and his answer is only for the
      // one he read.
      if (question() !== asked) continue;
      // He agrees only while the lender has nothing of this wish. If the first request turns up
      // late after that, two demands stand against a `meant` of two, which is no fault.
      const isMeant = !found(wish) && chance(30);
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${readable(asked)}`);
      if (isMeant) wish.meant++;
      await hand.press(isMeant ? 'Enter' : 'Escape');
      if (!isMeant) return 'kept';
    }
    // Silence is a fault of its own. The wish stays open, since 'silent' isn't 'done'.
    faults.push(`nobody says what became of ${wish.qty}: ${readable(question() ?? seen('.lending-form'))}`);
    return 'silent';
  };

  // one of his accounts comes back while the page is open
  const right = accountRight(firm.practice, 100001, ACCOUNTS[1]!);
  // Taken away before the lending page is opened and given back after it, so the page has to learn
  // of this account later.
  right.take();
  await pass(5000);
  await open(hand);
  right.give();
  for (let step = between(4, 12); step > 0; step--) {
    if (chance(25)) firm.practice.faults.add({ kind: 'lose', funcid: POST });
    if (chance(50)) world.harm(calls, [], { uid: 100001, accounts: ACCOUNTS });
    // the lender takes up to two minutes, and his question stays open as long
    for (let left = 150; left > 0 && question()?.querySelector('footer [aria-busy=true]'); left--) await pass(1000);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    const isCareful = chance(60);
    // Of 100 steps about 60 are careful, 24 are hasty and 16 load the page anew.
    if (isCareful || chance(60)) {
      const one = wish();
      tell(`${isCareful ? 'wants' : 'in a hurry for'} ${JSON.stringify(one)}`);
      // Nobody counts what his hasty presses confirm, so from now on no number of demands is too
      // many for this wish.
      if (!isCareful) one.meant = Number.POSITIVE_INFINITY;
      const isTyped = await type(isCareful ? hand : quick, one).then(
        () => true,
        ({ message }) => tell(`gave up: ${message}`) ?? false,
      );
      if (isTyped && isCareful) one.said = await send(one);
      if (!isCareful) await pressOn(world, quick, 5);
    } else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 3000, 15_000]));
  }
  await world.recover(3 * 60_000);
  // his accounts may have come back while the page is open
  for (const account of ACCOUNTS) {
    await tidyUp(world, hand);
    await open(hand);
    await choose(hand, seen('.lending-form'), account);
    await pass(3000);
    const form = seen('.lending-form');
    const chosen = form?.querySelector<HTMLInputElement>('[aria-label=产品账户]')?.value;
    // The field must still show the account that was chosen, and the form must not say 尚未开通.
    if (!chosen?.startsWith(fundAccountOf({ projectid: account })) || /尚未开通/.test(readable(form)))
      faults.push(`${account} can't borrow: ${chosen} ${readable(form)}`);
  }
  faults.push(...window.faults());
  // Counted at the very end, so that demands which came late are included. A wish that never
  // arrived is no fault here.
  for (const one of wishes)
    if (found(one) > one.meant)
      faults.push(`${one.qty} of ${one.code} was asked for ${found(one)} times, and meant ${one.meant} times`);
  await window.close();
  return faults;
});
