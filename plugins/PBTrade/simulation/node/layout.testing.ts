import { type Disposable, DisposableStore, toDisposable } from '@ob/trade';

// What a document without layout lacks: how large things are, which of them are seen, and what a modal dialog keeps from use.
// Styles are unknown here. What the page hides by attributes is hidden; all else is seen, and large enough.

type Replace = (name: string, value: unknown, target?: object) => void;

const SIZE = { width: 1000, height: 1500 };
const NO_SIZE = { width: 0, height: 0 };
/** What stands above all others. */
const SHOWN = 'data-shown';

export function isSeen(element: Element): boolean {
  return element.isConnected && !element.closest(`[hidden], dialog:not([${SHOWN}]), [popover]:not([${SHOWN}])`);
}

/** Nothing outside it can be used. */
const modal = () => [...document.querySelectorAll<HTMLElement>(`dialog[${SHOWN}=modal]`)].at(-1);

export function isUsable(element: Element): boolean {
  const top = modal();
  return isSeen(element) && (!top || top.contains(element)) && !element.closest('[inert]');
}

export function layOut(replace: Replace): Disposable {
  const own = new DisposableStore();
  const sizeOf = (element: Element) => (isSeen(element) ? SIZE : NO_SIZE);
  const rectOf = (element: Element) => new DOMRect(0, 0, sizeOf(element).width, sizeOf(element).height);

  const { prototype } = HTMLElement;
  for (const [name, side] of [
    ...(['clientWidth', 'offsetWidth', 'scrollWidth'] as const).map((name) => [name, 'width'] as const),
    ...(['clientHeight', 'offsetHeight', 'scrollHeight'] as const).map((name) => [name, 'height'] as const),
  ]) {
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
      this.setAttribute(SHOWN, 'beside');
    },
    hidePopover(this: Element) {
      this.removeAttribute(SHOWN);
    },
  };
  for (const [name, method] of Object.entries(methods)) replace(name, method, prototype);

  const focus = prototype.focus;
  replace(
    'focus',
    function (this: HTMLElement, options?: FocusOptions) {
      if (isUsable(this) && !this.matches(':disabled')) focus.call(this, options);
    },
    prototype,
  );

  const before = new WeakMap<Element, Element | null>();
  const dialogs = {
    showModal(this: HTMLDialogElement) {
      before.set(this, document.activeElement);
      this.setAttribute('open', '');
      this.setAttribute(SHOWN, 'modal');
      (this.querySelector<HTMLElement>('[autofocus], input:not([disabled]), button:not([disabled])') ?? this).focus();
    },
    close(this: HTMLDialogElement) {
      if (!this.hasAttribute('open')) return;
      this.removeAttribute('open');
      this.removeAttribute(SHOWN);
      (before.get(this) as HTMLElement | null)?.focus();
      setTimeout(() => this.dispatchEvent(new Event('close')));
    },
  };
  for (const [name, method] of Object.entries(dialogs)) replace(name, method, HTMLDialogElement.prototype);

  // what the document knows by other names
  const known = (selector: string) =>
    selector
      .replaceAll(':modal', `[${SHOWN}=modal]`)
      .replaceAll(':popover-open', `[${SHOWN}=beside]`)
      .replaceAll(':enabled', ':not(:disabled)')
      .replaceAll(':read-only', '[readonly]');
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

  const watching = new Set<Sizes>();
  class Sizes {
    private readonly seen = new Map<Element, boolean | undefined>();
    constructor(private readonly told: (entries: object[]) => void) {
      watching.add(this);
    }
    observe(element: Element): void {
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
      for (const element of changed) this.seen.set(element, isSeen(element));
      const entries = changed.map((target) => {
        const box = [{ inlineSize: sizeOf(target).width, blockSize: sizeOf(target).height }];
        return { target, contentRect: rectOf(target), borderBoxSize: box, contentBoxSize: box };
      });
      if (entries.length) this.told(entries);
    }
  }
  replace('ResizeObserver', Sizes);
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
  changes.observe(document, { subtree: true, childList: true, attributeFilter: ['hidden', SHOWN] });
  own.add(toDisposable(() => changes.disconnect()));
  return own;
}
