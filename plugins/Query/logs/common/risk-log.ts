/*
 * Asks for the log of risk checks, describes its list and fetches the rules' names for the form. A
 * submitted form leads to riskLogQuery, which settles day and conditions and then asks page by
 * page through RiskApi. What counts as today comes from riskDay, which both the query and the
 * form's dayOfNow use, so the day asked for and the day shown agree. The host extends that of the
 * flow log, whose time format and direction colours are used again here.
 */
import {
  type AskPage,
  accountsOf,
  accountValues,
  buildStkid,
  businessProps,
  captionText,
  columnTable,
  PBDicts as F,
  type ListDescription,
  RiskApi,
  riskAction,
  riskBusiness,
  riskDetailAction,
  riskQuestion,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { accountRules, type RuleKey } from '../../common/query-checks';
import { askedQuery, datesFrom, lastTradeDay, oneOf, type QueryValues } from '../../common/query-form';
import { type PagesHost, pagesByNumber } from '../../common/query-pages';
import { businessColours, type LogHost, timeIn } from './flow-log';

// What the firm's risk rules have said of instructions: which passed, were warned of or forbidden.

export interface RiskLogHost extends LogHost {
  /** Their names by id. */
  organisations(): Readonly<Record<string, string>>;
  /** The rules' names by id, as far as they are known. Observable. */
  riskRules(): Readonly<Record<string, string>>;
  /** By the firm's clock. */
  firmTime(): Date;
}

const riskApi = (host: PagesHost) => new RiskApi((funcid, params) => host.askTables(funcid, params));

/** All rules by their ids. */
export async function queryRiskRules(host: PagesHost): Promise<Record<string, string>> {
  const risk_info_qry = { query_type: riskQuestion.list, risk_id: 0 };
  const asked = { busi_type: riskBusiness.rules, action_type: riskAction.Query, risk_info_qry };
  // An answer without tables gives an empty record here, while the log query below throws for it.
  const [rows = []] = await riskApi(host).riskInfoQryApi(asked);
  // The id is both the key and the start of the name, so rule 12 reads as 12 and its summary. Of
  // two rows with one id the later wins.
  return Object.fromEntries(
    rows.map(({ risk_id, summary }) => [textOf(risk_id), `${textOf(risk_id)} ${textOf(summary)}`]),
  );
}

/**
 * satisfies checks each text against RuleKey, so a mistyped rule doesn't compile. The last rule
 * keeps today out of the range, because today is asked for with its own box.
 */
const riskDateRules = [
  ...(['日期区间有效', '日期不超过当天', '日期范围不超过365天', '结束日期不小于开始日期', '结束日期小于当天'] as const),
] satisfies RuleKey[];

/** HHMM: until then a day has no log yet, and the last one's is shown. */
const OPENS = 930;

/** Asked anew each time: the terminal may have been left open since yesterday. */
export function riskDay(
  host: Pick<RiskLogHost, 'businessDate' | 'isTradeDay' | 'firmTime' | 'assets' | 'mostAccounts'>,
): string {
  const today = host.businessDate();
  const now = host.firmTime();
  // 9:29 gives 9 * 100 + 29 = 929, which is early; 9:30 gives 930, which is not.
  const isEarly = now.getHours() * 100 + now.getMinutes() < OPENS;
  // Only a trading day steps back. On a Sunday morning the day stays Sunday, though it is early.
  return isEarly && host.isTradeDay(today) ? lastTradeDay(host) : today;
}

export function riskLogQuery(host: RiskLogHost, values: QueryValues): AskPage<number> {
  const { funds, dates, intraday, input_stock, orgid, action, risk_id } = values;
  // Read once for each call, so that all pages of a question have the same day, even if 9:30
  // passes between them.
  const today = riskDay(host);
  // Choices left empty are not sent at all. The test is on text, so "0" would count as chosen and
  // go as the number 0.
  const conditions = {
    ...(orgid && { orgid }),
    ...(action && { action: Number(action) }),
    ...(risk_id && { risk_id: Number(risk_id) }),
    ...(input_stock && { stkid: buildStkid(input_stock.market, input_stock.stkcode) }),
    projectids: accountsOf(funds, 'projectid', host.assets()).join(),
    begin_date: Number(intraday ? today : dates.begin),
    end_date: Number(intraday ? today : dates.end),
  };
  return pagesByNumber(async (page) => {
    // page brings current_page and page_size, 1 and 300 in the test of the first request.
    const risk_log_qry = { ...conditions, ...page };
    const asked = { busi_type: riskBusiness.log, action_type: riskAction.Query, risk_log_qry };
    const tables = await riskApi(host).riskInfoQryApi(asked);
    // A log without entries still has a table, with a total of 0. No table at all means that the
    // answer is broken, and must not look like an empty log.
    if (!tables.length) throw new Error('风控日志查询返回的数据结构错误');
    return tables;
  });
}

const sortable = true;

const columns = columnTable([
  { label: '日期', title: 'busidate', dataType: 'date', sortable, width: 84 },
  { label: '时间', title: 'opertime', sortable, width: 100 },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 180 },
  { label: '风控结果', title: 'action', width: 72 },
  { label: '规则编号', title: 'risk_id', sortable, width: 72 },
  { label: '规则名称', title: 'risk_name', width: 160 },
  { label: '证券代码', title: F.FN_STKCODE, sortable, width: 76 },
  { label: '证券名称', title: F.FN_STKNAME, width: 100 },
  { label: '买卖方向', title: F.FN_BSFLAG, width: 88 },
  { label: '指令数量', title: F.FN_INSTRQTY, dataType: 'number', sortable, width: 96 },
  { label: '指令金额', title: F.FN_INSTRAMT, dataType: 'money', sortable, width: 120 },
  { label: '计算值', title: 'calc_value', width: 84 },
  { label: '控制值', title: 'ctrl_value', width: 84 },
  { label: '计算类型', title: 'calc_type', width: 80 },
  { label: '生效范围', title: 'effect_range', width: 80 },
  { label: '控制范围', title: 'oper_range', width: 80 },
  { label: '操作人', title: 'username', width: 84 },
  { label: '说明', title: 'summary', width: 280 },
]);

