/*
 * Shows a run of statement downloads in a popup, file by file, and at the end offers to open what
 * was saved. The list starts the run when it mounts and keeps the outcomes as they are told; its
 * last call, onEnd, hands them to the popup, which swaps its buttons. The popup's handlers and the
 * list share one abort signal, so a press of the button stops the run without closing the popup.
 */
import { processLog } from '@ob/trade';
import { openFiles, openFolderOf, Popup, Progress } from '@ob/ui';
import { useEffect, useState } from 'react';
import { type DownloadOutcome, type DownloadTask, downloadStatementFiles } from '../common/statement-download';
import { actionNames, type StatementAction } from '../common/statement-files';
import { downloadHost } from './statement-host';

type Outcomes = ReadonlyMap<string, DownloadOutcome>;

/** Fetches the files before the user's eyes. In the end he knows of each whether it is there, and where. */
export function showDownload(tasks: readonly DownloadTask[], action: StatementAction): void {
  const stopping = new AbortController();
  const name = actionNames[action];
  // Both variables are set once, by onEnd, and read by the button handlers. Until then every press
  // means cancel.
  let saved: readonly string[] = [];
  let isOver = false;
  const popup = Popup.show({
    ...{ title: `${name}对账单`, modal: true, style: { width: 720 }, buttons: ['取消'], disableEnter: true },
    content: (
      <DownloadList
        {...{ tasks, name, signal: stopping.signal }}
        onEnd={(outcomes) => {
          isOver = true;
          // Paths follow the order of the tasks, not the order of finishing. An outcome without a
          // path adds nothing: of three tasks with one failed, two paths are left.
          saved = tasks.flatMap(({ applyId }) => outcomes.get(applyId)?.path ?? []);
          // The handler below goes by position: 0 opens the folder, 1 the files, 2 closes. Change
          // the order here and there together.
          popup.setButton(saved.length ? ['打开所在目录', '打开文件', '关闭'] : ['关闭']);
        }}
      />
    ),
    onBtnClick(press) {
      // Cancelling keeps the popup open, since files finished before the stop still have to be
      // listed.
      if (!isOver) stopping.abort();
      else if (!saved.length || press === 2) return true;
      else if (press === 1) openFiles(saved);
      else openFolderOf(saved[0]);
      return false;
    },
    // what is there then is told first
    popupClosing() {
      // Aborting a second time, or after the end, has no effect, so this needs no check of its
      // own.
      stopping.abort();
      return !isOver;
    },
  });
}

interface Props {
  tasks: readonly DownloadTask[];
  name: string;
  signal: AbortSignal;
  onEnd(outcomes: Outcomes): void;
}

function DownloadList({ tasks, name, signal, onEnd }: Props) {
  const [outcomes, setOutcomes] = useState<Outcomes>(new Map());
  const [isOver, setOver] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: fetched once
  useEffect(() => {
    // The effect runs once and would see only the first, empty state for good. This variable
    // carries the latest outcomes between calls of tell and on to onEnd.
    let known: Outcomes = new Map();
    const tell = (outcome: DownloadOutcome) => {
      // A new Map each time, because React skips a state that is the same object. An outcome told
      // again for one applyId replaces the earlier one and isn't counted twice.
      known = new Map([...known, [outcome.applyId, outcome]]);
      setOutcomes(known);
    };
    void downloadStatementFiles(tasks, downloadHost, { tell, signal }).then(({ failDetails }) => {
      if (failDetails.length) processLog.warn('[statements] not saved:', failDetails);
      setOver(true);
      onEnd(known);
    });
  }, []);
  const count = (state: DownloadOutcome['state']) =>
    [...outcomes.values()].filter((outcome) => outcome.state === state).length;
  // The progress counts all outcomes, not just saved files: with 4 tasks, 2 saved and 1 failed, it
  // stands at 3 / 4.
  const [saved, failed, cancelled] = [count('saved'), count('failed'), count('cancelled')];
  return (
    <div className="statement-download">
      {isOver ? (
        <p role="status">
          已保存 {saved} 个文件
          {failed > 0 && `，${failed} 个失败`}
          {cancelled > 0 && `，已取消 ${cancelled} 个`}
        </p>
      ) : (
        <p role="status">
          正在{name}，已完成 {outcomes.size} / {tasks.length}
        </p>
      )}
      <Progress label={`${name}进度`} value={outcomes.size / tasks.length} />
      <ul>
        {tasks.map(({ applyId, fileName }) => (
          <li key={applyId}>
            <File fileName={fileName} outcome={outcomes.get(applyId)} />
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The keys are the states, which also serve as class names of the caption.
 */
const captions = { saved: '已保存', failed: '失败', cancelled: '已取消，未保存' } as const;

function File({ fileName, outcome }: { fileName: string; outcome: DownloadOutcome | undefined }) {
  // A file has no outcome until its own is told; all three are undefined then and the row says it
  // is waiting.
  const { state, path, error } = outcome ?? {};
  // The name on disk may differ from the one asked for, so the path's last part wins. Both kinds
  // of slash are split on.
  const name = path?.split(/[\\/]/).at(-1) ?? fileName;
  return (
    <>
      <span className="name" title={path ?? fileName}>
        {name}
      </span>
      <span className={state ?? 'waiting'}>
        {state ? captions[state] : '等待中'}
        {error && `：${error}`}
      </span>
    </>
  );
}
