/*
 * Answers what accounts held on one day and records a new dividend choice for a fund holding. A
 * query is first checked by askedOf, which gives back the accounts, the day and a row filter, or a
 * text that becomes the refusal. The factory held then collects rows account by account and
 * narrows them by scheme, filter, kind and fund type. The query for credit accounts shares the
 * same check but reads its parameters from the body and answers through fromPlatform. BONUS_WAY
 * writes instead: it changes the exchange's holdings, reports each one and publishes once.
 */
import { isRecord, numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { Dict } from '../../../base/core/common/vocabulary/captions';
import { accountBusiFlag, asset_path_type, marketType } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { daysLater, openDay } from '../../common/agreements/interest';
import { fundAccountOf } from '../../common/base-info/accounts';
import { type HoldingKind, heldRows, kindOf, shortRows } from '../../common/holding-reports';
import { projectIds } from '../../common/seed-projects';
import { type Call, fromPlatform, type Handlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { letter } from './trade';

// What accounts hold on one day, all at once. Who asks for nobody has made a mistake: other firms would tell him everything.

type UserCall = Call & { session: Session };

/**
 * The outcome of a passed check: ids are all the user's own, and day is a number such as 20250310,
 * never the 0 that callers may send for today.
 */
interface Asked {
  readonly ids: readonly number[];
  readonly day: number;
  isMeant(row: TradeRow): boolean;
}

/** What is asked, or why that can't be answered. */
function askedOf({ session, params }: UserCall, { exchange }: Firm, day: number, conditions: TradeRow): Asked | string {
  // Ids become numbers here because the set of own projects is compared by strict equality; the
  // text '12' would not be found in it. One foreign id refuses the whole query.
  const ids = splitList(params['accounts']).map(Number);
  if (!ids.length) return 'accounts不能为空';
  const own = new Set(projectIds(session.user.projects));
  if (!ids.every((id) => own.has(id))) return '没有查询该账户的权限';
  const today = exchange.moment().date;
  // what is held now is told on weekends too
  if (day > today || (day < today && openDay(day) !== day)) return `查询日期有误：${day}`;
  // Days are written as yyyymmdd, so taking off 10,000 goes back one year: on 20250310 the
  // earliest day is 20240310, which itself still passes.
  if (day < today - 10_000) return '只提供一年内的持仓';
  const markets = splitList(conditions['markets']);
  const unknown = markets.find((market) => !(market in Dict.MarketCn));
  if (unknown) return `markets有误：${unknown}`;
  const stkcode = textOf(conditions['stkcode']);
  // An empty market list or an empty code sets no limit. The returned function keeps both in its
  // closure, so callers apply it to rows without seeing the conditions.
  const isMeant = (row: TradeRow) =>
    (!markets.length || markets.includes(textOf(row['market']))) && (!stkcode || stkcode === row['stkcode']);
  return { ids, day, isMeant };
}

/** Of one kind; all that there is of it, or the parts that schemes have. */
const held =
  (kind: HoldingKind, isOfSchemes = false) =>
  (call: UserCall, firm: Firm): Reply => {
    const { instrtype, conditions } = call.params;
    if (letter(instrtype) !== (isOfSchemes ? '5' : '4')) return refuse(-1, `instrtype有误：${letter(instrtype)}`);
    if (!isRecord(conditions)) return refuse(-1, 'conditions不能为空');
    // A missing date counts as 0, and 0 stands for today. With today 20250310, begin and end 0 ask
    // for 20250310, both 20250307 ask for that day, and both 20250310 are refused below.
    const [begin, end] = [numberOf(conditions['begin_date']) || 0, numberOf(conditions['end_date']) || 0];
    if (begin !== end) return refuse(-1, '只能查询一天的持仓');
    const today = firm.exchange.moment().date;
    if (begin === today) return refuse(-1, '当日持仓的日期应为0');
    const asked = askedOf(call, firm, begin || today, conditions);
    if (typeof asked === 'string') return refuse(-1, asked);
    const types = splitList(conditions['internal_fundtype']);
    // Rows with a schemeid and rows without one are never mixed in one answer. The security is
    // looked up after the cheaper filters, so that only rows still wanted need it.
    const rows = asked.ids
      .flatMap((projectid) => heldRows(firm, projectid, asked.day))
      .filter((row) => Boolean(row['schemeid']) === isOfSchemes && asked.isMeant(row))
      .filter((row) => kindOf(firm.exchange.security(row as { market: string; stkcode: string })) === kind)
      .filter((row) => !types.length || types.includes(textOf(row['internal_fundtype'])));
    return { sets: [rows] };
  };

/**
 * The fields that the credit query takes; a name outside this set is refused and not ignored, so a
 * new parameter has to be added here too.
 */
const fields = new Set(['accounts', 'markets', 'stkcode', 'qry_date']);

export const holdingHandlers: Handlers = {
  [PB_LBM.DATAQUERY_DETAILINFO_OBOP_XHCC_ZC]: held('stock'),
  [PB_LBM.DATAQUERY_DETAILINFO_OBOP_XHCC_ZHC]: held('stock', true),
  [PB_LBM.DATAQUERY_DETAILINFO_OBOP_QHCC_ZC]: held('futures'),
  [PB_LBM.DATAQUERY_DETAILINFO_OBOP_QHCC_ZHC]: held('futures', true),
  [PB_LBM.DATAQUERY_DETAILINFO_OBOP_QQCC]: held('option'),
  [PB_LBM.DATAQUERY_DETAILINFO_OBOP_JJLCCC]: held('fund'),

  /** What becomes of a fund's dividends: its company has to confirm another way. */
  [PB_LBM.BONUS_WAY]({ params, session }, { exchange, projects }) {
    const { fundacct, prod_code, dividend_way } = texts(params, 'fundacct', 'prod_code', 'dividend_way');
    const own = new Set(projectIds(session.user.projects));
    // Searching among the user's own projects makes another user's fund account look the same as
    // one that doesn't exist.
    const project = projects.find((one) => own.has(one.projectid) && fundAccountOf(one) === fundacct);
    if (!project) return refuse(-1, '资金账户不存在');
    if (dividend_way !== '0' && dividend_way !== '1') return refuse(-1, `分红方式有误：${dividend_way}`);
    const account = exchange.accounts.get(project.projectid)!;
    const isMeant = ({ market, stkcode }: TradeRow) => market === marketType.CW && stkcode === prod_code;
    // This local held hides the factory of the same name for the rest of the method.
    const held = [...account.holdings.values()].filter(isMeant);
    if (!held.length) return refuse(-1, `未持有基金${prod_code}`);
    for (const holding of held) {
      // The field has the form 'current,requested'. Only the part before the comma is kept, so a
      // second request replaces the first: '0' becomes '0,1', and asking for '0' then gives '0,0'.
      // An empty field counts as '0'.
      const [now = '0'] = textOf(holding['dividend_way']).split(',');
      holding['dividend_way'] = `${now || '0'},${dividend_way}`;
      exchange.changedHolding({ account, holding });
    }
    // Published after the loop, so that all changed holdings go out together.
    exchange.publish();
    return { sets: [[{ effective_date: openDay(daysLater(exchange.moment().date, 1)) }]] };
  },

  /** Of credit accounts, by another system. It takes a date for today too. */
  [PB_LBM.STOCK_HOLD_SHORT](call, firm) {
    const told = (errorMsg: string, data: unknown = null) => fromPlatform(errorMsg, data, '280408901');
    const params = Object(call.params['body']) as TradeRow;
    const unknown = Object.keys(params).find((field) => !fields.has(field));
    if (unknown) return told(`未知的参数：${unknown}`);
    // The body is passed twice, since accounts and filters lie side by side in it, while the other
    // queries keep their filters under conditions.
    const asked = askedOf({ ...call, params }, firm, numberOf(params['qry_date']), params);
    if (typeof asked === 'string') return told(asked);
    const projects = asked.ids.map((id) => firm.exchange.account({ projectid: id }).project);
    // A single account that isn't a credit account refuses the query for all of them.
    const other = projects.find(({ busiflag }) => busiflag !== accountBusiFlag.credit);
    if (other) return told(`${other.projectid}不是信用账户`);
    const data = asked.ids.flatMap((projectid) => shortRows(firm, projectid, asked.day)).filter(asked.isMeant);
    const includeAtpacc = projects.some(({ pathtype }) => pathtype === asset_path_type.ATP) ? '1' : '0';
    return told('', { data, includeAtpacc });
  },
};
