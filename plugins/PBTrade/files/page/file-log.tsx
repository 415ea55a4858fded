import { AppDispatcher, useEvents } from '@ob/renderer';
import { ActionTypes } from '@ob/trade';
import { Checkbox, Empty, TextField } from '@ob/ui';
import { useState } from 'react';
import { logLines } from './file-orders';
import { scanConfig } from './file-settings';

const SHOWN = 500;

/** What happened to the day's files since the terminal was started. */
export function FileLog() {
  const [words, setWords] = useState('');
  const [isKept, setKept] = useState(scanConfig().enableProcessLog === true);
  useEvents(logLines.onChange);
  const keep = (params: boolean) => {
    setKept(params);
    AppDispatcher.handleViewAction({ type: ActionTypes.SWITCH_FOLDER_PROCESS_LOG, params });
  };
  const lines = logLines.find(words, SHOWN);
  return (
    <section className="file-log" aria-label="日志查询">
      <header>
        <Checkbox checked={isKept} onChange={keep}>
          为每个文件保存日志
        </Checkbox>
        <TextField
          value={words}
          onChange={({ target }) => setWords(target.value)}
          placeholder="文件名、编号或原因"
          aria-label="查找日志"
        />
      </header>
      {lines.length ? (
        <ol>
          {lines.map(({ sno, time, text, isError }) => (
            <li key={sno} className={isError ? 'fault' : undefined}>
              <time>{time}</time>
              {text}
            </li>
          ))}
        </ol>
      ) : (
        <Empty title={words ? '没有匹配的日志' : '启动扫描后，这里显示文件的处理过程'} />
      )}
    </section>
  );
}
