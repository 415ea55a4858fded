/*
 * Lists requests to extend margin contracts by asking a separate system page by page, account
 * after account. The question picks the accounts, pageOf fetches one page of one account, and
 * isMeant then keeps the rows that fit the form. The value functions turn state codes into
 * captions before a cell gets its class, so stateOf has to find the code again from the caption. A
 * refusal is thrown as an error and not passed on as an empty page.
 */
import {
  accountValues,
  captionText,
  columnTable,
  PBDicts as F,
  isRecord,
  type KeptAccount,
  type ListDescription,
  PB_LBM,
  type RowHost,
  recordsIn,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type CounterHost, chosenAccounts } from '../../common/counter-query';
import { accountAfterAccount } from '../../common/every-account';
import { detailQueryChecks } from '../../common/query-checks';
import type { QueryConnectorRequest } from '../../common/query-connector';
import { askedQuery, choiceOf } from '../../common/query-form';
import { INCREMENT_PAGESIZE } from '../../common/query-pages';

// Which contracts on margin customers have asked to extend, and what became of it. The system knows all of an account's, and is
// asked for all of them: days, states and securities are looked for here.

export interface ExtensionHost extends CounterHost, RowHost {
  askSystem(request: QueryConnectorRequest): Promise<TradeRow>;
  /** What a security is called now. */
  stockName(market: string, stkcode: string): string;
}

/** YCL: the contract ends on another day since. */
const YCL = '1';
const states = { 0: '未处理', [YCL]: '已处理', 2: '已拒绝' };

const columns = columnTable([
  { label: '申请日期', title: 'init_date', width: 90, sortable: true },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 180 },
  { label: '合约编号', title: 'compact_id', width: 110 },
  { label: '证券代码', title: 'stock_code', width: 84, sortable: true },
  { label: '证券名称', title: F.FN_STKNAME, width: 110 },
  { label: '处理状态', title: 'req_status', width: 84 },
  { label: '归还截止日期', title: F.FN_END_DATE, width: 110, sortable: true },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 110 },
  { label: '资金账户', title: F.FN_EX_FUNDACCT, width: 110 },
]);

const colours: Readonly<Record<string, string>> = { 0: 'yellow', [YCL]: 'green', 2: 'red' };

export function contractExtensions(host: ExtensionHost): ListDescription<SharedFilterKey> {
  const pageOf = async ({ custid, exfundacct }: KeptAccount, page: number): Promise<readonly TradeRow[]> => {
    // An account without a customer number or a fund account is not asked about; its empty page is
    // a short one, so its paging ends there.
    if (!textOf(custid) || !textOf(exfundacct)) return [];
    // start counts rows from 0: page 1 starts at 0, page 2 at INCREMENT_PAGESIZE.
    const params = {
      ...{ clientId: custid, fundaccount: exfundacct },
      ...{ start: (page - 1) * INCREMENT_PAGESIZE, limit: INCREMENT_PAGESIZE },
    };
    // its interfaces are read by their addresses
    const { code, msg, data } = await host.askSystem({
      ...{ system_id: PB_LBM.QUERY_BONDS_SECINFODEV_SYSTEM, method: 'GET', urlParams: params, body: params },
      interface_id: PB_LBM.QUERY_BONDS_SECINFODEV_CONTRACT_QRY,
    });
    // Only the code '0' is success. Otherwise the system's message is thrown, or failing that its
    // code, or 缺失 when it gave neither.
    if (textOf(code) !== '0') throw new Error(textOf(msg) || `错误码${textOf(code) || '缺失'}`);
    // The records may be data itself or lie one level deeper, under a data of its own.
    return recordsIn(isRecord(data) ? data['data'] : data);
  };
  return {
    name: 'query.contract.extensions',
    ...askedQuery(host, {
      fields: ['funds', 'dates', 'intraday', choiceOf('kinds', '处理状态', states), 'input_stock'],
      rules: detailQueryChecks.filter((rule) => rule !== '市场范围不为空'),
      question(values) {
        const { dates, intraday, kinds, input_stock } = values;
        const today = host.businessDate();
        const { begin, end } = intraday ? { begin: today, end: today } : dates;
        // Days are compared as text, which keeps their order as long as both sides are written
        // like 20260105. With no state or no security chosen, that condition lets all rows pass.
        const isMeant = ({ init_date, req_status, stock_code }: TradeRow) =>
          textOf(init_date) >= begin &&
          textOf(init_date) <= end &&
          (!kinds.length || kinds.includes(textOf(req_status))) &&
          (!input_stock || stock_code === input_stock.stkcode);
        const ask = async (account: KeptAccount, page = 1) => {
          const told = await pageOf(account, page);
          const { projectid } = account;
          const rows = told.filter(isMeant).map((row) => ({ ...row, projectid }));
          // Measured before filtering: a full page of which no row is meant still leads on to the
          // next. Counting the filtered rows would end the paging too early.
          return { rows, next: told.length < INCREMENT_PAGESIZE ? undefined : page + 1 };
        };
        return accountAfterAccount(chosenAccounts(values, host), ask, INCREMENT_PAGESIZE);
      },
    }),
    columns,
    values: {
      ...accountValues(host),
      req_status: (row) => captionText(states, row['req_status']),
      [F.FN_STKNAME]: ({ stock_name, market, stock_code }) =>
        textOf(stock_name) || host.stockName(textOf(market), textOf(stock_code)),
      // A request in state YCL shows the day it was postponed to, any other the end day the
      // contract already has.
      [F.FN_END_DATE]: ({ req_status, postpone_date, ret_end_date }) =>
        textOf(req_status) === YCL ? postpone_date : ret_end_date,
    },
    cellClass(field, row) {
      if (field === F.FN_STKNAME) return 'yellow1 text-left';
      // For example 已处理 leads back to '1' and gets green; a caption that is none of the states
      // gives '' and stays white.
      return `${(field === 'req_status' && colours[stateOf(row)]) || 'white'} text-left`;
    },
    ...{ filters: [], sort: [], title: '两融合约展期', exportName: '两融合约展期', empty: '没有展期申请' },
  };
}

/** The row of a cell holds what is shown. */
const stateOf = ({ req_status }: TradeRow) =>
  Object.entries(states).find(([, caption]) => caption === req_status)?.[0] ?? '';
