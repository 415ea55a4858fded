/*
 * Describes the list of trade tasks and the lists and plan figures that belong to one of them. All
 * four kinds of question go through `queryTradeExecProgress`, which takes the first table of the
 * answer. A row of the task list is turned by `taskOf` into what details need; `askAbout` puts
 * that into a details form and submits it, and `judgeDate` refuses days outside the task. The plan
 * has no form: `queryPlanProgress` asks for the whole time of the task and `planOf` makes steps
 * and axis limits of the rows.
 */
import {
  type AskPage,
  accountNameOf,
  add,
  buildStkid,
  type Clock,
  cellClassOf,
  columnTable,
  div,
  PBDicts as F,
  type Form,
  formatPercent,
  isBondStkType,
  isDay,
  isFtMarket,
  isFundStkType,
  isGpStkType,
  isStockOptionStkType,
  type ListDescription,
  mul,
  numberOf,
  PB_LBM,
  pagedQuery,
  type RowHost,
  round,
  type SharedFilterKey,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { askedQuery, oneOf, type QueryFormHost } from '../../common/query-form';
import type { PagesHost } from '../../common/query-pages';

// What organisations have to buy or sell within a time, how far that has come, and what has to be made public of it.

export interface TaskHost extends RowHost, QueryFormHost, PagesHost {
  readonly clock: Pick<Clock, 'now'>;
  /** Their names by id. */
  organisations(): Readonly<Record<string, string>>;
  /**
   * `limitOf` takes '' for a security that isn't known.
   */
  stktype(market: string, stkcode: string): string;
}

/** What is asked, as `query_type` names it. */
const questions = { tradeTask: 1, execProgress: 2, trustHelper: 3, planProgress: 4 } as const;

/**
 * Days are numbers here, such as 20260105, while forms keep them as text.
 */
interface TaskQuestion {
  orgids?: string;
  stkid?: string;
  sub_type?: number;
  begin_date?: number;
  end_date?: number;
  tasksno?: number;
}

/** One answer has it all. What isn't asked for is sent as nothing. */
export async function queryTradeExecProgress(
  host: PagesHost,
  question: keyof typeof questions,
  asked: TaskQuestion,
): Promise<readonly TradeRow[]> {
  // `asked` is spread after these nulls, so each name is sent, and a value that was given wins
  // over its null. A field passed as undefined would overwrite the null.
  const nothing = { orgids: null, stkid: null, sub_type: null, begin_date: null, end_date: null, tasksno: null };
  const params = { query_type: questions[question], ...nothing, ...asked };
  // An answer without tables counts as no rows; a failure goes on to the caller.
  return (await host.askTables(PB_LBM.CMBL_ORGCSP, params))[0] ?? [];
}

/**
 * The answer comes in one piece, so the total is the number of rows in hand.
 */
const whole = (rows: readonly TradeRow[]) => ({ rows, total: rows.length });

const tradeTypes: Readonly<Record<string, string>> = { 1: '竞价', 2: '大宗', 3: '竞价+大宗', 4: '不限方式' };
const directions: Readonly<Record<string, string>> = { 1: '买入', 2: '卖出' };
/**
 * Keyed by the words shown, not by the codes 1 and 2: `classOf` needs a row that already has the
 * word, and a bare code gets white.
 */
const directionColours: Readonly<Record<string, string>> = { 买入: 'red', 卖出: 'green' };

/** Whoever reads the limit of a fund or an option at two decimals orders beyond it. */
function decimalsOf(host: Pick<TaskHost, 'stktype'>, row: TradeRow): number {
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const type = host.stktype(market, stkcode);
  // Asked before funds and options, so whatever is in such a market or is a bond gets three
  // decimals even if a later test would fit as well.
  const isFine = isFtMarket(market) || isBondStkType(type, stkcode);
  // A fund at 1.2365 keeps its four decimals, while a share at 12.3456 is told as 12.35.
  return isFine ? 3 : isFundStkType(type) || isStockOptionStkType(type) ? 4 : 2;
}

/** As it came where nobody knows the security: options are loaded late, or not at all. */
function limitOf(host: Pick<TaskHost, 'stktype'>, row: TradeRow): string {
  const limit = textOf(row['limitprice']);
  // Empty, zero and unreadable limits all mean that there is nothing to show.
  if (!numberOf(limit)) return '-';
  // Without this check an unknown type would fall through to two decimals, and 0.0523 would be
  // shown as 0.05.
  const isKnown = host.stktype(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])) !== '';
  return isKnown ? toFixed(limit, decimalsOf(host, row)) : limit;
}

