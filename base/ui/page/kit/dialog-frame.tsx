import {
  type ComponentProps,
  type KeyboardEvent,
  type RefObject,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { Emitter } from '../../../core/common/lifecycle';
import { PanelContext } from '../../../core/page/panel';
import { changedByItself, hasBounced, takeKeys } from './dialog-keys';
import { enterField } from './text-field';

// What every dialog is: a box above the page, with the focus inside for as long as it is shown. What was pressed before
// it came, or twice, means nothing to it.

/** Faster than this nobody notices that one has come by itself, and stops his finger. In ms. */
const NOTICING = 500;

const changed = new Emitter<undefined>();
/** Another dialog is the uppermost. */
export const onTopDialogChange = changed.event;

/** Nothing outside it can be used. */
export function topDialog(): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>('dialog:modal')].at(-1);
}

export interface DialogFrameProps extends Omit<ComponentProps<'dialog'>, 'onCancel' | 'onClose' | 'ref'> {
  /** Nothing else can be used meanwhile. */
  isModal?: boolean;
  isHidden?: boolean;
  /** Its first field has the focus to begin with, or the button for Enter; else the dialog itself has it. */
  focusesField?: boolean;
  /** It came by itself beside what the user types in: neither the focus nor any click is kept from that. */
  keepsFocus?: boolean;
  /** Nobody has asked for it, or it stands where another question is expected: an Enter that comes before it can have been read answers nothing. */
  comesByItself?: boolean;
  /** Only whoever has taken the keys already leaves these out. */
  onEnter?(): void;
  onEscape?(): void;
  ref?: RefObject<HTMLDialogElement | null>;
}

export function DialogFrame(props: DialogFrameProps) {
  const {
    isModal = true,
    isHidden = false,
    focusesField = false,
    keepsFocus = false,
    comesByItself = false,
    onEnter,
    onEscape,
    children,
    ref: given,
    ...box
  } = props;
  const own = useRef<HTMLDialogElement>(null);
  const ref = given ?? own;
  const pressEnter = useEffectEvent(() => onEnter?.());
  const pressEscape = useEffectEvent(() => onEscape?.());
  const takesKeys = Boolean(onEnter ?? onEscape);

  useLayoutEffect(() => {
    if (isHidden || !takesKeys) return;
    const keys = takeKeys({ onEnter: pressEnter, onEscape: pressEscape, box: () => ref.current });
    if (comesByItself) changedByItself(false);
    return () => keys.dispose();
  }, [ref, isHidden, takesKeys, comesByItself]);

  useLayoutEffect(() => {
    if (isHidden) return;
    const dialog = ref.current!;
    const before = document.activeElement as HTMLElement | null;
    // what is inert when it opens isn't given the focus, and a click of that moment reaches what lies below
    dialog.inert = keepsFocus;
    const hide = open(dialog, isModal);
    if (keepsFocus) {
      const seeing = setTimeout(() => {
        dialog.inert = false;
      }, NOTICING);
      return () => {
        clearTimeout(seeing);
        const isInside = dialog.contains(document.activeElement);
        hide();
        if (isInside) giveBack(before);
      };
    }
    const wanted = dialog.querySelector<HTMLElement>('[data-first]');
    enterField(wanted ?? ((focusesField && firstField(dialog)) || dialog));
    dropSecondClick();
    changed.fire(undefined);
    return () => {
      const isElsewhere = document.activeElement !== before;
      hide();
      if (isElsewhere) giveBack(before);
      // what had the focus may be gone, but not the dialog that it stood in
      if (document.activeElement === document.body) topDialog()?.focus();
      dropSecondClick();
      changed.fire(undefined);
    };
  }, [ref, isHidden, isModal, focusesField, keepsFocus]);

  return (
    <dialog ref={ref} tabIndex={-1} onKeyDown={pressInside} {...box}>
      <PanelContext value={ref}>{children}</PanelContext>
    </dialog>
  );
}

/**
 * React hears of no focus while it takes a dialog away, so the field is told afterwards: it marks what stands in it, or the 500 that
 * a trader types when he has seen his 300 in the confirmation would make 300,500 of it.
 */
function giveBack(field: HTMLElement | null): void {
  field?.focus();
  queueMicrotask(() => {
    if (!(field instanceof HTMLInputElement) || document.activeElement !== field) return;
    // a list would open by itself, and take the next Enter
    if (field.role === 'combobox') field.select();
    else field.dispatchEvent(new FocusEvent('focusin', { bubbles: true }));
  });
}

function open(dialog: HTMLDialogElement, isModal: boolean): () => void {
  // beside a modal dialog only another one can be used
  if (!isModal && !topDialog()) {
    dialog.popover = 'manual';
    dialog.showPopover();
    return () => dialog.hidePopover();
  }
  dialog.popover = null;
  // Chromium closes a dialog by itself when Escape is pressed often enough
  dialog.setAttribute('closedby', 'none');
  const show = () => {
    if (!dialog.open) dialog.showModal();
  };
  show();
  dialog.addEventListener('close', show);
  return () => {
    dialog.removeEventListener('close', show);
    dialog.close();
  };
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
  if ((event.repeat || hasBounced()) && !target.closest('textarea')) event.preventDefault();
}

/** Tab stays in the dialog, instead of leading out to the browser's own buttons. */
function goRound(event: KeyboardEvent<HTMLElement>): void {
  const dialog = event.currentTarget;
  const stops = tabStops(dialog);
  const from = event.shiftKey ? [stops[0], dialog] : [stops.at(-1)];
  if (stops.length && !from.includes(document.activeElement as HTMLElement)) return;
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
    dialog.querySelector<HTMLElement>(`.body :is(input, textarea)${usable}`) ??
    dialog.querySelector<HTMLElement>('footer .main:enabled')
  );
}

/** It was meant for what stood there before the dialog came or went. */
function dropSecondClick(): void {
  const kinds = ['mousedown', 'mouseup', 'click', 'dblclick'] as const;
  const drop = (event: MouseEvent) => {
    // a press that begins anew is meant for what is there now
    if (event.type === 'mousedown' && event.detail === 1) end();
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const end = () => {
    for (const kind of kinds) removeEventListener(kind, drop, true);
  };
  for (const kind of kinds) addEventListener(kind, drop, true);
  setTimeout(end, 500);
}
