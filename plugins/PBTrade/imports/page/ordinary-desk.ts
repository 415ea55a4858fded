/*
 * Connects the import of ordinary instructions to this window's accounts, algorithm choice, quotes
 * and order sender. The import reads rows through the desk, and its order method checks the
 * algorithm, shows the summary, checks the workflow and looks for orders placed before, in that
 * order. A refusal at any step returns the rows as kept with its reason. What passes goes to a
 * sender made for this one order. The index of accounts and the algorithm choice are kept at
 * module level, as they are looked up for each of many rows.
 */
import { CacheStore, User, WorkflowStore } from '@ob/renderer';
import { BusinessType, canTrade, filterFundsOf, systemClock, type TradeRow, textOf } from '@ob/trade';
import { openImport, ShowMessageBox } from '@ob/ui';
import { compareStructural, computed } from 'mobx';
import { choiceOf, snapshotOf } from '../../algorithms/common/algo-store';
import { algoSelection } from '../../algorithms/page/algo-selections';
import { keep } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy, signedForWatched } from '../../confirm-popups/page/send-order';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { tradedAccounts } from '../../data/page/traded-accounts';
import { mayUseAlgorithm } from '../../disclosures/page/algo-auth-check';
import type { TradeAccount } from '../../order-entry/common/account-ticks';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { type AmountsHost, accountsByNumber, summaryOf } from '../common/amounts';
import { asked, type OrdinaryDesk, ordinaryImport, requestOf } from '../common/ordinary';
import { ordinaryLooks } from '../common/ordinary-looks';
import { followPrices } from '../common/row-prices';
import { sendImported } from '../common/send-imported';
import { heldAsPlaced, mayGoOn, sinceToday } from './ask-again';
import { agreesToSummary } from './summary-popup';

// Instructions from sheets, in this window. The rows are there as long as it is.

const { file_instr_import } = BusinessType;
const rules = orderRulesRegistry.instrImport;

/** Those that the user may choose for all rows. */
export const importAccounts = (): readonly TradeRow[] =>
  filterFundsOf(tradedAccounts(), CacheStore.data.fund, file_instr_import).filter(
    (account) => !User.isFreeAccoutUser() || canTrade(account as unknown as TradeAccount, { isAgency: true }),
  ) as unknown as TradeRow[];

let accounts: { readonly of: unknown; readonly byNumber: ReadonlyMap<string, TradeRow> } | undefined;
/** A sheet has thousands of lines, and a user hundreds of accounts. */
export function accountOf(exfundacct: string): TradeRow | undefined {
  // The index is valid as long as tradedAccounts returns the very same object. Another object
  // makes the next call filter and index the accounts anew; otherwise a look-up costs one map
  // access.
  const of = tradedAccounts();
  if (accounts?.of !== of) {
    accounts = { of, byNumber: accountsByNumber(importAccounts()) };
  }
  return accounts.byNumber.get(exfundacct);
}

export const importAlgorithm = () => algoSelection(file_instr_import);

/**
 * Makes a new sender for each order, because the rows asked for, the duplicates found and the
 * listener belong to that order alone. Clock and send are left out of the parameter since they are
 * filled in here.
 */
const orderWith = (about: Omit<Parameters<typeof sendImported>[0], 'clock' | 'send'>) =>
  sendOrderBy({
    entry: Config.pageConf.fileTradeDoOrder,
    isSigned: signedForWatched,
    requestOf: (row, wishes) => requestOf(rules, row, wishes),
    sendRows: (host, rows, request) =>
      sendImported({ ...about, clock: systemClock, send: (asks) => host.send(asks) }, rows, request),
    // what became of each row stands beside it
    sent() {},
  });

/** It stays the same while parameters are typed, and with it thousands of rows. */
const chosen = computed(() => choiceOf(importAlgorithm()), { equals: compareStructural, keepAlive: true });
/**
 * An equal choice gives back the previous object, because a computed value is replaced only when
 * its comparer sees a difference. Being kept alive, it isn't computed again for each read outside
 * a reaction.
 */
export const importChoice = () => chosen.get();

const amountsHost: AmountsHost = { cache: tradeCacheStore, rules, algorithm: importChoice };

export const ordinaryDesk: OrdinaryDesk = {
  ...{ cache: tradeCacheStore, rules, account: accountOf, algorithm: importChoice },
  isTrader: ({ projectid, bsflag = '', market = '' }) => WorkflowStore.vaildIsTraderNode([projectid], bsflag, market),
  loadQuotes(rows) {
    // Keyed by market and code, so that many rows of one security ask for one quote: two rows of
    // 124001 on market 0 both become "0:124001".
    const stocks = new Map(
      rows.map(({ market = '', stkcode = '' }) => [`${market}:${stkcode}`, { market, stkcode }] as const),
    );
    return tradeRequestService.queryQuote([...stocks.values()]);
  },
  watch: (rows) => followPrices({ clock: systemClock, quotes: tradeCacheStore.quotes, watch: quoteWatch }, rows),
  async order(rows, heard) {
    const whyLate = sinceToday();
    const selection = importAlgorithm();
    // Read once, before the first question. The permission check, the rows asked for and the
    // sender then all work with this one value, not with what the field shows later.
    const algorithm = snapshotOf(selection);
    const fault = textOf(algorithm?.selectStore?.error);
    if (fault) {
      ShowMessageBox('提示', fault);
      selection.go2Select();
      return keep(rows, fault);
    }
    // Permission is asked only for the rows that the algorithm supports. The others stay in the
    // order, and a refusal keeps all rows, not just these.
    const left = rows.filter((row) => rules.isSupportAlgo({ inputData: row, paramStore: algorithm }).isSupportAlgo);
    if (algorithm && !(await mayUseAlgorithm(left, algorithm))) return keep(rows, '账户没有算法权限');
    // An empty summary counts as a refusal too, so the rows are then kept as cancelled.
    if (!(await agreesToSummary(summaryOf(amountsHost, rows)))) return keep(rows, '已取消');
    if (!(await mayGoOn(rows))) return keep(rows, '流程检查未通过');
    // Built once and used for the duplicate check, the sender and its asked list, so that what was
    // compared is what goes out.
    const datas = rows.map((row) => asked({ rules, algorithm: () => algorithm }, row));
    const { kept, cameSince } = await heldAsPlaced(datas);
    if (kept) return kept;
    // Must follow the last wait: a sheet whose questions stood there overnight is kept, though
    // each of them was answered with yes.
    const late = whyLate();
    if (late) return keep(rows, late);
    return orderWith({ asked: datas, cameSince, heard })(
      { datas },
      { businessType: file_instr_import, tips: '', algorithm },
    );
  },
};

export const ordinary = openImport(ordinaryImport(ordinaryDesk), ordinaryLooks(amountsHost));
