/*
 * Offers upload, download and removal for the files of the strategy chosen on the manage page.
 * Each action first needs a chosen strategy, and the last two also need chosen rows. Uploads wait
 * in one queue and have a store of their own each, while download and removal use the shared store
 * and one common dialog. That dialog stays open until its work has ended and then shows a summary
 * with a table of failures.
 */
import { type ListAction, sleep, systemClock, type TradeRow, textOf } from '@ob/trade';
import { askForPath, askForPaths, confirm, Loader, Popup, ShowMessageBox } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { fileOwner } from '../common/platform';
import { type FileResult, StrategyFileStore, type UploadTarget } from '../common/strategy-files';
import { platformHost, strategyFileStore as store, strategyLists } from './desk';
import { FailureTable, UploadView } from './upload-view';

// What is done with the files of a strategy.

const LONGEST_REMOVAL = 10_000;

const targetOf = (strategy: TradeRow): UploadTarget => ({
  ...{ fileType: fileOwner.strategy, orgid: textOf(strategy['orgid']), instanceSno: 0 },
  strategySno: Number(strategy['strategy_sno']),
});

/** `done` is told when something may have changed. */
export function fileActions(done: () => void): readonly ListAction[] {
  // Gives the target of the chosen strategy, or shows a hint and gives undefined, after which the
  // action does nothing.
  const chosen = () => {
    const strategy = strategyLists.manage.selected;
    if (!strategy) ShowMessageBox('提示', '请先选择策略');
    return strategy && targetOf(strategy);
  };
  const action = (id: string, caption: string, run: (rows: TradeRow[], target: UploadTarget) => Promise<unknown>) => ({
    ...{ id: `strategyFile-${id}`, action: id, caption },
    log: [`[StrategyFile.${id}]`, `[策略文件-${caption}]`] as const,
    async run(rows: TradeRow[]) {
      const target = chosen();
      if (target) await run(rows, target);
      return undefined;
    },
  });
  // Tells whether there are rows to work on, and asks for some if not. The && after it skips the
  // work then.
  const some = (rows: TradeRow[], word: string) => {
    if (!rows.length) ShowMessageBox('提示', `请选择要${word}的文件`);
    return rows.length > 0;
  };
  return [
    action('upload', '上传', (_rows, target) => upload(target, done)),
    action('download', '下载', async (rows, target) => some(rows, '下载') && download(rows, target)),
    action('delete', '删除', async (rows, target) => some(rows, '删除') && remove(rows, target, done)),
  ];
}

/** One after the other, also those that their user has left: files of one name would take each other's place. */
let uploads: Promise<unknown> = Promise.resolve();

async function upload(target: UploadTarget, done: () => void): Promise<void> {
  const properties = ['openFile', 'multiSelections'];
  const paths = await askForPaths({ title: '选择策略文件', buttonLabel: '上传', properties });
  if (!paths.length) return;
  // A store for this upload alone, so that stopping it or showing its progress doesn't touch
  // another one that waits or runs.
  const own = new StrategyFileStore(platformHost);
  // Begins when the upload before it has ended. As send returns its errors instead of throwing
  // them, a failed upload doesn't hold up those behind it.
  const run = uploads.then(() => send(own, paths, target)).finally(done);
  uploads = run;
  let mayClose = false;
  const popup = Popup.show({
    ...{
      title: '上传策略文件',
      modal: true,
      className: 'strategy-progress',
      buttons: [{ label: '确定', disabled: true }, '终止上传'],
      closable: false,
    },
    content: <Upload store={own} run={run} />,
    onBtnClick() {
      // The first press on stop only asks the store to stop and frees the dialog; the next press
      // closes it. The upload keeps its place in the queue until it has really ended.
      if (mayClose) return true;
      own.stopUpload();
      end();
      return false;
    },
  });
  // a platform that doesn't answer keeps nobody from his orders
  const end = () => {
    mayClose = true;
    popup.setButton(['确定']);
  };
  const fault = await run;
  // Undefined means the files were sent, so the dialog stays with its results. Any text, even an
  // empty one, closes it, and a message follows only if there are words and the user hasn't
  // stopped it.
  if (fault === undefined) return end();
  popup.destroy();
  if (fault && !own.status.isStopped) ShowMessageBox('提示', fault);
}

