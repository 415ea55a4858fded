/*
 * Lets the user tick markets and kinds of business, lists the files to load for them, and runs the
 * load with progress and a log. The ticks, rows, log and run live in one SecuInit at module level,
 * and the page only draws them and passes presses on. CheckList reports whole lists of ticked
 * values, WorkGrid draws tableData through viewOf, and chooseFile gives a row another path.
 */
import { existingFiles, readBase64 } from '@ob/node';
import type { MenuPageProps } from '@ob/renderer';
import { type GridColumn, type TradeRow, textOf } from '@ob/trade';
import { askForPath, Button, Checkbox, ProgressBar, ResizePanel, ToolTip } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import type { SelectOption } from '../../forms/common/definitions';
import { dictionaries } from '../../page/admin-host';
import { FILE_STATE, SecuInit } from '../common/secu-init';
import { dayEndHost } from './host';
import { OperationLogTree } from './operation-log-tree';
import { ofDictionary, WorkGrid } from './work-grid';
import './day-end.css';

/** What was ticked, and how the last run went, are there again when its user comes back. */
const secuInit = new SecuInit({
  ...dayEndHost,
  // A function, so the dictionary is read when the markets are asked for and not on import. The
  // sorted copy leaves the dictionary's own order alone; values compare as text, so '10' comes
  // before '2'.
  markets: () =>
    dictionaries
      .getSelectOptions('900005', { onlyNames: true })
      .toSorted((one, other) => one.value.localeCompare(other.value)),
  existing: existingFiles,
  read: readBase64,
});

/**
 * Sorting is turned off for each column by the map at the end, so a press on a header can't change
 * the order of the files.
 */
const columns: readonly GridColumn[] = [
  { title: 'passflag', label: '处理状态', width: 80 },
  { title: 'market', label: '交易市场', width: 80 },
  { title: 'path', label: '路径', width: 200 },
  { title: 'state', label: '状态', width: 90 },
  { title: 'percent', label: '进度', width: 150 },
  { title: 'pathid', label: '接口种类标识', width: 150 },
  { title: 'pathtype', label: '接口类型', width: 80 },
  { title: 'remark', label: '备注信息', width: 160 },
  { title: 'fileflag', label: '是否校验文件', width: 100 },
  { title: 'valid', label: '服务器文件', width: 90 },
].map((column) => ({ ...column, sortable: false }));

const { missing, ready, done, failed, running } = FILE_STATE;
/**
 * Tells how the file of a row stands, keyed by the values of FILE_STATE. A look of '' leaves the
 * text without a colour of its own.
 */
const states: Readonly<Record<string, readonly [text: string, look: string]>> = {
  [missing]: ['文件不存在', 'is-waiting'],
  [ready]: ['就绪', ''],
  [done]: ['运行成功', 'is-done'],
  [failed]: ['运行失败', 'is-failed'],
  [running]: ['正在执行', 'is-running'],
};
/**
 * Tells the outcome kept in passflag, apart from the state of the file. Number keys are strings at
 * run time, so the text '2' finds 失败.
 */
const results: Readonly<Record<string, readonly [text: string, look: string]>> = {
  0: ['成功', 'is-done'],
  1: ['未处理', ''],
  2: ['失败', 'is-failed'],
};
/**
 * A code without an entry arrives as undefined, and the default then draws an empty span instead
 * of failing.
 */
const looked = ([text, look]: readonly [string, string] = ['', '']) => <span className={look}>{text}</span>;

async function chooseFile(row: TradeRow): Promise<void> {
  const options = { title: '选择接口文件', buttonLabel: '选择', properties: ['openFile'] };
  const path = await askForPath('showOpenDialog', options);
  // Without a path the row keeps the file it has.
  if (path) await secuInit.choose(row, path);
}

/**
 * Makes a copy for drawing. The file button closes over the row as it was given, so choose gets
 * the raw codes and not the texts and elements made here.
 */
function viewOf(row: TradeRow): TradeRow {
  const state = textOf(row['state']);
  // A percent of '45' fills the bar to 45, and missing or unreadable text counts as 0. A failed
  // file keeps its progress but changes the type of the bar. The pathid falls back to the raw id
  // when kindOf finds no kind, and any valid other than '1' reads as 不存在.
  return {
    ...{ ...row, passflag: looked(results[textOf(row['passflag'])]), state: looked(states[state]) },
    market: ofDictionary('4', row['market']),
    path: (
      <span className="file-path">
        <ToolTip title={textOf(row['path'])}>
          <span>{textOf(row['path'])}</span>
        </ToolTip>
        <Button size="s" aria-label="选择文件" onClick={() => void chooseFile(row)}>
          ...
        </Button>
      </span>
    ),
    percent: <ProgressBar type={state === failed ? 'failed' : 'green'} progress={Number(row['percent']) || 0} />,
    pathid: secuInit.kindOf(row)?.label ?? row['pathid'],
    ...{ pathtype: ofDictionary('70021', row['pathtype']), fileflag: ofDictionary('14000', row['fileflag']) },
    valid: textOf(row['valid']) === '1' ? '存在' : '不存在',
  };
}

