/*
 * Lists the workflows of accounts, with a search form above the grid and buttons to add, change,
 * delete and export. The form appears only after the dictionary tables are loaded, because its
 * lists narrow each other by looking into them. A search stores its parameters, asks the firm and
 * turns each row into words for the grid while the original fields stay in place. Editing and
 * deleting work on the ticked rows and then repeat the stored search, so the grid shows what the
 * firm now has. A counter of searches keeps an older answer from replacing a newer one.
 */
import { agCacheStore, type MenuPageProps } from '@ob/renderer';
import { type GridColumn, splitList, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, Popup, ShowMessageBox, toast } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { useEffect, useRef, useState } from 'react';
import type { LbminField, SelectOption } from '../../forms/common/definitions';
import type { FormBox } from '../../forms/common/form-box';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { exportWithPreview } from '../../forms/page/export-preview';
import { PagedGrid, type PagedGridHandle } from '../../forms/page/paged-grid';
import { dictionaries, getPDC, updatePDC } from '../../page/admin-host';
import { validSelectedList } from '../common/workflow-checks';
import { openNodeChange } from './node-change';
import {
  allowsExemption,
  bsflagOptions,
  flowTypeName,
  flowTypeOptions,
  marketOptions,
  offlineOptions,
  queryWorkflows,
  setUpWorkflow,
} from './workflow-desk';
import { openWorkflowEditor } from './workflow-editor';

/**
 * Looked up here both for the names in the grid and for the lists of the form, so they must be
 * loaded before searchFields is used.
 */
const caches = ['@org', '@fund', '@asset', '@fundacct', '@fundacctlink', '@user'];

/**
 * Titles ending in _dict are filled by shownRow; flowname and custid are read from the row as it
 * came. The export uses the same columns, so a new one needs its field in shownRow to appear in
 * both.
 */
const columns: GridColumn[] = [
  { title: 'orgname_dict', label: '机构', width: 140 },
  { title: 'fundname_dict', label: '产品', width: 160 },
  { title: 'projectname_dict', label: '资产单元', width: 140 },
  { title: 'flowname', label: '工作流名称', width: 120 },
  { title: 'sno_dict', label: '默认工作流', width: 90 },
  { title: 'flowtype_dict', label: '流程类型', width: 170 },
  { title: 'insapprovetype_dict', label: '分发方式', width: 90 },
  { title: 'firstnode_dict', label: '首节点用户', width: 200 },
  { title: 'lastnode_dict', label: '末节点用户', width: 200 },
  { title: 'head_trader_dict', label: '首选交易员', width: 100 },
  { title: 'head_approver_dict', label: '首选审批员', width: 100 },
  { title: 'tradernolog_dict', label: '交易员离线处理', width: 130 },
  { title: 'approvernolog_dict', label: '审批员离线处理', width: 130 },
  { title: 'markets_dict', label: '市场', width: 140 },
  { title: 'bsflags_dict', label: '委托方向', width: 140 },
  { title: 'exemptiontype_dict', label: '撤单免审', width: 80 },
  { title: 'exfundacct_dict', label: '外部资金账号', width: 130 },
  { title: 'custid', label: '客户编号', width: 100 },
];

/**
 * Keyed by the row's operatetype, though the column that shows it is titled insapprovetype_dict.
 */
const modes: Readonly<Record<string, string>> = { '0': '手动分发', '1': '自动分发', '2': '分散分发' };
/**
 * A list holding '@' reads 全部 whatever else is in it. A code without an option is shown as it is:
 * codes 1 and 9, with only 1 known as 甲, give 甲、9. An empty list gives '-'.
 */
const named = (options: readonly SelectOption[], codes: unknown): string => {
  const list = splitList(codes);
  if (list.includes('@')) return '全部';
  return list.map((code) => options.find(({ value }) => value === code)?.label ?? code).join('、') || '-';
};
/**
 * Number turns null, an empty string and '0' into 0, which all mean no user here. A list of
 * several ids such as '12,15' becomes NaN, passes this test and is looked up.
 */
const userNames = (ids: unknown): string =>
  Number(ids) === 0 ? '-' : dictionaries.getMultiSubItemName('@user', ids).replaceAll(', ', '、') || '-';

