import { useState } from 'react';
import { IPC_EVENTS } from '../../../core/common/ipc-events';
import { processLog } from '../../../core/common/process-log';
import { readText } from '../../../core/page/node-package';
import { classes } from './classes';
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

/** What the user chose: nothing when he wanted nothing. */
export async function askForPaths(options: object): Promise<string[]> {
  const { ipc } = (globalThis as unknown as Window).OB;
  const answer = (await ipc.invoke(IPC_EVENTS.invoke.dialog, 'showOpenDialog', options)) as { filePaths?: string[] };
  return answer.filePaths ?? [];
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

export interface FileSelectProps extends Pick<PathFieldProps, 'placeholder' | 'className'> {
  /** Several may be chosen. */
  multi?: boolean;
  onFilePathChange?(paths: string[]): void;
  /** Gets the path, or the paths where several may be chosen. Then nothing is read. */
  callback?(chosen: string | string[]): void;
  /** The content of each file that was read. */
  onChange?(content: string): void;
  onError?(error: unknown): void;
  option?: { encoding?: string };
  width?: number;
}

/** A file, or several, that are read for the owner unless he only wants to know which. */
export function FileSelect({ multi = false, className, width, placeholder, option, ...heard }: FileSelectProps) {
  const { onFilePathChange, callback, onChange, onError } = heard;
  const [filePath, setFilePath] = useState<string | string[]>('');

  async function ask(): Promise<undefined> {
    const properties = ['openFile', ...(multi ? ['multiSelections'] : [])];
    const paths = await askForPaths({ title: '文件选择', buttonLabel: '选择该文件', properties });
    if (!paths.length) return;
    const chosen = multi ? paths : paths.slice(0, 1);
    onFilePathChange?.(chosen);
    if (callback) {
      const given = multi ? chosen : chosen[0]!;
      callback(given);
      return setFilePath(given) as undefined;
    }
    for (const path of chosen) {
      try {
        const content = await readText(path, option?.encoding);
        setFilePath(path);
        onChange?.(content);
      } catch (error) {
        processLog.error('[FileSelect] the file was not taken', path, error);
        onError?.(error);
      }
    }
  }
  return (
    <span className={classes('OBFolderSelect', className)} style={{ width }}>
      <PathField value={[filePath].flat().join('; ')} placeholder={placeholder} ask={ask} />
    </span>
  );
}
