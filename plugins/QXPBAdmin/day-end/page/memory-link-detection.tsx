/*
 * Draws a page that checks account links, with the outcome in each row and a log below. One
 * MemoryLinks at module level holds rows, ticks, log and timing, so they outlast the component;
 * the observers redraw from it, and buttons and inputs only call its methods. Rows come from
 * refresh, run both starts and stops a check, and timingCycle turns the repeated check on or off.
 * While that is on, refresh, start and both number inputs are locked.
 */
import type { MenuPageProps } from '@ob/renderer';
import { type GridColumn, type TradeRow, textOf } from '@ob/trade';
import { Button, CheckBox, Icon, IntegerInput, ResizePanel, ToolTip } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import type { LbminField } from '../../forms/common/definitions';
import type { FormBox } from '../../forms/common/form-box';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { LEAST_INTERVAL, LINK_STATE, MemoryLinks } from '../common/memory-links';
import { dayEndHost } from './host';
import { LogListPanel } from './operation-log-tree';
import { ofDictionary, WorkGrid } from './work-grid';
import './day-end.css';

const links = new MemoryLinks(dayEndHost);

/**
 * What the form holds under these names is handed to links.refresh as the parameters of the query.
 */
const fields: readonly LbminField[] = [
  { paramname: 'fundid', caption: '产品', ctrltype: '5', paramtype: 'S', dictitem: '@fund' },
  { paramname: 'pathtype', caption: '接口类型', ctrltype: '5', paramtype: 'S', dictitem: '50028' },
];

/**
 * Titles are the keys of a row. The market, pathtype and state cells show what viewOf puts there,
 * not the raw codes.
 */
const columns: readonly GridColumn[] = [
  { title: 'brokerid', label: '经纪商', width: 80 },
  { title: 'fundacct', label: '资金账号', width: 110 },
  { title: 'fundacctname', label: '资金账号名称', width: 140 },
  { title: 'fundacctstatus', label: '资金账号状态', width: 100 },
  { title: 'exfundacct', label: '外部资金账号', width: 110 },
  { title: 'secuid', label: '股东代码', width: 110 },
  { title: 'market', label: '市场', width: 70 },
  { title: 'bindseat', label: '托管席位', width: 80 },
  { title: 'pathtype', label: '接口类型', width: 90 },
  { title: 'srvgroup', label: '服务组号', width: 80 },
  { title: 'state', label: '状态', width: 80 },
  { title: 'mm_flag', label: '免密标志', width: 80 },
  { title: 'remark', label: '备注', width: 220 },
];
const { checking, passed, failed } = LINK_STATE;
/**
 * Keyed by the values of LINK_STATE, each with its text and the CSS class that colours it. A state
 * without an entry here is drawn as 未检测 by viewOf.
 */
const states: Readonly<Record<string, readonly [text: string, look: string]>> = {
  [checking]: ['检测中', 'is-running'],
  [passed]: ['正常', 'is-done'],
  [failed]: ['异常', 'is-failed'],
};

/**
 * Makes a copy for drawing. The later spreads win, so dictionary texts cover the raw market and
 * pathtype, while the row held by links keeps its codes.
 */
function viewOf(row: TradeRow): TradeRow {
  const [text, look] = states[textOf(row['state'])] ?? ['未检测', 'is-waiting'];
  const named = { market: ofDictionary('4', row['market']), pathtype: ofDictionary('50028', row['pathtype']) };
  return { ...row, ...named, state: <span className={look}>{text}</span> };
}

/** How often what is ticked is checked again. */
const Interval = observer(function Interval() {
  return (
    // a press in the panel is none on the button that it belongs to
    <span className="link-interval" onClick={(event) => event.stopPropagation()}>
      每隔
      <IntegerInput
        aria-label="检测间隔"
        value={String(links.during)}
        min={LEAST_INTERVAL}
        disabled={links.isTimingDetetion}
        onChange={(value: unknown) => links.set({ during: Number(value) || 0 })}
      />
      秒自动刷新
    </span>
  );
});

/** Whether the counters of accounts answer. */
const MemoryLinkDetection = observer(function MemoryLinkDetection({ isShown }: MenuPageProps) {
  // Null until the form has mounted; refresh then asks with no parameters.
  const form = useRef<FormBox>(null);
  const refresh = () => void links.refresh(form.current?.getFormParams() ?? {});
  // Rows and their results stay when the user comes back, as only an empty list is asked for. This
  // query takes no filter from the form. The effect hangs on isShown alone, so a list that turns
  // empty while the page is in sight isn't fetched again by it.
  useEffect(() => {
    if (isShown && !links.rows.length) void links.refresh({});
  }, [isShown]);
  const { rows, isTaskRun, isLoading, isTimingDetetion, overTime, stale, ticks, logInfoTreeList } = links;
  // The start button has three faces. During a check it reads 停止 and can be pressed; loading
  // without a check but with rows means that a stopped one is still finishing, so it reads 等待终止
  // and is locked; loading without rows is a first query, locked under 开始.
  const buttons = (
    <>
      <Button disabled={isTimingDetetion || isTaskRun || isLoading} onClick={refresh}>
        刷新
      </Button>
      <Button
        kind={isTaskRun ? 'danger' : 'success'}
        disabled={isTimingDetetion || (isLoading && !isTaskRun)}
        onClick={() => void links.run()}
      >
        {isTaskRun ? '停止' : isLoading && links.rows.length ? '等待终止' : '开始'}
      </Button>
      <span className="room" />
      <CheckBox checked={isTimingDetetion} aria-label="定时循环检测" onChange={(isOn) => links.timingCycle(isOn)} />
      <ToolTip trigger="click" placement="bottom-left" title={<Interval />}>
        <Button icon={isTimingDetetion ? <span className="tm-spinner" /> : <Icon name="reload" size={14} />}>
          定时循环检测
        </Button>
      </ToolTip>
      <label htmlFor="link-limit">检测超时设定(s)</label>
      <IntegerInput
        id="link-limit"
        value={String(overTime)}
        min={0}
        disabled={isTimingDetetion}
        onChange={(value: unknown) => links.set({ overTime: Number(value) || 0 })}
      />
    </>
  );
  // The grid shows itself as loading only for a query without rows, so a check or a refresh leaves
  // the present rows in sight.
  return (
    <div className="day-end single">
      <div className="step-parts">
        <ResizePanel position="bottom" height="calc(100% - 320px)" minHeight={118} className="admin-panel">
          <ConfigableFormBox
            ref={form}
            className="search-box col-4"
            {...{ lbmin: fields, actiontype: '1', isLoading: isTimingDetetion, leftBtns: buttons }}
          />
          <WorkGrid
            {...{ keyId: 'memoryLinkDetection', headers: columns, rows, viewOf, stale, ticks }}
            isLoading={isLoading && !isTaskRun && !rows.length}
          />
        </ResizePanel>
        <LogListPanel {...{ logInfoTreeList, showHeader: true, isUpdating: isTaskRun }} onClear={() => links.clear()} />
      </div>
    </div>
  );
});
export default MemoryLinkDetection;
