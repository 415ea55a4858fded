import type { ReactNode } from 'react';
import type { Disposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { NamedEvents } from '../../common/grid/events';
import { deciding, unlessFalse } from '../../common/popup/deciding';
import { type OpenPopup, outcomeOf, Popup, type PopupOptions, type PopupOutcome } from './popup';
import { inTemplate, type StandardOptions, standardConfirm, standardNotice } from './standard';

export interface ModalOptions<Content = unknown> extends StandardOptions<Content> {
  /** It closes in another way than by a button. */
  ModalWillClose?(): void;
}

/** "show" tells the id of a dialog that opens; an event of that name says "hide" when it goes. */
type ModalEvents = { show: string } & Record<string, string>;
const events = new NamedEvents<ModalEvents>();

function open<Content>(options: ModalOptions<Content>): OpenPopup {
  const { modal = true, title, className = '', onBtnClick, popupWillClose, ModalWillClose } = options;
  const id = crypto.randomUUID();
  let isAccepted = false;
  if (modal) {
    processLog.info(`[Modal.show][title: ${typeof title === 'string' ? title : ''}][classname: ${className}]`);
  }
  events.emit('show', id);
  const popup = Popup.show<Content>({
    ...options,
    onBtnClick: deciding(onBtnClick, unlessFalse, () => (isAccepted = true)),
    popupWillClose() {
      popupWillClose?.();
      if (!isAccepted) ModalWillClose?.();
      events.emit(id, 'hide');
    },
  });
  // another one keeps it from opening
  if (popup.isClosed) events.emit(id, 'hide');
  return popup;
}

/** The dialogs of `Popup` under another rule: any answer closes them but false. */
export const Modal = {
  on(name: string, listener: (value: string) => void): Disposable {
    return events.on(name, listener);
  },
  show<Content>(options: ModalOptions<Content>): OpenPopup {
    return open(inTemplate(options));
  },
  /** For a content that brings its own layout. */
  _show<Content>(options: ModalOptions<Content>): OpenPopup {
    const { template, ...rest } = options;
    return open({ ...rest, className: [options.className, template].filter(Boolean).join(' ') });
  },
  showAsync<Content>(options: ModalOptions<Content>): Promise<PopupOutcome<Content>> {
    return outcomeOf(options, unlessFalse, Modal.show);
  },
  confirm<Content>(options: ModalOptions<Content> & { confirmTip?: ReactNode }): Promise<PopupOutcome<Content>> {
    const content = <div className="confirm-tip">{options.confirmTip}</div>;
    return Modal.showAsync(standardConfirm({ className: 'confirm-modal', content, ...options }));
  },
  standardConfirm<Content>(options: ModalOptions<Content>): Promise<PopupOutcome<Content>> {
    return Modal.showAsync(standardConfirm(options));
  },
  standardNotice<Content>(options: ModalOptions<Content>): Promise<PopupOutcome<Content>> {
    return Modal.showAsync(standardNotice(options));
  },
  /** A help text, which a click beside it closes. */
  explain(options: PopupOptions): OpenPopup {
    const fixed = { isExplain: true, disabledMaskClick: true, maskClassName: 'Explain', className: 'explain-modal' };
    return Popup.show({ ...options, ...fixed });
  },
};
