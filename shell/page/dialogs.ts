// Dialogs are drawn over the page, whatever the page itself is built with.
import type { DialogCalls, DialogName, FileDialogOptions, FolderView, MessageBoxOptions } from '../common/dialog';
import { dialogChannel, folderChannel } from '../common/dialog';
import type { Ipc } from '../common/types';
import { chooseFiles } from './file-dialog';
import { element, openLayer } from './layer';

/**
 * The listing goes back over the same ipc that brought the request, so a file dialog can ask for
 * folder after folder while the first call is still open. The promise returned here is the answer
 * to that call.
 */
export function answerDialogs(ipc: Ipc): void {
  const listFolder = (path: string) => ipc.invoke(folderChannel, path) as Promise<FolderView>;
  ipc.handle(dialogChannel, (event, name, options) => {
    // Checked before anything is drawn: a request from any other sender ends in an error and opens
    // no layer.
    if (event.senderId !== 0) throw new Error('Dialogs are opened by the main process');
    return showDialog(name as DialogName, options as never, listFolder);
  });
}

function showDialog(
  name: DialogName,
  options: MessageBoxOptions & FileDialogOptions,
  listFolder: (path: string) => Promise<FolderView>,
): Promise<DialogCalls[DialogName]['answer']> {
  // Any name but showMessageBox ends in the file chooser, and showSaveDialog alone turns on saving
  // there.
  return name === 'showMessageBox' ? messageBox(options) : chooseFiles(name === 'showSaveDialog', options, listFolder);
}

const icons = { none: '', info: 'i', question: '?', warning: '!', error: '×' };

/**
 * Resolves once a button or Escape calls close; the checkbox is read at that moment, so its state
 * is reported with Escape too.
 */
function messageBox(options: MessageBoxOptions): Promise<DialogCalls['showMessageBox']['answer']> {
  return new Promise((resolve) => {
    const { type = 'none', title = '', message, detail = '', buttons = ['确定'], defaultId = 0 } = options;
    const check = element('input', { type: 'checkbox', checked: Boolean(options.checkboxChecked) });
    const close = (response: number) => {
      layer.close();
      resolve({ response, checkboxChecked: check.checked });
    };
    const choices = buttons.map((text, index) =>
      element('button', {
        textContent: text,
        className: index === defaultId ? 'main' : '',
        onclick: () => close(index),
      }),
    );
    // Without a cancelId, Escape answers -1, which is no button's index.
    const layer = openLayer(() => close(options.cancelId ?? -1));
    const body = element('div', { className: 'message' }, [
      ...(icons[type] ? [element('i', { className: `icon ${type}`, textContent: icons[type] })] : []),
      element('div', {}, [
        element('p', { className: 'strong', textContent: message }),
        element('p', { className: 'detail', textContent: detail, hidden: !detail }),
        element('label', { hidden: !options.checkboxLabel }, [check, options.checkboxLabel ?? '']),
      ]),
    ]);
    const box = element('section', { className: 'box', role: 'alertdialog', ariaModal: 'true' }, [
      element('header', { textContent: title || 'Ombrel' }),
      body,
      element('footer', {}, choices),
    ]);
    layer.show(box);
    // Focus has to wait for show, as an element outside the document can't take it. A defaultId
    // beyond the buttons focuses none.
    choices[defaultId]?.focus();
  });
}
