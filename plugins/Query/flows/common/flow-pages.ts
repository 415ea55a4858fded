import { type AskPage, accountsOf, isRecord, PB_LBM, type RowHost, recordsIn, type TradeRow, textOf } from '@ob/trade';
import { dataOf, type QueryConnectorRequest } from '../../common/query-connector';
import type { QueryFormHost, QueryValues } from '../../common/query-form';
import { numberedPages, type PagesHost, pagesByRecord, recordedPages, splitPages } from '../../common/query-pages';

// How the firm is asked what moved on accounts. Each question gives its pages.

export interface FlowHost extends RowHost, QueryFormHost, PagesHost {
  /** Older flows are with another system: YYYYMMDD, or nothing where one has all. */
  splitDate(): string;
  /** Throws when there is no answer. What is refused comes back. */
  askSystem(request: QueryConnectorRequest): Promise<TradeRow>;
}

export type FlowValues = Pick<QueryValues, 'funds' | 'dates' | 'intraday' | 'input_stock'>;
export type FlowQuestion<Next = TradeRow> = (host: FlowHost, values: FlowValues, isForFile?: boolean) => AskPage<Next>;

const accounts = (host: FlowHost, { funds }: FlowValues) => accountsOf(funds, 'projectid', host.assets()).join();

function daysOf(host: FlowHost, { dates, intraday }: FlowValues) {
  const today = host.businessDate();
  return intraday ? { begin: today, end: today } : dates;
}

/** By page number, of all securities or one. */
const rolloverFlow =
  (funcid: number): FlowQuestion<number> =>
  (host, values) => {
    const { begin, end } = daysOf(host, values);
    const { market: markets = '', stkcode = '' } = values.input_stock || {};
    return numberedPages(host, funcid, {
      ...{ accounts: accounts(host, values), stock_params: { markets, stkcode } },
      ...{ begin_date: Number(begin), end_date: Number(end) },
    });
  };

export const queryBondInterestFlow = rolloverFlow(PB_LBM.ACCOUNT_ROLLOVER_BOND_DXDF);
export const queryStockInterestFlow = rolloverFlow(PB_LBM.ACCOUNT_ROLLOVER_STOCK_DX);
export const queryStockDividendFlow = rolloverFlow(PB_LBM.ACCOUNT_ROLLOVER_STOCK_FH);
export const queryStockBonusFlow = rolloverFlow(PB_LBM.ACCOUNT_ROLLOVER_STOCK_SG);
export const querySubscriptionNumberFlow = rolloverFlow(PB_LBM.ACCOUNT_ROLLOVER_SGPH);
export const queryWinningLotFlow = rolloverFlow(PB_LBM.ACCOUNT_ROLLOVER_ZQLS);

const isQuery = true;

const splitFlow =
  (interface_id: number, funcid: number): FlowQuestion =>
  (host, values) => {
    const days = daysOf(host, values);
    const params = { begin_date: Number(days.begin), end_date: Number(days.end), accounts: accounts(host, values) };
    return splitPages(days, host.splitDate(), {
      after: () => recordedPages(host, funcid, params),
      before: () =>
        pagesByRecord(params, async (body) => {
          const answer = await host.askSystem({ system_id: PB_LBM.VELTA_QRY, interface_id, body, isQuery });
          const data = dataOf(answer);
          const { list, dspPosBasePageInfo: record } = isRecord(data) ? data : {};
          return { rows: recordsIn(list), record: isRecord(record) ? record : undefined };
        }),
    });
  };

export const queryFundFlowPage = splitFlow(PB_LBM.QUERY_FUND_FLOW, PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD);
export const queryDeliveryFlowPage = splitFlow(PB_LBM.QUERY_DELIVERY_FLOW, PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJG);

const keyOf = (row: TradeRow) =>
  ['position_str', 'init_date', 'fund_account'].map((name) => textOf(row[name])).join('-');

/** Rows that say themselves which one they are. Without its position one would stand for all of its day. */
const keyed =
  (ask: AskPage<TradeRow>): AskPage<TradeRow> =>
  async (next) => {
    const page = await ask(next);
    return { ...page, rows: page.rows.map((row) => (textOf(row['position_str']) ? { ...row, kid: keyOf(row) } : row)) };
  };

const keyedFlow =
  (funcid: number, days: typeof daysOf): FlowQuestion =>
  (host, values, isForFile) => {
    const { begin, end } = days(host, values);
    return keyed(
      recordedPages(host, funcid, {
        ...{ accounts: accounts(host, values), begin_date: Number(begin), end_date: Number(end) },
        querymode: isForFile ? '1' : '0',
      }),
    );
  };

/** Of today funds over the counter are asked for without a day. */
const fundDays: typeof daysOf = (_host, { dates, intraday }) => (intraday ? { begin: '0', end: '0' } : dates);

export const queryFundDeliveryFlowPage = keyedFlow(PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJJJG, fundDays);
export const queryOptionClearingPage = keyedFlow(PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNQQJG, daysOf);

/** What is settled these days, trade by trade. All that the answer says beside the rows goes back with the next question. */
export const queryRtgsPage: FlowQuestion = (host, values) => {
  const { market = '', stkcode = '' } = values.input_stock || {};
  return pagesByRecord({ accounts: accounts(host, values), market, stkcode }, async (body) => {
    const answer = await host.askSystem({
      ...{ system_id: PB_LBM.QUERY_ACCOUNT_TRADE_MONITOR, interface_id: PB_LBM.ACCOUNT_ROLLOVER_OBOP_RTGS, body },
      isQuery,
    });
    dataOf(answer);
    const { rtgsSettInfoList, ...record } = answer;
    return { rows: recordsIn(rtgsSettInfoList), record };
  });
};
