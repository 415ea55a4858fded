/*
 * Shows the form of one job with the list of its times, and hands the whole to the caller's save
 * when the popup sends it. The times live in a JobTimes that the observer follows: the tools
 * change it, an effect copies the chosen setting into the lower form, and saving an edit writes
 * the form back into the list. Nothing reaches the firm until send is called, which needs every
 * edit to be saved or cancelled first.
 */
import type { sendChange } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { Icon, type IconName, ShowMessageBox } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { formatLbminCtrlStyles } from '../../forms/common/ctrl-styles';
import type { LbminField } from '../../forms/common/definitions';
import type { FormBox } from '../../forms/common/form-box';
import { fieldOf } from '../../forms/common/written-field';
import type { SendingContent } from '../../forms/page/action-popup';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { PagedGrid } from '../../forms/page/paged-grid';
import { dictionaries } from '../../page/admin-host';
import { actionTypes, getReqParams, JobTimes, runModes } from '../common/cron-job';
import './cron-jobs.css';

const required = { allownull: '0' } as const;
export const taskSources = '1|行情收盘归档;2|账户对账;3|持仓快照;4|交易日志清理';

/**
 * The form calls the note remarks while the stored row calls it remark; the initial values below
 * translate between them.
 */
const jobFields = [
  fieldOf('taskname', '任务名称', { ...required, datalen: 40 }),
  fieldOf('taskcontent', '任务内容', { ...required, dictitem: taskSources }),
  fieldOf('remarks', '备注', { datalen: 120 }),
];
/**
 * These names are also the columns of the grid. The setting's actiondays has no field here, so an
 * edit carries it over from the chosen setting.
 */
const timeFields = [
  fieldOf('begindate', '开始日期', { ...required, ctrltype: 'b' }),
  fieldOf('enddate', '结束日期', { ...required, ctrltype: 'b' }),
  fieldOf('runmode', '运行方式', { ...required, dictitem: runModes }),
  fieldOf('actiontype', '执行方式', { ...required, dictitem: actionTypes }),
  fieldOf('begintime', '开始时间', { ...required, datalen: 6, placeholder: '如 093000' }),
  fieldOf('endtime', '结束时间', { ...required, datalen: 6, placeholder: '如 150000' }),
  fieldOf('interval', '执行间隔', { ctrltype: '2', datalen: 6, ctrlstyle: 'suffixmsg=秒' }),
];
const columns = timeFields.map(({ paramname, caption }) => ({ title: paramname, label: caption ?? '', width: 110 }));
/**
 * Codes become names for the grid's display; the settings themselves keep the codes.
 */
const viewOf = (row: TradeRow): TradeRow => ({
  ...row,
  runmode: dictionaries.getDictSubItemName(runModes, row['runmode']),
  actiontype: dictionaries.getDictSubItemName(actionTypes, row['actiontype']),
});

const styled = (fields: readonly LbminField[]) =>
  fields.map((field) => {
    // The formatter gets a copy because the field lists belong to the module and are shared by
    // each opening of the form.
    const own = { ...field };
    formatLbminCtrlStyles(own, false);
    return own;
  });

export interface CronJobEditProps {
  isModify: boolean;
  row: TradeRow;
  timeListData: readonly TradeRow[];
  /** Answers why the firm refuses it, or ''. */
  save(params: TradeRow, add: typeof sendChange): Promise<string>;
  ref?: Ref<SendingContent>;
}

