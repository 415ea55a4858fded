/*
 * Gives a document without layout the answers that pages ask of one: sizes, visibility, modal
 * dialogs, popovers, focus and observers. Everything rests on the attribute `data-shown`, which
 * `show` sets and `hide` removes, and on the set `top`, which remembers the order of opening.
 * `layOut` puts the substitutes in place through the `replace` it is given, and must have run
 * before dialogs are opened. The exported functions read the same state, so tests and page agree
 * on what can be seen and used. As `top` belongs to the module, `layOut` empties it at the start
 * and on disposal.
 */
import { type Disposable, DisposableStore, toDisposable } from '@ob/trade';

// What a document without layout lacks: how large things are, which of them are seen, and what a modal dialog keeps from use.
// Styles are unknown here. What the page hides by attributes is hidden; all else is seen, and large enough.

type Replace = (name: string, value: unknown, target?: object) => void;

const SIZE = { width: 1000, height: 1500 };
const NO_SIZE = { width: 0, height: 0 };
/** What stands above all others. */
const SHOWN = 'data-shown';

/**
 * Looks at the element alone; that is enough for `textIn`, which comes from above and doesn't
 * enter what is hidden. `isSeen` has to ask the ancestors, too.
 */
const isHidden = (element: Element) =>
  element.hasAttribute('hidden') || (element.tagName === 'DIALOG' && !element.hasAttribute(SHOWN));

export function isSeen(element: Element): boolean {
  return element.isConnected && !element.closest(`[hidden], dialog:not([${SHOWN}]), [popover]:not([${SHOWN}])`);
}

/**
 * A Set keeps the order of insertion, and `hide` removes the element, so one that is opened again
 * comes last and counts as uppermost.
 */
const top = new Set<Element>();
/** What lies above the page, the uppermost last. */
export const dialogs = (): HTMLElement[] =>
  ([...top] as HTMLElement[]).filter((one) => one.isConnected && one.tagName === 'DIALOG');
const isModal = (one: Element) => one.getAttribute(SHOWN) === 'modal';
/** What has to be answered before anything else can be used. */
export const question = (): HTMLElement | undefined => dialogs().findLast(isModal);

function show(element: Element, how: 'modal' | 'beside'): void {
  element.setAttribute(SHOWN, how);
  top.add(element);
}

function hide(element: Element): void {
  element.removeAttribute(SHOWN);
  top.delete(element);
}

/**
 * While a modal dialog is open, only what is inside the uppermost one can be used. Something shown
 * with 'beside' blocks nothing.
 */
export function isUsable(element: Element): boolean {
  const asked = question();
  return isSeen(element) && (!asked || asked.contains(element)) && !element.closest('[inert]');
}

/** What can be read there. What stands beside each other looks apart. */
export const readable = (element: Element | null | undefined): string =>
  element && isSeen(element) ? textIn(element).join(' ').replace(/\s+/g, ' ').trim() : '';

/**
 * Collects each text node separately in one array. `readable` joins them with spaces, so
 * neighbouring cells with 1 and 2 read as `1 2` and not as 12.
 */
function textIn(node: Node, all: string[] = []): string[] {
  for (let child = node.firstChild; child; child = child.nextSibling) {
    if (child.nodeType === Node.TEXT_NODE) all.push((child as Text).data);
    else if (child.nodeType === Node.ELEMENT_NODE && !isHidden(child as Element)) textIn(child, all);
  }
  return all;
}

