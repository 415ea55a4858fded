import { isSeen, question, readable } from './layout.testing';
import { seen } from './order-form.testing';
import type { TradingWindow } from './window.testing';
import type { World } from './world.testing';

// What is done with instructions in the list below a form.

export interface ListAction {
  readonly key: string;
  /** The title of its question, and how the message begins that says what became of it. */
  readonly asks: string;
  readonly told: string;
}

export const actions = {
  cancel: { key: 'F5', asks: '撤单确认', told: '撤单：' },
  chase: { key: 'F6', asks: '追单确认', told: '追单：' },
} satisfies Record<string, ListAction>;

const PATIENCE = 150_000;
const verdicts = [
  [/结果未知/, 'unknown'],
  [/未发送/, 'unsent'],
  [/被拒|失败/, 'refused'],
  [/成功/, 'done'],
] as const;

/** Ticks these alone and does it with them. Gives what the screen says: "kept" where it never came to that. */
export async function actOn(
  { pass, between, tell }: World,
  { hand, told }: TradingWindow,
  { key, asks, told: begins }: ListAction,
  numbers: readonly number[],
): Promise<{ said: (typeof verdicts)[number][1] | 'kept' | 'silent'; text: string }> {
  const lists = [...document.querySelectorAll('[role=radiogroup] label')].filter(isSeen);
  const list = lists.find((one) => /^(今日|篮子)?指令$/.test(readable(one)));
  if (list) await hand.click(list);
  await pass(300);
  const rows = () => [...(seen('.list-tab')?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
  const isMeant = (row: Element) => numbers.some((number) => readable(row).includes(String(number)));
  for (const row of rows())
    if (isMeant(row) !== row.matches('.checked')) await hand.click(row.querySelector('.check_box'));
  if (!rows().some(isMeant)) return { said: 'kept', text: 'it is in no list' };
  const before = told.length;
  await hand.press(key);
  let isPressed = false;
  for (let left = PATIENCE; left > 0; left -= 100) {
    await pass(100);
    const message = told.slice(before).findLast((one) => one.includes(begins) && !one.includes(`${begins}正在`));
    if (isPressed && message)
      return { said: verdicts.find(([words]) => words.test(message))?.[1] ?? 'silent', text: message };
    const asked = question();
    if (!asked && !isPressed && left < PATIENCE - 3000) return { said: 'kept', text: told.slice(before).join(' ') };
    if (!asked || isPressed) continue;
    await pass(between(600, 3000));
    if (question() !== asked) continue;
    const isMeantQuestion = asked.getAttribute('aria-label') === asks;
    const canPress = [...asked.querySelectorAll('footer button')].some(
      (one) => !one.matches(':disabled') && !/取消/.test(readable(one)),
    );
    if (!canPress && /试算中/.test(readable(asked))) continue;
    isPressed = isMeantQuestion && canPress;
    if (isPressed) tell(`agrees to ${readable(asked).slice(0, 200)}`);
    await hand.press(canPress ? 'Enter' : 'Escape');
  }
  return { said: isPressed ? 'silent' : 'kept', text: readable(question()) };
}