/** A job, and below it when it runs. */
export const CronJobEdit = observer(function CronJobEdit(props: CronJobEditProps) {
  const { isModify, row, timeListData, save, ref } = props;
  // Built once, on the first render: a later timeListData is ignored, so a new render can't
  // discard settings edited here.
  const [times] = useState(() => new JobTimes(timeListData));
  const [job] = useState(() => styled(jobFields));
  const [time] = useState(() => styled(timeFields));
  const [fault, setFault] = useState('');
  const jobBox = useRef<FormBox>(null);
  const timeBox = useRef<FormBox>(null);
  // Reading these while rendering is what makes the observer render again when JobTimes changes
  // them.
  const { isEdit, index, current } = times;

  /** Its fields can be filled in while a setting is edited. */
  const toggleFormStatus = () => {
    for (const { paramname } of time) timeBox.current?.setStyles(paramname, { enabled: isEdit });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the form shows follows the chosen setting
  useEffect(() => {
    // The fields follow isEdit, and the form is refilled only outside an edit, so typed values
    // aren't overwritten. Starting a new setting leaves the chosen one's values as its beginning,
    // and cancelling brings the stored ones back. The dependency on current matters after a
    // deletion: with two settings and index 0, the index stays 0 but the setting differs.
    toggleFormStatus();
    if (!isEdit) timeBox.current?.initData({ ...current });
  }, [isEdit, index, current]);

  // Without a dependency list the handle is renewed after each render, so send sees the latest
  // isEdit and row.
  useImperativeHandle(ref, () => ({
    async send(add) {
      setFault('');
      // Typed values aren't in the list until they are saved, so sending now would leave them out
      // unnoticed.
      if (isEdit) {
        setFault('请先保存或取消正在编辑的时间设置');
        return false;
      }
      if (!jobBox.current?.formVerify()) return false;
      const reqParams = jobBox.current.getFormParams();
      // An empty refusal means that it was taken, which turns into true; any text is shown and
      // answers false.
      const refusal = await save(getReqParams({ isModify, row, reqParams, times: times.timeListData }), add);
      setFault(refusal);
      return !refusal;
    },
  }));

  const unlessNone = (isDone: boolean) => void (isDone || ShowMessageBox('提示', '至少选择一行数据'));
  // The form checks its own fields first, then JobTimes checks the setting as a whole. On a fault
  // the edit stays open; the '' of a success clears an earlier message.
  const saveEdit = () => {
    if (!timeBox.current?.formVerify()) return;
    setFault(times.saveEdit(timeBox.current.getFormParams()));
  };
  const initial = Object.fromEntries(
    job.map(({ paramname }) => [
      paramname,
      isModify ? textOf(row[paramname === 'remarks' ? 'remark' : paramname]) : '',
    ]),
  );
  return (
    <div className="cron-job">
      <h3>定时任务信息设置</h3>
      <ConfigableFormBox ref={jobBox} className="popup-box col-3" lbmin={job} initFormData={initial} />
      <h3>
        定时任务时间设置
        <Tool icon="plus" title="增加" disabled={isEdit} onClick={() => times.additem()} />
        <Tool icon="minimise" title="删除" disabled={isEdit} onClick={() => unlessNone(times.delitem())} />
        <Tool icon="edit" title="修改" disabled={isEdit} onClick={() => unlessNone(times.modifyItem())} />
        <Tool icon="check" title="保存" disabled={!isEdit} onClick={saveEdit} />
        <Tool
          icon="close"
          title="取消"
          disabled={!isEdit}
          onClick={() => {
            // The message may concern values that are now given up, so it goes with them.
            setFault('');
            times.cancelEdit();
          }}
        />
      </h3>
      <ConfigableFormBox
        ref={(box) => {
          // An inline ref runs again on each render, with null and then the box, so the enabled
          // state is also set on a box that has only just appeared.
          timeBox.current = box;
          if (box) toggleFormStatus();
        }}
        className="popup-box col-4"
        lbmin={time}
        initFormData={{ ...current }}
      />
      <PagedGrid
        keyId="CronJobTimes"
        headers={columns}
        data={times.timeListData.map((one, at): TradeRow => ({ ...one, kid: String(at) }))}
        autoHidePagination
        emptyTip="没有时间设置：任务不会运行"
        gridConfig={{ dataForRow: viewOf }}
        gridProps={{ selectKid: String(index), onClick: (_view, raw) => times.choose(Number(raw['kid'])) }}
      />
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
    </div>
  );
});

interface ToolProps {
  icon: IconName;
  title: string;
  disabled: boolean;
  onClick(): void;
}

/**
 * The button holds only an icon, so the title also serves as its accessible name.
 */
const Tool = ({ icon, title, disabled, onClick }: ToolProps) => (
  <button type="button" className="tm-icon-button" aria-label={title} {...{ title, disabled, onClick }}>
    <Icon name={icon} />
  </button>
);
