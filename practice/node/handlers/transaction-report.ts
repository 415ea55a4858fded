/*
 * Answers a query for instructions with a total count and one page of rows. The handler checks
 * paging and dates before anything is looked up, then turns the stock parameters into a row
 * filter. The day records search the projects of the session's user with it, and told renames the
 * fields of just the rows on the page.
 */
import { isRecord, numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { progressOf } from '../../../base/lists/common/progress';
import { fundAccountOf } from '../../common/base-info/accounts';
import { projectIds } from '../../common/seed-projects';
import { type Handlers, type Reply, refuse } from '../calls';

const MOST = 1000;
/**
 * Dates are numbers such as 20240105, so a difference of 10,000 is one calendar year: 20230105 to
 * 20240105 still passes, 20230105 to 20240106 is refused.
 */
const YEAR = 10_000;

/** What these answers call otherwise than pushes do. */
function told({ kid: _, ...instr }: TradeRow): TradeRow {
  // Each new name is read from instr and not from the object being built, so pricetype can take
  // over pricemode while its former value lives on as subpricetype.
  return {
    ...instr,
    ...{ matchratio: progressOf(instr['matchqty'], instr['instrqty']), price: instr['instrprice'] },
    ...{ pricetype: instr['pricemode'], subpricetype: instr['pricetype'], avgprice: instr['avg_matchprice'] },
    ...{ tradefee: instr['hs_clearfee'], bondintr: instr['accrued_intr'], instrremark: instr['investstrategy'] },
    ...{ instrsktremark: instr['remark'], exfundacct: fundAccountOf({ projectid: Number(instr['projectid']) }) },
  };
}

export const transactionReportHandlers: Handlers = {
  /** Instructions of the accounts that the user sees. */
  [PB_LBM.TRANSACTION_QUERY]({ params, session }, { dayRecords }): Reply {
    // Whatever gives no number becomes 0, which the checks below refuse for page, size and begin.
    const [page, size, begin, end] = ['current_page', 'page_size', 'begin_date', 'end_date'].map(
      (name) => numberOf(params[name]) || 0,
    ) as [number, number, number, number];
    if (!(page >= 1 && size >= 1 && size <= MOST)) return refuse(-1, `分页有误：${page}/${size}`);
    if (!begin || end < begin || end - begin > YEAR) return refuse(-1, `日期区间有误：${begin}-${end}`);
    const stock = isRecord(params['stock_params']) ? params['stock_params'] : {};
    const markets = splitList(stock['markets']);
    // An empty market list or stock code leaves that condition out.
    const isMeant = ({ market, stkcode }: TradeRow) =>
      (!markets.length || markets.includes(textOf(market))) &&
      (!textOf(stock['stkcode']) || textOf(stkcode) === textOf(stock['stkcode']));
    const found = dayRecords.find('instr', { ids: projectIds(session.user.projects), begin, end, isMeant });
    // The count covers all that was found, not the page. Page 3 of 50 asks for rows 100 to 150.
    return { sets: [[{ total_count: found.count }], found.rows((page - 1) * size, page * size).map(told)] };
  },
};
