import { type ReactNode, useId } from 'react';
import { Button } from './button';
import { DialogFrame, type DialogFrameProps } from './dialog-frame';
import { Icon } from './icons';

export interface DialogProps extends Pick<DialogFrameProps, 'comesByItself'> {
  title: ReactNode;
  children: ReactNode;
  width?: number;
  height?: number;
  /** The main thing: also Enter. */
  onConfirm?(): void;
  confirmText?: string;
  canConfirm?: boolean;
  busy?: boolean;
  /** "取消", the close box and Escape. Without it the dialog can't be left that way. */
  onClose?(): void;
  /** "" leaves only the close box. */
  cancelText?: string;
  /** More at the left of the buttons. */
  footer?: ReactNode;
}

/** A dialog over the page for as long as it is rendered. The focus stays inside and goes back where it was. */
export function Dialog(props: DialogProps) {
  const { title, children, width = 432, height, onConfirm, confirmText = '确认', canConfirm = true, busy } = props;
  const { onClose, cancelText = '取消', footer, comesByItself } = props;
  const name = useId();
  return (
    <DialogFrame
      className="tm-dialog"
      style={{ width, height }}
      aria-labelledby={name}
      focusesField
      comesByItself={comesByItself}
      onEnter={() => canConfirm && !busy && onConfirm?.()}
      onEscape={() => onClose?.()}
    >
      <header>
        <h2 id={name}>{title}</h2>
        {onClose && (
          <button type="button" className="tm-icon-button" aria-label="关闭" onClick={onClose}>
            <Icon name="close" />
          </button>
        )}
      </header>
      <div className="body">{children}</div>
      {(onConfirm || footer) && (
        <footer>
          {footer}
          <span className="buttons">
            {onConfirm && (
              <Button kind="main" hotkey="Enter" busy={busy} disabled={!canConfirm} onClick={onConfirm}>
                {confirmText}
              </Button>
            )}
            {onClose && cancelText && (
              <Button hotkey="Esc" onClick={onClose}>
                {cancelText}
              </Button>
            )}
          </span>
        </footer>
      )}
    </DialogFrame>
  );
}
