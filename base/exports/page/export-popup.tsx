/*
 * Asks for a folder and a file type in a popup, runs the export there with its progress, and then
 * shows what was written. The confirm button calls submit through the form's ref; submit hands the
 * choices to exportMethod and turns the result either into a fault inside the form or into
 * onSuccess, which tells the caller and then opens the result popup. One AbortController belongs
 * to each popup: its signal goes down to exportMethod, and closing the popup aborts it.
 */
import { type ReactNode, type Ref, useImperativeHandle, useState } from 'react';
import { formatQty } from '../../core/common/format';
import { host } from '../../host/page/host';
import { Checkbox, RadioGroup } from '../../ui/page/kit/checks';
import { FormRow } from '../../ui/page/kit/form-row';
import { FolderSelect } from '../../ui/page/kit/path-field';
import { Progress } from '../../ui/page/kit/states';
import { Popup } from '../../ui/page/popup/popup';
import { StandardIcon } from '../../ui/page/popup/standard';
import type { ExportFileSpec, ExportResult, ExportType } from '../common/export-file';
import { exportFolder, exportMethod } from './export-method';
import { openFiles, openFolderOf } from './open-files';
import './exports.css';

export interface ExportFormProps {
  files: readonly ExportFileSpec[];
  /** What an archive of the files is called: like the first file unless given. */
  zipName?: string;
  /**
   * Left undefined it counts as true, since exportMethod fills in its default.
   */
  fileNameJoinTime?: boolean;
  /** Below what is asked: what the files will have, say. */
  children?: ReactNode;
}

export interface ExportPopupProps extends ExportFormProps {
  onSuccess?(result: ExportResult): void;
  /**
   * Gets the bare error, without the count of finished files that the form may add. After a cancel
   * neither this nor onSuccess is called.
   */
  onError?(errmsg: string): void;
  /** The close box was pressed. */
  beforeClose?(): void;
}

interface FormHandle {
  /** True when everything is written. */
  submit(signal: AbortSignal): Promise<boolean>;
}

const types = [
  { value: 'xlsx', label: 'XLSX' },
  { value: 'csv', label: 'CSV' },
] as const;

export const ExportPopup = {
  /** Asks where to and as what, and writes the files. Cancelling leaves none that isn't whole. */
  show({ onSuccess, onError, beforeClose, ...form }: ExportPopupProps): void {
    const task = new AbortController();
    const finished = (result: ExportResult) => {
      onSuccess?.(result);
      ExportResultPopup.show(result);
    };
    Popup.show<FormHandle>({
      title: '导出',
      className: 'ob-export-popup OB-Popup',
      buttons: ['确定', '取消'],
      content: <ExportForm {...form} onSuccess={finished} onError={onError} />,
      // Press 1 is the cancel button and answers true at once; the confirm button waits for
      // submit.
      onBtnClick: (press, content) => press === 1 || content.submit(task.signal),
      onCloseClick: () => beforeClose?.(),
      popupWillClose: () => task.abort(),
    });
  },
};

interface Props extends ExportFormProps {
  ref?: Ref<FormHandle>;
  onSuccess(result: ExportResult): void;
  onError: ExportPopupProps['onError'];
}

function ExportForm({ files, zipName, fileNameJoinTime, children, onSuccess, onError, ref }: Props) {
  // The function is passed, not called: React runs it for the first render only, and from then on
  // the user's choice stands.
  const [folder, setFolder] = useState(exportFolder);
  const [fileType, setFileType] = useState<ExportType>('xlsx');
  const [isPacked, setPacked] = useState(false);
  const [fault, setFault] = useState('');
  // Undefined means that no export runs, an empty object that one runs but has told no number yet.
  // The part is missing where the number of rows isn't known beforehand.
  const [progress, setProgress] = useState<{ written?: number; part?: number }>();
  const isRunning = progress !== undefined;
  // An empty name falls through like a missing one, down to the fixed word at the end.
  const nameOfAll = () => zipName || files[0]?.groupName || files[0]?.fileName || files[0]?.getFileName?.() || '导出';

  // Without a dependency list the handle is renewed when the form renders again, so submit sees
  // the folder and type chosen last.
  useImperativeHandle(ref, () => ({
    async submit(signal) {
      if (!folder) {
        setFault('请选择正确的导出路径');
        return false;
      }
      setFault('');
      setProgress({});
      const options = { filePath: folder, fileType, fileNameJoinTime, files, signal };
      const result = await exportMethod({ ...options, ...(isPacked && { zipName: nameOfAll() }) }, (report) => {
        // Reports of a settled file and the closing report carry no written count; storing them
        // would throw the progress back to nothing.
        if (report.written) setProgress(report);
      });
      setProgress(undefined);
      // Has to come before the look at errmsg: an export that was cancelled midway returns one
      // too, and would be told to onError as a failure.
      if (signal.aborted) return true;
      const { errmsg, settledFiles = [], totalFile = 0, totalData = 0 } = result;
      if (errmsg) {
        // With three files of which one has an errmsg, done is 2 and the text ends with 2 of 3.
        // When exportMethod catches an error it returns errmsg alone, so done is 0 and the plain
        // text is shown.
        const done = settledFiles.filter((file) => !file.errmsg).length;
        setFault(done ? `${errmsg}（已导出 ${done} 个文件，共 ${totalFile} 个）` : errmsg);
        onError?.(errmsg);
        return false;
      }
      // Kept only after a success; exportFolder offers it the next time.
      host.prefs.savePref('QueryPanelExportConfig', 'filePath', folder);
      onSuccess({ settledFiles, totalFile, totalData });
      return true;
    },
  }));

  return (
    <div className="export-form">
      <FormRow label="文件类型" group>
        <RadioGroup label="文件类型" options={types} value={fileType} onChange={setFileType} disabled={isRunning} />
        <Checkbox checked={isPacked} onChange={setPacked} disabled={isRunning}>
          压缩为 ZIP
        </Checkbox>
      </FormRow>
      <FormRow label="导出路径" error={fault}>
        <FolderSelect value={folder} onChange={setFolder} placeholder="请选择导出路径" disabled={isRunning} />
      </FormRow>
      {isRunning && (
        <div className="export-progress" role="status">
          <Progress label="导出进度" value={progress.part} />
          已导出 {formatQty(progress.written ?? 0)} 条
        </div>
      )}
      {children}
    </div>
  );
}

export const ExportResultPopup = {
  show({ settledFiles, totalFile, totalData }: ExportResult): void {
    const paths = settledFiles.filter(({ errmsg }) => !errmsg).map(({ fullPath }) => fullPath);
    const count = (value: number) => <span className="ob-result-form-wrapper__count">{value}</span>;
    void Popup.standardNotice({
      title: '导出',
      className: 'popup-notice infoWithIconTitle Draggable OB-Popup',
      icon: StandardIcon.success,
      contentTitle: '文件导出成功',
      contentBody: (
        <div className="ob-result-form-wrapper">
          共导出 {count(totalFile)} 个文件，{count(totalData)} 条数据
        </div>
      ),
      buttons: ['打开所在目录', '打开文件', '关闭'],
      // the first button would be its
      disableEnter: true,
      // Presses count from 0 in the order of the buttons. Opening answers false, so that the user
      // can open both the folder and the files; the folder is that of the first file.
      onBtnClick(press) {
        if (press === 2) return true;
        if (press === 1) openFiles(paths);
        else openFolderOf(paths[0]);
        return false;
      },
    });
  },
};
