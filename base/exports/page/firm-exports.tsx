/*
 * Has a server of the firm create the export, while the page only asks for a folder and, if
 * wanted, a file type. exportByFirm opens the popup and on confirmation reads the choice from the
 * form through its ref. The choice goes to the caller's exportTask or to createTasks, which sends
 * the configurations by askExports. Either way an ExportAnswer comes back: code '0' opens the
 * download centre, and any other code shows its message as a toast.
 */
import { type Ref, useImperativeHandle, useState } from 'react';
import { api } from '../../backend/page/backend';
import { Events } from '../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../core/common/vocabulary/dispatcher';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { host } from '../../host/page/host';
import { RadioGroup } from '../../ui/page/kit/checks';
import { FormRow } from '../../ui/page/kit/form-row';
import { FolderSelect } from '../../ui/page/kit/path-field';
import { toast } from '../../ui/page/kit/toast';
import { Popup } from '../../ui/page/popup/popup';
import type { ExportType } from '../common/export-file';
import { type ExportAnswer, type ExportConfig, exportAnswerOf, exportTaskOf } from '../common/export-records';
import { exportFolder } from './export-method';

/** Asks the system of the firm that exports. */
export async function askExports(interface_id: number, params: object): Promise<ExportAnswer> {
  const system_id = PB_LBM.MAIN_SERVER_SYSTEM;
  // The raw reply goes through exportAnswerOf, so callers deal with errorCode and errorMsg alone.
  return exportAnswerOf(await api.callConnectorAsync({ system_id, interface_id, method: 'POST', params }));
}

export interface ExportChoice {
  readonly fileType: ExportType;
  readonly filePath: string;
}

/**
 * At least one of exportTask and exportConfig is needed, or no popup opens. With both given
 * exportTask wins and the configurations are ignored.
 */
export interface FirmExport {
  /** What the user has to know of it. */
  message?: string;
  /**
   * Left out, the type isn't asked for and the choice still says xlsx.
   */
  hasFileType?: boolean;
  /** Creates the task in a way of its own. */
  exportTask?(choice: ExportChoice): Promise<ExportAnswer>;
  exportConfig?: readonly ExportConfig[];
}

/** Lets the firm export what is too much to ask for. The file is in the download centre when it is ready. */
export function exportByFirm({ message, hasFileType = false, exportTask, exportConfig }: FirmExport): void {
  // An empty exportConfig passes this check, for an empty array is truthy; createTasks answers it
  // with an error after the user has confirmed.
  if (!exportTask && !exportConfig) return void toast({ type: 'error', content: '导出失败！请检查配置！' });
  Popup.show<{ choice(): ExportChoice | undefined }>({
    ...{ title: '导出', className: 'ob-export-popup OB-Popup', buttons: ['确定', '取消'] },
    content: <ChoiceForm {...{ message, hasFileType }} />,
    async onBtnClick(press, content) {
      if (press === 1) return true;
      const choice = content.choice();
      // The form has already shown its fault by then, so there is nothing to add here.
      if (!choice) return false;
      // exportTask returns a promise, which is never nullish, so createTasks runs only where there
      // is no exportTask.
      const { errorCode, errorMsg } = await (exportTask?.(choice) ?? createTasks(exportConfig ?? [], choice));
      if (errorCode === '0') AppDispatcher.handleViewAction({ type: Events.ShowDownloadCenter });
      else toast({ type: 'error', content: errorMsg });
      // The code is compared as text: a number 0 would count as a failure. After a failure the
      // answer is false and the user can try again with the same choice.
      return errorCode === '0';
    },
  });
}

/**
 * All configurations travel in one request, so a single answer stands for the whole list.
 */
async function createTasks(configs: readonly ExportConfig[], { fileType, filePath }: ExportChoice) {
  if (!configs.length) return { errorCode: '1', errorMsg: 'No export configuration' };
  // The spread comes last, so a file_suffix in the configuration overrides the user's type: with
  // csv chosen and xlsx configured, xlsx is passed on.
  const tasks = configs.map((config) => exportTaskOf({ file_suffix: fileType, ...config }, filePath));
  return askExports(PB_LBM.OBOP_CREATE_EXPORT_TASK, { export_list: tasks });
}

interface FormProps {
  message: string | undefined;
  hasFileType: boolean;
  ref?: Ref<{ choice(): ExportChoice | undefined }>;
}

function ChoiceForm({ message, hasFileType, ref }: FormProps) {
  const [filePath, setPath] = useState(exportFolder);
  const [fileType, setType] = useState<ExportType>('xlsx');
  const [fault, setFault] = useState('');
  // Renewed on later renders, as it has no dependency list; choice would otherwise keep returning
  // the folder and type of the first one.
  useImperativeHandle(ref, () => ({
    // More than a getter: it sets or clears the fault and stores the folder as the user's
    // preference. The folder is stored before the task is created, so it stays even if the firm
    // then refuses.
    choice() {
      setFault(filePath ? '' : '请选择正确的导出路径');
      if (!filePath) return undefined;
      host.prefs.savePref('QueryPanelExportConfig', 'filePath', filePath);
      return { fileType, filePath };
    },
  }));
  const types = [
    { value: 'xlsx', label: 'XLSX' },
    { value: 'csv', label: 'CSV' },
  ] as const;
  return (
    <div className="export-form">
      {message && <p>{message}</p>}
      {hasFileType && (
        <FormRow label="文件类型" group>
          <RadioGroup label="文件类型" options={types} value={fileType} onChange={setType} />
        </FormRow>
      )}
      <FormRow label="导出路径" error={fault}>
        <FolderSelect value={filePath} onChange={setPath} placeholder="请选择导出路径" />
      </FormRow>
    </div>
  );
}
