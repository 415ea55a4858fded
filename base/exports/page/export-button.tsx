/*
 * Draws a button that hands its export settings to ExportPopup when pressed, with the files as
 * they stand at that moment.
 */
import type { ComponentProps, MouseEvent } from 'react';
import { startOperation } from '../../lists/page/start-operation';
import { Button } from '../../ui/page/kit/button';
import { ExportPopup, type ExportPopupProps } from './export-popup';

export interface ExportButtonProps
  extends Omit<ExportPopupProps, 'files'>,
    Pick<ComponentProps<typeof Button>, 'className' | 'disabled'> {
  /** Asked when it is pressed, where a function gives them. */
  files: ExportPopupProps['files'] | (() => ExportPopupProps['files']);
}

/** Lets the user have lists as files. */
export function ExportButton({ className, disabled, files, ...popup }: ExportButtonProps) {
  // A falsy answer of startOperation ends the press before a files function is called or the popup
  // shows. Each press asks that function anew.
  const open = ({ currentTarget }: MouseEvent) => {
    if (!startOperation('[ExportButton]', '[导出]', currentTarget)) return;
    ExportPopup.show({ ...popup, files: typeof files === 'function' ? files() : files });
  };
  return (
    <Button size="s" className={className} disabled={disabled} data-action="export" onClick={open}>
      导出
    </Button>
  );
}
