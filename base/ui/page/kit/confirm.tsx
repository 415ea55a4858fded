import type { ReactNode } from 'react';
import { Dialog, type DialogProps } from './dialog';
import { showLayer } from './layers';

export interface ConfirmOptions extends Pick<DialogProps, 'comesByItself'> {
  message: ReactNode;
  title?: string;
  confirmText?: string;
  cancelText?: string;
}

/** Asks, and answers whether the user agreed. Without a way to refuse it only tells: an Enter too many would take it away unread. */
export function confirm({ message, title = '提示', ...texts }: ConfirmOptions): Promise<boolean> {
  const comesByItself = texts.comesByItself ?? texts.cancelText === '';
  return new Promise((resolve) => {
    const answer = (agreed: boolean) => {
      close();
      resolve(agreed);
    };
    const close = showLayer(
      <Dialog
        title={title}
        {...texts}
        {...{ comesByItself }}
        onConfirm={() => answer(true)}
        onClose={() => answer(false)}
      >
        <p>{message}</p>
      </Dialog>,
    );
  });
}
