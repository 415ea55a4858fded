/*
 * Shows three popups over parameter rows: one asks what to do with unsaved values, one reports how
 * a save went, and one lets the user search for a parameter. The question and the search each
 * return a promise: a local variable holds the answer while the popup is open, and popupWillClose
 * resolves with what it holds by then. Closing without a choice therefore gives undefined, which
 * callers must handle. The question and the report share one column list, so their rows need the
 * same keys.
 */
import { type TradeRow, textOf } from '@ob/trade';
import { Icon, Popup, Select, TextField } from '@ob/ui';
import { useState } from 'react';
import { PagedGrid } from '../../forms/page/paged-grid';
import type { SysArgs } from '../common/sys-args';

const changeColumns = [
  { title: 'paramname', label: '入参名称', width: 180 },
  { title: 'oldvalue', label: '入参旧值', width: 180 },
  { title: 'newvalue', label: '入参新值', width: 180 },
];
const asTexts = { useRaw: true, cssClassForCell: () => 'text-left' } as const;
const wide = { width: '60%', minWidth: 600 } as const;

/** What is about to be lost, or to be saved. Who closes it has decided nothing. */
export function askToSave(rows: readonly TradeRow[]): Promise<'save' | 'discard' | undefined> {
  return new Promise((resolve) => {
    let answer: 'save' | 'discard' | undefined;
    Popup.show({
      title: '询问',
      className: 'Standard param-popup',
      style: wide,
      draggable: false,
      buttons: ['确认', '取消'],
      content: (
        <>
          <p>以下数据已发生变更，是否需要先保存？</p>
          <PagedGrid
            keyId="sysArgsConfig"
            headers={changeColumns}
            data={rows}
            autoHidePagination
            gridConfig={asTexts}
          />
        </>
      ),
      onBtnClick(press) {
        // The value is the position of the button, counted from 0: 1 is 取消 and means 'discard', 0
        // is 确认 and means 'save'. Reordering the buttons array would swap the two outcomes.
        answer = press === 1 ? 'discard' : 'save';
        return true;
      },
      popupWillClose: () => resolve(answer),
    });
  });
}

/** What became of each. */
export function showResults({ results, rows }: Awaited<ReturnType<SysArgs['updateSysArgs']>>): void {
  // A truthy errcode marks a failure. With five results of which two have one, the text says 5
  // changed, 3 succeeded and 2 failed, and the error icon is shown.
  const failed = results.filter(({ errcode }) => errcode).length;
  Popup.show({
    title: '修改系统参数结果',
    className: 'Standard param-popup',
    style: wide,
    draggable: false,
    buttons: ['关闭'],
    onBtnClick: () => true,
    content: (
      <>
        <p className={failed ? 'failed' : 'done'}>
          <Icon name={failed ? 'error' : 'success'} />
          共修改：{results.length}， 成功： {results.length - failed}， 失败： {failed}
        </p>
        <PagedGrid
          keyId="sysArgsConfig"
          headers={[...changeColumns, { title: 'message', label: '完成信息', width: 280 }]}
          data={rows}
          autoHidePagination
          gridConfig={asTexts}
        />
      </>
    ),
  });
}

/** The parameter that the user picks, or nothing. */
export function findParameter(rows: readonly TradeRow[], isFixed: boolean): Promise<string | undefined> {
  return new Promise((resolve) => {
    let picked: string | undefined;
    const popup = Popup.show({
      title: '查找',
      className: 'Standard param-popup find',
      style: { width: 960 },
      draggable: false,
      buttons: ['关闭'],
      disableEnter: true,
      onBtnClick: () => true,
      popupWillClose: () => resolve(picked),
      content: (
        <FindPanel
          rows={rows}
          isFixed={isFixed}
          onPick={(paramid) => {
            // Has to be set before the popup is closed, because popupWillClose resolves the
            // promise with it.
            picked = paramid;
            popup.close();
          }}
        />
      ),
    });
  });
}

const findColumns = [
  { title: 'groupnamelv1', label: '一级分组', width: 120 },
  { title: 'groupnamelv2', label: '二级分组', width: 140 },
  { title: 'paramid', label: '参数编号', width: 90 },
  { title: 'paramname', label: '参数名称', width: 220 },
  { title: 'value', label: '参数值', width: 260 },
];

interface FindPanelProps {
  rows: readonly TradeRow[];
  isFixed: boolean;
  /**
   * Called on a double click in the grid, or on Enter when exactly one row is left.
   */
  onPick(paramid: string): void;
}

function FindPanel({ rows, isFixed, onPick }: FindPanelProps) {
  const [text, setText] = useState('');
  const [group, setGroup] = useState('');
  // Keyed by group id, so many rows of one group give one option, placed where the group first
  // appears. If rows disagree on the name, the last one wins.
  const groups = new Map(rows.map((row) => [textOf(row['groupidlv1']), textOf(row['groupnamelv1'])]));
  const wanted = text.trim().toLowerCase();
  // A row has to be in the chosen group and contain the text in at least one of four fields.
  // Typing " Fee " becomes "fee", which matches the name "TradeFee"; blank text keeps the whole
  // group.
  const shown = rows.filter(
    (row) =>
      (!group || row['groupidlv1'] === group) &&
      ['paramid', 'paramname', 'groupnamelv2', 'value'].some((name) =>
        textOf(row[name]).toLowerCase().includes(wanted),
      ),
  );
  return (
    <>
      <div className="find-bar">
        {!isFixed && (
          <Select
            aria-label="一级分组"
            value={group}
            options={[{ value: '', label: '全部分组' }, ...[...groups].map(([value, label]) => ({ value, label }))]}
            onChange={setGroup}
          />
        )}
        <TextField
          autoFocus
          aria-label="参数"
          placeholder="参数编号、名称或参数值"
          value={text}
          onChange={({ target }) => setText(target.value)}
          onKeyDown={({ key }) => key === 'Enter' && shown.length === 1 && onPick(textOf(shown[0]?.['paramid']))}
        />
        <span>双击定位</span>
      </div>
      <PagedGrid
        keyId="sysArgsFind"
        question={`${group} ${wanted}`}
        headers={findColumns}
        data={shown}
        autoHidePagination
        emptyTip="没有符合的参数"
        gridConfig={asTexts}
        gridProps={{ onDblClick: (_kid, row) => onPick(textOf(row['paramid'])) }}
      />
    </>
  );
}
