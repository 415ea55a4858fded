/*
 * Defines the list of trade tasks, the form that adds or changes one, and the request that sends
 * it. taskList asks for the rows again at an interval, taskValues turns their cells into text and
 * taskCatalog narrows them down. taskEdit reads a row into form fields, lets its observers keep
 * accounts and quantities consistent, and on saving lays the changes over the row for sendTask,
 * which deletion calls as well. The tasktradetype codes run through all of it: they decide which
 * quantities a task has.
 */
import {
  add,
  buildStkid,
  canTrade,
  columnTable,
  PBDicts as F,
  FilterCatalog,
  type Form,
  formatQty,
  isBondStkType,
  isFundStkType,
  isStockOptionStkType,
  type ListDescription,
  numberOf,
  oneFilter,
  PB_LBM,
  pagedSource,
  Refreshing,
  securityFilter,
  splitList,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import {
  accountChoices,
  choicesOf,
  directions,
  momentText,
  organisationChoices,
  type RecordRowHost,
  recordCellClass,
  recordValues,
  shown,
  unitOf,
} from '../../common/record-rows';
import { exactStored, numberStored, RecordEdit, type ScreenHost, wholeAnswer } from '../../common/screen-store';

// Trade tasks: how much of a security some accounts are to buy or sell within a time, by orders and by blocks.

export interface TaskHost extends ScreenHost, RecordRowHost {
  userName(userid: unknown): string;
}

/**
 * The keys are the codes as text, because rows are looked up through textOf. The same table gives
 * the list its cell text and the form its options.
 */
export const tradeTypes: Readonly<Record<string, string>> = { 1: '竞价', 2: '大宗', 3: '竞价+大宗', 4: '不限方式' };
const byBid = '1';
const byBlock = '2';
const byBoth = '3';
const byAny = '4';

const sortable = true;
/**
 * These columns count as text for the table, since their cells hold what formatQty has made of the
 * number, or a dash.
 */
const number = { dataType: 'string', sortable, width: 110 } as const;

/**
 * The task number has to stay first: the detail panel puts it in its heading and skips the first
 * column when it lists the rest.
 */
export const taskColumns = columnTable([
  { label: '任务编号', title: 'tasksno', sortable, width: 80 },
  { label: '标的代码', title: F.FN_STKCODE, sortable, width: 80 },
  { label: '标的名称', title: F.FN_STKNAME, width: 100 },
  { label: '交易方向', title: 'bsdirection', width: 72 },
  { label: '交易方式', title: 'tasktradetype', width: 84 },
  { label: '总任务数量', title: 'tradeqty', ...number },
  { label: '竞价任务数量', title: 'bidtradeqty', ...number },
  { label: '大宗任务数量', title: 'blocktradeqty', ...number },
  { label: '开始日期', title: F.FN_BEGINDATE, dataType: 'date', sortable, width: 90 },
  { label: '结束日期', title: F.FN_DEADLINE, dataType: 'date', sortable, width: 90 },
  { label: '限价', title: 'limitprice', width: 80 },
  { label: '所属机构', title: 'orgid', width: 150 },
  { label: '资金账号', title: F.FN_FUNDACCT, width: 260 },
  { label: '其他限制', title: F.FN_REMARK, width: 260 },
  { label: '修改人', title: F.FN_MODIFYOPERID, width: 80 },
  { label: '修改时间', title: F.FN_MODIFYTIME, width: 140 },
]);

/** What the row says of a number: nothing of one that nobody has set. */
const amount = (field: string) => (row: TradeRow) => (numberOf(row[field]) ? formatQty(row[field]) : '-');

/**
 * Stock options have 4 decimals, bonds and funds 3, everything else 2. The list and the price
 * field both go by this, so a limit is shown with as many decimals as can be typed.
 */
const decimalsOf = (stktype: string): number =>
  isStockOptionStkType(stktype) ? 4 : isBondStkType(stktype) || isFundStkType(stktype) ? 3 : 2;

/**
 * A limit of zero reads as a dash. Any other number gets the decimals of its security, and while
 * that security isn't known it is shown just as it came, because the decimals depend on its
 * stktype.
 */
function limitOf(row: TradeRow, host: TaskHost): string {
  const limit = textOf(row['limitprice']);
  const security = host.security({ market: textOf(row[F.FN_MARKET]), stkcode: textOf(row[F.FN_STKCODE]) });
  // NaN is falsy like zero, so the two are told apart here: text that is no number is shown as it
  // stands instead of passing for a task without a limit.
  if (!numberOf(limit)) return Number.isNaN(numberOf(limit)) ? limit : '-';
  return security ? toFixed(limit, decimalsOf(security.stktype)) : limit;
}

/** Orders go on, and colleagues plan, too. */
const EVERY = 10_000;

export function taskList(host: TaskHost, open: (row: TradeRow) => void): ListDescription<TaskFilter> {
  // One Refreshing both wraps the source and goes into the description, so the list and its rows
  // share a single refresh state.
  const refreshing = new Refreshing({ clock: host.clock, every: EVERY, isAutomatic: true });
  const question = () => wholeAnswer(host, PB_LBM.INVESTTASK_QUERY, { orgid: '', stkid: '' }, 'tasksno');
  return {
    name: 'TradeTasks',
    source: refreshing.source(pagedSource({ question, clock: host.clock })),
    ...{ refreshing, columns: taskColumns, open },
    values: taskValues(host),
    cellClass: recordCellClass,
    filters: ['organisation', 'security'],
    sort: { sortKey: 'tasksno', asc: false },
    empty: '没有交易任务',
  };
}

/**
 * The entries below come after the spread, so they win over whatever recordValues has under the
 * same title. The detail panel calls these functions too, which keeps it in agreement with the
 * list.
 */
export const taskValues = (host: TaskHost) => ({
  ...recordValues(host),
  // A code that the table doesn't have is shown itself, so an unknown direction can still be seen.
  bsdirection: (row: TradeRow) => directions[textOf(row['bsdirection'])] ?? shown(row['bsdirection']),
  tasktradetype: (row: TradeRow) => tradeTypes[textOf(row['tasktradetype'])] ?? shown(row['tasktradetype']),
  tradeqty: amount('tradeqty'),
  bidtradeqty: amount('bidtradeqty'),
  blocktradeqty: amount('blocktradeqty'),
  limitprice: (row: TradeRow) => limitOf(row, host),
  [F.FN_REMARK]: (row: TradeRow) => shown(row[F.FN_REMARK]),
  // The name is looked up whenever the cell is drawn, so names that arrive after the rows appear
  // at the next drawing.
  [F.FN_MODIFYOPERID]: (row: TradeRow) => shown(host.userName(row[F.FN_MODIFYOPERID])),
  [F.FN_MODIFYTIME]: (row: TradeRow) => shown(momentText(row[F.FN_MODIFYTIME])),
});

const taskFilters = (host: TaskHost) => ({
  organisation: oneFilter({
    ...{ index: 'taskOrganisation', value: 'taskOrgid', name: '所属机构', isShown: true },
    options: () => [{ label: '全部机构' }, ...organisationChoices(host)],
    // A task can belong to several organisations, held in one text. It passes if the chosen one is
    // among them.
    passes: (row, orgid) => splitList(row['orgid']).includes(textOf(orgid)),
  }),
  security: securityFilter({
    ...{ field: 'taskSecurity', name: '标的', placeholder: '代码查询', isShown: true, from: { stockSetType: 'all' } },
    ...{ code: F.FN_STKCODE, market: F.FN_MARKET },
  }),
});
/**
 * Derived from the keys of taskFilters, so a filter named in taskList that doesn't exist there
 * fails to compile.
 */
export type TaskFilter = keyof ReturnType<typeof taskFilters>;
export const taskCatalog = (host: TaskHost) => new FilterCatalog<TaskFilter>(taskFilters(host));

// The form

interface Security {
  readonly market: string;
  readonly stkcode: string;
  readonly name: string;
}

export interface TaskForm {
  orgid: readonly string[];
  fundacct: readonly string[];
  /**
   * Both '' and undefined count as no security when the task is saved; stkid is then ''.
   */
  stock: Security | '' | undefined;
  bsdirection: string;
  tasktradetype: string;
  bidtradeqty: string;
  blocktradeqty: string;
  tradeqty: string;
  begindate: string;
  deadline: string;
  limitprice: string;
  remark: string;
}

/**
 * An empty part counts as 0, and a sum of 0 becomes '' so that the total looks unfilled rather
 * than zero: '300' and '200' give '500', two empty parts give ''.
 */
const sumOf = ({ bidtradeqty, blocktradeqty }: Pick<TaskForm, 'bidtradeqty' | 'blocktradeqty'>) => {
  const sum = add(bidtradeqty || 0, blocktradeqty || 0);
  return sum ? textOf(sum) : '';
};

/** What another way of trading leaves of the quantities. */
export function quantitiesFor(type: string, form: Pick<TaskForm, 'bidtradeqty' | 'blocktradeqty'>): Partial<TaskForm> {
  // A field that isn't in the answer keeps its value. Going from '3' with 300 by bid and 200 by
  // block to '1' keeps the 300 and clears the block quantity and the total; going back to '3'
  // makes the total 300.
  if (type === byBid) return { blocktradeqty: '', tradeqty: '' };
  if (type === byBlock) return { bidtradeqty: '', tradeqty: '' };
  if (type === byBoth) return { tradeqty: sumOf(form) };
  // For '4', or with nothing chosen, no part may linger in a hidden field, and the total has to be
  // typed anew.
  return { bidtradeqty: '', blocktradeqty: '', tradeqty: '' };
}

/**
 * Sorting makes the same choice the same text, in whatever order it was ticked. toSorted works on
 * a copy, so the array in the form keeps its order.
 */
const sortedList = (value: unknown) => (value as readonly string[]).toSorted().join();

/** A new task, or one that is changed. */
export function taskEdit(host: TaskHost, raw?: TradeRow): RecordEdit<TaskForm> {
  const stock = raw && {
    ...{ market: textOf(raw['market']), stkcode: textOf(raw['stkcode']), name: textOf(raw['stkname']) },
  };
  // The accounts the task already has. Without them isOffered would drop one that can't trade at
  // present from the choices of its own task.
  const own = new Set(splitList(raw?.['fundacct']));
  // nobody can work off a task on one that isn't activated yet; those that it has already are shown all the same
  const isOffered = (one: TradeRow) => canTrade(one, { isAgency: false }) || own.has(textOf(one['fundacct']));
  // Only the copy has the narrower list of accounts; the host that other screens share still
  // answers with all of them.
  const tradable = { ...host, accounts: () => host.accounts().filter(isOffered) };
  type Reader = Form<TaskForm>;
  const uses = (form: Reader, ...types: string[]) => types.includes(form.$('tasktradetype').value);
  // Builds one quantity field that is hidden unless the way of trading is among its types. Its
  // validator asks for "not greater than 0" instead of "at most 0", so that NaN is turned down as
  // well.
  const quantity = (name: 'bidtradeqty' | 'blocktradeqty' | 'tradeqty', label: string, types: readonly string[]) => ({
    ...{ name, label, kind: 'quantity', required: `请输入${label}` },
    hidden: (form: Reader) => !uses(form, ...types),
    validators: [(value: string) => !(numberOf(value) > 0) && `${label}应大于0`],
    props: (form: Reader) => ({ unit: unitOf(host, form.$('stock').value), decimals: 2 }),
  });
  // Keeps the total in step with a part while it is typed: under '3' 300 and 200 make 500, under
  // '1' a bid quantity of 300 is itself the total.
  const follow = (name: 'bidtradeqty' | 'blocktradeqty') => ({
    of: [name],
    run(form: Reader) {
      // Under '4' the total is typed by hand, and writing to it from here would overwrite that.
      if (uses(form, byAny, '')) return;
      form.set({ tradeqty: uses(form, byBoth) ? sumOf(form.values) : form.$(name).value });
    },
  });
  return new RecordEdit<TaskForm>({
    raw,
    fields: [
      {
        ...{ name: 'orgid', label: '所属机构', kind: 'choices', value: [], required: '请选择所属机构' },
        props: { options: organisationChoices(host), placeholder: '请选择机构' },
      },
      {
        ...{ name: 'fundacct', label: '资金账号', kind: 'choices', value: [], required: '请选择资金账号' },
        // The accounts offered depend on the organisations, so there is nothing to choose from
        // before one is picked.
        disabled: (form) => !form.$('orgid').value.length,
        props: (form) => ({ options: accountChoices(tradable, form.$('orgid').value), placeholder: '请选择资金账号' }),
      },
      {
        ...{ name: 'stock', label: '标的代码', kind: 'security', value: stock ?? '', required: '请输入标的代码' },
        props: { placeholder: '代码查询', maxLength: 10 },
      },
      {
        ...{ name: 'bsdirection', label: '交易方向', kind: 'select', value: 'S', required: '请选择交易方向' },
        props: { options: choicesOf(directions) },
      },
      {
        ...{ name: 'tasktradetype', label: '交易方式', kind: 'select', required: '请选择交易方式' },
        props: { options: choicesOf(tradeTypes) },
      },
      quantity('bidtradeqty', '竞价数量', [byBid, byBoth]),
      quantity('blocktradeqty', '大宗数量', [byBlock, byBoth]),
      { ...quantity('tradeqty', '总任务数量', [byBoth, byAny]), readOnly: (form) => uses(form, byBoth) },
      { name: 'begindate', label: '开始日期', kind: 'date', required: '请选择开始日期' },
      {
        ...{ name: 'deadline', label: '结束日期', kind: 'date', required: '请选择结束日期' },
        validators: [(value: string, form: Reader) => value < form.$('begindate').value && '结束日期不能早于开始日期'],
      },
      {
        ...{ name: 'limitprice', label: '限价', kind: 'price' },
        props: (form) => ({
          ...{ decimals: decimalsOf(host.security(form.$('stock').value)?.stktype ?? ''), placeholder: '不限价' },
        }),
      },
      { name: 'remark', label: '其他限制', kind: 'textarea', props: { maxLength: 200 } },
    ],
    observers: [
      {
        of: ['orgid'],
        // Drops the accounts that belong to none of the organisations still chosen. They are
        // compared with all accounts of the host, not just the tradable ones, so an account isn't
        // lost here for being inactive.
        run(form) {
          const orgids = form.$('orgid').value;
          if (!orgids.length) return;
          const offered = new Set(accountChoices(host, orgids).map(({ value }) => value));
          const kept = form.$('fundacct').value.filter((account) => offered.has(account));
          // The field is written only if something fell away; otherwise each change of
          // organisation would replace its value with an equal array.
          if (kept.length < form.$('fundacct').value.length) form.set({ fundacct: kept });
        },
      },
      { of: ['tasktradetype'], run: (form) => form.set(quantitiesFor(form.$('tasktradetype').value, form.values)) },
      follow('bidtradeqty'),
      follow('blocktradeqty'),
    ],
    record: {
      orgid: { read: splitList, write: sortedList },
      fundacct: { read: splitList, write: sortedList },
      ...{ bsdirection: {}, tasktradetype: {}, remark: {} },
      ...{ bidtradeqty: numberStored, blocktradeqty: numberStored, tradeqty: numberStored },
      ...{ begindate: exactStored, deadline: exactStored },
      limitprice: { read: exactStored.read },
    },
    save(changes, { stock: chosen, bidtradeqty, blocktradeqty }) {
      const isOwn = stock && chosen && chosen.market === stock.market && chosen.stkcode === stock.stkcode;
      // As long as the same market and code stand in the form, the stkid that came with the record
      // goes back unchanged. One is built only for another security.
      const stkid = isOwn ? raw['stkid'] : chosen ? buildStkid(chosen.market, chosen.stkcode) : '';
      // The raw row lies beneath the changes, so fields that the form doesn't have, such as
      // tasksno, reach sendTask too.
      return sendTask(host, raw ? 'U' : 'A', {
        ...{ ...raw, ...changes, stkid },
        // what is traded in one way alone is all of it
        tradeqty: numberOf(changes['tradeqty']) || numberOf(bidtradeqty) || numberOf(blocktradeqty),
      });
    },
  });
}

/** A new one begins with nothing. */
export function sendTask(host: TaskHost, cmd: 'A' | 'U' | 'D', task: TradeRow) {
  const { tasksno, orgid, fundacct, stkid, bsdirection, tasktradetype, limitprice, remark } = task;
  // These go out as numbers, dates included, and whatever is unset or unreadable becomes 0:
  // '20260107' is sent as 20260107, a missing blocktradeqty as 0.
  const amounts = ['initialholdqty', 'tradeqty', 'bidtradeqty', 'blocktradeqty', 'begindate', 'deadline'] as const;
  // All three commands send the same set of parameters, so a deletion carries the whole task too.
  // A task without a number yet has tasksno 0.
  const params = {
    ...{ cmd, tasksno: tasksno ?? 0, orgid, fundacct, stkid, bsdirection, tasktradetype },
    ...{ limitprice: textOf(limitprice), remark: textOf(remark) },
    ...Object.fromEntries(amounts.map((name) => [name, numberOf(task[name]) || 0])),
    ...{ direction: task['direction'] || 'B', hedgeflag: task['hedgeflag'] || '0' },
  };
  return host.ask(PB_LBM.INVESTTASK_MANAGER, params, false);
}
