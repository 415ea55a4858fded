import { useState } from 'react';
import { IPC_EVENTS } from '../../../core/common/ipc-events';
import { processLog } from '../../../core/common/process-log';
import { Icon } from './icons';
import { TextField } from './text-field';

interface FileKind {
  name: string;
  /** Without the dot. */
  extensions: string[];
}

interface PathFieldProps {
  value?: string;
  onChange?(path: string): void;
  placeholder?: string;
  disabled?: boolean;
  className?: string;
}

interface Window {
  OB: { ipc: { invoke(channel: string, name: string, options: object): Promise<unknown> } };
}

/** A path that a click, or Enter, lets the user choose. */
function PathField({ ask, ...props }: PathFieldProps & { ask(): Promise<string | undefined> }) {
  const { value = '', onChange, placeholder = '请选择', disabled, className } = props;
  const [isAsking, setAsking] = useState(false);

  async function choose(): Promise<void> {
    if (disabled || isAsking) return;
    setAsking(true);
    try {
      const path = await ask();
      if (path) {
        onChange?.(path);
        // the next Enter is meant for what the path was chosen for
        if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
      }
    } catch (error) {
      processLog.error('[PathField]', error);
    }
    setAsking(false);
  }
  return (
    <TextField
      role="button"
      aria-haspopup="dialog"
      className={className}
      value={value}
      title={value}
      placeholder={placeholder}
      disabled={disabled}
      onChange={() => {}}
      onClick={() => void choose()}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.repeat) return;
        event.preventDefault();
        void choose();
      }}
      suffix={<Icon name="more" />}
    />
  );
}

/** The path that the user chose, if any. */
export async function askForPath(
  name: 'showOpenDialog' | 'showSaveDialog',
  options: object,
): Promise<string | undefined> {
  const { ipc } = (globalThis as unknown as Window).OB;
  const answer = (await ipc.invoke(IPC_EVENTS.invoke.dialog, name, options)) as {
    filePaths?: string[];
    filePath?: string;
  };
  return answer.filePath ?? answer.filePaths?.[0];
}

export interface FolderSelectProps extends PathFieldProps {
  callback?(path: string): void;
  /** Chooses the file to write instead of a folder. */
  downloadFile?: boolean;
  /** What such a file's name ends with. */
  suffixName?: string;
}

export function FolderSelect({ callback, downloadFile, suffixName = '.csv', onChange, ...field }: FolderSelectProps) {
  async function ask(): Promise<string | undefined> {
    if (!downloadFile) {
      const properties = ['openDirectory', 'createDirectory'];
      return askForPath('showOpenDialog', { title: '文件夹选择', buttonLabel: '选择该文件夹', properties });
    }
    const path = await askForPath('showSaveDialog', {
      title: '文件保存',
      buttonLabel: '保存',
      defaultPath: field.value,
    });
    return path && !path.endsWith(suffixName) ? path + suffixName : path;
  }
  return (
    <PathField
      {...field}
      ask={ask}
      onChange={(path) => {
        callback?.(path);
        onChange?.(path);
      }}
    />
  );
}

/** A file to read. */
export function OpenDialog({ filters, ...field }: PathFieldProps & { filters?: FileKind[] }) {
  const options = { title: '选择文件', buttonLabel: '选择', properties: ['openFile'], filters };
  return <PathField {...field} ask={() => askForPath('showOpenDialog', options)} />;
}
