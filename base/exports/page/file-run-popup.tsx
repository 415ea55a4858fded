/*
 * Fetches a list of files in a popup, shows the state of each, and offers to open what was saved.
 * The FileRun component starts the work when it mounts and gathers the outcomes by task id; when
 * fetchFiles resolves it passes them to onEnd. That callback fills the variables isOver and saved,
 * which the popup's button handlers read to decide what a press means. Cancelling goes the other
 * way, through the abort signal that showFileRun hands down.
 */
import { useEffect, useState } from 'react';
import { systemClock } from '../../core/common/clock';
import { processLog } from '../../core/common/process-log';
import { Progress } from '../../ui/page/kit/states';
import { Popup } from '../../ui/page/popup/popup';
import { type FileOutcome, type FileSource, type FileTask, fetchFiles } from '../common/file-run';
import './file-run-popup.css';
import { openFiles, openFolderOf } from './open-files';

type Outcomes = ReadonlyMap<string, FileOutcome>;

export interface FileRunProps<T extends FileTask> {
  title: string;
  tasks: readonly T[];
  source: FileSource<T>;
}

/** Fetches the files before the user's eyes. In the end he knows of each whether it is there, and where. */
export function showFileRun<T extends FileTask>({ title, tasks, source }: FileRunProps<T>): void {
  const stopping = new AbortController();
  let saved: readonly string[] = [];
  let isOver = false;
  const popup = Popup.show({
    ...{ title, modal: true, style: { width: 720 }, buttons: ['取消'], disableEnter: true },
    content: (
      <FileRun
        {...{ tasks, source, signal: stopping.signal }}
        onEnd={(outcomes) => {
          // The popup constant is assigned by now, because a promise callback never runs
          // synchronously within Popup.show.
          isOver = true;
          // Follows the order of the tasks, not that in which they finished. An outcome without a
          // path adds nothing: if the second of three has none, two paths remain.
          saved = tasks.flatMap(({ id }) => outcomes.get(id)?.path ?? []);
          popup.setButton(saved.length ? ['打开所在目录', '打开文件', '关闭'] : ['关闭']);
        }}
      />
    ),
    // While files are being fetched the only button cancels, and the popup waits for the outcomes.
    // Afterwards the check for an empty saved must precede the press numbers: the lone close
    // button is press 0, which otherwise means opening the folder.
    onBtnClick(press) {
      if (!isOver) stopping.abort();
      else if (!saved.length || press === 2) return true;
      else if (press === 1) openFiles(saved);
      else openFolderOf(saved[0]);
      return false;
    },
    // what is there then is told first
    popupClosing() {
      // Closing during the run cancels it as the button does. Once isOver is set the abort comes
      // too late to matter and the answer is false.
      stopping.abort();
      return !isOver;
    },
  });
}

interface Props<T extends FileTask> extends Omit<FileRunProps<T>, 'title'> {
  signal: AbortSignal;
  onEnd(outcomes: Outcomes): void;
}

function FileRun<T extends FileTask>({ tasks, source, signal, onEnd }: Props<T>) {
  const [outcomes, setOutcomes] = useState<Outcomes>(new Map());
  const [isOver, setOver] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: fetched once
  useEffect(() => {
    // Kept beside the state, since this effect sees only the outcomes of the first render. Each
    // outcome makes a new Map, so React notices the change, and onEnd gets the full one without
    // waiting for a render.
    let known: Outcomes = new Map();
    const tell = (outcome: FileOutcome) => {
      if (outcome.error) processLog.warn('[FileRun] not saved:', outcome.id, outcome.error);
      known = new Map([...known, [outcome.id, outcome]]);
      setOutcomes(known);
    };
    void fetchFiles(tasks, source, { tell, signal, clock: systemClock }).then(() => {
      setOver(true);
      onEnd(known);
    });
  }, []);
  // Tasks that have no outcome yet are in none of the three counts.
  const count = (state: FileOutcome['state']) =>
    [...outcomes.values()].filter((outcome) => outcome.state === state).length;
  const [saved, failed, cancelled] = [count('saved'), count('failed'), count('cancelled')];
  return (
    <div className="file-run">
      {isOver ? (
        <p role="status">
          已保存 {saved} 个文件
          {failed > 0 && `，${failed} 个失败`}
          {cancelled > 0 && `，已取消 ${cancelled} 个`}
        </p>
      ) : (
        <p role="status">
          正在下载，已完成 {outcomes.size} / {tasks.length}
        </p>
      )}
      <Progress label="下载进度" value={outcomes.size / tasks.length} />
      <ul>
        {tasks.map(({ id, name }) => (
          <li key={id}>
            <File name={name} outcome={outcomes.get(id)} />
          </li>
        ))}
      </ul>
    </div>
  );
}

const captions = { saved: '已保存', failed: '失败', cancelled: '已取消，未保存' } as const;

function File({ name, outcome }: { name: string; outcome: FileOutcome | undefined }) {
  // A task without an outcome gives three undefined values and is shown as waiting under its task
  // name. With a path the last piece is shown, as in C:\out\a.pdf giving a.pdf, so the name on
  // disk wins over the task's.
  const { state, path, error } = outcome ?? {};
  return (
    <>
      <span className="name" title={path ?? name}>
        {path?.split(/[\\/]/).at(-1) ?? name}
      </span>
      <span className={state ?? 'waiting'}>
        {state ? captions[state] : '等待中'}
        {error && `：${error}`}
      </span>
    </>
  );
}
