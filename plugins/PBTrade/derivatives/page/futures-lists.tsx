import { host } from '@ob/renderer';
import {
  PBDicts as F,
  isFtMarket,
  type ListAction,
  type LiveRecords,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { sendRows } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { canTryRisk } from '../../confirm-popups/page/risk-setting';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import { futuresHoldings } from '../../query-panels/common/holdings/futures-holdings';
import { HoldingValues, valuedSource } from '../../query-panels/common/holdings/holding-values';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import {
  type HoldingList,
  holdings,
  holdingsHost,
  refreshed,
  valueSources,
} from '../../query-panels/page/holding-lists';
import { notice } from '../../query-panels/page/holding-popups';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { cancelInstructions, chaseInstructions, mayPlace, orderActions } from '../../query-panels/page/list-actions';
import { listHost, matchesHost } from '../../query-panels/page/list-host';
import { drawnInstructions, instructions, matches, messageTab, orders } from '../../query-panels/page/query-tabs';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { followOutcomes, tellOutcomes } from '../../workflow/page/tell-outcomes';
import { ContractPrices } from '../common/contract-prices';
import { closeRemark, closeRows } from '../common/futures-close';
import { futuresInstructions, futuresMatches, futuresOrders } from '../common/futures-lists';
import { futuresRequest } from '../common/futures-orders';

// The lists below the futures form: what was ordered today, and what is held, with what it is worth now.

const isOfFutures = (row: TradeRow) => isFtMarket(textOf(row[F.FN_MARKET]));
const held: LiveRecords = {
  ...holdings,
  *all() {
    for (const row of holdings.all()) if (isOfFutures(row)) yield row;
  },
  onChange: (listener) =>
    holdings.onChange((changed) => {
      const own = [...changed].filter(isOfFutures);
      if (own.length) listener(own);
    }),
};
const prices = new ContractPrices((contract, onQuote, onFault) => quoteWatch.follow(contract, onQuote, onFault));
const values = new HoldingValues({ ...valueSources, records: held, onQuote: prices.onQuote, look: prices.look });

const sending = {
  clock: systemClock,
  send: (request: Parameters<typeof orderRulesRegistry.futures.instrOrderMulti>[0]) =>
    orderRulesRegistry.futures.instrOrderMulti(request),
};

const CAPTION = '平仓';

/** Asks, tries against the risk rules, and sends one instruction a row. */
async function closeHoldings(datas: readonly TradeRow[]): Promise<readonly TradeRow[]> {
  const records = datas.flatMap((row): TradeRow[] => {
    const record = tradeCacheStore.getStkhold().get(textOf(row[F.FN_KID]));
    return record ? [record] : [];
  });
  const rows = closeRows(tradeCacheStore, records);
  if (!rows.length) {
    notice(CAPTION, '未选中可平仓的持仓');
    return [];
  }
  const outcomes = await openConfirmation({
    ...{ config: Config.pageConf.futureHoldSale, title: '平仓确认', label: CAPTION, rows, remarkOf: closeRemark },
    ...(canTryRisk(rows.map(({ projectid }) => projectid)) && {
      tryRow: async (row) => (await sending.send(futuresRequest(row, { isTrial: true })))[0],
    }),
    confirmed(agreed, remark) {
      const outcomes = sendRows(sending, agreed, (row) => futuresRequest(row, { remark }));
      followOutcomes(CAPTION, agreed.length, outcomes);
      return outcomes;
    },
  });
  return outcomes ? tellOutcomes(CAPTION, outcomes).map((row) => row['holding'] as TradeRow) : [];
}

const close: ListAction = {
  ...{ id: 'closeFutures', action: 'clean-stk-hold', caption: CAPTION, isShown: mayPlace, run: closeHoldings },
  log: ['[FuturesHoldQry.showSaleStkhold]', '[期货持仓-平仓]'],
  key: () => textOf(host.prefs.getPref('pbtradeshortcuts')['clean_stk_hold']),
};

const holdingList = (id: string, label: string, isCombine: boolean): HoldingList => ({
  ...{ id, label, refresh: () => refreshed('futures', values.refresh()) },
  describe: () => futuresHoldings(holdingsHost(values, valuedSource(values, held), [close]), isCombine),
});

export const futuresHoldingLists = [
  holdingList('FuturesHoldQry', '总仓', false),
  holdingList('FuturesHoldQryCombine', '组合仓', true),
];

const tabs: readonly DayTab[] = [
  {
    ...{ id: 'FuturesInstrQry', label: '今日指令', isSource: true },
    describe: () =>
      drawnInstructions(futuresInstructions(listHost(instructions, [cancelInstructions, chaseInstructions]))),
  },
  { id: 'FuturesOrderQry', label: '委托', describe: () => futuresOrders(listHost(orders, orderActions)) },
  { id: 'FuturesMatchQry', label: '成交', describe: () => futuresMatches(matchesHost(matches)) },
  {
    ...{ id: 'FuturesHoldings', label: '持仓' },
    content: (toolbar, user) => <HoldingTabs key={String(user)} {...{ toolbar, user }} lists={futuresHoldingLists} />,
  },
  messageTab('FuturesMsgQry'),
];

export const FuturesLists = ({ isShown }: { isShown?: boolean }) => <DayTabs {...{ tabs, isShown }} />;