/**
 * A code without a name is shown as it came, and an empty one as a dash.
 */
const named = (names: Readonly<Record<string, string>>, field: string) => (row: TradeRow) =>
  names[textOf(row[field])] ?? (textOf(row[field]) || '-');
const shown = (field: string) => (row: TradeRow) => textOf(row[field]) || '-';

/** What the account is called that a task is for. */
const accountName = (host: TaskHost, field: string) => (row: TradeRow) => {
  // One task may be for several accounts, with commas between their numbers. Where the field is
  // empty, the ordinary account field stands in for it.
  const numbers = textOf(row[field] || row[F.FN_FUNDACCT]).split(',');
  const names = numbers.map((number) => {
    // Compared strictly with text, so an account whose number isn't a string would not be found.
    const account = host.accounts().find((one) => (one as TradeRow)['fundacct'] === number);
    return account ? accountNameOf(account) : number;
  });
  // Splitting an empty text still gives one empty part, which is why the dash is decided after
  // joining.
  return names.join('；') || '-';
};

const common = {
  bsdirection: named(directions, 'bsdirection'),
  tasktradetype: named(tradeTypes, 'tasktradetype'),
};

/**
 * Takes the columns' usual classes for all fields but the direction, whose colour depends on the
 * row.
 */
function classOf(columns: ListDescription['columns']) {
  const plain = cellClassOf(columns);
  return (field: string, row: TradeRow) =>
    field === 'bsdirection' ? `${directionColours[textOf(row[field])] ?? 'white'} text-left` : plain(field);
}

const sortable = true;
const number = { dataType: 'number', sortable, width: 110 } as const;
const date = { dataType: 'date', sortable, width: 90 } as const;

const taskColumns = columnTable([
  { label: '交易任务编号', title: 'tasksno', sortable, width: 100 },
  { label: '所属机构', title: 'orgid', width: 130 },
  { label: '关联资金账号', title: F.FN_FUNDACCT, width: 180 },
  { label: '标的代码', title: F.FN_STKCODE, sortable, width: 80 },
  { label: '标的名称', title: F.FN_STKNAME, width: 100 },
  { label: '交易方向', title: 'bsdirection', width: 72 },
  { label: '交易方式', title: 'tasktradetype', width: 84 },
  { label: '竞价任务数量', title: 'bidtradeqty', ...number },
  { label: '大宗任务数量', title: 'blktradeqty', ...number },
  { label: '总任务数量', title: 'tradeqty', ...number },
  { label: '开始日期', title: F.FN_BEGINDATE, ...date },
  { label: '结束日期', title: F.FN_DEADLINE, ...date },
  { label: '当前时间进度', title: 'timepercent', width: 100 },
  { label: '交易价格限制', title: 'limitprice', width: 100 },
  { label: '其他限制或要求', title: 'otherlimit', width: 260 },
]);

