import { add } from '../../../base/core/common/decimal';
import { numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { contractType } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import type { Business } from '../../common/agreements/declared';
import type { Contract } from '../../common/exchange/credit';
import { repoContractOf } from '../../common/exchange/repo-contracts';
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

export type RowsOf = (asked: Asked, firm: Firm, params: TradeRow) => readonly TradeRow[];

/** Answers one page of the rows, and refuses what a report can't be about. */
export function reportOf(rowsOf: RowsOf): (call: Call & { session: Session }, firm: Firm) => Answered {
  return ({ params, session }, firm) => {
    const ids = splitList(params['accounts']).map(Number);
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

/** Repos of the exchanges' own markets, from what was traded. */
const pledgeRepos: RowsOf = ({ ids, end, chosen }, { exchange }) => {
  const asked = new Set(ids);
  return [...exchange.matches.values()]
    .flatMap((match) => (asked.has(match.projectid) ? (repoContractOf(match) ?? []) : []))
    .filter(({ trddate }) => Number(trddate) <= end)
    .map(({ trddate, bb_status, bb_intr, ...row }): TradeRow => {
      return { ...row, busidate: end, matchdate: trddate, status: bb_status, rcvintr: bb_intr };
    })
    .filter((row) => chosen('contr_type', row['status']) && chosen('markets', row['market']))
    .filter((row) => chosen('stkcode', row['stkcode']));
};

/** Repos and loans that two sides have agreed on, with their states as they are now. */
const agreedContracts =
  (business: Business): RowsOf =>
  ({ ids, end, chosen }, { exchange }) =>
    ids
      .flatMap((id) => [...exchange.contracts.of(id)])
      .filter(({ contract }) => contract.business === business && contract.begun <= end)
      .map(({ contract, side }): TradeRow => {
        const row = exchange.contracts.row(contract, side);
        const { trddate, bb_intr, clearamt, brp_contract_type } = row;
        const told = { matchdate: trddate, rcvintr: bb_intr, clearedamt: clearamt, datatype: brp_contract_type };
        return { ...row, ...told, busidate: end };
      })
      .filter((row) => chosen('contr_type', row['brp_contract_status']) && chosen('markets', row['market']))
      .filter((row) => chosen('stkcode', row['stkcode']));

export const reportHandlers: Handlers = {
  [PB_LBM.DATAQUERY_CONTR_INFO_OBOP_ZYSHG]: reportOf(pledgeRepos),
  [PB_LBM.DATAQUERY_CONTR_INFO_OBOP_SHXYHG]: reportOf(agreedContracts('sh')),
  [PB_LBM.DATAQUERY_CONTR_INFO_OBOP_SZXYHG]: reportOf(agreedContracts('sz')),
  [PB_LBM.DATAQUERY_CONTR_INFO_OBOP_ZQJD]: reportOf(agreedContracts('loan')),
  [PB_LBM.DATAQUERY_CONTR_INFO_OBOP_RZRQ]: reportOf(marginContracts),
};
