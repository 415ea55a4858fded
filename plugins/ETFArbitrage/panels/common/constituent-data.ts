import {
  type Ask,
  type AskPage,
  allPages,
  answerRows,
  asset_path_type as counter,
  counterFunction,
  counterParams,
  countersMarkets,
  type KeptAccount,
  numberOf,
  PB_LBM,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { EtfInfo } from '../../common/etf-store';
import type { Held } from './constituents';

// What the firm and the counters of accounts tell about the constituents of an ETF. All of it throws what users are to read.

/** The money beside the shares stands among them. */
const CASH = '159900';
const PAGE = 300;
const [HOLDINGS, HOLDERS, ATP_HOLDINGS] = [333647, 331300, '400606'];
/** No answer by then: the panel says so, and goes on asking. */
const POLLED = 8000;

export type AskWithin = (funcid: number, params?: object, timeout?: number) => ReturnType<Ask>;

const rowsOf = async (answer: ReturnType<Ask>): Promise<TradeRow[]> => answerRows(await answer);

export async function queryConstituents(ask: AskWithin, { market, ofcode, chaneltype }: EtfInfo): Promise<TradeRow[]> {
  const rows = await rowsOf(ask(PB_LBM.QUERY_ETF_DETAIL_INFO_SIMPLE, { market, ofcode, chaneltype }));
  return rows.filter(({ stkcode }) => textOf(stkcode) !== CASH);
}

/** This request spells the channel in its own way. */
export const queryQuotations = (ask: AskWithin, { market, ofcode, chaneltype }: EtfInfo): Promise<TradeRow[]> =>
  rowsOf(ask(PB_LBM.QUERY_ETF_CONSTITUENT_QUOTATION, { market, ofcode, channeltype: chaneltype }, POLLED));

/** What the account has of the constituents, by market and code joined by ":". What isn't there it doesn't have. */
export async function queryHeld(
  ask: AskWithin,
  etf: EtfInfo,
  account: KeptAccount,
  constituents: readonly TradeRow[],
): Promise<ReadonlyMap<string, Held>> {
  const isATP = account.pathtype === counter.ATP;
  const rows = isATP ? await atpHoldings(ask, account) : await holdings(ask, etf, account);
  const [code, amount, sellable] = isATP
    ? ['security_id', 'available_qty', 'etf_redemption_qty']
    : ['component_code', 'enable_amount', 'enable_sell'];
  const told = new Map(rows.map((row) => [textOf(row[code!]), row]));
  return new Map(
    constituents.flatMap(({ market, stkcode }) => {
      const row = told.get(textOf(stkcode));
      const held = { enable_amount: numberOf(row?.[amount!]) || 0, enable_sell: numberOf(row?.[sellable!]) || 0 };
      return row ? [[`${market}:${stkcode}`, held] as const] : [];
    }),
  );
}

function holdings(ask: AskWithin, { market, ofcode, chaneltype }: EtfInfo, account: KeptAccount): Promise<TradeRow[]> {
  const funcid = counterFunction(account);
  if (!funcid) throw new Error('该账户的柜台不支持ETF申赎');
  const question = {
    businessid: HOLDINGS,
    counters: { exchange_type: countersMarkets.get(market), stock_code: ofcode, channel_type: chaneltype },
    fields: ['component_code', 'enable_amount', 'enable_sell'],
  };
  return rowsOf(ask(funcid, counterParams(account, question), POLLED));
}

/** An account may hold more than one page: a share behind the first would count as none. */
async function atpHoldings(ask: AskWithin, account: KeptAccount): Promise<TradeRow[]> {
  const question = { fundacct: account['fundacct'], pathtype: counter.ATP, businessid: ATP_HOLDINGS, page_size: PAGE };
  const page: AskPage<number> = async (position_str = 0) => {
    const rows = await rowsOf(ask(PB_LBM.QUERY_ATP_HOLD, { ...question, position_str }, POLLED));
    const last = textOf(rows.at(-1)?.['last_index']);
    const next = last ? Number(last) + 1 : position_str + rows.length;
    return { rows, next: rows.length < PAGE ? undefined : next };
  };
  const { rows, missing } = await allPages(page);
  if (missing) throw new Error(missing);
  return rows;
}

/** The cards of the account, and what may be done on each. ATP accounts have theirs elsewhere. */
export async function queryHolderRights(ask: AskWithin, account: KeptAccount): Promise<TradeRow[]> {
  const isATP = account.pathtype === counter.ATP;
  const funcid = isATP ? PB_LBM.QUERY_AMOUNT_FROM_UF20 : counterFunction(account);
  if (!funcid) return [];
  const rows = await rowsOf(ask(funcid, counterParams(account, { businessid: HOLDERS })));
  return rows.map(({ holder_rights, stock_account, exchange_type }) => ({
    ...{ holder_rights, stock_account, exchange_type },
  }));
}