/** Codes in words. The row's own fields stay as they came: they are sent back. */
function shownRow(row: TradeRow, markets: readonly SelectOption[], bsflags: readonly SelectOption[]): TradeRow {
  // Falls back to the code itself when the dictionary has no name, so a cell still tells which
  // unit is meant.
  const nameIn = (dict: string, name: string) => dictionaries.getDictSubItemName(dict, row[name]) || textOf(row[name]);
  const flowtype = textOf(row['flowtype']).trim();
  // The row is spread first, so the words made here win over fields of the same name. kid joins
  // account and sequence number, as sno alone repeats between accounts: projectid 12 with sno 0
  // gives '12-0'. 撤单免审 stays blank, not 否, for flow types that allow no exemption.
  return {
    ...row,
    kid: `${textOf(row['projectid'])}-${textOf(row['sno'])}`,
    ...{ orgname_dict: nameIn('@org', 'orgid'), fundname_dict: nameIn('@fund', 'fundid') },
    ...{ projectname_dict: nameIn('@asset', 'projectid'), flowtype_dict: flowTypeName(flowtype) || '-' },
    ...{
      sno_dict: Number(row['sno']) === 0 ? '是' : '否',
      insapprovetype_dict: modes[textOf(row['operatetype'])] ?? '-',
    },
    ...{ firstnode_dict: userNames(row['firstnode']), lastnode_dict: userNames(row['lastnode']) },
    ...{ head_trader_dict: userNames(row['head_trader']), head_approver_dict: userNames(row['head_approver']) },
    tradernolog_dict: named(offlineOptions, textOf(row['tradernolog']).trim()),
    approvernolog_dict: named(offlineOptions, textOf(row['approvernolog']).trim()),
    ...{ markets_dict: named(markets, row['markets']), bsflags_dict: named(bsflags, row['bsflags']) },
    exemptiontype_dict: allowsExemption(flowtype) ? (textOf(row['exemptiontype']) === '1' ? '是' : '否') : '',
    exfundacct_dict: textOf(row['exfundacct']) || '-',
  };
}

/** Products, their accounts, and what the counter calls these: each list offers what the one before leaves. */
function searchFields(chosen: () => TradeRow): LbminField[] {
  const unit = (row: TradeRow | undefined) => {
    const link = dictionaries.entryOf('@fundacctlink', row?.['projectid'], { keyfield: 'projectid' });
    return { ...link?.raw, ...row };
  };
  // A field in which nothing is chosen excludes nothing. With orgid '1' and '2' chosen, a row of
  // orgid '3' is dropped. The same name reads both the choice and the row, so a field's paramname
  // must match the name in the tables.
  const isLeft = (name: string, raw: TradeRow | undefined) => {
    const list = splitList(chosen()[name]);
    return !list.length || list.includes(textOf(raw?.[name]));
  };
  const offer =
    (...names: string[]) =>
    (options: readonly SelectOption[]) =>
      options.filter(({ raw }) => names.every((name) => isLeft(name, name === 'projectid' ? unit(raw) : raw)));
  const several = { ctrltype: '5', paramtype: 'S', placeholder: '全部' };
  const clears = (names: string) => `<D>${names}&?|visible=true`;
  // Joins each link with its fund account. The link's fields win where both have one, and a link
  // whose account isn't found is left out.
  const accounts = () =>
    dictionaries.getDict('@fundacctlink').flatMap(({ subitem, raw }) => {
      const account = dictionaries.entryOf('@fundacct', subitem);
      return account ? [{ ...account.raw, ...raw }] : [];
    });
  // Returns a function, so the rows are gathered when the list is asked for and follow the choices
  // of that moment, not those at the time the fields were built.
  const distinct = (name: string, label: (row: TradeRow) => string) => () => {
    const rows = accounts().filter((row) => ['orgid', 'fundid', 'projectid'].every((one) => isLeft(one, row)));
    // One entry for each value: rows with custid 7, 7 and 9 give two options. Of equal values the
    // last row supplies the label, while the first one sets the place.
    const found = new Map(rows.map((row: TradeRow) => [textOf(row[name]), row]));
    return [...found].map(([value, raw]) => ({ value, label: label(raw), raw }));
  };
  // The order runs from institution to customer, and each valuelist names fields that depend on
  // its own. exfundacct and custid name each other, as either may be chosen first.
  return [
    {
      ...several,
      paramname: 'orgid',
      caption: '机构代码',
      dictitem: '@org',
      valuelist: clears('fundid,projectid,exfundacct,custid'),
    },
    {
      ...{ ...several, paramname: 'fundid', caption: '产品代码', dictitem: '@fund', getSelectOptions: offer('orgid') },
      valuelist: clears('projectid,exfundacct,custid'),
    },
    {
      ...{ ...several, paramname: 'projectid', caption: '单元代码', dictitem: '@asset' },
      ...{ getSelectOptions: offer('orgid', 'fundid'), valuelist: clears('exfundacct,custid') },
    },
    { ...several, paramname: 'flowtype', caption: '流程类型', getSelectOptions: flowTypeOptions },
    {
      ...{ ...several, paramname: 'exfundacct', caption: '外部资金账号', valuelist: clears('custid') },
      getSelectOptions: distinct('exfundacct', (row) => `${textOf(row['exfundacct'])}-${textOf(row['fundacctname'])}`),
    },
    {
      ...{ ...several, paramname: 'custid', caption: '客户编号', valuelist: clears('exfundacct') },
      getSelectOptions: distinct('custid', (row) => textOf(row['custid'])),
    },
  ];
}

