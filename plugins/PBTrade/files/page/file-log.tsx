/*
 * Draws the log of the day's files with a search field and a switch for separate logs. The search
 * words belong to the caller, who gets each keystroke and passes the new words back in, while the
 * switch keeps a copy of its own and reports changes. Lines are searched afresh at each render.
 */
import { useEvents } from '@ob/renderer';
import { Checkbox, Empty, TextField } from '@ob/ui';
import { useState } from 'react';
import type { LogLines } from '../common/log-lines';

const SHOWN = 500;

export interface FileLogProps {
  log: LogLines;
  /** What its lines have to say. */
  words: string;
  setWords(words: string): void;
  /** Each file has a log of its own besides. */
  isKeptNow: boolean;
  onKeep(isOn: boolean): void;
}

/** What happened to the day's files since the terminal was started. */
export function FileLog({ log, words, setWords, isKeptNow, onKeep }: FileLogProps) {
  // The prop counts at mount alone; a later change of it doesn't move the checkbox.
  const [isKept, setKept] = useState(isKeptNow);
  // The log changes outside React's state, so without this new lines would wait for some other
  // render.
  useEvents(log.onChange);
  const keep = (isOn: boolean) => {
    setKept(isOn);
    onKeep(isOn);
  };
  const lines = log.find(words, SHOWN);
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
