import { buildStkid } from '../../../base/core/common/trade/markets';
import { isRecord, numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { riskAction, riskBusiness } from '../../../base/risk/common/risk-request';
import { projectIds } from '../../common/seed-projects';
import { ORGANISATIONS } from '../../common/seed-users';
import { type Call, type Handlers, type Reply, refuse } from '../calls';
import type { Session } from '../logins';

// The steps of instructions, and what the firm's risk rules said of them, page by page.

type UserCall = Call & { session: Session };

const MOST_ROWS = 1000;

interface Asked {
  readonly ids: readonly number[];
  readonly size: number;
  readonly page: number;
  readonly begin: number;
  readonly end: number;
}

/** What every log is asked for, or why it can't be told. Without days it is today's. */
function askedOf(
  { session }: UserCall,
  today: number,
  { accounts, size, page, begin, end }: Readonly<Record<'accounts' | 'size' | 'page' | 'begin' | 'end', unknown>>,
): Asked | string {
  const ids = splitList(accounts).map(Number);
  if (!ids.length) return '账户不能为空';
  if (new Set(ids).size < ids.length) return '账户重复';
  const own = new Set(projectIds(session.user.projects));
  if (!ids.every((id) => own.has(id))) return '没有查询该账户的权限';
  const [count, place, from, to] = [size, page, begin, end].map((value) => numberOf(value) || 0) as [
    ...[number, number, number, number],
  ];
  if (!(count > 0 && count <= MOST_ROWS)) return `每页应为1到${MOST_ROWS}条`;
  if (!(place >= 1)) return '页码从1开始';
  if (from > to || (!from && to) || to > today || to - from > 10_000) return '日期区间有误';
  return { ids, size: count, page: place, begin: from || today, end: to || today };
}

const unknownField = (params: TradeRow, fields: readonly string[]) =>
  Object.keys(params).find((field) => !fields.includes(field));

const flowFields = [
  ...['accounts', 'begindate', 'enddate', 'stkcode', 'market', 'userinfo', 'pagesize', 'currpage'],
] as const;

const riskFields = [
  ...['current_page', 'page_size', 'fundid', 'begin_date', 'end_date', 'risk_id', 'action', 'stkid', 'orgid'],
  'projectids',
];

export const logHandlers: Handlers = {
  /** An only table has the rows: a log without rows has none. */
  [PB_LBM.INSTRFLOWLOG_QUERY](call, { exchange, logs }): Reply {
    const { params } = call;
    const unknown = unknownField(params, flowFields);
    if (unknown) return refuse(-1, `未知的参数：${unknown}`);
    const { accounts, begindate, enddate, stkcode, market, userinfo, pagesize, currpage } = params;
    const range = { accounts, size: pagesize, page: currpage, begin: begindate, end: enddate };
    const asked = askedOf(call, exchange.moment().date, range);
    if (typeof asked === 'string') return refuse(-1, asked);
    const isMeant = (row: TradeRow) => !stkcode || (row['stkcode'] === stkcode && row['market'] === market);
    const { rows } = logs.flow({ ...asked, isMeant, user: textOf(userinfo).trim() });
    return { sets: [rows((asked.page - 1) * asked.size, asked.page * asked.size)] };
  },

  [PB_LBM.RISKINFO_QUERY_OBOP](call, { exchange, logs }): Reply {
    const { busi_type, action_type, risk_log_qry: wanted } = call.params;
    if (numberOf(busi_type) !== riskBusiness.log || numberOf(action_type) !== riskAction.Query)
      return refuse(-1, '只提供风控日志查询');
    if (!isRecord(wanted)) return refuse(-1, 'risk_log_qry不能为空');
    const unknown = unknownField(wanted, riskFields);
    if (unknown) return refuse(-1, `未知的参数：${unknown}`);
    const { projectids, page_size, current_page, begin_date, end_date, stkid, orgid } = wanted;
    if (!numberOf(begin_date)) return refuse(-1, '日期区间有误');
    const range = { accounts: projectids, size: page_size, page: current_page, begin: begin_date, end: end_date };
    const asked = askedOf(call, exchange.moment().date, range);
    if (typeof asked === 'string') return refuse(-1, asked);
    if (orgid && !ORGANISATIONS.some((one) => one.orgid === orgid)) return refuse(-1, `机构不存在：${textOf(orgid)}`);
    const isOwn = !orgid || orgid === call.session.user.orgid;
    const isMeant = (row: TradeRow) =>
      isOwn && (!stkid || textOf(stkid) === buildStkid(textOf(row['market']), textOf(row['stkcode'])));
    const { count, rows } = logs.risk(
      { ...asked, isMeant },
      { risk_id: numberOf(wanted['risk_id']) || 0, action: textOf(wanted['action'] || '') },
    );
    const page = rows((asked.page - 1) * asked.size, asked.page * asked.size);
    return { sets: [[{ total_count: count }], ...(page.length ? [page] : [])] };
  },
};
