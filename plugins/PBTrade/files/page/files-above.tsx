import { Button, HGROUP, View } from '@ob/ui';
import { type ReactNode, useEffect, useState } from 'react';
import type { FileMonitor } from '../common/file-monitor';
import { FileLog } from './file-log';
import { FileList } from './file-read-status-grid';
import type { FileLogs } from './file-services';
import './files.css';

export interface FilesAboveProps {
  /** Under which its user's choices are kept. */
  id: string;
  list: string;
  title?: string;
  monitor: FileMonitor;
  logs: FileLogs;
  /** Each file has a log of its own besides. */
  isKept: boolean;
  onKeep(isOn: boolean): void;
  /** Where the files come from. */
  children: ReactNode;
}

/** The day's files, how they come here, and what has happened to them. */
export function FilesAbove({ id, list, title, monitor, logs, isKept, onKeep, children }: FilesAboveProps) {
  /** What is looked for in the log, while it is open. */
  const [words, setWords] = useState<string>();
  useEffect(() => {
    const listening = logs.onAsk(setWords);
    return () => listening.dispose();
  }, [logs]);
  return (
    <View className="files-above" height={330} minHeight={230}>
      {children}
      <HGROUP id={id}>
        <FileList name={list} {...{ monitor, logs }}>
          {title && <strong>{title}</strong>}
          <Button
            size="s"
            aria-expanded={words !== undefined}
            onClick={() => setWords(words === undefined ? '' : undefined)}
          >
            日志查询
          </Button>
        </FileList>
        {words !== undefined && (
          <View width={420}>
            <FileLog log={logs.lines} {...{ words, setWords, onKeep }} isKeptNow={isKept} />
          </View>
        )}
      </HGROUP>
    </View>
  );
}
