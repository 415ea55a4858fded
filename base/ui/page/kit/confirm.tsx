import type { ReactNode } from 'react';
import { Dialog, type DialogProps } from './dialog';
import { showLayer } from './layers';

export interface ConfirmOptions extends Pick<DialogProps, 'comesByItself'> {
  message: ReactNode;
  title?: string;
  confirmText?: string;
  cancelText?: string;
}

/** Asks, and answers whether the user agreed. */
export function confirm({ message, title = '提示', ...texts }: ConfirmOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const answer = (agreed: boolean) => {
      close();
      resolve(agreed);
    };
    const close = showLayer(
      <Dialog title={title} {...texts} onConfirm={() => answer(true)} onClose={() => answer(false)}>
        <p>{message}</p>
      </Dialog>,
    );
  });
}