/** Answers why nothing has gone, '' where its user knows, and nothing when it has. */
async function send(own: StrategyFileStore, paths: readonly string[], target: UploadTarget) {
  try {
    if (!(await own.getStrategyArgData(target.orgid))) return '';
    const files = await own.readFilesInfo(paths);
    // Reading can take a while, and a stop pressed meanwhile must keep the files from being sent.
    if (own.status.isStopped) return '';
    // The check of the files comes first; the confirmation is only reached when that has found
    // nothing wrong.
    const fault = own.fileValidate(files, false) || (await own.confirm(files, target));
    if (fault) return fault;
    await own.fileUpload(target);
    return undefined;
  } catch (error) {
    return (error as Error).message;
  }
}

const Upload = observer(function Upload({ store, run }: { store: StrategyFileStore; run: Promise<unknown> }) {
  const [isOver, setOver] = useState(false);
  useEffect(() => void run.then(() => setOver(true)), [run]);
  return <UploadView store={store} isOver={isOver} />;
});

async function remove(rows: readonly TradeRow[], target: UploadTarget, done: () => void): Promise<void> {
  if (!(await confirm({ title: '删除', message: '策略文件删除后不可恢复，是否确定删除？' }))) return;
  // Hangs on the removal itself and not on the race below, so the lists are reloaded when it
  // really ends, even after the dialog has given up on it.
  const removing = store.remove(rows, target).finally(done);
  const late = sleep(systemClock, LONGEST_REMOVAL).then(() => undefined);
  await showWork('删除策略文件', '删除中', Promise.race([removing, late]), (failures) => {
    // Undefined comes from the time limit, which has won the race; an empty list means that
    // nothing failed. The removal itself isn't cancelled by that.
    if (!failures) return { message: '删除超时', title: '' };
    // With 5 rows and 2 failures it says 3 deleted and 2 failed.
    const message = `删除成功${rows.length - failures.length}个文件, 失败 ${failures.length} 个文件`;
    return { message: failures.length ? message : '全部文件删除成功', title: '删除失败列表：' };
  });
}

async function download(rows: readonly TradeRow[], target: UploadTarget): Promise<void> {
  const properties = ['openDirectory', 'createDirectory'];
  const folder = await askForPath('showOpenDialog', { title: '文件夹选择', buttonLabel: '下载到该文件夹', properties });
  if (!folder) return;
  try {
    // Looks for files that would be overwritten before anything is fetched. If that look itself
    // fails, the download doesn't begin.
    const replaced = await store.replacedIn(folder, rows);
    const message = `文件夹中已有不同的${replaced.join('、')}，下载后会被替换，是否继续？`;
    if (replaced.length && !(await confirm({ title: '下载', message }))) return;
  } catch (error) {
    return void ShowMessageBox('提示', (error as Error).message);
  }
  await showWork(
    '下载策略文件',
    '下载文件中，请耐心等待',
    store.downLoadFile(rows, target, folder),
    (failures = []) => ({
      message: failures.length
        ? `下载成功${rows.length - failures.length}个文件, 失败 ${failures.length} 个文件`
        : '下载成功',
      title: '下载失败列表：',
    }),
    '终止下载',
  );
}

/** What was found wrong, or undefined when nobody knows. */
type Failures = readonly FileResult[] | undefined;

interface Outcome {
  message: string;
  title: string;
}

/** A dialog that stays until the work is over, and says what came of it. */
async function showWork(
  title: string,
  tip: string,
  work: Promise<Failures>,
  outcomeOf: (failures: Failures) => Outcome,
  stop = '',
): Promise<void> {
  // Guards the dialog: until the work has ended a press asks the store to stop and leaves the
  // dialog open, later it closes it. A removal has no buttons in that time, so only a download can
  // be stopped.
  let isOver = false;
  const popup = Popup.show({
    ...{ title, modal: true, className: 'strategy-progress', closable: false },
    buttons: stop ? [{ label: '确定', disabled: true }, stop] : [],
    content: <Work {...{ tip, work, outcomeOf }} />,
    onBtnClick() {
      if (!isOver) store.stopUpload();
      return isOver;
    },
  });
  await work;
  isOver = true;
  popup.setButton(['确定']);
}

function Work({
  tip,
  work,
  outcomeOf,
}: {
  tip: string;
  work: Promise<Failures>;
  outcomeOf(failures: Failures): Outcome;
}) {
  // Wrapped in an object, since failures may be undefined after a time limit and that must differ
  // from work that still goes on.
  const [told, setTold] = useState<{ failures: Failures }>();
  useEffect(() => void work.then((failures) => setTold({ failures })), [work]);
  if (!told) return <Loader tip={tip} />;
  const { message, title } = outcomeOf(told.failures);
  return (
    <>
      <p role="status">{message}</p>
      <FailureTable title={title} head="文件名称" rows={told.failures ?? []} />
    </>
  );
}
