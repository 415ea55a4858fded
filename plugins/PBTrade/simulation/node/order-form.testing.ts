import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { verdictIn } from '../../../../scripts/soak/hand.mjs';
import { textOf } from './eye.testing';
import { fill } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import type { World } from './world.testing';

// An order form as its user fills it in, and what the screen says became of it.

export interface Typed {
  readonly accounts: readonly number[];
  readonly side?: string;
  readonly code: string;
  readonly qty: number;
  /** Else the one that is there. */
  readonly price?: number;
}

export interface Answer {
  /** "kept": it never came to the press that sends. "silent": nobody says what has become of it. */
  readonly said: 'done' | 'refused' | 'unsent' | 'unknown' | 'kept' | 'silent';
  readonly text: string;
}

interface SendWishes {
  /** The title of the question that sends. */
  readonly last?: string;
  /** So long he waits after that. */
  readonly patience?: number;
  /** Whether he says yes to it. */
  agrees?(asked: string): boolean;
  /** Instead of Enter. */
  begin?(): Promise<void>;
  /** The dialog that the form stands in. */
  inside?: string;
}

/** The terminal waits two minutes for an answer before it gives up. */
const PATIENCE = 150_000;

export const seen = (selector: string): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>(selector)].find(isSeen);

/** `nameOf`: what names an account in its list. A page may have others there, as cards. `place`: another kind of form. */
export function orderForm(
  { firm, pass, between }: World,
  hand: Hand,
  nameOf = (id: number) => fundAccountOf(firm.practice.exchange.accounts.get(id)!.project),
  place = '.order-form',
) {
  const form = () => seen(place);
  const field = (name: string) => form()?.querySelector<HTMLInputElement>(`[data-field=${name}] input`);
  const isBusy = () => /处理中/.test(readable(form())) || Boolean(form()?.querySelector('[aria-busy=true]'));
  const rows = () => [...(seen('.accounts-panel')?.querySelectorAll<HTMLElement>('.GridRow') ?? [])].filter(isSeen);

  const fillIn = (name: string, text: string) => fill(hand, field(name), text);

  const isFor = (row: HTMLElement, id: number) => readable(row).includes(nameOf(id));
  /** These and no others, and each for the whole quantity. */
  async function tick(accounts: readonly number[]): Promise<void> {
    const labels = [...(seen('.accounts-panel')?.querySelectorAll('label') ?? [])];
    const split = labels.find((one) => readable(one) === '分摊数量')?.querySelector('input');
    if (split?.checked) {
      await hand.click(split);
      // the list gets other columns, and nobody is so quick
      await pass(300);
    }
    for (const row of rows()) {
      const isWanted = accounts.some((id) => isFor(row, id));
      if (isWanted !== row.matches('.checked')) await hand.click(row.querySelector('.check_box'));
    }
  }

  return {
    ...{ form, field, isBusy, fill: fillIn, tick },
    /** What stands there of an order: keys may have got lost, or an account. */
    typed: (order: Typed): Typed | undefined =>
      form() && hasAll(textOf(form()!), order)
        ? {
            ...order,
            accounts: order.accounts.filter((id) => rows().some((row) => row.matches('.checked') && isFor(row, id))),
          }
        : undefined,
    /** One of the tabs above the form. */
    async open(name: string): Promise<void> {
      const tabs = [...document.querySelectorAll<HTMLElement>('.order-page [role=tab]')].filter(isSeen);
      const tab = tabs.find((one) => readable(one) === name);
      if (tab?.ariaSelected !== 'true') await hand.click(tab);
    },
    /** Types it, without the key that sends. */
    async type({ accounts, side, code, price, qty }: Typed): Promise<void> {
      await tick(accounts);
      const sides = [...(form()?.querySelectorAll('[data-field=opType] label') ?? [])];
      const whole = sides.filter((one) => one.textContent === side);
      // others have two halves to choose
      for (const half of whole.length ? whole : sides.filter((one) => side?.includes(one.textContent!)))
        await hand.click(half);
      await fillIn('stock', code);
      await pass(between(300, 900));
      await hand.press('Enter');
      if (price) await fillIn('price', String(price));
      await fillIn('num', String(qty));
    },
    /**
     * From the form's last key on: he reads each question, agrees to what he has `meant`, and waits to be told. `press` is told at the
     * key that sends.
     */
    async send(
      meant: Typed,
      press: (asked: string) => void,
      {
        last = '下单确认',
        patience = PATIENCE,
        agrees = () => true,
        begin = () => hand.press('Enter'),
        inside,
      }: SendWishes = {},
    ): Promise<Answer> {
      const questionOfIt = () => (inside && question()?.matches(inside) ? undefined : question());
      let [isPressed, isAsked] = [false, false];
      const messages = () => [...document.querySelectorAll('.tm-message')];
      const before = messages();
      await begin();
      for (let left = PATIENCE; left > 0; left -= 100) {
        await pass(100);
        const asked = questionOfIt();
        isAsked ||= asked !== undefined;
        if (asked && !isPressed) {
          await pass(between(600, 3000));
          if (questionOfIt() !== asked) continue;
          // some securities ask for a signature first
          const unread = [...asked.querySelectorAll('label')].find((one) => /已阅读/.test(readable(one)));
          if (unread && !unread.querySelector('input')?.checked) {
            await hand.click(unread);
            continue;
          }
          const canPress = [...asked.querySelectorAll('footer button')].some(
            (one) => !one.matches(':disabled') && !/取消|风控试算|分发设置/.test(one.textContent ?? ''),
          );
          if (!canPress) {
            // it waits for a trial, or nothing of it can go out
            if (/试算中/.test(readable(asked))) continue;
            await hand.press('Escape');
            continue;
          }
          const isLast = asked.getAttribute('aria-label') === last;
          if (isLast && !(isOf(asked, meant) && agrees(textOf(asked)))) {
            await hand.press('Escape');
            continue;
          }
          isPressed = isLast;
          if (isPressed) {
            press(textOf(asked));
            left = Math.min(left, patience);
          }
          await hand.press('Enter');
        } else if (!asked && !isBusy()) {
          const text = readable(form()?.querySelector('.tm-form-message'));
          // he may have said that he wants no question, or a machine that has just woken has left out his press
          const isLeftOut = messages().some((one) => !before.includes(one) && /操作未执行/.test(readable(one)));
          const isSent = isPressed || (!isAsked && !text && !isLeftOut);
          return { said: isSent ? 'done' : 'kept', text, ...((isSent || !isAsked) && verdictIn(text)) } as Answer;
        }
      }
      return { said: isPressed ? 'silent' : 'kept', text: readable(question()) };
    },
  };
}

