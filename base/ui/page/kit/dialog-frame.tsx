import { type ComponentProps, type KeyboardEvent, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { shortcutUtil } from '../../../core/page/shortcuts';

// What every dialog is: a box above the page that has the keyboard to itself. Its Enter and Escape are bound on a layer
// of shortcuts, so they are heard wherever the focus is, and never by what lies below. A key that is held down since
// before answers nothing, and neither does the second click of a double click.

export interface DialogFrameProps extends Omit<ComponentProps<'dialog'>, 'onCancel' | 'onClose'> {
  onEnter(): void;
  onEscape(): void;
}

export function DialogFrame({ onEnter, onEscape, children, ...box }: DialogFrameProps) {
  const ref = useRef<HTMLDialogElement>(null);
  const press = useEffectEvent((key: string) => (key === 'enter' ? onEnter() : onEscape()));

  useLayoutEffect(() => {
    const dialog = ref.current!;
    const before = document.activeElement as HTMLElement | null;
    const layer = shortcutUtil.createLayer();
    for (const key of ['enter', 'esc']) {
      shortcutUtil.bind({ key, layer, disBubble: true }, ({ repeat }) => !repeat && press(key));
    }
    // Chromium closes a dialog by itself when Escape is pressed often enough
    dialog.setAttribute('closedby', 'none');
    const show = () => {
      if (!dialog.open) dialog.showModal();
    };
    show();
    dialog.addEventListener('close', show);
    dropSecondClick();
    (firstField(dialog) ?? dialog).focus();
    return () => {
      dialog.removeEventListener('close', show);
      shortcutUtil.removeLayer(layer);
      dialog.close();
      before?.focus();
      dropSecondClick();
    };
  }, []);

  return (
    <dialog ref={ref} tabIndex={-1} onKeyDown={pressInside} {...box}>
      {children}
    </dialog>
  );
}

function pressInside(event: KeyboardEvent<HTMLElement>): void {
  if (event.key === 'Enter') keepButtonKeys(event);
  if (event.key === 'Tab' && !event.defaultPrevented) goRound(event);
}

/** On a button, a link and in a text of many lines Enter does what it does there, and nothing else; held down only in
 * the text. */
function keepButtonKeys(event: KeyboardEvent): void {
  const target = event.target as Element;
  if (!target.closest('button, a, textarea')) return;
  event.stopPropagation();
  if (event.repeat && !target.closest('textarea')) event.preventDefault();
}

/** Tab stays in the dialog, instead of leading out to the browser's own buttons. */
function goRound(event: KeyboardEvent<HTMLElement>): void {
  const dialog = event.currentTarget;
  const stops = tabStops(dialog);
  const from = event.shiftKey ? [stops[0], dialog] : [stops.at(-1)];
  if (!from.includes(document.activeElement as HTMLElement)) return;
  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

function tabStops(dialog: HTMLElement): HTMLElement[] {
  const all = [...dialog.querySelectorAll<HTMLElement>('input, textarea, select, button, a[href], [tabindex]')];
  return all.filter((element) => {
    if (element.tabIndex < 0 || element.matches(':disabled') || !element.checkVisibility()) return false;
    if (!(element instanceof HTMLInputElement) || element.type !== 'radio') return true;
    // of a group of circles Tab reaches one
    const group = all.filter((other) => other.matches(`[type=radio][name="${CSS.escape(element.name)}"]`));
    return element === (group.find((other) => other.matches(':checked')) ?? group[0]);
  });
}

function firstField(dialog: HTMLElement): HTMLElement | null {
  const usable = ':enabled:not([readonly])';
  return (
    dialog.querySelector<HTMLElement>(`[autofocus], .body :is(input, textarea)${usable}`) ??
    dialog.querySelector<HTMLElement>('footer .main:enabled')
  );
}

/** It was meant for what stood there before the dialog came or went. */
function dropSecondClick(): void {
  const drop = (event: MouseEvent) => {
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const kinds = ['mousedown', 'mouseup', 'click', 'dblclick'] as const;
  for (const kind of kinds) addEventListener(kind, drop, true);
  setTimeout(() => {
    for (const kind of kinds) removeEventListener(kind, drop, true);
  }, 500);
}
