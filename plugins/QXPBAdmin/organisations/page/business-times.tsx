import type { MenuPageProps } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, classes, Empty, Icon, Popup, Select, ShowMessageBox, TimeField, toast, Veil } from '@ob/ui';
import { useEffect, useImperativeHandle, useState } from 'react';
import { askRows, change } from '../../page/requests';
import { useRows } from '../../page/use-rows';
import {
  directions,
  type FunctionRow,
  faultsOf,
  functionTreeOf,
  isSameTimes,
  type TimeWindow,
  timeOf,
  timesOf,
} from '../common/function-times';
import './business-times.css';

const colons = (time: unknown) => timeOf(time).replace(/(\d\d)(\d\d)(\d\d)/, '$1:$2:$3');

/** Which functions of the firm may run when. */
export default function BuinessFunctionManage(_page: MenuPageProps) {
  const { rows, isLoading, fault, ask } = useRows(ADMIN_PAGE_LBM.SYS_BUINESS_QUERY);
  const [chosen, setChosen] = useState('');
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  useEffect(() => void ask(), [ask]);
  const tree = functionTreeOf(rows);

  async function setTimes(): Promise<void> {
    const one = tree.find(({ key }) => key === chosen);
    if (!one) return void ShowMessageBox('提示', '请选择一条数据');
    await askForTimes(one);
    await ask();
    setChosen('');
  }

  return (
    <div className="universal-query">
      <div className="universal-page">
        <Veil className="business-times" loading={isLoading} stale={fault && `刷新失败，内容可能已过时：${fault}`}>
          <table>
            <thead>
              <tr>
                <th>功能编号</th>
                <th>功能名称</th>
                <th>时段</th>
                <th>方式</th>
                <th>开始时间</th>
                <th>结束时间</th>
              </tr>
            </thead>
            <tbody>
              {tree.map(({ key, row, children }) => [
                <tr key={key} aria-selected={key === chosen} onClick={() => setChosen(key)}>
                  <td>
                    {children.length > 0 && (
                      <button
                        type="button"
                        className={classes('twist', folded.has(key) && 'folded')}
                        aria-label={folded.has(key) ? '展开时段' : '收起时段'}
                        onClick={(event) => {
                          event.stopPropagation();
                          setFolded(
                            new Set(folded.has(key) ? [...folded].filter((one) => one !== key) : [...folded, key]),
                          );
                        }}
                      >
                        <Icon name="down" size={12} />
                      </button>
                    )}
                    <button type="button" className="function">
                      {textOf(row['funcid'])}
                    </button>
                  </td>
                  <td>{textOf(row['funcname'])}</td>
                  <td colSpan={4} className="weak">
                    {children.length ? `${children.length}个时段` : '不限时间'}
                  </td>
                </tr>,
                ...(folded.has(key) ? [] : children).map((window) => (
                  <tr key={`${key}-${textOf(window['timesno'])}`} className="window" onClick={() => setChosen(key)}>
                    <td />
                    <td />
                    <td>{textOf(window['timesno'])}</td>
                    <td>{directions[textOf(window['time_direct']) as '0'] ?? textOf(window['time_direct'])}</td>
                    <td>{colons(window['begintime'])}</td>
                    <td>{colons(window['endtime'])}</td>
                  </tr>
                )),
              ])}
            </tbody>
          </table>
          {!tree.length && !isLoading && <Empty title="暂无数据" />}
        </Veil>
        <footer className="page-actions">
          <Button disabled={isLoading} onClick={() => void ask()}>
            刷新
          </Button>
          <Button className="bg-blue" disabled={isLoading} onClick={() => void setTimes()}>
            设置时间限制
          </Button>
        </footer>
      </div>
    </div>
  );
}

