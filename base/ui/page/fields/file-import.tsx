import { type ReactNode, useState } from 'react';
import type { Sheet } from '../../../workers/common/sheets';
import { Button, type ButtonProps } from '../kit/button';
import { askForPath } from '../kit/path-field';
import { MessageApi } from '../messages/message-api';
import { readSheets } from './read-sheets';

export interface FileImportOptions {
  /** Without the dot. */
  allowFileTypeArr?: readonly string[];
  /** The columns that a file must have. */
  allowFileHeader?: readonly string[];
  /** Of text files: gbk unless given. */
  iconvDecode?: string;
  /** Cells that show percents are read as they look. */
  showsPercents?: boolean | undefined;
}

export interface FileImportControlProps extends Omit<ButtonProps, 'onChange' | 'onError'> {
  option?: FileImportOptions;
  /** The rows of the first sheet by its captions, and all sheets. */
  onChange(file: { data: Sheet['rows']; sheets: readonly Sheet[]; path: string }): void;
  /** Nothing was imported. Says why, for the user, who is told here when nobody takes it. */
  onError?(message: string): void;
  onFilePathChange?(path: string): void;
  /** What users have to know before they choose one. Answers whether they go on. */
  before?(): Promise<boolean>;
  children?: ReactNode;
}

/** Lets the user choose a table, and reads it. */
export function FileImportControl(props: FileImportControlProps) {
  const { option = {}, onChange, onError, onFilePathChange, before, children = '文件导入', ...button } = props;
  const { allowFileTypeArr: types = ['xlsx', 'xls', 'csv'], allowFileHeader = [], iconvDecode, showsPercents } = option;
  const [isBusy, setBusy] = useState(false);

  async function load(path: string): Promise<void> {
    const isAllowed = types.some((type) => path.toLowerCase().endsWith(`.${type.toLowerCase()}`));
    if (!isAllowed) throw new Error(`仅支持 ${types.map((type) => `.${type}`).join('、')} 文件`);
    const sheets = await readSheets({ path, encoding: iconvDecode, showsPercents });
    const missing = allowFileHeader.filter((header) => !sheets[0]?.headers.includes(header));
    if (missing.length) throw new Error(`文件缺少列：${missing.join('、')}`);
    onChange({ data: sheets[0]?.rows ?? [], sheets, path });
  }
  async function choose(): Promise<void> {
    setBusy(true);
    try {
      if (before && !(await before())) return;
      const filters = [{ name: types.map((type) => `*.${type}`).join(' '), extensions: [...types] }];
      const wishes = { title: '文件选择', buttonLabel: '选择文件', properties: ['openFile'], filters };
      const path = await askForPath('showOpenDialog', wishes);
      if (path) {
        onFilePathChange?.(path);
        await load(path);
      }
    } catch (error) {
      const { message } = error as Error;
      if (onError) onError(message);
      else MessageApi.show({ type: 'error', content: message });
    } finally {
      setBusy(false);
    }
  }
  return (
    <Button {...button} busy={isBusy} onClick={() => void choose()}>
      {children}
    </Button>
  );
}