/** Which way the instructions of each account take. */
export default function WorkflowSettings({ menuid }: MenuPageProps) {
  // One box for the life of the page. The form writes its values into it, and the lists read them
  // through chosen.get(), so the fields needn't be rebuilt on each choice. With deep off, MobX
  // keeps the object as it is and tracks only its replacement.
  const [chosen] = useState(() => observable.box<TradeRow>({}, { deep: false }));
  const [fields, setFields] = useState<LbminField[]>();
  const [rows, setRows] = useState<readonly TradeRow[]>([]);
  const [isLoading, setLoading] = useState(false);
  const [fault, setFault] = useState('');
  const grid = useRef<PagedGridHandle>(null);
  const box = useRef<FormBox>(null);
  // Number of the latest search. It is a ref because a running search must see the present value,
  // not that of its own render, and because changing it needs no render.
  const asked = useRef(0);
  const cacheKey = String(menuid);

  // what a list offers depends on tables that its own field doesn't name
  useEffect(
    () => void agCacheStore.getCacheConfigData(caches).then(() => setFields(searchFields(() => chosen.get()))),
    [chosen],
  );

  async function search(params: TradeRow, isAsked = true): Promise<void> {
    // Stored before the question below, so the parameters are kept even if the user then declines
    // to search.
    updatePDC(cacheKey, params);
    // An empty object counts as all, too, since every is true for an empty list.
    const isAll = Object.values(params).every((value) => !value);
    if (isAsked && isAll && !(await confirm({ title: '询问', message: '是否查询全部数据？' }))) return;
    const turn = ++asked.current;
    setLoading(true);
    try {
      const found = await queryWorkflows(params);
      // If search 1 answers after search 2 has begun, 1 no longer equals 2 and its rows are
      // dropped. The loading state is left to search 2.
      if (turn !== asked.current) return;
      const [markets, bsflags] = [marketOptions(), bsflagOptions()];
      setRows(found.map((row) => shownRow(row, markets, bsflags)));
      setFault('');
    } catch (error) {
      // The rows of the last good search stay in the grid, and the message marks them as stale
      // there and in the export.
      if (turn === asked.current) setFault(`工作流查询失败：${(error as Error).message}`);
    }
    if (turn === asked.current) setLoading(false);
  }
  // Repeats the stored search without the question about querying everything, which was for the
  // user's own search.
  const again = () => search(getPDC(cacheKey) ?? {}, false);

  // Undefined means that the user has already been told to tick a row, so callers just stop.
  function ticked(): readonly TradeRow[] | undefined {
    const list = grid.current?.getCheckedList() ?? [];
    if (list.length) return list;
    ShowMessageBox('提示', '请先选择一条工作流记录');
    return undefined;
  }

  // A double click gives its row directly; the buttons leave given out and use the ticked rows.
  async function change(kind: 'update' | 'add', given?: readonly TradeRow[]): Promise<void> {
    const list = given ?? ticked();
    if (!list) return;
    // Several rows must suit one another before they are changed together. A single row has
    // nothing to be compared with.
    const refusal = list.length > 1 ? validSelectedList(list, kind) : '';
    if (refusal) return void ShowMessageBox('提示', refusal);
    if (list.length > 1 && kind === 'add') return void ShowMessageBox('提示', '一次只能为一个资产单元新增工作流');
    const [first] = list;
    // Several rows go to the dialog for changing nodes, a single one to the full editor. Adding
    // gets here with one row only.
    if (list.length > 1) await openNodeChange(list);
    else await openWorkflowEditor(first!, kind === 'add');
    // also when nobody has answered: the firm may have it
    await again();
  }

  async function remove(): Promise<void> {
    const list = ticked();
    if (!list || !(await confirm({ message: `确定删除已选的${list.length}个流程?` }))) return;
    const failed: TradeRow[] = [];
    setLoading(true);
    // a default can go only when no branch is left
    const inOrder = list.toSorted(
      (one, other) => Number(Number(one['sno']) === 0) - Number(Number(other['sno']) === 0),
    );
    // One at a time and in this order: the sort puts sno 0 last, so 0, 2, 5 is deleted as 2, 5, 0.
    // Sending them in parallel would lose that order.
    for (const row of inOrder) {
      // Tells the request whether the default workflow is meant: '1' for sno 0, null for a branch.
      const defaultflow = Number(row['sno']) === 0 ? '1' : null;
      const reason = await setUpWorkflow({ ...row, transfer_count: 0, transfer_data: null, action: 'D', defaultflow });
      // A refusal doesn't stop the loop. The row is kept with its reason, which showFailed puts
      // into a column.
      if (reason) failed.push({ ...row, reason });
    }
    setLoading(false);
    if (failed.length) showFailed(failed);
    else toast({ type: 'success', content: `已删除${list.length}个流程` });
    // Also after failures, as some of the rows may be gone by now.
    await again();
  }

  if (!fields) return null;
  // The parameters of the last search: they fill the form at first and, as text, are the grid's
  // question.
  const saved = getPDC(cacheKey);
  return (
    <div className="universal-query">
      <div className="universal-page">
        <ConfigableFormBox
          ref={box}
          className="search-box col-4"
          lbmin={fields}
          actiontype="1"
          isShowBtn
          isLoading={isLoading}
          initFormData={saved}
          onFormChange={(_, all) => runInAction(() => chosen.set(all))}
          onBtnClick={(params) => search(params)}
          leftBtns={
            <>
              <Button className="bg-green" disabled={isLoading} onClick={() => void change('add')}>
                新增
              </Button>
              <Button className="bg-blue" disabled={isLoading} onClick={() => void change('update')}>
                流程设置
              </Button>
              <Button className="bg-red" disabled={isLoading} onClick={() => void remove()}>
                删除流程
              </Button>
            </>
          }
          defaultBtns={
            <Button
              disabled={isLoading}
              onClick={() =>
                exportWithPreview({
                  title: '工作流信息',
                  keyId: 'workflows',
                  headers: columns,
                  data: rows,
                  stale: fault,
                })
              }
            >
              导出
            </Button>
          }
        />
        <PagedGrid
          ref={grid}
          keyId="WorkflowSettingsTable"
          question={JSON.stringify(saved)}
          headers={columns}
          data={rows}
          isLoading={isLoading}
          emptyTip="选好条件后按“查询”"
          stale={
            fault && (
              <>
                {fault}
                <Button size="s" onClick={() => void again()}>
                  重试
                </Button>
              </>
            )
          }
          gridProps={{ checkable: true, onDblClick: (_view, raw) => void change('update', [raw]) }}
        />
      </div>
    </div>
  );
}

/**
 * The rows come from the grid, so they already carry the names in words that the first two columns
 * need. Nothing waits for this popup: remove goes on to reload behind it.
 */
function showFailed(failed: readonly TradeRow[]): void {
  const headers = [
    { title: 'fundname_dict', label: '产品', width: 180 },
    { title: 'projectname_dict', label: '资产单元', width: 160 },
    { title: 'reason', label: '原因', width: 260 },
  ];
  Popup.show({
    title: '提示',
    className: 'Standard',
    buttons: ['关闭'],
    content: (
      <section className="export-preview">
        <p>
          以下<b className="red">{failed.length}</b>个产品工作流删除失败。多工作流场景中，【默认工作流】不允许删除
        </p>
        <PagedGrid keyId="batchDeleteFail" headers={headers} data={failed} autoHidePagination />
      </section>
    ),
  });
}
