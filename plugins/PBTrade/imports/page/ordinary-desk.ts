import { CacheStore, User, WorkflowStore } from '@ob/renderer';
import { BusinessType, filterFundsOf, systemClock, type TradeRow } from '@ob/trade';
import { openImport } from '@ob/ui';
import { snapshotOf } from '../../algorithms/common/algo-store';
import { algoSelection } from '../../algorithms/page/algo-selections';
import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { canTrade, type TradeAccount } from '../../order-entry/common/account-ticks';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { type AmountsHost, accountsByNumber, summaryOf } from '../common/amounts';
import { asked, type OrdinaryDesk, ordinaryImport, requestOf } from '../common/ordinary';
import { ordinaryLooks } from '../common/ordinary-looks';
import { sendImported } from '../common/send-imported';
import { agreesToSummary } from './summary-popup';

// Instructions from sheets, in this window. The rows are there as long as it is.

const { file_instr_import } = BusinessType;
const rules = orderRulesRegistry.instrImport;

/** Those that the user may choose for all rows. */
export const importAccounts = (): readonly TradeRow[] =>
  filterFundsOf(tradeCacheStore.getAsset(), CacheStore.data.fund, file_instr_import).filter(
    (account) => !User.isFreeAccoutUser() || canTrade(account as unknown as TradeAccount, { isAgency: true }),
  ) as unknown as TradeRow[];

let accounts: { readonly of: unknown; readonly byNumber: ReadonlyMap<string, TradeRow> } | undefined;
/** A sheet has thousands of lines, and a user hundreds of accounts. */
export function accountOf(exfundacct: string): TradeRow | undefined {
  const of = tradeCacheStore.getAsset();
  if (accounts?.of !== of) {
    accounts = { of, byNumber: accountsByNumber(importAccounts()) };
  }
  return accounts.byNumber.get(exfundacct);
}

export const importAlgorithm = () => algoSelection(file_instr_import);

const orderWith = (asked: readonly TradeRow[], heard: Parameters<OrdinaryDesk['order']>[1]) =>
  sendOrderBy({
    entry: Config.pageConf.fileTradeDoOrder,
    requestOf: (row, wishes) => requestOf(rules, row, wishes),
    sendRows: (host, rows, request) =>
      sendImported({ clock: systemClock, asked, heard, send: (asks) => host.send(asks) }, rows, request),
    // what became of each row stands beside it
    sent() {},
  });

/** Which algorithm it is is all that amounts need: a snapshot for each of thousands of rows works out its parameters too. */
const amountsHost: AmountsHost = { cache: tradeCacheStore, rules, algorithm: importAlgorithm };

export const ordinaryDesk: OrdinaryDesk = {
  ...{ cache: tradeCacheStore, rules, account: accountOf, algorithm: () => snapshotOf(importAlgorithm()) },
  isTrader: ({ projectid, bsflag = '', market = '' }) => WorkflowStore.vaildIsTraderNode([projectid], bsflag, market),
  loadQuotes(rows) {
    const stocks = new Map(
      rows.map(({ market = '', stkcode = '' }) => [`${market}:${stkcode}`, { market, stkcode }] as const),
    );
    return tradeRequestService.queryQuote([...stocks.values()]);
  },
  async order(rows, heard) {
    if (!(await agreesToSummary(summaryOf(amountsHost, rows)))) {
      return rows.map((row) => ({ row, state: 'kept', reason: '已取消' }));
    }
    const algorithm = ordinaryDesk.algorithm();
    const datas = rows.map((row) => asked(ordinaryDesk, row));
    return orderWith(datas, heard)({ datas }, { businessType: file_instr_import, tips: '', algorithm });
  },
};

export const ordinary = openImport(ordinaryImport(ordinaryDesk), ordinaryLooks(amountsHost));
