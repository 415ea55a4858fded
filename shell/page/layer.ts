// A layer of its own for what the shell draws: the page's styles don't reach it, its colours do.

import { keepBrowserOut } from './browser-keys';

/**
 * The reset on the host stops inherited styles but leaves custom properties alone, which is how
 * the --tm- colours get in; each has a fallback for a page that doesn't set it. Class names used
 * by the dialogs must match the ones here.
 */
const styles = `
:host { all: initial; position: fixed; inset: 0; z-index: 2147483000; }
* { box-sizing: border-box; }
.shade { position: absolute; inset: 0; display: grid; place-items: center; background: rgb(0 0 0 / .45);
  font: 12px/1.6 var(--tm-font, "Noto Sans CJK SC", "Microsoft YaHei", sans-serif); color: var(--tm-text, #d5d9e3); }
.box { width: min(440px, calc(100vw - 32px)); max-height: calc(100vh - 32px); display: flex; flex-direction: column;
  background: var(--tm-gray03, #1a1c24); border: 1px solid var(--tm-line-strong, #3d4354); border-radius: 4px;
  box-shadow: var(--tm-shadow, 0 8px 28px rgb(0 0 0 / .5)); }
.box.wide { width: min(760px, calc(100vw - 32px)); height: min(480px, calc(100vh - 32px)); }
header { padding: 0 14px; line-height: 36px; border-bottom: 1px solid var(--tm-line, #2b3040); color: var(--tm-text-weak, #a3abbd); }
footer { display: flex; justify-content: flex-end; gap: 8px; padding: 12px 14px; }
.message { display: flex; gap: 14px; padding: 18px 16px 6px; overflow: auto; user-select: text; }
p { margin: 0 0 8px; white-space: pre-wrap; overflow-wrap: anywhere; }
.strong { font-size: 14px; color: var(--tm-text-strong, #f3f5f9); }
.detail { color: var(--tm-text-weak, #a3abbd); }
.icon { flex: none; width: 26px; height: 26px; border-radius: 50%; text-align: center; font: 600 17px/24px sans-serif;
  border: 1px solid currentColor; color: var(--tm-accent, #599bff); }
.icon.error { color: var(--tm-red01, #f55b5b); } .icon.warning { color: var(--tm-yellow02, #f7a343); }
label { display: flex; align-items: center; gap: 6px; } [hidden] { display: none; }
button, input, select { font: inherit; color: inherit; }
button { min-width: 72px; height: 28px; padding: 0 14px; border: 0; border-radius: 3px; background: var(--tm-gray05, #272b37); cursor: default; }
button:hover { background: var(--tm-gray06, #2f3442); } button:disabled { opacity: .45; }
button.main { background: var(--tm-blue02, #2f6fd6); color: #fff; }
:focus-visible { outline: 1px solid var(--tm-accent, #599bff); outline-offset: 1px; }
.files { flex: 1; min-height: 0; display: grid; grid-template-columns: 132px 1fr; }
nav { padding: 8px; border-right: 1px solid var(--tm-line, #2b3040); overflow: auto; }
nav button, .path button { display: block; width: 100%; min-width: 0; text-align: left; background: none; overflow: hidden; text-overflow: ellipsis; }
.path { display: flex; gap: 8px; padding: 8px 10px; } .path button { width: auto; background: var(--tm-gray05, #272b37); }
.list { display: flex; flex-direction: column; min-height: 0; min-width: 0; }
ul { flex: 1; margin: 0; padding: 0 0 8px; overflow: auto; list-style: none; outline: 0; }
li { display: grid; grid-template-columns: 20px 1fr 90px 130px; gap: 6px; height: 27px; align-items: center; padding: 0 12px; }
li > span { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; } li > .right { text-align: right; color: var(--tm-text-faint, #7c8499); }
.folder, .file { position: relative; border: 1px solid var(--tm-text-faint, #7c8499); border-radius: 1px; }
.folder { width: 14px; height: 10px; background: var(--tm-gray06, #2f3442); } .file { width: 10px; height: 13px; margin-left: 2px; }
.folder::before { content: ""; position: absolute; left: -1px; top: -3px; width: 6px; height: 2px; background: var(--tm-text-faint, #7c8499); }
li:hover { background: var(--tm-hover, #272b37); } li.on { background: var(--tm-selected, #1a2d52); color: var(--tm-text-strong, #f3f5f9); }
li.empty { display: block; padding-top: 40px; height: auto; text-align: center; color: var(--tm-text-faint, #7c8499); }
input[type="text"], select { height: 26px; min-width: 0; padding: 0 8px; border: 1px solid var(--tm-line-strong, #3d4354); border-radius: 3px;
  background: var(--tm-field, #0d0f14); } input[type="text"] { flex: 1; }
.name { display: flex; gap: 8px; padding: 10px 14px 0; align-items: center; }
`;

