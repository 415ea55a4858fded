/*
 * Shows a button that opens a list of the firm's exports, from which finished files can be saved
 * to a folder. The list joins two sources: a query, made at the start and again when the line is
 * back, and records that notices push in between. Both pass through exportRecordOf and are merged
 * by withRecord. A download belongs to its row alone and changes nothing in the list.
 */
import { useEffect, useState } from 'react';
import { MsgManager, User } from '../../backend/page/backend';
import { processLog } from '../../core/common/process-log';
import { Events } from '../../core/common/vocabulary/app-constants';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { SYS_PARAMS } from '../../core/common/vocabulary/sys-params';
import { downloadArchive } from '../../core/page/node-package';
import { useActions } from '../../core/page/use-actions';
import { CacheStore } from '../../renderer/page/market';
import { Button } from '../../ui/page/kit/button';
import { Icon } from '../../ui/page/kit/icons';
import { askForPath } from '../../ui/page/kit/path-field';
import { Empty } from '../../ui/page/kit/states';
import { toast } from '../../ui/page/kit/toast';
import { ToolTip } from '../../ui/page/kit/tooltip';
import { Veil } from '../../ui/page/kit/veil';
import { Modal } from '../../ui/page/popup/modal';
import { type ExportRecord, exportRecordOf, exportStates, withRecord } from '../common/export-records';
import { safeFileName } from '../common/names';
import { askExports } from './firm-exports';
import './exports.css';

const HINT = 3000;
/**
 * A status that is not in this table is shown as its raw value.
 */
const states: Readonly<Record<string, string>> = {
  ...{ [exportStates.running]: '导出中', [exportStates.done]: '导出成功', [exportStates.failed]: '导出失败' },
};

/** Leads to the files that the firm exports for the user. It shows itself when another one is begun. */
export function DownloadCenter() {
  const [isHinted, setHinted] = useState(false);
  useActions(({ type }) => {
    if (type === Events.ShowDownloadCenter) setHinted(true);
  });
  // The list exists only as the content of the dialog, so its query and its listeners do not run
  // for the button alone.
  const open = () =>
    Modal.show({
      ...{ title: '下载中心', className: 'download-center', style: { width: 720 }, buttons: ['关闭'] },
      ...{ content: <ExportRecords />, onBtnClick: () => true },
    });
  return (
    <span className="panel-button">
      <ToolTip
        title="可在此处查看文件导出进度"
        trigger="event"
        placement="bottom-right"
        open={isHinted}
        onOpenChange={setHinted}
        duration={HINT}
      >
        <button type="button" className="bare" title="下载中心" aria-label="下载中心" onClick={open}>
          <Icon name="download" size={16} />
        </button>
      </ToolTip>
    </span>
  );
}

