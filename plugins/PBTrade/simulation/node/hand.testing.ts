/*
 * Turns keys and clicks into DOM events on the document of this process, and adds by script what a
 * browser does with real input: moving the focus, typing, submitting, clicking with Space. The
 * focused element links the two, since a click sets it and a press goes to whatever holds it at
 * that moment. The page keeps its say: a prevented keydown or mousedown leaves out what would
 * follow. Await one call before the next, because both pause between down and up, and overlapping
 * calls would mix their events.
 */
import { isUsable } from './layout.testing';
import type { World } from './world.testing';

// A user's hand on a page in this process: keys and clicks do there what Chromium makes of them.

/** A click that follows sooner on the same thing is the second one of a double click. */
const DOUBLE = 400;
const FOCUSABLE = 'input, textarea, select, button, a[href], [tabindex]';
type Field = HTMLInputElement | HTMLTextAreaElement;
export type Held = Partial<Record<'altKey' | 'ctrlKey' | 'shiftKey' | 'repeat', boolean>>;

export interface Hand {
  /** Down at once, and up again a moment later. */
  press(key: string, held?: Held): Promise<void>;
  /** One key after the other, as quickly as a hand does that. */
  type(text: string): Promise<void>;
  /** Goes to whatever is in the way, if something is. */
  click(element: Element | null | undefined): Promise<void>;
}

export function openHand({ pass, between, clock }: World): Hand {
  let last: { target: Element; at: number; count: number } | undefined;

  async function press(key: string, held: Held = {}): Promise<void> {
    const options = { key, code: codeOf(key), bubbles: true, cancelable: true, composed: true, ...held };
    const target = focused();
    // False when a listener has called preventDefault; then neither act nor the click by Space
    // further down happens.
    const isFree = target.dispatchEvent(new KeyboardEvent('keydown', options));
    if (isFree && !held.altKey) act(key, held);
    await pass(between(20, 90));
    focused().dispatchEvent(new KeyboardEvent('keyup', { ...options, repeat: false }));
    const button = focused();
    // Space clicks on release, and not if the focus has moved since, so a key that opened a dialog
    // doesn't also hit the button in it.
    if (isFree && key === ' ' && button === target && button.matches('button, [type=checkbox], [type=radio]'))
      button.click();
  }

  async function click(given: Element | null | undefined): Promise<void> {
    if (!given) throw new Error('there is nothing to click');
    const target = reached(given);
    const isSame = last?.target === target && clock.counted() - last.at < DOUBLE;
    // Clicks at 0, 300 and 600 on one target count 1, 2 and 3, as each is measured from the one
    // before; the dblclick below comes with the 2 alone.
    const count = isSame ? last!.count + 1 : 1;
    last = { target, at: clock.counted(), count };
    const options = { bubbles: true, cancelable: true, composed: true, detail: count, button: 0 };
    const down = (Kind: typeof MouseEvent, name: string) =>
      target.dispatchEvent(new Kind(name, { ...options, buttons: 1 }));
    down(PointerEvent, 'pointerdown');
    if (down(MouseEvent, 'mousedown')) focusAt(target);
    await pass(between(30, 110));
    // Looked up again, since the page may have put a dialog in the way during the pause. Press and
    // release on different elements make no click.
    const end = reached(given);
    end.dispatchEvent(new PointerEvent('pointerup', options));
    end.dispatchEvent(new MouseEvent('mouseup', options));
    if (end !== target) return;
    if (target.dispatchEvent(new MouseEvent('click', options)) && count === 2)
      target.dispatchEvent(new MouseEvent('dblclick', options));
  }

  return {
    ...{ press, click },
    async type(text) {
      for (const key of text) {
        await press(key);
        await pass(between(20, 150));
      }
    },
  };
}

const focused = () => (document.activeElement ?? document.body) as HTMLElement;

/** Where a click lands that is meant for this. */
function reached(element: Element): Element {
  if (isUsable(element)) return element;
  return [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body;
}

function focusAt(target: Element): void {
  // A label hands the focus to its control. Where nothing focusable is hit, or it is disabled, the
  // focused element loses the focus instead.
  const owner = target.closest('label')?.control ?? target.closest<HTMLElement>(FOCUSABLE);
  if (owner && !owner.matches(':disabled')) owner.focus();
  else (document.activeElement as HTMLElement | null)?.blur();
}

function codeOf(key: string): string {
  if (/^\d$/.test(key)) return `Digit${key}`;
  if (/^[a-z]$/i.test(key)) return `Key${key.toUpperCase()}`;
  return key === ' ' ? 'Space' : key;
}

/** What the browser does with a key that the page has left to it. */
function act(key: string, { ctrlKey, shiftKey }: Held): void {
  const target = focused();
  if (key === 'Tab') return goOn(target, shiftKey ? -1 : 1);
  if (key === 'Enter' && target.matches('button, a[href]')) return target.click();
  if (key === 'Enter' && target instanceof HTMLInputElement) return submit(target.form);
  if (!isText(target) || target.readOnly || target.disabled) return;
  const [from, to] = [target.selectionStart ?? target.value.length, target.selectionEnd ?? target.value.length];
  if (ctrlKey) return key === 'a' ? target.select() : undefined;
  if (key.length === 1) return write(target, from, to, key);
  // With the caret at 3 the range becomes 2 to 3 and one character goes; a selection goes as it
  // is, and at 0 nothing is cut.
  if (key === 'Backspace') return write(target, from === to ? Math.max(0, from - 1) : from, to, '');
  if (key === 'Delete') return write(target, from, from === to ? to + 1 : to, '');
  const caret = { ArrowLeft: from - 1, ArrowRight: to + 1, Home: 0, End: target.value.length }[key];
  if (caret !== undefined) target.setSelectionRange(Math.max(0, caret), Math.max(0, caret));
}

function submit(form: HTMLFormElement | null): void {
  form?.querySelector<HTMLElement>('button[type=submit], button:not([type])')?.click();
}

function isText(element: Element): element is Field {
  if (element instanceof HTMLTextAreaElement) return true;
  return element instanceof HTMLInputElement && !/^(checkbox|radio|button|submit)$/.test(element.type);
}

function write(field: Field, from: number, to: number, text: string): void {
  const { value } = field;
  // React hears of what it hasn't set itself
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!;
  // The setter of the prototype gets past the one React puts on the element itself. Through that
  // one React would already know the value and ignore the input event that follows.
  set!.call(field, value.slice(0, from) + text + value.slice(to));
  field.setSelectionRange(from + text.length, from + text.length);
  field.dispatchEvent(
    new InputEvent('input', { bubbles: true, inputType: text ? 'insertText' : 'deleteContent', data: text }),
  );
}

function goOn(from: HTMLElement, step: 1 | -1): void {
  const stops = [...document.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (stop) => stop.tabIndex >= 0 && isUsable(stop) && !stop.matches(':disabled'),
  );
  // Adding the length keeps the index from going below zero: of 5 stops, the first with step -1
  // gives (0 - 1 + 5) % 5 = 4, the last. Without stops the index is NaN and next is undefined.
  const next = stops[(stops.indexOf(from) + step + stops.length) % stops.length];
  next?.focus();
  if (next && isText(next)) next.select();
}