/** All windows are saved at once: those that a colleague has set since would be gone. */
async function changedMeanwhile(funcid: string, shown: readonly TradeRow[]): Promise<string> {
  const { rows, fault } = await askRows(ADMIN_PAGE_LBM.SYS_BUINESS_QUERY);
  if (fault) return `${fault}，未保存`;
  const now = functionTreeOf(rows).find(({ row }) => textOf(row['funcid']) === funcid)?.children ?? [];
  return isSameTimes(now, shown) ? '' : '该功能的时段在打开之后已被修改，本次未保存：请取消后重新设置';
}

interface TimesHandle {
  /** The windows as they were filled in; nothing while one of them is wrong. */
  read(): readonly TimeWindow[] | undefined;
  tell(fault: string): void;
}

/** Until the popup is closed. What is refused stays as it was filled in. */
function askForTimes({ row, children }: FunctionRow): Promise<void> {
  let isSending = false;
  return new Promise((resolve) => {
    Popup.show<TimesHandle>({
      title: '设置业务功能执行时间限制',
      className: 'OB-Popup popup-confirm buiness-function-popup Standard',
      buttons: ['确认', '取消'],
      content: (
        <TimesForm
          name={`${textOf(row['funcid'])} ${textOf(row['funcname'])}`}
          initial={children.map((one) => ({
            ...{ time_direct: textOf(one['time_direct']) || '0', begintime: timeOf(one['begintime']) },
            endtime: timeOf(one['endtime']),
          }))}
        />
      ),
      async onBtnClick(press, form) {
        if (press === 1) return true;
        const windows = form.read();
        if (!windows || isSending) return false;
        isSending = true;
        const other = await changedMeanwhile(textOf(row['funcid']), children);
        if (other) {
          isSending = false;
          form.tell(other);
          return false;
        }
        const params = { funcid: row['funcid'], times: timesOf(windows) };
        const { refusal, errmsg } = await change(ADMIN_PAGE_LBM.SYS_BUINESS_MODIFY, params);
        isSending = false;
        form.tell(refusal);
        if (refusal) return false;
        toast({ type: 'success', content: errmsg });
        return true;
      },
      popupClosing: () => isSending,
      popupWillClose: () => resolve(),
    });
  });
}

interface TimesFormProps {
  name: string;
  initial: readonly TimeWindow[];
  ref?: React.Ref<TimesHandle>;
}

const options = Object.entries(directions).map(([value, label]) => ({ value, label }));

function TimesForm({ name, initial, ref }: TimesFormProps) {
  const [windows, setWindows] = useState(() => initial.map((one) => ({ ...one, id: crypto.randomUUID() })));
  const [isChecked, setChecked] = useState(false);
  const [fault, setFault] = useState('');
  const faults = faultsOf(windows);
  useImperativeHandle(ref, () => ({
    read() {
      setChecked(true);
      return faults.some(Boolean) ? undefined : windows;
    },
    tell: setFault,
  }));
  const change = (id: string, part: Partial<TimeWindow>) =>
    setWindows(windows.map((one) => (one.id === id ? { ...one, ...part } : one)));
  return (
    <div className="times-form">
      <p>{name}</p>
      {windows.map(({ id, time_direct, begintime, endtime }, at) => (
        <div key={id} role="group" aria-label={`时段${at + 1}`}>
          <Select
            aria-label="方式"
            value={time_direct}
            options={options}
            onChange={(next) => change(id, { time_direct: next })}
          />
          <TimeField aria-label="开始" value={begintime} onChange={(next) => change(id, { begintime: next })} />
          至
          <TimeField aria-label="结束" value={endtime} onChange={(next) => change(id, { endtime: next })} />
          <Button kind="link" onClick={() => setWindows(windows.filter((one) => one.id !== id))}>
            删除
          </Button>
          <span role="alert">{isChecked && faults[at]}</span>
        </div>
      ))}
      {!windows.length && <p className="weak">没有时段：任何时间都可以执行</p>}
      <Button
        size="s"
        onClick={() =>
          setWindows([
            ...windows,
            { id: crypto.randomUUID(), time_direct: '0', begintime: '090000', endtime: '170000' },
          ])
        }
      >
        增加时段
      </Button>
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
    </div>
  );
}