/** What may be looked for: what has passed is told among all alone. */
const actions = { '': '全部', [riskDetailAction.ban]: '禁止', [riskDetailAction.warn]: '预警' };
const actionNames = { ...actions, [riskDetailAction.logRecord]: '通过' };
/**
 * By name, not by code: cellClass counts on a row that already holds the shown text.
 */
const actionColours: Readonly<Record<string, string>> = { 通过: 'green', 预警: 'yellow', 禁止: 'red' };
const ranges = { 1: '交易', 2: '指令', 3: '静态查询' };

/** 1.2300 is 1.23, and 5.000 is 5. */
export const clearZero = (text: string): string =>
  /^[^.]*\.[^.]*$/.test(text) ? text.replace(/\.?0+(?=%?$)/, '') : text;

/**
 * The calculated and control values have no dataType among the columns, but get the same class as
 * quantity and amount.
 */
const amounts = new Set<string>([F.FN_INSTRQTY, F.FN_INSTRAMT, 'calc_value', 'ctrl_value']);

export function riskLog(host: RiskLogHost): ListDescription<SharedFilterKey> {
  // A code without a name becomes a dash here, where the flow log would show the code.
  const named = (field: string, dictionary: string) => (row: TradeRow) =>
    host.dict(dictionary, textOf(row[field])) || '-';
  // Only proposes the form's first dates. On Monday 20260105 it is Friday 20260102, which the rule
  // of an end before today lets pass.
  const last = lastTradeDay(host);
  // Organisations and rules are given as functions and not as finished lists, so names that are
  // loaded after the form was built can still be offered.
  const query = askedQuery(host, {
    fields: [
      'funds',
      datesFrom(last, last),
      { name: 'intraday', label: '查询当日', kind: 'check', value: true },
      oneOf('orgid', '机构', () => ({ '': '全部机构', ...host.organisations() })),
      oneOf('action', '风控结果', () => actions),
      oneOf('risk_id', '风控规则', () => ({ '': '全部规则', ...host.riskRules() })),
      'input_stock',
    ],
    rules: [...riskDateRules, ...accountRules],
    question: (values) => riskLogQuery(host, values),
    // Lets a submitted question keep its day: asked at 9:29 on a Monday it stays with Friday, also
    // when its rows are fetched again at 9:31.
    dayOfNow: () => riskDay(host),
  });
  return {
    name: 'query.log.risk',
    ...query,
    columns,
    values: {
      ...accountValues(host),
      opertime: timeIn('opertime'),
      action: (row) => captionText(actionNames, row['action']) || '-',
      // Cuts zeros behind the point only: 20.00% becomes 20%, and 100 stays 100.
      calc_value: (row) => clearZero(textOf(row['calc_value'])),
      ctrl_value: (row) => clearZero(textOf(row['ctrl_value'])),
      calc_type: named('calc_type', 'risk_calc_type'),
      oper_range: named('oper_range', 'risk_oper_range'),
      effect_range: (row) => captionText(ranges, row['effect_range']) || '-',
      // A direction that businessProps doesn't know has no entry, and the cell shows a dash.
      [F.FN_BSFLAG]: (row) => businessProps[textOf(row[F.FN_BSFLAG])]?.text ?? '-',
    },
    cellClass(field, row) {
      if (field === F.FN_STKNAME || field === F.FN_STKCODE) return 'yellow1 text-left';
      if (field === 'action') return `${actionColours[textOf(row[field])] ?? 'white'} text-left`;
      if (field === F.FN_BSFLAG) return `${businessColours.get(textOf(row[field])) ?? 'white'} text-left`;
      return `white ${amounts.has(field) ? 'data' : 'text-left'}`;
    },
    filters: [],
    sort: [],
    ...{ empty: '没有找到匹配的结果', exportName: '风控日志' },
  };
}