export function layOut(replace: Replace): Disposable {
  const own = new DisposableStore();
  top.clear();
  const sizeOf = (element: Element) => (isSeen(element) ? SIZE : NO_SIZE);
  const rectOf = (element: Element) => new DOMRect(0, 0, sizeOf(element).width, sizeOf(element).height);

  const { prototype } = HTMLElement;
  for (const [name, side] of [
    ...(['clientWidth', 'offsetWidth', 'scrollWidth'] as const).map((name) => [name, 'width'] as const),
    ...(['clientHeight', 'offsetHeight', 'scrollHeight'] as const).map((name) => [name, 'height'] as const),
  ]) {
    // Getters, because an element's size changes with its being seen. Being configurable, they can
    // be defined again by a later `layOut`.
    Object.defineProperty(prototype, name, {
      configurable: true,
      get(this: Element) {
        return sizeOf(this)[side];
      },
    });
  }
  const methods = {
    getBoundingClientRect(this: Element) {
      return rectOf(this);
    },
    checkVisibility(this: Element) {
      return isSeen(this);
    },
    showPopover(this: Element) {
      show(this, 'beside');
    },
    hidePopover(this: Element) {
      hide(this);
    },
  };
  for (const [name, method] of Object.entries(methods)) replace(name, method, prototype);

  // Taken before the replacement, which would otherwise call itself. Focus is refused to whatever
  // is disabled, unseen or behind a modal dialog.
  const focus = prototype.focus;
  replace(
    'focus',
    function (this: HTMLElement, options?: FocusOptions) {
      if (isUsable(this) && !this.matches(':disabled')) focus.call(this, options);
    },
    prototype,
  );

  const before = new WeakMap<Element, Element | null>();
  const ofDialogs = {
    // The order matters: the active element is noted before focus moves, and the dialog is shown
    // before anything in it is focused, because the replaced `focus` refuses what isn't seen yet.
    showModal(this: HTMLDialogElement) {
      before.set(this, document.activeElement);
      this.setAttribute('open', '');
      show(this, 'modal');
      (this.querySelector<HTMLElement>('[autofocus], input:not([disabled]), button:not([disabled])') ?? this).focus();
    },
    // Closing twice does nothing, so there is no second event. The dialog is hidden before focus
    // goes back, as the earlier element lies outside it and would still be refused. The event
    // comes later, after the caller has gone on.
    close(this: HTMLDialogElement) {
      if (!this.hasAttribute('open')) return;
      this.removeAttribute('open');
      hide(this);
      (before.get(this) as HTMLElement | null)?.focus();
      setTimeout(() => this.dispatchEvent(new Event('close')));
    },
  };
  for (const [name, method] of Object.entries(ofDialogs)) replace(name, method, HTMLDialogElement.prototype);

  // what the document knows by other names
  const known = (selector: string) =>
    selector
      .replaceAll(':modal', `[${SHOWN}=modal]`)
      .replaceAll(':popover-open', `[${SHOWN}=beside]`)
      .replaceAll(':enabled', ':not(:disabled)')
      .replaceAll(':read-only', '[readonly]');
  // Selectors are translated before the search, `:popover-open` to `[data-shown=beside]` for
  // instance. `document` has no `matches` or `closest`, so these are passed over there.
  for (const place of [Element.prototype, document] as object[]) {
    for (const name of ['matches', 'closest', 'querySelector', 'querySelectorAll']) {
      const find = Reflect.get(place, name) as ((selector: string) => unknown) | undefined;
      if (find)
        replace(
          name,
          function (this: Element, selector: string) {
            return find.call(this, known(selector));
          },
          place,
        );
    }
  }

  // This is already the translating function from the loop above, so other selectors keep working.
  // For `dialog:modal` the dialogs come in the order of opening instead of their order in the
  // document, with the uppermost last.
  const all = document.querySelectorAll;
  replace(
    'querySelectorAll',
    (selector: string) => (selector === 'dialog:modal' ? dialogs().filter(isModal) : all.call(document, selector)),
    document,
  );

  const watching = new Set<Sizes>();
  // Serves as both kinds of observer, which is possible because a size here changes only with
  // being seen. Its entries carry the fields of both.
  class Sizes {
    private readonly seen = new Map<Element, boolean | undefined>();
    constructor(private readonly told: (entries: object[]) => void) {
      watching.add(this);
    }
    observe(element: Element): void {
      // Undefined differs from true and false, so a newly observed element is reported at the next
      // look, even if it is hidden.
      this.seen.set(element, undefined);
      plan();
    }
    unobserve(element: Element): void {
      this.seen.delete(element);
    }
    disconnect(): void {
      this.seen.clear();
      watching.delete(this);
    }
    look(): void {
      const changed = [...this.seen.keys()].filter((element) => isSeen(element) !== this.seen.get(element));
      // Noted before the callback runs, so that a look caused by the callback doesn't report the
      // same change again.
      for (const element of changed) this.seen.set(element, isSeen(element));
      const entries = changed.map((target) => {
        const box = [{ inlineSize: sizeOf(target).width, blockSize: sizeOf(target).height }];
        const sizes = { contentRect: rectOf(target), borderBoxSize: box, contentBoxSize: box };
        return { target, isIntersecting: isSeen(target), ...sizes };
      });
      if (entries.length) this.told(entries);
    }
  }
  replace('ResizeObserver', Sizes);
  replace('IntersectionObserver', Sizes);
  // Many changes before the next frame lead to a single look. The flag is reset before looking, so
  // that changes made by the callbacks plan another one, and the copy of `watching` lets them add
  // or drop observers meanwhile.
  let isPlanned = false;
  const plan = () => {
    if (isPlanned) return;
    isPlanned = true;
    requestAnimationFrame(() => {
      isPlanned = false;
      for (const sizes of [...watching]) sizes.look();
    });
  };
  const changes = new MutationObserver(plan);
  // Besides added and removed nodes only these two attributes are watched. Something that becomes
  // hidden in another way is noticed no sooner than the next planned look.
  changes.observe(document, { subtree: true, childList: true, attributeFilter: ['hidden', SHOWN] });
  own.add(
    toDisposable(() => {
      // A frame that is still planned finds no observers after this and calls nobody.
      changes.disconnect();
      // libraries keep the functions that they have found here
      watching.clear();
      top.clear();
    }),
  );
  return own;
}
