/*
 * Opens the form for a new instance or for changing one, and then follows the run in a second
 * dialog. Opening asks the platform for the limits on files first and shows no form without them.
 * Submitting reads and checks the files, asks about a repeated run, and hands the values to an
 * InstanceRun with a file store of its own. The form closes only once that run has been handed
 * over; until then faults appear in the form.
 */
import { CacheStore, host, serverClock, systemDict } from '@ob/renderer';
import { type Form, formatDate, numberOf, SYS_PARAMS, type TradeRow, textOf } from '@ob/trade';
import { askForPaths, Button, confirm, FormView, Loader, Popup, ShowMessageBox } from '@ob/ui';
import { when } from 'mobx';
import { observer } from 'mobx-react-lite';
import { dayStore } from '../../data/page/kept-today';
import { forbiddenTime, type InstanceValues, instanceForm } from '../common/instance-form';
import { InstanceRun, type InstanceRunOptions } from '../common/instance-run';
import { LastRuns, mayRunAnother } from '../common/run-again';
import { StrategyFileStore } from '../common/strategy-files';
import { platformHost, strategyFileStore as store, strategyInstanceListStore, strategyLists } from './desk';
import { UploadView } from './upload-view';

// A new instance of a strategy, or other files for one: the form, and then how it gets on.

const chosen = () => host.configs.getInstance('StrategyInstanceForm', true);
export const choices = (name: 'strategy_instance_run_model' | 'strategy_instance_log_level') =>
  systemDict[name].raws.map(({ subitem: value, subitemname: label }) => ({ value, label }));

let isOpening = false;

/** From a strategy, or with `isEdit` from an instance. Once, however often it is asked for while the platform answers. */
export async function openInstanceForm(data: TradeRow, isEdit: boolean): Promise<void> {
  if (isOpening) return;
  isOpening = true;
  try {
    // Both questions go out together. An edit puts true in place of the second, as it doesn't need
    // the strategy list.
    const asked = [store.getStrategyArgData(textOf(data['orgid'])), isEdit || strategyLists.trade.queryStategyList()];
    const [isAllowed] = await Promise.all(asked);
    if (!isAllowed) return;
  } finally {
    // Also reached when a question fails, or the form could never be opened again.
    isOpening = false;
  }
  const isSame = (row: TradeRow) => numberOf(row['strategy_sno']) === numberOf(data['strategy_sno']);
  // Prefers the row just queried to the one clicked, which may be out of date. An edit keeps its
  // instance row, and so does a strategy that is no longer listed.
  showForm((!isEdit && strategyLists.trade.strategyList.find(isSame)) || data, isEdit);
}

function showForm(data: TradeRow, isEdit: boolean): void {
  // large files take long to read: who has closed the form meanwhile wants nothing to run
  let isClosed = false;
  const form = instanceForm(
    {
      ...{ modes: choices('strategy_instance_run_model'), levels: choices('strategy_instance_log_level') },
      ...{ runtype: textOf(chosen().get('runtype')), frameLogger: textOf(chosen().get('frameLogger')) },
      // The popup is declared further down, which works because this runs only on submit. An
      // answer of false leaves the form open with what was typed.
      onSubmit: (sent) => submit(sent, data, isEdit, () => !isClosed).then((isBegun) => isBegun && popup.destroy()),
    },
    data,
    isEdit,
  );
  const popup = Popup.show({
    ...{ title: isEdit ? '修改策略实例' : '新建策略实例', modal: true, className: 'strategy-form' },
    ...{
      buttons: [isEdit ? '提交修改' : '运行', '取消'],
      content: <StrategyInstanceForm form={form} isEdit={isEdit} />,
    },
    async onBtnClick(press) {
      if (press === 1) return true;
      // Returns false whatever comes of it, as the form is closed by onSubmit and not by the
      // press.
      await form.submit();
      return false;
    },
    popupWillClose() {
      isClosed = true;
    },
  });
}

/**
 * Answers true once the run has been handed over, and false if the form was closed, a check failed
 * or the user declined. Errors are shown at the files field instead of being thrown.
 */
async function submit(
  form: Form<InstanceValues>,
  data: TradeRow,
  isEdit: boolean,
  isWanted: () => boolean,
): Promise<boolean> {
  const { files: paths, mode, frameLogger, name, remark } = form.values;
  try {
    const files = await store.readFilesInfo(paths);
    // Asked after each wait, here the reading and below the question about a repeated run, since
    // the form can be closed during either.
    if (!isWanted()) return false;
    const fault = store.fileValidate(files, true);
    if (fault) {
      form.invalidate(fault, 'files');
      return false;
    }
    const last = started.of(numberOf(data['strategy_sno']));
    if (!isEdit && !(await mayRunAnother(platformHost, last, isMeant))) return false;
    if (!isWanted()) return false;
    // Remembers mode and log level as the start values of the next form. An edit doesn't change
    // them.
    if (!isEdit) chosen().set('runtype', mode, true).set('frameLogger', frameLogger, true);
    // 0 stands for an instance that doesn't exist yet; an edit sends the number of its own.
    const instance_sno = isEdit ? numberOf(data['instance_sno']) : 0;
    const values = { orgid: textOf(data['orgid']), name, remark, mode, frameLogger, instance_sno };
    follow({ form: values, strategySno: numberOf(data['strategy_sno']), isEdit, files });
    return true;
  } catch (error) {
    form.invalidate((error as Error).message, 'files');
    return false;
  }
}