export function tradeTasks(host: TaskHost): ListDescription<SharedFilterKey> {
  const organisations = host.organisations();
  // With a single organisation there is nothing to choose, so the field is hidden.
  const isOnly = Object.keys(organisations).length === 1;
  return {
    name: 'query.tasks',
    ...askedQuery(host, {
      fields: [
        { ...oneOf('orgid', '所属机构', () => ({ '': '全部机构', ...organisations })), hidden: isOnly },
        { name: 'input_stock', label: '任务标的', kind: 'security', value: '', props: { placeholder: '请输入标的' } },
      ],
      rules: [],
      question:
        ({ orgid = '', input_stock }) =>
        async () => {
          // An empty text stands for tasks of any security; otherwise market and code are joined
          // into one id.
          const stkid = input_stock ? buildStkid(input_stock.market, input_stock.stkcode) : '';
          const rows = await queryTradeExecProgress(host, 'tradeTask', { orgids: orgid, stkid });
          // The task's number serves as the key of its row, so it has to be unique within an
          // answer.
          return whole(rows.map((row) => ({ ...row, kid: textOf(row['tasksno']) })));
        },
    }),
    columns: taskColumns,
    values: {
      ...common,
      // Several ids may stand in one field; '1001,1002' becomes two names with a semicolon
      // between, and an id without a name stays an id.
      orgid: (row) =>
        textOf(row['orgid'])
          .split(',')
          .map((id) => organisations[id] ?? id)
          .join(';'),
      [F.FN_FUNDACCT]: accountName(host, F.FN_FUNDACCT),
      timepercent: (row) => formatPercent(row['timepercent'], 2),
      limitprice: (row) => limitOf(host, row),
      otherlimit: shown('otherlimit'),
    },
    cellClass: classOf(taskColumns),
    filters: [],
    sort: [],
    ...{ title: '交易任务', empty: '没有找到匹配的结果' },
  };
}

/** The task that details are about, as their forms know it. */
export interface TaskOfDetails {
  readonly tasksno: number;
  readonly orgids: string;
  readonly begin: string;
  readonly end: string;
}

/**
 * The days stay text because forms and `judgeDate` work with text; only the number of the task is
 * converted.
 */
export const taskOf = (row: TradeRow): TaskOfDetails => ({
  ...{ tasksno: Number(row['tasksno']), orgids: textOf(row['orgid']) },
  ...{ begin: textOf(row[F.FN_BEGINDATE]), end: textOf(row[F.FN_DEADLINE]) },
});

interface DetailsAsked {
  /** Nobody fills it in: whoever chooses another task asks another question. */
  task: TaskOfDetails | '';
  dates: { begin: string; end: string };
  /**
   * Only the form of the progress list has this field.
   */
  sumtype?: string;
}

/** What speaks against these days, or ''. */
export function judgeDate({ task, dates: { begin, end } }: DetailsAsked): string {
  // The first fault found is the one told. The task comes first because the last two checks read
  // its days.
  if (!task) return '请选择交易任务';
  if (!begin) return '请输入开始日期';
  if (!end) return '请输入结束日期';
  if (!isDay(begin) || !isDay(end)) return '请输入对应的查询日期区间';
  // Text is compared here, which follows the calendar only because both are known to be days of
  // the same form by now: '20260110' < '20260206'.
  if (begin > end) return '结束日期不能小于开始日期';
  if (begin < task.begin) return '查询开始日期不能小于任务开始日期';
  // Both ends of the task belong to it, so a question from its first day to its last passes.
  return end > task.end ? '查询结束日期不能大于任务结束日期' : '';
}

const sumtypes = { 1: '全部', 2: '按日', 3: '按月' };

function detailsQuery(host: TaskHost, question: 'execProgress' | 'trustHelper') {
  // Decides both whether the form has the field for sums and whether `sub_type` is sent, so the
  // two can't drift apart.
  const hasSums = question === 'execProgress';
  return pagedQuery<DetailsAsked, never>({
    clock: host.clock,
    form: {
      fields: [
        { name: 'task', value: '', hidden: true },
        ...(hasSums
          ? [
              {
                ...{ name: 'sumtype' as const, label: '汇总方式', kind: 'select', value: '1' },
                props: { options: Object.entries(sumtypes).map(([value, label]) => ({ value, label })) },
              },
            ]
          : []),
        { name: 'dates', label: '日期范围', kind: 'dates', value: { begin: '', end: '' } },
      ],
    },
    // Each fault is told at the dates, even a missing task, since the field of the task is hidden.
    refusal: (values) => ({ dates: judgeDate(values) }),
    // tasks go on
    isMoving: () => true,
    question({ task, dates, sumtype }): AskPage<never> {
      return async () => {
        // Answers with no rows and doesn't trouble the server while no task has been chosen.
        if (!task) return { rows: [] };
        const { tasksno, orgids } = task;
        const days = { begin_date: Number(dates.begin), end_date: Number(dates.end) };
        // Spreading `false` adds nothing, so for disclosures `sub_type` stays the null that
        // `queryTradeExecProgress` puts there.
        const asked = { orgids, tasksno, ...days, ...(hasSums && { sub_type: Number(sumtype) }) };
        return whole(await queryTradeExecProgress(host, question, asked));
      };
    },
  });
}

