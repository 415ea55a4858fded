import { add } from '../../../base/core/common/decimal';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { contractType } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import type { Contract } from '../../common/exchange/credit';
import { projectIds } from '../../common/seed-projects';
import { type Answered, type Call, type Handlers, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// Reports of any day, page by page. An answer begins with a record of the page; without rows nothing follows it.

const MOST_ROWS = 1000;

interface Asked {
  /** The accounts that the user may look at, of those that he asks about. */
  readonly ids: readonly number[];
  readonly begin: number;
  readonly end: number;
  /** Whether a list that the user has chosen of has this, or he has chosen none. */
  chosen(name: string, value: unknown): boolean;
}

type RowsOf = (asked: Asked, firm: Firm, params: TradeRow) => readonly TradeRow[];

/** Answers one page of the rows, and refuses what a report can't be about. */
export function reportOf(rowsOf: RowsOf): (call: Call & { session: Session }, firm: Firm) => Answered {
  return ({ params, session }, firm) => {
    const ids = textOf(params['accounts']).split(',').filter(Boolean).map(Number);
    if (!ids.length) return refuse(-1, 'accounts不能为空');
    const own = new Set(projectIds(session.user.projects));
    if (!ids.every((id) => own.has(id))) return refuse(-1, '没有查询该账户的权限');
    const [size, page] = [numberOf(params['page_size']), numberOf(params['current_page'])];
    if (!(size > 0 && size <= MOST_ROWS)) return refuse(-1, `page_size应为1到${MOST_ROWS}`);
    if (!(page >= 1)) return refuse(-1, 'current_page从1开始');
    const [begin, end] = [numberOf(params['begin_date']), numberOf(params['end_date'])];
    if (!(begin > 0 && begin <= end)) return refuse(-1, '日期区间有误');
    const chosen = (name: string, value: unknown) => {
      const list = textOf(params[name]);
      return !list || list.split(',').includes(textOf(value));
    };
    const all = rowsOf({ ids, begin, end, chosen }, firm, params);
    const rows = all.slice((page - 1) * size, page * size);
    const record = { current_page: page, page_size: size, total_count: all.length };
    return { sets: rows.length ? [[record], rows] : [[record]] };
  };
}

/** What stands now of the contracts that had begun by a day: the books keep no earlier states. */
const marginContracts: RowsOf = ({ ids, end, chosen }, { exchange }) => {
  const asked = new Set(ids);
  return [...exchange.credit.contracts.values()]
    .filter((one) => asked.has(one.projectid) && Number(one['orderdate']) <= end)
    .filter((one) => chosen('contr_type', one.contract_type) && chosen('markets', one.market))
    .filter((one) => chosen('stkcode', one.stkcode))
    .map((one) => reported(exchange.valued(one), end));
};

function reported(contract: Contract, busidate: number): TradeRow {
  const { orderdate, matchprice, matchqty, matchamt, fee, premargin, marginrate, stkasset, ...others } = contract;
  const isLoan = contract.contract_type === contractType.financing;
  return {
    ...{ ...others, busidate, open_date: orderdate, contract_price: matchprice, contract_qty: matchqty },
    ...{ contract_amt: matchamt, open_fee: fee, margin: premargin, margin_rate: marginrate },
    total_unrepaid_contract_debt: isLoan
      ? contract.total_unrepaid_contract_amt
      : add(Number(stkasset), Number(contract['unrepaid_contract_interest'])),
  };
}

export const reportHandlers: Handlers = {
  [PB_LBM.DATAQUERY_CONTR_INFO_OBOP_RZRQ]: reportOf(marginContracts),
};
