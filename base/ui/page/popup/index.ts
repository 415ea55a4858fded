// Dialogs that code opens.
export { isHasPopup } from '../kit/dialog-keys';
export { Menu, type MenuSettings } from './menu';
export { MessageBox, ShowMessageBox } from './message-box';
export { Modal, type ModalOptions } from './modal';
export { type OpenPopup, Popup, type PopupOptions, type PopupOutcome } from './popup';
export { PopupRows } from './popup-rows';
export type { PopupContentProps } from './popup-view';
export { StandardIcon, type StandardOptions, StandardTemplate } from './standard';