/** Shows a task in these forms, from its first day to its last. */
export function askAbout(form: Form | undefined, task: TaskOfDetails): void {
  if (!form) return;
  const { begin, end } = task;
  // Both values have to be in place before the submit: with the old dates, a new task could be
  // refused for days outside it.
  form.$('task').value = task;
  form.$('dates').value = { begin, end };
  void form.submit();
}

const price = {
  ...({ dataType: 'price', sortable, width: 90 } as const),
  // Reads what `adjust` of `execProgress` writes into the row; without that the number of decimals
  // would be NaN.
  dataTypeParam: (row: TradeRow) => Number(row['decimals']),
} as const;

const progressColumns = columnTable([
  { label: '统计区间', title: 'stats_range', sortable, width: 150 },
  { label: '标的代码', title: F.FN_STKCODE, width: 80 },
  { label: '交易方向', title: 'bsdirection', width: 72 },
  { label: '交易方式', title: 'tasktradetype', width: 72 },
  { label: '成交数量', title: F.FN_MATCHQTY, ...number, dataTypeParam: 2 },
  { label: '任务数量', title: 'tradeqty', ...number, dataTypeParam: 2 },
  { label: '占任务比例', title: 'taskpercent', width: 100 },
  { label: '总股本', title: 'totalcapital', dataType: 'money', width: 140 },
  { label: '占总股本比例', title: 'captpercent', width: 110 },
  { label: '成交均价', title: 'avgprice', ...price },
  { label: '最高价', title: 'maxprice', ...price },
  { label: '最低价', title: 'minprice', ...price },
  { label: '资金账号', title: F.FN_FUNDACCT, width: 180 },
]);

/**
 * A part of 150 in 1000 at four decimals gives '15.0000%'. An unreadable part counts as 0, but the
 * whole must not be zero: callers check that first.
 */
const share = (part: unknown, all: unknown, decimals: number) =>
  `${toFixed(mul(div(numberOf(part) || 0, numberOf(all)), 100), decimals)}%`;

