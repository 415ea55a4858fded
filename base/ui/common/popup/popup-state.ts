import { action, makeObservable, observableRef } from 'mobx';
import type { Clock } from '../../../core/common/clock';

export interface PopupButton {
  label: string;
  disabled?: boolean;
  /** The side of the order that it sends, or a warning. */
  kind?: 'buy' | 'sell' | 'danger';
}

/** Which button was pressed, from 0, the confirming one; or the Enter key, which does what that does. */
export type PopupPress = number | 'enter';

export interface PopupRules<Content> {
  title?: unknown;
  buttons?: readonly (string | PopupButton)[] | null;
  /** True, or a promise of it, closes the popup; anything else keeps it. Answer one or the other in every case. */
  onBtnClick?(press: PopupPress, content: Content): boolean | Promise<boolean>;
  /** The popup was closed by its close box or by Escape. */
  onCloseClick?(content: Content): void;
  /** Without it there is no close box, and Escape leaves the popup open. */
  closable?: boolean;
  escKeyDown?(): void;
  disableEnter?: boolean;
  /** Enter came while it can't be confirmed. */
  onEarly?(): void;
  /** The confirming button begins disabled. */
  isButtonDisabled?: boolean;
  /** It can be pressed even while it is disabled. */
  forceOkBtnCanClick?: boolean;
  /** True keeps the popup open, whoever wants to close it. */
  popupClosing?(): boolean | undefined;
  /** It goes, for whatever reason. Called once. */
  popupWillClose?(): void;
}

export interface PopupSurroundings<Content> {
  clock: Clock;
  /** What handlers get of the popup's content. */
  content(): Content;
  /** Takes the popup from the screen. */
  remove(): void;
  /** A handler failed: whether its work was done is unknown, and the popup stays. */
  onFault(error: unknown): void;
  /** Enter came before it can be confirmed. A moment later it may, and nothing else tells that the key did nothing. */
  onEarly(): void;
}

/** A second press within this time, in ms, is the same press. */
const ONE_PRESS = 1000;

/** What is seen of a popup and may change while it is open. */
export interface PopupLook {
  title: unknown;
  buttons: readonly PopupButton[];
  isOkDisabled: boolean;
  isHidden: boolean;
  /** The buttons whose handler hasn't answered yet. */
  busy: readonly number[];
}

/** What a popup does when something is pressed. A confirmation is under way once at a time. */
export class PopupState<Content = unknown> {
  look: PopupLook;
  isClosed = false;
  private readonly pressedAt = new Map<number, number>();

  constructor(
    readonly rules: PopupRules<Content>,
    private readonly around: PopupSurroundings<Content>,
  ) {
    const { title, buttons, isButtonDisabled = false } = rules;
    this.look = {
      title,
      buttons: named(buttons),
      isOkDisabled: isButtonDisabled,
      isHidden: false,
      busy: [],
    };
    makeObservable(this, { look: observableRef, change: action });
  }

  change(part: Partial<PopupLook>): void {
    this.look = { ...this.look, ...part };
  }

  press(index: number): void {
    const { forceOkBtnCanClick, onBtnClick } = this.rules;
    const { buttons, isOkDisabled } = this.look;
    if (buttons[index]?.disabled || (index === 0 && isOkDisabled && !forceOkBtnCanClick)) return;
    // a button of which nobody wants to hear can only mean the end
    if (onBtnClick) this.run(index, index);
    else this.close();
  }

  pressEnter(): void {
    const { onBtnClick, disableEnter } = this.rules;
    const { buttons, isOkDisabled } = this.look;
    if (!onBtnClick || disableEnter) return;
    if (isOkDisabled) {
      this.rules.onEarly?.();
      // after another press that one may be on its way
      if (!this.pressedAt.size) this.around.onEarly();
    } else if (!buttons.some(({ disabled }) => disabled)) this.run(0, 'enter');
  }

  pressEscape(): void {
    this.rules.escKeyDown?.();
    this.leave();
  }

  /** By the close box. */
  leave(): void {
    if ((this.rules.closable ?? true) && this.close()) this.rules.onCloseClick?.(this.around.content());
  }

  /** Answers whether it went. */
  close(): boolean {
    if (this.isClosed || this.rules.popupClosing?.() === true) return false;
    this.destroy();
    return true;
  }

  /** Nobody can keep it from going. */
  destroy(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.around.remove();
    this.rules.popupWillClose?.();
  }

  private run(index: number, press: PopupPress): void {
    const now = this.around.clock.passed();
    const last = this.pressedAt.get(index) ?? Number.NEGATIVE_INFINITY;
    if (this.isClosed || this.look.busy.includes(index) || now - last < ONE_PRESS) return;
    this.pressedAt.set(index, now);
    try {
      const answer = this.rules.onBtnClick?.(press, this.around.content());
      if (answer instanceof Promise) void this.wait(index, answer);
      else if (answer === true) this.close();
    } catch (error) {
      this.around.onFault(error);
    }
  }

  private async wait(index: number, answer: Promise<boolean>): Promise<void> {
    this.change({ busy: [...this.look.busy, index] });
    try {
      if ((await answer) === true) this.close();
    } catch (error) {
      this.around.onFault(error);
    }
    this.change({ busy: this.look.busy.filter((other) => other !== index) });
  }
}

export function named(buttons: PopupRules<never>['buttons']): PopupButton[] {
  return (buttons ?? []).map((button) => (typeof button === 'string' ? { label: button } : button));
}
