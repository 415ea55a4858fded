import { createRef } from 'react';
import { TempStore } from '../../../backend/common/temp-store';
import { systemClock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { deciding, onTrue } from '../../common/popup/deciding';
import { named, type PopupPress, type PopupRules, PopupState } from '../../common/popup/popup-state';
import { changedByItself, takeKeys } from '../kit/dialog-keys';
import { showLayer } from '../kit/layers';
import { toast } from '../kit/toast';
import { showMessage } from '../messages/messages';
import { type PopupLooks, PopupView } from './popup-view';
import { type StandardOptions, standardConfirm, standardNotice } from './standard';

/** Handlers get the component that is the popup's content, or the popup when that gives nothing of itself. */
export interface PopupOptions<Content = unknown> extends PopupRules<Content>, PopupLooks {
  /** A click beside it closes it. */
  disabledMaskClick?: boolean;
  /** No other popup opens meanwhile, unless that is forced to. */
  occupy?: boolean;
  force?: boolean;
  /** Nobody has asked for it, or it stands where another question is expected: an Enter that comes before it can have been read answers nothing. */
  comesByItself?: boolean;
}

/** How long one that is `animated` fades, in ms. */
const FADING = 200;

const tooEarly = '按回车时还不能确认，未执行';

/** A popup that is open, as who opened it has it in hand. */
export class OpenPopup {
  private readonly box = createRef<HTMLDialogElement>();
  private readonly content = createRef<unknown>();
  private readonly state: PopupState;
  private removeLayer = (): void => {};
  private keys: Disposable | undefined;

  constructor(private readonly options: PopupOptions) {
    this.state = new PopupState(options, {
      clock: systemClock,
      content: () => this.content.current ?? this,
      remove: () => this.remove(),
      onFault(error) {
        processLog.error('[Popup][onBtnClick]', error);
        toast({ type: 'error', content: '处理出错，请核对结果后再操作' });
      },
      onEarly: () => showMessage({ kind: 'warning', key: tooEarly, look: { content: tooEarly } }),
    });
    if (!options.force && TempStore.getInstance().getValue(occupied)) {
      this.state.isClosed = true;
      return;
    }
    // at once, not when it is drawn: a key that comes meanwhile isn't for what lies below, nor for what nobody has read
    this.takeKeys();
    if (options.comesByItself) changedByItself(false);
    if (options.occupy) occupy(true);
    this.removeLayer = showLayer(
      <PopupView
        state={this.state}
        looks={options}
        box={this.box}
        content={this.content}
        given={{
          setclass: (name, isSet) => this.setclass(name, isSet),
          setButton: (buttons) => this.setButton(buttons),
          setOkBtnDisabled: (isDisabled) => this.setOkBtnDisabled(isDisabled),
        }}
      />,
    );
    if (options.disabledMaskClick) addEventListener('click', this.closeBeside, true);
  }

  /** Its element, once it is drawn. */
  get popupRef(): HTMLDialogElement | null {
    return this.box.current;
  }
  get isClosed(): boolean {
    return this.state.isClosed;
  }

  close(): void {
    this.state.close();
  }
  /** Closes it even where `popupClosing` would keep it. */
  destroy(): void {
    this.state.destroy();
  }
  hide(): void {
    this.state.change({ isHidden: true });
    this.keys?.dispose();
    this.keys = undefined;
  }
  show(): void {
    if (this.isClosed) return;
    this.state.change({ isHidden: false });
    this.takeKeys();
  }
  setTitle(title: PopupOptions['title']): void {
    this.state.change({ title });
  }
  setButton(buttons: PopupOptions['buttons']): void {
    this.state.change({ buttons: named(buttons) });
  }
  setOkBtnDisabled(isOkDisabled: boolean): void {
    this.state.change({ isOkDisabled });
  }
  setclass(name: string, isSet: boolean): void {
    this.box.current?.classList.toggle(name, isSet);
  }

  /** A layer over the window covers those that stand beside the user's work. */
  private get isSeen(): boolean {
    return this.box.current?.checkVisibility({ visibilityProperty: true }) ?? false;
  }

  private takeKeys(): void {
    const { modal = true } = this.options;
    const whenSeen = (run: () => void) => () => this.box.current && run();
    this.keys ??= takeKeys({
      onEnter: whenSeen(() => this.state.pressEnter()),
      onEscape: whenSeen(() => this.state.pressEscape()),
      // beside one that isn't modal the page goes on being used
      isAside: !modal,
      box: () => this.box.current,
      accepts: ({ target }) =>
        modal || (this.isSeen && (target === document.body || this.box.current!.contains(target as Node))),
    });
  }

  private remove(): void {
    this.keys?.dispose();
    removeEventListener('click', this.closeBeside, true);
    if (this.options.occupy) occupy(false);
    if (!this.options.animated) return this.removeLayer();
    this.setclass('Hide', true);
    systemClock.after(FADING, this.removeLayer);
  }

  private readonly closeBeside = ({ target, detail, clientX: x, clientY: y }: MouseEvent): void => {
    const { left, right, top, bottom } = this.box.current?.getBoundingClientRect() ?? new DOMRect();
    const isInside = x >= left && x <= right && y >= top && y <= bottom;
    // a list that hangs out of it belongs to it, as does the choice of a file, and a key's click has no place
    const isOwn = target instanceof Element && target.closest('[popover]:not(dialog), .Close, .opt, .option-label');
    if (detail && this.box.current && !isInside && !isOwn) this.close();
  };
}

const occupied = 'PopupOccupy';
function occupy(isOccupied: boolean): void {
  TempStore.getInstance().setValue(occupied, isOccupied);
}

/** How a popup ended: by a button, or in any other way. */
export interface PopupOutcome<Content = unknown> {
  type: 'btnclick' | 'destroyed';
  idx?: PopupPress;
  el?: Content;
}

/** Resolves when it ends, with the rule by which an answer of the caller's handler closes it. */
export function outcomeOf<Content>(
  options: PopupOptions<Content>,
  closes: (answer: unknown) => boolean,
  open: (options: PopupOptions<Content>) => OpenPopup,
): Promise<PopupOutcome<Content>> {
  return new Promise((resolve) => {
    const popup = open({
      ...options,
      onBtnClick: deciding(options.onBtnClick, closes, (idx, el) => resolve({ type: 'btnclick', idx, el })),
      popupWillClose() {
        options.popupWillClose?.();
        resolve({ type: 'destroyed' });
      },
    });
    if (popup.isClosed) resolve({ type: 'destroyed' });
  });
}

/** Dialogs that code opens. They close when a handler answers true, and stay open when it doesn't. */
export const Popup = {
  /** What it returns is closed already when another popup keeps all others from opening. */
  show<Content>(options: PopupOptions<Content>): OpenPopup {
    return new OpenPopup(options as PopupOptions);
  },
  showAsync<Content>(options: PopupOptions<Content>): Promise<PopupOutcome<Content>> {
    return outcomeOf(options, onTrue, Popup.show);
  },
  /** A question: `idx` 0 or "enter" is the user's yes. */
  standardConfirm<Content>(options: StandardOptions<Content>): Promise<PopupOutcome<Content>> {
    return Popup.showAsync(standardConfirm(options));
  },
  standardNotice<Content>(options: StandardOptions<Content>): Promise<PopupOutcome<Content>> {
    return Popup.showAsync(standardNotice(options));
  },
};