const started = new LastRuns(dayStore);

const isMeant = (message: string) => confirm({ title: '重复提示', message, confirmText: '仍然运行' });

const StrategyInstanceForm = observer(function StrategyInstanceForm(props: {
  form: Form<InstanceValues>;
  isEdit: boolean;
}) {
  const end = forbiddenTime(CacheStore.sysParamValue(SYS_PARAMS.STRATEGY_FORBIDEN_TIME));
  // Compared as text, which follows the clock only while both are zero-padded: "09:30:00" comes
  // before "15:00:00". It takes the server's time, and only shows a warning without blocking the
  // form.
  const isLate = !props.isEdit && formatDate('hh:mm:ss', serverClock.now()) >= end;
  return (
    <>
      <FormView form={props.form} name="strategyInstance" controls={{ files: FilesField }} />
      <p className="weak">说明： 策略内文件将自动拷贝到策略实例运行目录</p>
      <p className="weak">框架日志输出：只输出大于等于该级别的框架日志</p>
      {isLate && <p className="fault">已过策略运行时间（{end}），实例可能不能启动</p>}
    </>
  );
});

interface FilesFieldProps {
  value: readonly string[];
  onChange(paths: readonly string[]): void;
}

/**
 * Splits at both kinds of slash, so C:\\a\\b.py and /a/b.py both give b.py.
 */
const nameIn = (path: string) => path.split(/[\\/]/).at(-1) ?? path;

function FilesField({ value, onChange }: FilesFieldProps) {
  const choose = async () => {
    const properties = ['openFile', 'multiSelections'];
    const paths = await askForPaths({ title: '选择策略配置文件', buttonLabel: '选择', properties });
    // Without a limit from the platform any number will do. Too many paths, or none, leave the
    // earlier choice as it was.
    const most = Number(store.strategyArgs['file_upload_num_pt'] ?? Number.POSITIVE_INFINITY);
    if (paths.length > most) ShowMessageBox('提示', `超过文件数量上限(${most})`);
    else if (paths.length) onChange(paths);
  };
  return (
    <span className="files-field">
      <Button size="s" onClick={() => void choose()}>
        选择文件
      </Button>
      <span title={value.map(nameIn).join('\n')}>{value.length ? value.map(nameIn).join('、') : '未选择文件'}</span>
      {value.length > 0 && (
        <Button size="s" kind="quiet" onClick={() => onChange([])}>
          清除
        </Button>
      )}
    </span>
  );
}

/** Enter, which has just begun it, must not end it. */
const running = [{ label: '确定', disabled: true }, '终止'];

/** The user can watch it, and stop it until it runs. */
function follow(options: InstanceRunOptions): void {
  const run = new InstanceRun(platformHost, new StrategyFileStore(platformHost), options);
  // Both ends count, success and failure. Until one is reached a press means stop, afterwards it
  // closes the dialog.
  const isOver = () => run.state === 'done' || run.state === 'failed';
  const title = options.isEdit ? '修改策略实例' : '运行策略实例';
  const popup = Popup.show({
    ...{ title, modal: true, className: 'strategy-progress', buttons: running, closable: false },
    content: <StrategyInstanceEditor run={run} />,
    onBtnClick() {
      if (isOver()) return true;
      void run.stop();
      return false;
    },
    popupWillClose: () => run.dispose(),
  });
  // Fires once, when the run has ended: the button becomes usable, and the lists of instances and
  // strategies are fetched again.
  when(isOver, () => {
    popup.setButton(['确定']);
    void strategyInstanceListStore.queryData();
    void strategyLists.trade.queryStategyList();
  });
  if (!options.isEdit) started.follow(run);
  void run.begin();
}

/**
 * The first text of each pair is for an edit, the second for a new run.
 */
const states = {
  going: ['修改中', '运行中'],
  done: ['实例修改成功', '运行成功'],
  failed: ['实例修改失败', '运行失败'],
} as const;

const StrategyInstanceEditor = observer(function StrategyInstanceEditor({ run }: { run: InstanceRun }) {
  const { state, details, options, store } = run;
  const { isEdit, files } = options;
  const { timeout, finish } = store.status;
  // With 3 files and 2 finished it is still uploading; the third, or a timeout, ends that.
  const isUploading = state === 'files' && !timeout && finish.length < files.length;
  // Keeps the table of files in view after the upload step if one has failed or time ran out, so
  // that the reason can still be read.
  const isMissing = timeout || finish.some(({ status }) => !status);
  return (
    <>
      {files.length > 0 && (state === 'files' || isMissing) && (
        <UploadView store={store} isOver={!isUploading} isEdit={isEdit} />
      )}
      {state !== 'files' && !(isEdit && run.isUnheard) && (
        <p className={state} role="status">
          {state === 'going' && <span className="tm-spinner" />}
          {run.isUnheard ? '结果未知' : states[state][isEdit ? 0 : 1]}
        </p>
      )}
      {state === 'files' && !files.length && <Loader tip="准备中" />}
      <ul>
        {details
          .map((one) => (typeof one === 'string' ? one : stepOf(one)))
          .map((line) => (
            <li key={line}>{line}</li>
          ))}
      </ul>
    </>
  );
});

/**
 * A step that the dictionary doesn't know is shown by its number: "7" becomes 第7步.
 */
const stepOf = ({ op_step }: TradeRow) =>
  systemDict.strategy_instance_oper_status[textOf(op_step)] || `第${textOf(op_step)}步`;