interface CheckListProps {
  title: string;
  options: readonly SelectOption[];
  checked: readonly string[];
  /**
   * Gets the complete new list of ticked values, not just the one that changed.
   */
  onChange(checked: readonly string[]): void;
}

/**
 * Keeps no ticks itself: a box changes only once the caller passes a new checked list. A newly
 * ticked value is added at the end, so the list follows the order of ticking and not that of the
 * options.
 */
function CheckList({ title, options, checked, onChange }: CheckListProps) {
  // The length is tested because every holds for an empty list, which would show the upper box as
  // ticked with nothing to choose. With two of three options ticked the box is indeterminate and a
  // press ticks all three; the next press clears them.
  const isAll = options.length > 0 && options.every(({ value }) => checked.includes(value));
  return (
    <fieldset className="check-list">
      <legend>{title}</legend>
      <Checkbox
        checked={isAll}
        indeterminate={!isAll && checked.length > 0}
        onChange={() => onChange(isAll ? [] : options.map(({ value }) => value))}
      >
        全选/反选
      </Checkbox>
      {options.map(({ value, label }) => (
        <Checkbox
          key={value}
          checked={checked.includes(value)}
          onChange={(isOn) => onChange(isOn ? [...checked, value] : checked.filter((one) => one !== value))}
        >
          {label}
        </Checkbox>
      ))}
    </fieldset>
  );
}

/** Loads the firm's securities from the files of the exchanges. */
const SecuInitPage = observer(function SecuInitPage({ isShown }: MenuPageProps) {
  // Called each time the page comes into view, even during a run, so start has to bear repeated
  // calls.
  useEffect(() => {
    if (isShown) void secuInit.start();
  }, [isShown]);
  const { marketOptions, pathidOptions, checkedListMarket, checkedListPathid, tableData } = secuInit;
  const { isTaskRun, isLoading, log, stale, ticks } = secuInit;
  // One button both starts and stops through run. It reads 停止 during a run; loading without a run
  // locks it as 等待终止, and otherwise it reads 开始. Rows whose file is missing can't be ticked, and
  // the log can't be cleared until the run is over.
  return (
    <div className="day-end secu-init">
      <section className="admin-panel">
        <CheckList
          {...{ title: '交易市场', options: marketOptions, checked: checkedListMarket }}
          onChange={(markets) => secuInit.checkMarkets(markets)}
        />
        <CheckList
          {...{ title: '业务类别', options: pathidOptions, checked: checkedListPathid }}
          onChange={(pathids) => secuInit.checkPathids(pathids)}
        />
      </section>
      <div className="step-parts">
        <ResizePanel position="bottom" height="calc(100% - 204px)" minHeight={42} className="admin-panel">
          <header>
            <b>证券初始化处理</b>
          </header>
          <WorkGrid
            {...{
              keyId: 'secuInit',
              headers: columns,
              rows: tableData,
              viewOf,
              stale,
              ticks,
              unit: '个文件',
              running,
              currentKid: secuInit.currentKid,
            }}
            isLoading={isLoading && !isTaskRun && !tableData.length}
            isDisabledCheck={(row) => row['state'] === missing}
            emptyTip="请勾选交易市场和业务类别"
          />
        </ResizePanel>
        <OperationLogTree
          logInfoTreeList={log.logInfoTreeList}
          {...{ showHeader: true, showOnlyShowErr: true, isUpdating: isTaskRun }}
          onClear={() => log.clear()}
        />
        <footer className="admin-panel bottom-bar">
          <Button disabled={isTaskRun || isLoading} onClick={() => void secuInit.refresh()}>
            刷新
          </Button>
          <Button
            kind={isTaskRun ? 'danger' : 'success'}
            disabled={isLoading && !isTaskRun}
            onClick={() => void secuInit.run()}
          >
            {isTaskRun ? '停止' : isLoading ? '等待终止' : '开始'}
          </Button>
        </footer>
      </div>
    </div>
  );
});
export default SecuInitPage;
