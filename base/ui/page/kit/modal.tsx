import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useRef } from 'react';
import { Button } from './button';
import { Icon } from './icons';

export interface ModalProps {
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
export function Modal(props: ModalProps) {
  const { title, children, width = 432, height, onConfirm, confirmText = '确认', canConfirm = true, busy } = props;
  const { onClose, cancelText = '取消', footer } = props;
  const box = useRef<HTMLDialogElement>(null);
  const name = useId();

  useLayoutEffect(() => {
    const dialog = box.current;
    const before = document.activeElement as HTMLElement | null;
    dialog?.showModal();
    const first = dialog?.querySelector<HTMLElement>('.body :is(input, textarea):enabled') ?? dialog;
    (first === dialog ? (dialog?.querySelector<HTMLElement>('.main:enabled') ?? dialog) : first)?.focus();
    return () => {
      dialog?.close();
      before?.focus();
    };
  }, []);

  function press(event: KeyboardEvent<HTMLElement>): void {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    const target = event.target as HTMLElement;
    // neither key may reach what lies below the dialog
    event.stopPropagation();
    if (event.key === 'Enter' && target.closest('button, a, textarea')) return;
    event.preventDefault();
    if (event.key === 'Escape') onClose?.();
    else if (canConfirm && !busy) onConfirm?.();
  }

  return (
    <dialog
      ref={box}
      className="tm-modal"
      style={{ width, height }}
      aria-labelledby={name}
      onKeyDown={press}
      onCancel={(event) => event.preventDefault()}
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
          <span className="gap" />
          {onConfirm && (
            <Button kind="main" busy={busy} disabled={!canConfirm} onClick={onConfirm}>
              {confirmText}
            </Button>
          )}
          {onClose && cancelText && <Button onClick={onClose}>{cancelText}</Button>}
        </footer>
      )}
    </dialog>
  );
}
