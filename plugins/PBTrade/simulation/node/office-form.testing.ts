import { fill } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import type { World } from './world.testing';

// Forms of the back office as their users fill them in, whatever they ask for, and what the screen said became of them.

/** What stands in each field, by its name. */
export type Filled = Readonly<Record<string, string>>;

const cells = (form: Element) => [...form.querySelectorAll<HTMLElement>('[data-field]')].filter(isSeen);
const inputsOf = (cell: Element) => [...cell.querySelectorAll<HTMLInputElement>('input, textarea')];
const isTicked = (input: HTMLInputElement) => /checkbox|radio/.test(input.type);
const textIn = (cell: Element): string =>
  inputsOf(cell)
    .map((one) => (isTicked(one) ? (one.checked ? readable(one.closest('label')) || 'ticked' : '') : one.value))
    .join('|');

export const filledIn = (form: Element): Filled =>
  Object.fromEntries(cells(form).map((cell) => [cell.dataset['field']!, textIn(cell)]));

/** The one that is filled in now: a question about it may lie above. */
export const openForm = (): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>('dialog')].filter((one) => isSeen(one) && cells(one).length).at(-1);

/** Something else than what is there. */
async function refill(world: World, hand: Hand, cell: HTMLElement): Promise<void> {
  const { pick, between, pass } = world;
  const input = pick(inputsOf(cell).filter((one) => !one.matches(':disabled')));
  if (isTicked(input)) return hand.click(input);
  if (input.matches('[role=combobox]') && !cell.querySelector('.tm-date')) {
    await hand.click(input);
    await pass(between(200, 600));
    const options = [...document.querySelectorAll<HTMLElement>('[role=option]')].filter(isSeen);
    const others = options.filter((one) => one.ariaSelected !== 'true' && one.ariaDisabled !== 'true');
    if (others.length) await hand.click(pick(others));
    await pass(100);
    return hand.press('Tab');
  }
  if (cell.querySelector('.tm-date'))
    await fill(hand, input, `202${between(7, 9)}-0${between(1, 9)}-1${between(0, 9)}`);
  else if (cell.querySelector('.tm-number')) await fill(hand, input, pick(['1', '7', '12', '2.5', '33', '0.5']));
  else await fill(hand, input, `${pick(['甲', '乙', 't'])}${between(100, 999)}`);
  await hand.press('Tab');
}

/** Changes some fields, and fills in what must be there. */
export async function changeForm(world: World, hand: Hand, form: HTMLElement, most = 3): Promise<void> {
  const free = () =>
    cells(form).filter((cell) => inputsOf(cell).some((one) => !one.matches(':disabled') && !one.readOnly));
  for (let left = world.between(1, most); left > 0; left--)
    if (free().length) await refill(world, hand, world.pick(free()));
  for (const cell of free()) {
    const isRequired = cell.closest('.tm-row')?.querySelector('.caption.required');
    if (isRequired && !textIn(cell).replaceAll('|', '')) await refill(world, hand, cell);
  }
}

export interface Outcome {
  /** "kept": it never went out. */
  readonly said: 'done' | 'refused' | 'unknown' | 'kept' | 'silent';
  readonly text: string;
}

const verdicts = [
  [/^wrong/, 'kept'],
  [/结果未知|未收到|没有收到|可能已|超时/, 'unknown'],
  [/已停止/, 'done'],
] as const;
const verdictIn = (text: string) => verdicts.find(([words]) => words.test(text))?.[1] ?? 'refused';
const PATIENCE = 150_000;

/**
 * Presses the button that saves, and reads what is said of it. What may be there already he doesn't send again. `asked`: a question, or a
 * form that stands on its page and is for the next record when it was saved.
 */
export async function saveForm({ pass, between }: World, hand: Hand, asked = question()): Promise<Outcome> {
  const buttons = asked?.querySelectorAll<HTMLElement>(
    'footer .buttons button, form > .tm-actions button, form button.main',
  );
  const yes = [...(buttons ?? [])].find((one) => !/取消|关闭/.test(readable(one)));
  if (!asked || !yes || yes.matches(':disabled')) return { said: 'kept', text: 'the button is dead' };
  const alerts = () =>
    [...asked.querySelectorAll('[role=alert]')].map(readable).filter(Boolean).join(' ') ||
    [...asked.querySelectorAll('[aria-invalid=true]')].map((one) => `wrong: ${one.ariaLabel}`).join(' ');
  await pass(1100);
  const [before, caption] = [readable(asked), readable(yes)];
  await hand.click(yes);
  for (let left = PATIENCE; left > 0; left -= 100) {
    await pass(100);
    const now = question();
    if (now && now !== asked) {
      const text = readable(now);
      await pass(between(600, 3000));
      await hand.press('Escape');
      await pass(300);
      // whether he means it, or what became of it: the list that comes next may have failed
      return { said: isSeen(asked) ? 'kept' : /成功/.test(text) ? 'done' : verdictIn(text), text };
    }
    if (!isSeen(asked) || (asked.tagName !== 'DIALOG' && readable(yes) !== caption)) return { said: 'done', text: '' };
    // a question says there, too, what became of it
    const isForm = asked.querySelector('input, textarea, [role=tree], [role=grid]');
    const text = isForm || readable(asked) === before ? alerts() : readable(asked);
    if (text && !asked.querySelector('[aria-busy=true]')) return { said: verdictIn(text), text };
  }
  return { said: 'silent', text: readable(asked) };
}
