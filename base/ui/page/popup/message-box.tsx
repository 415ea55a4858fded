/*
 * Opens a popup through `Popup.show` whose content is a message beside the info icon, and returns
 * nothing, so a caller can't wait for its end.
 */
import type { CSSProperties, ReactNode } from 'react';
import { Popup } from './popup';
import { StandardIcon, StandardTemplate } from './standard';

export function MessageBox({ msg, styles }: { msg: ReactNode; styles?: CSSProperties | undefined }) {
  return (
    <div style={styles}>
      <StandardTemplate.infoWithIconTitle icon={StandardIcon.info}>{msg}</StandardTemplate.infoWithIconTitle>
    </div>
  );
}

/** Says something that has to be read, with one button that closes it. */
export function ShowMessageBox(
  title: ReactNode,
  message: ReactNode,
  buttonText = '确认',
  className = 'CommonMessageBox',
  styles?: CSSProperties,
): void {
  Popup.show({
    title,
    className,
    buttons: [buttonText],
    content: <MessageBox msg={message} styles={styles} />,
    // `Popup` closes on true alone: without this answer the button would leave the box open.
    onBtnClick: () => true,
  });
}
