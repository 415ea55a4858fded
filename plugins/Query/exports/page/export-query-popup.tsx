/*
 * Shows the popup in which many lists are exported in one go. It recovers what was chosen last,
 * fills a store and a form with it, and lets the user change conditions, folder and lists.
 * Submitting the form saves the choice and starts the store's run, whose records the result table
 * shows as they change. Store and form live as long as one popup; only the saved page outlasts it.
 */
import { exportFolder, exportMethod, host } from '@ob/renderer';
import { countAccounts, type Form, formatQty, isRecord, systemClock, textOf, writeDay } from '@ob/trade';
import {
  Button,
  classes,
  FolderSelect,
  type FormLine,
  FormRow,
  FormView,
  openFolderOf,
  Popup,
  Progress,
  toast,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { accountRules, dateRules } from '../../common/query-checks';
import { askedQuery, lastTradeDay, type QueryValues } from '../../common/query-form';
import { queryHost } from '../../page/query-host';
import { ExportQueryStore, type ExportRecord, ExportStatus, statusTexts } from '../common/export-run';
import { ExportContentTables } from './content-tables';
import { exportContents } from './export-contents';
import './export-query.css';

/** What the user chose last, kept for himself. */
const choices = () => host.configs.getInstance('ExportQuery', true, 'Query');
/**
 * The key under which the whole choice is saved and read back as one record.
 */
const PAGE = 'page';

/**
 * What is saved between two openings. Lists are kept by kid alone, since their descriptions hold
 * functions and are made anew each time.
 */
interface Page {
  accounts: QueryValues['funds'];
  beginDate: string;
  endDate: string;
  isDateToday: boolean;
  selectedPath: string;
  selectedMenu: readonly string[];
}

/**
 * Only that it is a record is checked. On first use it is empty, so whoever reads it must cope
 * with each field being absent.
 */
function recoverData(): Partial<Page> {
  const page = choices().get(PAGE);
  return isRecord(page) ? (page as Partial<Page>) : {};
}

/**
 * Lets closeExportQuery reach the popup from outside. It is emptied when the popup closes, and
 * closing again then does nothing.
 */
let popupInstance: ReturnType<typeof Popup.show> | undefined;

/** Takes out many lists in one go: which, whose and of which days the user chooses. */
export function showExportQuery(): void {
  const store = new ExportQueryStore({
    clock: systemClock,
    ...{ isTradeDay: queryHost.isTradeDay, businessDate: queryHost.businessDate },
    async write(file, filePath) {
      // One file is handed over per call, so the first settled one is the one meant. An error
      // thrown here becomes the note of that file's failed record, and the other files go on.
      const { errmsg, settledFiles: [settled] = [] } = await exportMethod({ files: [file], filePath });
      if (errmsg || !settled) throw new Error(errmsg || '文件未生成');
      return settled.fullPath;
    },
  });
  const page = recoverData();
  const contents = exportContents();
  store.setPath(page.selectedPath || exportFolder());
  // Kids saved earlier count only if the user still has their lists. With nothing saved, nothing
  // is ticked.
  store.updateSelectedMenu(contents.filter(({ kid }) => page.selectedMenu?.includes(kid)));
  // savePage and popup are declared further down. That works because this callback runs on
  // submission, not while the form is built; called earlier it would throw.
  const form = conditionsForm(page, async (values) => {
    savePage();
    popup.setOkBtnDisabled(true);
    await store.handleExport(values);
    popup.setOkBtnDisabled(false);
    // whoever looks elsewhere meanwhile hears of it
    if (store.outcome) toast({ type: store.outcome.type, content: store.outcome.text });
  });
  const savePage = () => {
    const { funds: accounts, dates, intraday: isDateToday } = form.values;
    const { selectedPath } = store;
    const selectedMenu = store.selectedMenu.map(({ kid }) => kid);
    const { begin: beginDate, end: endDate } = dates;
    choices().set(PAGE, { accounts, beginDate, endDate, isDateToday, selectedPath, selectedMenu } satisfies Page, true);
  };
  // whoever ends a run sees first what is there and what isn't
  const leave = () => {
    // During a run the first attempt to leave only cancels and keeps the popup open, so that the
    // results can be seen. Once the run has ended, the next attempt closes it.
    if (!store.isFetchingData) return true;
    store.cancel();
    return false;
  };
  const popup = Popup.show({
    ...{ title: '一键查询导出', style: { width: 1120 }, buttons: ['导出', '取消'] },
    content: (
      <div className="export-query">
        <section>
          <h3>导出条件选择</h3>
          <ExportConditionsPanel {...{ store, form }} />
          <h3>导出查询结果</h3>
          <QueryResultTable store={store} />
        </section>
        <section>
          <h3>导出内容选择</h3>
          <ExportContentTables {...{ store, contents }} />
          <p>持仓与合约导出的是结束日期当日的数据；没有日期条件的内容导出现状，与所选日期无关。</p>
        </section>
      </div>
    ),
    // Buttons count from 0, so 1 is the one that cancels. Exporting answers false, because
    // progress and results appear in this same popup.
    onBtnClick(press) {
      if (press === 1) return leave();
      void form.submit();
      return false;
    },
    popupClosing: () => !leave(),
    // Cancelling without a run does no harm, since handleExport clears the mark when it starts.
    // Saving here also keeps changes that were never submitted.
    popupWillClose() {
      store.cancel();
      savePage();
      popupInstance = undefined;
    },
  });
  popupInstance = popup;
}

/** Its page is gone. */
export const closeExportQuery = (): void => popupInstance?.destroy();

/** Whose records and of which days, for all of the lists. */
function conditionsForm(page: Partial<Page>, ask: (values: QueryValues) => unknown): Form<QueryValues> {
  // The last trading day is both begin and end until a saved range replaces it.
  const last = lastTradeDay(queryHost);
  const { query } = askedQuery<never>(queryHost, {
    fields: [
      'funds',
      {
        ...{ name: 'dates', label: '日期', kind: 'dates', value: { begin: last, end: last } },
        hidden: (form) => form.$('intraday').value,
      },
      {
        ...{ name: 'intraday', kind: 'check', value: false },
        label: (form) => (form.$('intraday').value ? `只看当天：${writeDay(queryHost.businessDate())}` : '只看当天'),
      },
    ],
    rules: [...dateRules, ...accountRules],
    // This form only gathers conditions. The rows are asked for through each list's own form in
    // askedOf, so a question put here is rejected.
    question: () => () => Promise.reject(new Error('每个列表各自查询')),
  });
  // The promise is dropped on purpose of the form: submitting doesn't wait for the export to end.
  const form = query((values) => void ask(values as QueryValues)) as unknown as Form<QueryValues>;
  const { accounts, beginDate: begin, endDate: end, isDateToday } = page;
  if (accounts) {
    // accounts that aren't his any more aren't asked about
    const own = new Set(queryHost.assets().map(({ projectid }) => textOf(projectid)));
    // Ids are compared as text, whichever type they were saved in. Saved 11 and 12 with only 12
    // still owned leaves 12.
    form.set({ funds: { ...accounts, projectids: accounts.projectids.filter((id) => own.has(String(id))) } });
  }
  if (begin && end) form.set({ dates: { begin, end } });
  if (isDateToday) form.set({ intraday: true });
  return form;
}

const rows: readonly FormLine<QueryValues>[] = [
  {
    fields: ['funds'],
    note: (form) => `已选 ${countAccounts(form.$('funds').value, queryHost.assets())} 个账户`,
  },
  ...(['dates', 'intraday'] as const),
];

const ExportConditionsPanel = observer(function ExportConditionsPanel(props: {
  store: ExportQueryStore;
  form: Form<QueryValues>;
}) {
  const { store, form } = props;
  // Locked as a whole while a run goes on: the store reads selectedPath anew for each file, so
  // another folder chosen midway would split the files between two places.
  return (
    <fieldset disabled={store.isFetchingData}>
      <FormView form={form} name="ExportQuery" rows={rows} />
      <FormRow label="导出路径">
        <FolderSelect value={store.selectedPath} onChange={(path) => store.setPath(path)} />
      </FormRow>
    </fieldset>
  );
});

/**
 * Each click leads to the next order, and the third is back at the order of the records. The keys
 * also serve as values of aria-sort.
 */
const orders = { none: 'ascending', ascending: 'descending', descending: 'none' } as const;

const QueryResultTable = observer(function QueryResultTable({ store }: { store: ExportQueryStore }) {
  const [order, setOrder] = useState<keyof typeof orders>('none');
  const { resultTableSourceData: records, isFetchingData, outcome } = store;
  const turn = order === 'ascending' ? 1 : -1;
  const text = ({ status }: ExportRecord) => statusTexts[status]!;
  // Sorting works on a copy, because sort changes its array and this one belongs to the store. It
  // goes by the status text, not its number; records of equal status keep their order in both
  // directions.
  const shown = order === 'none' ? records : [...records].sort((a, b) => turn * text(a).localeCompare(text(b), 'zh'));
  // Taken from a record, not from selectedPath, which may have been changed since the run.
  const first = records.find(({ path }) => path)?.path;
  const done = records.filter(({ status }) => status === ExportStatus.done).length;
  return (
    <>
      <div className="results">
        <table className="tm-table">
          <thead>
            <tr>
              <th>导出内容</th>
              <th>进度</th>
              <th aria-sort={order}>
                <button type="button" className="bare" onClick={() => setOrder(orders[order])}>
                  状态{{ none: '', ascending: ' ↑', descending: ' ↓' }[order]}
                </button>
              </th>
              <th>说明</th>
            </tr>
          </thead>
          <tbody>
            {shown.map((record) => (
              <ResultRow key={record.kid} {...record} />
            ))}
          </tbody>
        </table>
      </div>
      <p className="sum">
        共导出 {records.length} 个文件，已导出 {done} 个文件
        {first && !isFetchingData && (
          <Button kind="link" onClick={() => openFolderOf(first)}>
            打开所在目录
          </Button>
        )}
      </p>
      <p className={classes('outcome', !isFetchingData && outcome?.type)} role="status">
        {isFetchingData ? '正在导出，按“取消”结束。已读完的内容仍会写入文件。' : outcome?.text}
      </p>
    </>
  );
});

/**
 * Indexed by ExportStatus, so the order must follow its numbers, as that of statusTexts does.
 */
const classOf = ['pending', 'waiting', 'processing', 'done', 'fail', 'cancelled'];

function ResultRow({ fullText, status, progressDone, note, path }: ExportRecord) {
  const isRunning = status === ExportStatus.processing;
  // While a file is processed no value is passed on, as the total isn't known. Otherwise a
  // finished file shows 1 and the rest 0, failed and cancelled ones too.
  const value = status === ExportStatus.done ? 1 : 0;
  return (
    <tr>
      <td title={path ?? fullText}>{fullText}</td>
      <td>
        <Progress label={`${fullText}进度`} {...(!isRunning && { value })} />
      </td>
      <td className={classOf[status]}>{statusTexts[status]}</td>
      <td title={note}>{isRunning && progressDone ? `已读取 ${formatQty(progressDone)} 条` : note}</td>
    </tr>
  );
}
