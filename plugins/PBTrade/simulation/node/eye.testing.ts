import { businessProps } from '../../../../base/core/common/vocabulary/business-props';
import { handlers } from '../../../../practice/node/handlers';
import { whoSent } from '../../../../scripts/soak/eye.mjs';
import { type HeardCall, listen } from '../../../../scripts/soak/heard.mjs';
import { everywhere } from './dom.testing';
import { dialogs, isSeen, readable } from './layout.testing';
import type { World } from './world.testing';

/** So long after its press the firm takes up an order: it was asked before, and may have been busy, and then busy again. */
const [SENDING, STALLED] = [15_000, 120_000];
const MEMORY = 5 * STALLED;

export interface Reader {
  /** What messages have said, the latest last. */
  readonly told: readonly string[];
  /** His page is a new one. */
  open(): void;
  /** What has reached the firm since it was asked last that he can't have read before his press, and errors of his page. */
  faults(): string[];
  close(): void;
}

interface Shot {
  at: number;
  title: string;
  text: string;
}
interface Press {
  at: number;
  key: string;
  what: string;
}

/** Where what is to be sent can be read, beside questions. Of accounts and lists those rows count that are ticked. */
const FORMS = `.order-form, .fast-desk, .open-orders, .simple-top, .intention-panel, .money-panel,
  .exec-form, .instr-detail, .new-issues, .quick-trade-page header, .quick-order-panel, .import-panel,
  .accounts-panel, .list-tab, .instr-manage .rows`;

/** What can be read there, with what is typed, and numbers without their commas. */
export function textOf(one: HTMLElement): string {
  if (one.matches('.accounts-panel, .list-tab'))
    return [...one.querySelectorAll<HTMLElement>('.GridRow.checked')].map(textOf).join(' ');
  const typed = [...one.querySelectorAll<HTMLInputElement>('input, textarea')]
    .filter(({ type }) => !/checkbox|radio/.test(type))
    .map(({ value }) => value);
  const text = [one.getAttribute('aria-label') ?? '', readable(one), ...typed].join(' ');
  return text.replace(/(\d),(?=\d{3})/g, '$1');
}

/** Keeps what stands on the page when, and what is pressed. */
function openEye(now: () => number, told: (message: string) => void) {
  const taken = () => ({ shots: [] as Shot[], presses: [] as Press[], errors: [] as string[] });
  let [own, last, isPlanned] = [taken(), '', false];
  const forms = new Set(document.querySelectorAll<HTMLElement>(FORMS));
  const look = () => {
    isPlanned = false;
    const asked = dialogs();
    const below = [...forms].filter((one) => isSeen(one) && !one.closest('dialog'));
    const text = [...asked, ...below].map(textOf).join(' | ');
    if (text !== last) own.shots.push({ at: now(), title: asked.at(-1)?.getAttribute('aria-label') ?? '', text });
    last = text;
  };
  // all of them move to the dialog that has just been opened, and back: that says nothing new
  const messages = new WeakSet<Element>();
  const hear = (one: Element) => {
    if (messages.has(one)) return;
    messages.add(one);
    told(readable(one));
  };
  // a new page has told some before he looks
  for (const one of document.querySelectorAll('.tm-message')) hear(one);
  new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (!(node instanceof HTMLElement)) continue;
      for (const one of [node, ...node.querySelectorAll<HTMLElement>(`${FORMS}, .tm-message`)]) {
        if (one.matches(FORMS)) forms.add(one);
        else if (one.matches('.tm-message')) hear(one);
      }
    }
    if (!isPlanned) requestAnimationFrame(look);
    isPlanned = true;
  }).observe(document.body, {
    ...{ subtree: true, childList: true, characterData: true },
    attributeFilter: ['hidden', 'data-shown', 'class', 'value'],
  });
  const note = ({ type, key = type, ctrlKey, altKey, target }: Event & Partial<KeyboardEvent>) => {
    look();
    const what = ((target as Element).textContent || (target as Element).tagName || '').slice(0, 30);
    own.presses.push({ at: now(), key: [ctrlKey && 'Control', altKey && 'Alt', key].filter(Boolean).join('+'), what });
  };
  for (const type of ['keydown', 'pointerdown', 'input']) everywhere.window.addEventListener(type, note, true);
  addEventListener('error', ({ message, error }) => own.errors.push(String(error?.stack ?? message)));
  look();
  return {
    take() {
      const before = own;
      own = taken();
      return before;
    },
  };
}

/** Whether a user has read what his window has the firm do. */
export function openReader({ clock, firm, tell }: World, uid: number): Reader {
  const own = { ...handlers };
  const now = () => clock.passed();
  const heard = listen({ handlers, businessProps }, firm.practice, uid, now);
  const told: string[] = [];
  const open = () =>
    openEye(now, (message) => {
      told.push(message);
      tell(`is told: ${message}`);
    });
  let eye = open();
  let [shots, presses]: [Shot[], Press[]] = [[], []];
  let stalledUntil = Number.NEGATIVE_INFINITY;
  const stalling = firm.practice.faults.onAdd(({ kind, ms = 0 }) => {
    if (kind === 'stall') stalledUntil = Math.max(stalledUntil, now() + ms + SENDING);
  });
  /** When the same was sent before. */
  const known = new Map<string, number>();
  const lastSeen = (at: number) =>
    [
      ...presses.map((one) => ({ at: one.at, text: `pressed ${one.key} at "${one.what}"` })),
      ...shots.map((one) => ({ at: one.at, text: `saw ${one.text.slice(0, 600)}` })),
    ]
      .filter((one) => one.at <= at)
      .sort((one, other) => one.at - other.at)
      .slice(-16)
      .map((one) => `    ${one.at - at} ms ${one.text}`)
      .join('\n');

  function faultsOf({ at, id, orders }: HeardCall): string[] {
    const keys = orders.map((order) => `${id} ${JSON.stringify(order)}`);
    // what has waited there is taken up together
    const isStalled = at < stalledUntil;
    const faults = orders.flatMap((order, index) => {
      const { unread, isHurried } = whoSent(
        { shots, presses },
        { ...order, at, ...(isStalled ? { within: STALLED } : { within: SENDING, since: known.get(keys[index]!) }) },
      );
      tell(`the firm gets ${keys[index]}${isHurried ? ', in a hurry' : ''}`);
      if (!unread) return [];
      tell(`he has seen before:\n${lastSeen(at)}`);
      return [`nobody has read ${unread.join(', ')} of ${keys[index]}`];
    });
    for (const key of keys) known.set(key, at);
    return faults;
  }

  return {
    told,
    open: () => {
      eye = open();
    },
    faults() {
      const { shots: newShots, presses: newPresses, errors } = eye.take();
      const calls = heard();
      // some may have come long ago, while his machine slept
      const since = Math.min(now(), ...calls.map(({ at }) => at)) - MEMORY;
      const isRecent = (_one: unknown, index: number, all: readonly { at: number }[]) =>
        // what has stood there for long still does
        (all[index + 1]?.at ?? Number.POSITIVE_INFINITY) >= since;
      shots = [...shots, ...newShots].filter(isRecent);
      presses = [...presses, ...newPresses].filter(isRecent);
      return [...errors, ...calls.flatMap(faultsOf)];
    },
    close() {
      stalling.dispose();
      Object.assign(handlers, own);
    },
  };
}