/**
 * Meant for one use: show puts the box into the page, and close takes the whole layer out and
 * hands the focus back.
 */
export interface Layer {
  show(box: HTMLElement): void;
  close(): void;
}

/**
 * Builds the layer outside the document, so a caller can create its controls around it before
 * show. Escape just calls onEscape; the layer stays until the caller closes it.
 */
export function openLayer(onEscape: () => void): Layer {
  // Must be read before the dialog focuses anything of its own, or close would have nothing to
  // return to.
  const before = document.activeElement as HTMLElement | null;
  // A manual popover isn't closed by the browser on Escape or on a press outside, so a dialog
  // can't vanish without its promise being settled.
  const host = element('div', { popover: 'manual' });
  const root = host.attachShadow({ mode: 'open' });
  const shade = element('div', { className: 'shade' });
  root.append(element('style', { textContent: styles }), shade);
  // keys stay in the dialog, and the page's own shortcuts sleep
  const keys = (event: KeyboardEvent) => {
    // The listener sits on the host and hears keys as they bubble, so the fields and the list
    // inside have had their turn.
    event.stopPropagation();
    // Called here because a stopped key no longer reaches the window, where the page's guard would
    // otherwise do this.
    keepBrowserOut(event);
    // Passed on as it is; the dialogs answer it as a cancel.
    if (event.key === 'Escape') onEscape();
    if (event.key === 'Tab') keepFocusInside(event, root);
  };
  host.addEventListener('keydown', keys);
  return {
    show(box) {
      // Adds to the shade without emptying it, so a second call would set another box beside the
      // first.
      shade.append(box);
      // an open modal of the page leaves everything outside of it dead
      ([...document.querySelectorAll('dialog:modal')].at(-1) ?? document.documentElement).append(host);
      // above whatever else the page has put above itself
      host.showPopover();
    },
    close() {
      // Removing the host ends the popover as well. The element that had the focus may be null or
      // have no focus method, hence the optional calls.
      host.remove();
      before?.focus?.();
    },
  };
}

/**
 * Steps in at the two ends and leaves every other Tab to the browser. With stops A, B and C, Tab
 * on C goes to A and Shift+Tab on A goes to C.
 */
function keepFocusInside(event: KeyboardEvent, root: ShadowRoot): void {
  // Stops that are hidden or disabled are left out: if one of them counted as the end, the focus
  // would never be on it and Tab would leave the dialog. An element that isn't displayed has no
  // offsetParent.
  const stops = [...root.querySelectorAll<HTMLElement>('button, input, select, [tabindex]')].filter(
    (stop) => stop.offsetParent && !(stop as HTMLButtonElement).disabled,
  );
  const end = event.shiftKey ? stops[0] : stops.at(-1);
  // The shadow root has to be asked, as the document reports just the host as active for anything
  // focused inside.
  if (root.activeElement !== end) return;
  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

/**
 * Members are set as properties, not attributes, so they go by their DOM names, such as className,
 * and handlers are given as functions. Strings among the children become text nodes, so a file
 * name with angle brackets shows as written.
 */
export function element<K extends keyof HTMLElementTagNameMap>(
  name: K,
  members: Partial<HTMLElementTagNameMap[K]>,
  children: (Node | string)[] = [],
): HTMLElementTagNameMap[K] {
  const made = Object.assign(document.createElement(name), members);
  // Children come after the members, because setting textContent later would wipe them out.
  made.append(...children);
  return made;
}
