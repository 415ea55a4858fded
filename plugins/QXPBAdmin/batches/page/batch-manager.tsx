import { sendChangeTo } from '@ob/renderer';
import { errorText, exportAnswerOf, PB_LBM, processLog, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, GridSelected, Icon, Popup, ShowMessageBox, tellOutcomes } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { cachesOf } from '../../common/dictionaries';
import { formatLbminCtrlStyles } from '../../forms/common/ctrl-styles';
import type { LbminField } from '../../forms/common/definitions';
import type { FormBox } from '../../forms/common/form-box';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { PagedGrid } from '../../forms/page/paged-grid';
import { callHTTP, dictionaries, PBACacheStore } from '../../page/admin-host';
import { type Batch, type HttpAnswer, limitFault, outcomesOf, settingsOf } from '../common/batch';
import './batches.css';

export interface BatchManagerProps {
  batch: Batch;
  isShown: boolean;
  search: readonly LbminField[];
  columns: readonly { title: string; label: string; width: number }[];
  /** Tables that its rows are read with. */
  tables: readonly string[];
  viewOf(row: TradeRow): TradeRow;
  /** What is sent, by what the user has filled in. */
  paramsOf?(params: TradeRow): TradeRow;
  /** Beside the buttons, of the rows that are ticked. */
  more?(chosen: readonly TradeRow[]): ReactNode;
  onRows?(rows: readonly TradeRow[]): void;
}

const withCode = (told: HttpAnswer) => ({
  ...told,
  errcode: told.isLost ? TIMED_OUT : Number(told.errorCode !== '0'),
});

/** All rows stand on one page: what is ticked is what is seen. */
const ONE_PAGE = 100_000;
const system_id = PB_LBM.MAIN_SERVER_SYSTEM;

/** Finds records, and applies one set of settings to those that are ticked. */
export function BatchManager(props: BatchManagerProps) {
  const { batch, isShown, search, columns, tables, viewOf, paramsOf = (params) => params, more, onRows } = props;
  const [rows, setRows] = useState<readonly TradeRow[]>();
  const [isLoading, setLoading] = useState(false);
  const [errMsg, setErrMsg] = useState('');
  /** Why the last question has no answer: the rows are those of the one before it. */
  const [fault, setFault] = useState('');
  const [template, setTemplate] = useState<TradeRow>({});
  const [ticks] = useState(() => new GridSelected());
  const asked = useRef<TradeRow>({});
  useEffect(() => {
    if (isShown) ticks.clear();
  }, [isShown, ticks]);

  /** A question that isn't sent leaves the one before it, whose rows are shown. */
  async function find(params: TradeRow): Promise<void> {
    const refusal = limitFault(batch, params);
    setErrMsg(refusal);
    if (refusal) return;
    asked.current = params;
    await getData();
  }

  async function getData(): Promise<void> {
    setLoading(true);
    try {
      const body = paramsOf(asked.current);
      const [answer] = await Promise.all([
        callHTTP({ system_id, interface_id: batch.queryInterface, body }),
        PBACacheStore.getCacheConfigData(tables),
      ]);
      const refusal = answer.errorCode === '0' ? '' : answer.errorMsg || '查询失败';
      setFault(refusal);
      if (refusal) return void ShowMessageBox('提示', refusal);
      const found = (answer.data as TradeRow[]).map((row) => ({ ...row, kid: textOf(row[batch.key]) }));
      setRows(found);
      onRows?.(found);
    } catch (error) {
      processLog.info(batch.logTag, error);
      const refusal = errorText(error);
      setFault(refusal);
      ShowMessageBox('提示', refusal);
    } finally {
      setLoading(false);
    }
  }

  const settings = settingsOf(batch, template);

  async function apply(): Promise<void> {
    const { subject, templateTitle } = batch;
    const chosen = chosenOf(rows, ticks);
    if (!chosen.length) return void ShowMessageBox('提示', `请先勾选${subject}`);
    if (!Object.keys(settings).length) return void ShowMessageBox('提示', `请先在“${templateTitle}”中填写要修改的设置`);
    const message = (
      <>
        将修改{chosen.length}个{subject}的以下设置：
        <Settings batch={batch} settings={settings} />
      </>
    );
    if (!(await confirm({ title: '批量应用', message }))) return;
    setLoading(true);
    const body = { [`${batch.key}s`]: chosen.map((row) => textOf(row[batch.key])), settings };
    const interface_id = batch.modifyInterface;
    const request = { system_id, interface_id, method: 'POST', params: body };
    const answer = await sendChangeTo(request, (told) => withCode(exportAnswerOf(told)));
    // those that weren't changed stay ticked
    const done = tellOutcomes('批量应用', outcomesOf(batch, chosen, answer));
    ticks.setAll(
      done.map(({ kid }) => textOf(kid)),
      false,
    );
    await getData();
  }

  return (
    <div className="universal-query">
      <div className="universal-page">
        <ConfigableFormBox
          className="search-box col-4"
          keyId={batch.keyId}
          lbmin={search}
          actiontype="1"
          isShowBtn
          isLoading={isLoading}
          onBtnClick={find}
          leftBtns={
            <>
              {errMsg && (
                <span className="batch-warning" role="alert">
                  <Icon name="warning" />
                  {errMsg}
                  <button type="button" className="bare" aria-label="关闭提示" onClick={() => setErrMsg('')}>
                    <Icon name="close" size={12} />
                  </button>
                </span>
              )}
              <Button disabled={isLoading} onClick={() => void editTemplate(batch, template, setTemplate)}>
                {batch.templateTitle}
              </Button>
              <Button className="bg-blue" disabled={isLoading} onClick={() => void apply()}>
                批量应用
              </Button>
              <Chosen {...{ batch, rows, ticks, settings, more }} />
            </>
          }
        />
        <PagedGrid
          keyId={batch.keyId}
          headers={columns}
          data={rows}
          currentPageSize={ONE_PAGE}
          autoHidePagination
          isLoading={isLoading}
          stale={rows && fault && `查询失败，列表可能已过时：${fault}`}
          emptyTip={rows ? '没有符合条件的数据' : `请查询${batch.subject}`}
          gridConfig={{ dataForRow: viewOf }}
          gridProps={{ checkable: true, map: { selected: ticks } }}
        />
      </div>
    </div>
  );
}

