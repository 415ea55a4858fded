import type { ReactNode } from 'react';
import { type OpenPopup, Popup } from '../../ui/page/popup/popup';
import './holding-popups.css';

// What is asked in a dialog that stays until the answer will do.

/** Stands where a question is expected: who presses Enter after the key of a sale or a cancel would take it for done. */
export function notice(title: string, contentBody: string): void {
  Popup.standardNotice({
    ...{ className: 'OB-Popup popup-notice', title, contentBody, buttons: ['确定'], onBtnClick: () => true },
    comesByItself: true,
  });
}

export interface Question<Answer> {
  readonly title: string;
  readonly className: string;
  readonly buttons: readonly string[];
  readonly width: number;
  content(tell: (answer: Answer) => void, hearFault: (show: (fault: string) => void) => void): ReactNode;
  readonly first: Answer;
  /** Why the answer won't do. '' when it does. */
  faultOf(answer: Answer): string;
}

export function askInPopup<Answer>({ title, className, buttons, width, content, first, faultOf }: Question<Answer>) {
  return new Promise<Answer | undefined>((resolve) => {
    let answer = first;
    let showFault = (_fault: string) => {};
    const popup: OpenPopup = Popup.show({
      ...{ title, modal: true, className: `OB-Popup ${className}`, style: { width }, buttons: [...buttons] },
      content: content(
        (changed) => {
          answer = changed;
        },
        (show) => {
          showFault = show;
        },
      ),
      onBtnClick(press) {
        if (press === 1) return true;
        const fault = faultOf(answer);
        showFault(fault);
        if (!fault) resolve(answer);
        return !fault;
      },
      popupWillClose: () => resolve(undefined),
    });
    if (popup.isClosed) resolve(undefined);
  });
}

export interface AskProps<Answer> {
  tell(answer: Answer): void;
  hearFault(show: (fault: string) => void): void;
}
