import { CacheStore, host } from '@ob/renderer';
import {
  DisposableStore,
  PBDicts as F,
  isFtMarket,
  type ListAction,
  type LiveRecords,
  raceTimeout,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { PopupConfig } from '../../confirm-popups/common/popup-config';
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
import { closeRows, reckonClosing } from '../common/futures-close';
import { futuresInstructions, futuresMatches, futuresOrders } from '../common/futures-lists';
import { contractsLike, openRows, reckonOpening } from '../common/futures-open';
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

const recordsOf = (datas: readonly TradeRow[]): TradeRow[] =>
  datas.flatMap((row): TradeRow[] => {
    const record = tradeCacheStore.getStkhold().get(textOf(row[F.FN_KID]));
    return record ? [record] : [];
  });

interface Deal {
  readonly config: PopupConfig;
  readonly caption: string;
  readonly rows: readonly TradeRow[];
  /** What a row comes to that the user has changed. */
  reckon(row: TradeRow): TradeRow;
}

/** Asks, unless the user wants no question, tries against the risk rules, and sends one instruction a row. */
async function order({ config, caption, rows, reckon }: Deal): Promise<readonly TradeRow[]> {
  const confirmed = (agreed: readonly TradeRow[], remark: string) => {
    const outcomes = sendRows(sending, agreed, (row) => futuresRequest(row, { remark }));
    followOutcomes(caption, agreed.length, outcomes);
    return outcomes;
  };
  const isSilent = config.settingHandler.getVal(config.popupKey)?.noLongerRemind;
  const outcomes = isSilent
    ? await confirmed(rows, '')
    : await openConfirmation({
        ...{ config, title: `${caption}确认`, label: caption, rows, reckon, confirmed },
        ...(canTryRisk(rows.map(({ projectid }) => projectid)) && {
          tryRow: async (row) => (await sending.send(futuresRequest(row, { isTrial: true })))[0],
        }),
      });
  return outcomes ? tellOutcomes(caption, outcomes).map((row) => row['holding'] as TradeRow) : [];
}

const close: ListAction = {
  ...{ id: 'closeFutures', action: 'clean-stk-hold', caption: '平仓', isShown: mayPlace },
  log: ['[FuturesHoldQry.showSaleStkhold]', '[期货持仓-平仓]'],
  key: () => textOf(host.prefs.getPref('pbtradeshortcuts')['clean_stk_hold']),
  async run(datas) {
    const rows = closeRows(tradeCacheStore, recordsOf(datas));
    if (rows.length) {
      return order({ config: Config.pageConf.futureHoldSale, caption: '平仓', rows, reckon: reckonClosing });
    }
    notice('平仓', '未选中可平仓的持仓');
    return [];
  },
};

/** So long prices are waited for, of contracts that nobody has looked at yet. */
const PRICES = 1500;

const open: ListAction = {
  ...{ id: 'openFutures', action: 'add-stk-hold', caption: '加仓', isShown: mayPlace },
  log: ['[FuturesHoldQry.addStkhold]', '[期货持仓-加仓]'],
  async run(datas) {
    const held = recordsOf(datas).filter(isOfFutures);
    if (!held.length) {
      notice('加仓', '未选中任何持仓');
      return [];
    }
    const listed = [...CacheStore.futuresInfo.values()];
    const wanted = held.flatMap((row) =>
      contractsLike(listed, { market: textOf(row[F.FN_MARKET]), stkcode: textOf(row[F.FN_STKCODE]) }),
    );
    const following = new DisposableStore();
    const quoted = [...new Set(wanted)].map(
      (contract) =>
        new Promise<void>((resolve) => {
          following.add(
            quoteWatch.follow(
              contract,
              () => resolve(),
              () => resolve(),
            ),
          );
        }),
    );
    await raceTimeout(Promise.all(quoted), PRICES, undefined, systemClock);
    const { futures } = orderRulesRegistry;
    const rows = openRows(tradeCacheStore, futures, listed, held);
    const reckon = (row: TradeRow) => reckonOpening(tradeCacheStore, futures, row);
    const config = Config.pageConf.futureHoldOpen;
    return order({ config, caption: '加仓', rows, reckon }).finally(() => following.dispose());
  },
};

const holdingList = (id: string, label: string, isCombine: boolean): HoldingList => ({
  ...{ id, label, refresh: () => refreshed('futures', values.refresh()) },
  describe: () => futuresHoldings(holdingsHost(values, valuedSource(values, held), [close, open]), isCombine),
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