const chosenOf = (rows: readonly TradeRow[] | undefined, ticks: GridSelected): readonly TradeRow[] => {
  const keys = new Set(ticks.keys);
  return (rows ?? []).filter(({ kid }) => keys.has(textOf(kid)));
};

interface ChosenProps extends Pick<BatchManagerProps, 'batch' | 'more'> {
  rows: readonly TradeRow[] | undefined;
  ticks: GridSelected;
  settings: TradeRow;
}

/**
 * What would be applied to how many. It stands by itself: whoever draws a grid gives it its rows anew each time, which those that read
 * its ticks hear of, and in a hidden page that would never end.
 */
const Chosen = observer(function Chosen({ batch, rows, ticks, settings, more }: ChosenProps) {
  const chosen = chosenOf(rows, ticks);
  const set = Object.keys(settings).length;
  return (
    <>
      <span className="batch-chosen">
        {chosen.length > 0 && `已勾选${chosen.length}个${batch.subject}`}
        {set > 0 && ` 模板含${set}项设置`}
      </span>
      {chosen.length > 0 && more?.(chosen)}
    </>
  );
});

/** What a template sets, as people read it. */
function Settings({ batch, settings }: { batch: Batch; settings: TradeRow }) {
  const set = batch.template.filter(({ paramname }) => paramname in settings);
  const textIn = ({ paramname, dictitem }: LbminField) =>
    textOf(dictitem) ? dictionaries.getMultiSubItemName(dictitem, settings[paramname]) : textOf(settings[paramname]);
  return (
    <dl className="batch-settings">
      {set.map((field) => (
        <div key={field.paramname}>
          <dt>{field.caption}</dt>
          <dd>{textIn(field)}</dd>
        </div>
      ))}
    </dl>
  );
}

function editTemplate(batch: Batch, filled: TradeRow, onFilled: (filled: TradeRow) => void): void {
  const fields = batch.template.map((field) => ({ ...field }));
  for (const field of fields) formatLbminCtrlStyles(field, false);
  void PBACacheStore.getCacheConfigData(cachesOf(fields.map(({ dictitem }) => dictitem)));
  Popup.show<FormBox>({
    title: batch.templateTitle,
    className: 'Standard admin-form-popup',
    buttons: ['确定', '取消'],
    content: <TemplateForm fields={fields} filled={filled} />,
    onBtnClick(press, box) {
      if (press === 1) return true;
      // what can be chosen is still on its way
      if (!(box && 'formVerify' in box) || !box.formVerify()) return false;
      onFilled(box.getFormParams(false, false));
      return true;
    },
  });
}

interface TemplateFormProps {
  fields: readonly LbminField[];
  filled: TradeRow;
  ref?: React.Ref<FormBox>;
}

const TemplateForm = ({ fields, filled, ref }: TemplateFormProps) => (
  <>
    <p className="batch-hint">留空的设置保持原样；多选的设置会整体替换。</p>
    <ConfigableFormBox ref={ref} className="popup-box col-2" lbmin={fields} initFormData={filled} />
  </>
);
