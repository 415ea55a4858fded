// What dialogs are asked for and what they answer. They are drawn in the window that asked.

export interface MessageBoxOptions {
  type?: 'none' | 'info' | 'error' | 'question' | 'warning';
  title?: string;
  message: string;
  detail?: string;
  buttons?: string[];
  /** Has the focus, and is chosen by Enter. */
  defaultId?: number;
  /** What Escape answers; without it a box closed without a button answers -1. */
  cancelId?: number;
  checkboxLabel?: string;
  checkboxChecked?: boolean;
}

export interface FileFilter {
  name: string;
  /** Without dots; "*" is any. */
  extensions: string[];
}

export interface FileDialogOptions {
  title?: string;
  defaultPath?: string;
  buttonLabel?: string;
  filters?: FileFilter[];
  /** Only for opening. Without "openDirectory" files are chosen. */
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory' | 'showHiddenFiles')[];
}

export interface DialogCalls {
  showMessageBox: { options: MessageBoxOptions; answer: { response: number; checkboxChecked: boolean } };
  showOpenDialog: { options: FileDialogOptions; answer: { canceled: boolean; filePaths: string[] } };
  showSaveDialog: { options: FileDialogOptions; answer: { canceled: boolean; filePath?: string } };
}

export type DialogName = keyof DialogCalls;

export const dialogChannel = 'shell:dialog';
export const folderChannel = 'shell:folder';

export interface FolderEntry {
  name: string;
  path: string;
  isFolder: boolean;
  size: number;
  /** Milliseconds since the epoch. */
  changed: number;
}

export interface FolderView {
  path: string;
  parent: string;
  separator: string;
  /** Where people go: name and path. */
  places: [string, string][];
  entries: FolderEntry[];
  error?: string;
}
