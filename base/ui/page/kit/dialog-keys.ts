import { enterInView } from '../../../../shell/common/view';
import { TempStore } from '../../../backend/common/temp-store';
import { type Disposable, toDisposable } from '../../../core/common/lifecycle';
import { BOUNCE, leavePress, pressQuickKey, READING } from '../../../core/common/presses';
import { PreferenceSetting } from '../../../core/common/vocabulary/preference-setting';
import { isTextField, type KeyPress, type LayerId, shortcutUtil } from '../../../core/page/shortcuts';

// Who has the keyboard while dialogs are open. Each takes a layer of shortcuts for as long as it is shown, and the layer
// below has the keys again when it goes. Enter and Escape are heard wherever the focus is, and by the uppermost alone.
// All other keys reach the panels below, which work beside a dialog.

/** The layers of open dialogs, each with the one that was active before. */
const open = new Map<LayerId, LayerId>();
/** Those of them that want an answer before anything else is begun, each with its box, which is drawn later. */
const asking = new Map<LayerId, (() => Element | null) | undefined>();

const never = Number.NEGATIVE_INFINITY;
let [enteredAt, closedAt, isSame] = [never, never, false];
/** When what the latest press of any key or button does at once was done. `isTyping`: it wrote into a field. */
let [doneAt, isTyping] = [never, false];

let change = { at: never, isOver: false };

/** No finger stops sooner at what has come under the pointer, and none answers it. In ms. */
const STOPPING = 300;
/** A hand that clicks doesn't hold quite still. In px. */
const STILL = 4;
type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;
/** A click there was meant for what the user has seen until then. */
let covered: { box: Box; at: number; ms: number } | undefined;
type Place = Pick<MouseEvent, 'clientX' | 'clientY'>;
/** Where the pointer is, and was when a button of it was last pressed. */
let pointer: Place = { clientX: 0, clientY: 0 };
let pressed = pointer;
/** What begins with a press that was left goes with it, however long that is held. */
let isLeft = false;

/**
 * What the user sees has changed by itself: a question came while he typed, or one went when the firm had answered. An Enter that
 * comes before he can have read that was meant for what stood there. `isOver`: what he types since then is meant for what is there
 * now. So is a click, but for one in the `box` that nothing was seen of.
 */
export function changedByItself(isOver: boolean, box?: Box): void {
  const at = performance.now();
  change = { at, isOver };
  // a text that comes in a dialog changes nothing about what that covers
  if (isOver) covered = box && { box, at, ms: READING };
}

/**
 * A dialog has opened. Who wants to click in it moves there first, unless he waits for it: he has just asked for it by a press, or clicks
 * again where he has clicked.
 */
function coverAim(): void {
  const at = performance.now();
  const isAwaited = (!isTyping && at - doneAt < BOUNCE) || isIn(around(pressed), pointer);
  covered = isAwaited ? undefined : { box: around(pointer), at, ms: STOPPING };
}

/** Who presses on in a hurry hasn't read it any better. */
function isHurried({ timeStamp }: Event, since: { at: number } = change, ms = READING): boolean {
  if (timeStamp - since.at >= ms) return false;
  since.at = timeStamp;
  leavePress();
  return true;
}

