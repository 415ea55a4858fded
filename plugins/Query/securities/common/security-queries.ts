import { type AskPage, isRecord, PB_LBM, type RowHost, recordsIn, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { dataOf, type QueryConnectorRequest } from '../../common/query-connector';
import type { QueryFormHost } from '../../common/query-form';
import { INCREMENT_PAGESIZE, type PagesHost, pageRecord } from '../../common/query-pages';

// How the firm is asked about securities: by the days of what happens to them, by accounts that hold them, or by their state.

export interface SecuritiesHost extends RowHost, QueryFormHost, PagesHost {
  /** A dictionary of the firm: the caption of each code. */
  codesOf(item: string): Readonly<Record<string, string>>;
  askSystem(request: QueryConnectorRequest): Promise<TradeRow>;
}

export interface InfoConditions {
  begin_date?: string;
  end_date?: string;
  /** Nothing where accounts don't matter. */
  isRelatedPosition?: boolean;
  projectids?: readonly string[];
  /** So many accounts the user has to choose from. */
  allAssetsLen?: number;
  fund_market?: readonly string[];
  fund_status?: readonly string[];
  fund_tradestate?: readonly string[];
  stkcode?: string;
  [further: string]: unknown;
}

/** Conditions in the firm's words. What isn't there isn't sent. */
export function listParams(conditions: InfoConditions): TradeRow {
  const { begin_date, end_date, isRelatedPosition, projectids, allAssetsLen, ...further } = conditions;
  const { fund_market, fund_status, fund_tradestate, stkcode } = conditions;
  if (fund_market) {
    const market = fund_market.join();
    if (fund_status) return present({ stkcode, ofcodestatus: fund_status.join(), market });
    return fund_tradestate ? present({ ofcode: stkcode, tradestate: fund_tradestate.join(), market, trdid: '0' }) : {};
  }
  const days = begin_date && { begindate: Number(begin_date), enddate: Number(end_date) };
  const isOfAccounts = !days || isRelatedPosition !== undefined;
  return present({ ...days, ...(isOfAccounts && holdersIn(conditions)), ...further });
}

/** Nobody by name is everybody. */
function holdersIn({ isRelatedPosition, projectids = [], allAssetsLen }: InfoConditions) {
  return {
    projectids: projectids.length === allAssetsLen ? '' : projectids.join(),
    unionacct: isRelatedPosition ? '1' : '0',
  };
}

const present = (params: TradeRow): TradeRow =>
  Object.fromEntries(Object.entries(params).filter(([, value]) => value !== undefined));

/** All rows at once. What went wrong is said in one way, whatever was asked. */
export async function queryList(host: PagesHost, functionId: number, conditions: InfoConditions): Promise<TradeRow[]> {
  try {
    const [rows = []] = await host.askTables(functionId, listParams(conditions));
    return [...rows];
  } catch (error) {
    throw new Error(failureText(functionId, error));
  }
}

/** Whoever helps the user finds the call by its number. */
export function failureText(functionId: number, error: unknown): string {
  const { message, cause } = error instanceof Error ? error : new Error(String(error));
  const { errcode, reference } = isRecord(cause) ? cause : {};
  const isLate = errcode === TIMED_OUT;
  const call = `接口${functionId}请求${isLate ? '超时' : '错误'}${reference ? `, ${textOf(reference)}` : ''}`;
  return isLate ? call : `${message}（${call}）`;
}

/** One page has it all. */
export const wholeList =
  (ask: () => Promise<TradeRow[]>): AskPage<never> =>
  async () => {
    const rows = await ask();
    return { rows, total: rows.length };
  };

/** Of LOFs, page by page: the record behind the rows says how many there are. */
export function queryAllFieldFund(host: PagesHost, params: TradeRow): AskPage<number> {
  return async (current_page = 1) => {
    const asked = { ...params, current_page, page_size: INCREMENT_PAGESIZE };
    const [rows = [], [record] = []] = await host.askTables(PB_LBM.SECURITIESINFO_ALLFIELDFUND_QUERY, asked);
    const { size, total } = pageRecord(record);
    const isLast = rows.length < size || (total !== undefined && current_page * size >= total);
    return { rows, total, next: isLast ? undefined : current_page + 1 };
  };
}

/** Shares that aren't traded for now. */
export async function querySuspensions(host: SecuritiesHost, conditions: InfoConditions): Promise<TradeRow[]> {
  const { market = '', stkcode = '' } = conditions;
  const rows = dataOf(
    await host.askSystem({
      ...{ system_id: PB_LBM.VELTA_QRY, interface_id: PB_LBM.STOCK_SUSPENSION_AND_RESUMPTION_QUERY, isQuery: true },
      body: { begindate: 0, enddate: 0, busidate: 0, market, stkcode, ...holdersIn(conditions) },
    }),
  );
  return recordsIn(rows);
}