/** How far one task has come, in the periods that it is summed up by. */
export function execProgress(host: TaskHost): ListDescription<SharedFilterKey> {
  const typeOf = (row: TradeRow) => host.stktype(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
  /** Of shares alone: others have none, and a 0 says that nobody knows it. */
  const hasCapital = (row: TradeRow) => isGpStkType(typeOf(row)) && numberOf(row['totalcapital']) > 0;
  return {
    name: 'query.tasks.progress',
    ...detailsQuery(host, 'execProgress'),
    columns: progressColumns,
    values: {
      ...common,
      [F.FN_FUNDACCT]: accountName(host, 'trdfundacct'),
      // Worked out from the two quantities, whatever share the answer itself may carry. Nothing
      // planned or nothing matched gives a fixed zero, which also keeps `share` from dividing by
      // zero.
      taskpercent: (row) =>
        numberOf(row['tradeqty']) && numberOf(row[F.FN_MATCHQTY])
          ? share(row[F.FN_MATCHQTY], row['tradeqty'], 4)
          : '0.00%',
      totalcapital: (row) => (hasCapital(row) ? row['totalcapital'] : '-'),
      // Six decimals, for a trade is often a tiny part of a company: 1000 of 1000000000 shares is
      // 0.000100%.
      captpercent: (row) => (hasCapital(row) ? share(row[F.FN_MATCHQTY], row['totalcapital'], 6) : '-'),
    },
    // Prices differ in decimals from row to row, so each row carries its own number for the price
    // columns.
    adjust: (row) => ({ decimals: decimalsOf(host, row) }),
    cellClass: classOf(progressColumns),
    filters: [],
    sort: [],
    ...{ title: '交易执行进展', empty: '没有找到匹配的结果', exportName: '交易执行进展' },
  };
}

const disclosureColumns = columnTable([
  { label: '标的代码', title: F.FN_STKCODE, width: 80 },
  { label: '标的名称', title: F.FN_STKNAME, width: 100 },
  { label: '交易方向', title: 'bsdirection', width: 72 },
  { label: '关联资金账号', title: F.FN_FUNDACCT, width: 180 },
  { label: '交易方式', title: 'tasktradetype', width: 84 },
  { label: '信披日期', title: 'disclosuredate', ...date },
  { label: '信披类型', title: 'disclosurename', width: 110 },
  { label: '信披内容', title: 'information', width: 360 },
]);

/** What has to be made public of a task. */
export function disclosures(host: TaskHost): ListDescription<SharedFilterKey> {
  return {
    name: 'query.tasks.disclosures',
    ...detailsQuery(host, 'trustHelper'),
    columns: disclosureColumns,
    values: {
      ...common,
      [F.FN_FUNDACCT]: accountName(host, F.FN_FUNDACCT),
      // Takes out all white space, line breaks too, so the text stands in its cell as one piece.
      information: (row) => textOf(row['information']).replace(/\s/g, ''),
    },
    cellClass: classOf(disclosureColumns),
    filters: [],
    sort: [],
    ...{ title: '信披助手', empty: '没有找到匹配的结果', exportName: '信披助手' },
  };
}

/** What was planned for a part of the time, and what came of it. */
export interface PlanStep {
  readonly name: string;
  /**
   * Quantities are rounded to two decimals, and what can't be read is 0.
   */
  readonly planned: number;
  readonly bid: number;
  readonly algorithm: number;
  readonly block: number;
  /**
   * Taken from its own field of the answer, not summed up from the three kinds, so it may differ
   * from their sum.
   */
  readonly matched: number;
  /** Per cent: of this part's plan, and of the whole task until then. */
  readonly ofPlan: number;
  readonly ofTask: number;
}

export interface PlanProgress {
  readonly steps: readonly PlanStep[];
  /** What the axes have to reach. */
  readonly barMax: number;
  readonly lineMax: number;
}

/** Parts for which nothing was planned are left out. */
export function planOf(rows: readonly TradeRow[]): PlanProgress {
  // `numberOf` may give something that isn't a number; `|| 0` keeps that out of the drawing and of
  // the maxima.
  const amount = (row: TradeRow, field: string) => round(numberOf(row[field]) || 0, 2);
  // Shares arrive as fractions: 0.15 becomes 15. Rounding comes after the multiplication, so two
  // decimals of the percentage remain.
  const percent = (row: TradeRow, field: string) => round(mul(numberOf(row[field]) || 0, 100), 2);
  const steps = rows
    .filter((row) => numberOf(row['planqty']) > 0)
    .map((row) => ({
      ...{ name: textOf(row['groupname']), planned: amount(row, 'planqty'), matched: amount(row, 'matchqty') },
      ...{ bid: amount(row, 'bid_matchqty'), algorithm: amount(row, 'alg_matchqty') },
      ...{ block: amount(row, 'blk_matchqty') },
      ...{ ofPlan: percent(row, 'planpercent'), ofTask: percent(row, 'taskpercent') },
    }));
  // The stack of the three kinds is measured as well as the total, since both share the axis and
  // neither may rise above it.
  const bars = steps.flatMap(({ planned, bid, algorithm, block, matched }) => [
    ...[planned, matched],
    add(bid, algorithm, block),
  ]);
  // The leading 0 is the answer for no steps, where `Math.max()` alone would give -Infinity.
  return { steps, barMax: Math.max(0, ...bars), lineMax: Math.max(0, ...steps.map(({ ofTask }) => ofTask)) };
}

/**
 * Asks for all days of the task, without the checks of a form, and passes a failure on to whoever
 * awaits it.
 */
export async function queryPlanProgress(host: TaskHost, task: TaskOfDetails): Promise<PlanProgress> {
  const { tasksno, orgids, begin, end } = task;
  const days = { begin_date: Number(begin), end_date: Number(end) };
  return planOf(await queryTradeExecProgress(host, 'planProgress', { orgids, tasksno, ...days }));
}