function drop(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** A page that is busy takes long over it: what goes meanwhile goes by the press. */
function followPress(isWriting: boolean): void {
  [doneAt, isTyping] = [Number.POSITIVE_INFINITY, isWriting];
  setTimeout(() => {
    doneAt = performance.now();
  });
}

function hearKey(event: KeyboardEvent): void {
  const { key, repeat, timeStamp } = event;
  if (repeat) return;
  const isCommand = /^(Enter|Escape|F\d+)$/.test(key) || event.ctrlKey || event.altKey;
  followPress(!isCommand && isTextField(event.target));
  if (key !== 'Enter') {
    // it presses the button that has the focus
    if (key === ' ' && !isTyping && isHurried(event)) return drop(event);
    if (change.isOver) change.at = never;
    if (/^F\d+$/.test(key)) pressQuickKey();
    return;
  }
  isSame = timeStamp - enteredAt < BOUNCE;
  enteredAt = timeStamp;
  // it was meant for the dialog that has just closed: the form below would send its order
  if ((isSame && timeStamp - closedAt < BOUNCE) || isHurried(event)) drop(event);
}

/** What it has asked for there is asked here, and it may bounce. */
function hearEnterInView({ detail: age }: CustomEventInit<number>): void {
  enteredAt = performance.now() - (age ?? 0);
}

function hearClick(event: MouseEvent): void {
  // one that a key makes has no count, and no place
  if (event.type === 'mousedown') {
    isLeft = isForCovered(event);
    pressed = placeOf(event);
  }
  if (isLeft && event.detail) return drop(event);
  followPress(false);
  if (change.isOver) change.at = never;
}

/** Whether it was meant for what the user had seen there. Who goes on elsewhere has seen what is there now. */
function isForCovered(event: MouseEvent): boolean {
  if (!covered || event.button || !isIn(covered.box, event)) return false;
  // what is typed next would go into another field, if this one didn't get the focus
  if (change.isOver && isTextField(event.target)) return false;
  if (!isHurried(event, covered, covered.ms)) return false;
  covered.box = around(event);
  return true;
}

const isIn = ({ left, right, top, bottom }: Box, { clientX: x, clientY: y }: Place): boolean =>
  x >= left && x < right && y >= top && y < bottom;

const around = ({ clientX: x, clientY: y }: Place): Box => ({
  ...{ left: x - STILL, right: x + STILL, top: y - STILL, bottom: y + STILL },
});

const placeOf = ({ clientX, clientY }: Place): Place => ({ clientX, clientY });

function followPointer(event: MouseEvent): void {
  pointer = placeOf(event);
}

globalThis.addEventListener?.('mousemove', followPointer, true);
globalThis.addEventListener?.('keydown', hearKey, true);
globalThis.addEventListener?.(enterInView, hearEnterInView, true);
for (const type of ['mousedown', 'click', 'dblclick'] as const) {
  globalThis.addEventListener?.(type, hearClick, true);
}

/** Whether the latest Enter is a key that bounced: it was meant for what stood there before, and answers no question. */
export const hasBounced = (): boolean => isSame;

export interface DialogKeys {
  onEnter(): void;
  onEscape(): void;
  /** False leaves the key to whoever is below. */
  accepts?(press: KeyPress): boolean;
  /** It stands beside the user's work, and keeps him from nothing. */
  isAside?: boolean;
  box?(): Element | null;
}

export function takeKeys({ onEnter, onEscape, accepts, isAside = false, box }: DialogKeys): Disposable {
  const before = shortcutUtil.getActiveLayerId();
  TempStore.getInstance().setValue(PreferenceSetting.PBPopupPreActiveLayerId, before);
  const layer = shortcutUtil.createLayer();
  // the very Enter that has asked for it is still on its way: it would answer a question that nobody has seen
  const cause = enteredAt;
  const isCause = () => enteredAt === cause && cause > never;
  const bind = (key: string, run: () => void) =>
    shortcutUtil.bind({ key, layer, disBubble: true, ...(accepts && { accepts }) }, run);
  bind('enter', () => {
    if (!hasBounced() && !isCause()) onEnter();
  });
  bind('esc', onEscape);
  open.set(layer, before);
  if (!isAside) {
    asking.set(layer, box);
    coverAim();
    // what follows from a press, here or in a view, is awaited; where that took long, its user may have pressed again just now
    const at = performance.now();
    const isLate = at - Math.max(doneAt, enteredAt) >= READING;
    change = { at: isTyping ? at : isLate ? at - READING + STOPPING : never, isOver: false };
  }
  return toDisposable(() => {
    closedAt = performance.now();
    // what lies above it stays as it was
    const isUppermost = [...asking.keys()].at(-1) === layer;
    if (isUppermost && closedAt - doneAt >= BOUNCE) changedByItself(true, box?.()?.getBoundingClientRect());
    open.delete(layer);
    asking.delete(layer);
    for (const [other, below] of open) if (below === layer) open.set(other, before);
    shortcutUtil.removeLayer(layer);
  });
}

/** Where a component binds its keys: one that comes to life behind a dialog binds them below it, or they would go with it. */
export function layerFor(element: Element | null): LayerId {
  const [below] = open.values();
  return below === undefined || element?.closest('dialog') ? shortcutUtil.getActiveLayerId() : below;
}

/** Whether a dialog is open in this window that has to be answered first. What stands in the uppermost one has its turn. */
export function isHasPopup(from?: Element | null): boolean {
  if (!asking.size) return false;
  const uppermost = [...asking.values()].at(-1);
  return !from || !uppermost?.()?.contains(from);
}