function ExportRecords() {
  // Undefined means that no answer has come yet and keeps the veil up; an empty list means that
  // there is nothing to show.
  const [records, setRecords] = useState<readonly ExportRecord[]>();
  const [fault, setFault] = useState('');
  useEffect(() => {
    // an earlier question may fail after a later one was answered
    let asked = 0;
    // what is pushed while the list is on its way is newer
    let pushed: readonly ExportRecord[] = [];
    // Listening starts before the first query, so a notice that arrives while the query runs is
    // not lost.
    const listening = MsgManager.on(MsgManager.event.msgNotice, (data) => {
      // A notice may carry one row or several, and rows that give no record are dropped.
      for (const record of [data].flat().flatMap((row) => exportRecordOf(row) ?? [])) {
        pushed = withRecord(pushed, record);
        // Before the first answer there is no list to add to; the record then waits in pushed
        // until the answer is merged.
        setRecords((known) => known && withRecord(known, record));
      }
    });
    const ask = async () => {
      // The number marks this query as the latest. If the line comes back twice, the first answer
      // no longer matches and is ignored.
      const own = ++asked;
      // From here on, only notices that came after this query was sent are laid over its answer.
      pushed = [];
      const { errorCode, errorMsg, data } = await askExports(PB_LBM.OBOP_QUERY_EXPORT_RECORD, {});
      if (own !== asked) return;
      const rows = Array.isArray(data) ? data.flatMap((row) => exportRecordOf(row) ?? []) : [];
      const isTold = errorCode === '0';
      setFault(isTold ? '' : errorMsg);
      // After a failure the known records stay, or an empty list stands in, which also lifts the
      // veil so that the fault can be read. The copy is reversed because pushed itself must keep
      // its order for later merges.
      setRecords((known = []) => pushed.toReversed().reduce(withRecord, isTold ? rows : known));
    };
    void ask();
    // Notices may have been missed while the line was down, so the whole list is asked for again.
    const asking = MsgManager.on(MsgManager.event.lineBack, () => void ask());
    return () => {
      // Makes an answer still on its way count as outdated, so it sets no state after the list is
      // gone.
      asked++;
      listening.dispose();
      asking.dispose();
    };
  }, []);
  // A fault appears in the status line when there are records beside it, and in place of the table
  // when there are none.
  return (
    <>
      <p role="status">
        仅显示当天的文件下载信息。{fault && records?.length ? `查询失败：${fault}，列表可能不完整。` : ''}
      </p>
      <div className="rows">
        <Veil loading={!records}>
          {records?.length ? (
            <table className="tm-table">
              <thead>
                <tr>
                  {['创建时间', '文件名称', '类型', '状态', '操作'].map((caption) => (
                    <th key={caption}>{caption}</th>
                  ))}
                </tr>
              </thead>
              <tbody>
                {records.map((record) => (
                  <RecordRow key={record.msgid} record={record} />
                ))}
              </tbody>
            </table>
          ) : (
            records && <Empty title={fault ? `查询失败：${fault}` : '今日没有文件导出'} />
          )}
        </Veil>
      </div>
    </>
  );
}

function RecordRow({ record }: { record: ExportRecord }) {
  // Kept per row, so one download does not block the buttons of the others.
  const [isBusy, setBusy] = useState(false);
  const { file_name, file_suffix, export_status, create_time, remark } = record;
  async function saveAs(): Promise<void> {
    setBusy(true);
    // The download handles its own failures and also returns when the user cancels, so the busy
    // state is lifted in each case.
    await obopFileDownload(record);
    setBusy(false);
  }
  // The time is regrouped by pairs of characters: 093005 is shown as 09:30:05.
  return (
    <tr>
      <td>{create_time.replace(/(..)(..)(..)/, '$1:$2:$3')}</td>
      <td title={file_name}>{file_name}</td>
      <td>{file_suffix.toUpperCase()}</td>
      <td className={`state-${export_status}`} title={remark}>
        {states[export_status] ?? export_status}
        {remark && `：${remark}`}
      </td>
      <td>
        <Button
          size="s"
          busy={isBusy}
          disabled={export_status !== exportStates.done}
          aria-label={`另存为 ${file_name}`}
          onClick={() => void saveAs()}
        >
          另存为
        </Button>
      </td>
    </tr>
  );
}

/** The address says who is logged in: it is built where it is used, and no log or message has it. */
async function obopFileDownload({ file_name, file_path }: ExportRecord): Promise<void> {
  const properties = ['openDirectory', 'createDirectory'];
  try {
    const folder = await askForPath('showOpenDialog', { title: '文件夹选择', buttonLabel: '选择该文件夹', properties });
    // Closing the folder dialog is no failure and ends without a message.
    if (!folder) return;
    // The ending is .zip whatever the record's own suffix, because an archive is what gets saved.
    const archive = `${folder}/${safeFileName(file_name)}.zip`;
    // The setting may end with a slash; removing it keeps the joined address from having two in a
    // row.
    const service = CacheStore.sysParamValue(SYS_PARAMS.OBOP_FILE_SERVICE_URL).replace(/\/$/, '');
    await downloadArchive(`${service}/obop/download`, { file_path, auth: User.PB_GPARAMS.g_sessionid }, archive);
    toast({ type: 'success', content: `已保存为 ${archive}` });
  } catch (error) {
    processLog.error('[DownloadCenter] [obopFileDownload]', file_name, error instanceof Error ? error.message : error);
    toast({ type: 'error', content: '文件下载失败' });
  }
}