/** Something that he has typed may have got lost on the way, or one of his accounts. */
function isOf(asked: HTMLElement, order: Typed): boolean {
  const text = textOf(asked);
  const count = Number(/已选 \d+ \/ (\d+)/.exec(text)?.[1]);
  // a hedge has rows for its shares instead
  return (!order.accounts.length || count === order.accounts.length) && hasAll(text, order);
}

const hasAll = (text: string, { code, qty, side = '' }: Typed) =>
  text.includes(code) && text.includes(side) && new RegExp(`\\b${qty}\\b`).test(text);

/** What is wrong with what he was told of an order. `there`: how often the firm has it, for each account. */
export function faultsOfAnswer(
  name: string,
  { said, text }: { readonly said: string; readonly text: string },
  there: readonly number[],
): string[] {
  const faults = {
    [`${name} is there ${there} times`]: there.some((times) => times > 1),
    [`nobody says what became of ${name}: ${text}`]: said === 'silent',
    [`${name} was told as done, and the firm has ${there}`]: said === 'done' && there.includes(0),
    [`${name} was told as ${said}, and is there: ${text}`]:
      /refused|unsent|kept/.test(said) && there.length > 0 && !there.includes(0),
  };
  return Object.keys(faults).filter((fault) => faults[fault]);
}

/** Closes what is asked, as its user would. Gives what stays. */
export async function tidyUp({ pass }: World, hand: Hand): Promise<string> {
  // what is on its way stays until somebody has answered, or nobody will
  for (let left = 60; left > 0 && /等待应答/.test(readable(question())); left--) await pass(1000);
  for (let times = 0; times < 12 && question(); times++) {
    const buttons = [...question()!.querySelectorAll('button')];
    const named = (names: RegExp) => buttons.find((one) => names.test(readable(one)));
    // what he hasn't sent he gives up
    const isLeaving = /确定退出/.test(readable(question()));
    const close = (isLeaving ? undefined : named(/^(关闭|取消)$/)) ?? named(/^(确定|确认|我知道了)$/);
    if (times >= 6 && close) await hand.click(close);
    else await hand.press('Escape');
    // keys that wake the machine do nothing
    await pass(times < 6 ? 100 : 500);
  }
  return readable(question());
}
