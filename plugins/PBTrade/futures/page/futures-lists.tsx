import { CacheStore } from '@ob/renderer';
import {
  PBDicts as F,
  HoldingValues,
  isFtMarket,
  type ListAction,
  type LiveRecords,
  systemClock,
  type TradeRow,
  textOf,
  valuedSource,
} from '@ob/trade';
import { notice, toast } from '@ob/ui';
import { Config } from '../../confirm-popups/page/config';
import { rowQuotes } from '../../confirm-popups/page/row-quotes';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import { shortcutOf } from '../../data/page/user';
import { listHost, matchesHost } from '../../lists/page/list-host';
import { futuresHoldings } from '../../query-panels/common/holdings/futures-holdings';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import {
  type HoldingList,
  holdings,
  holdingsHost,
  refreshed,
  valueSources,
} from '../../query-panels/page/holding-lists';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { drawnInstructions, instructions, matches, messageTab, orders } from '../../query-panels/page/query-tabs';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { cancelAs, chaseInstructions, mayPlace, orderActions } from '../../workflow/page/list-actions';
import { orderWithConfirm } from '../../workflow/page/order-with-confirm';
import { ContractPrices } from '../common/contract-prices';
import { closeRows, reckonClosing } from '../common/futures-close';
import { futuresInstructions, futuresMatches, futuresOrders } from '../common/futures-lists';
import { contractsLike, openRows, reckonOpening } from '../common/futures-open';
import { HoldingOrders } from '../common/holding-orders';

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

const recordsOf = (datas: readonly TradeRow[]): TradeRow[] =>
  datas.flatMap((row): TradeRow[] => {
    const record = tradeCacheStore.getStkhold().get(textOf(row[F.FN_KID]));
    return record ? [record] : [];
  });

const { futures } = orderRulesRegistry;
const { order } = new HoldingOrders({
  clock: systemClock,
  quotesOf: rowQuotes,
  order: (orders) => orderWithConfirm({ ...orders, send: (request) => futures.instrOrderMulti(request) }),
  hint: (content) => void toast({ type: 'info', content }),
  notice,
});

const close: ListAction = {
  ...{ id: 'closeFutures', action: 'clean-stk-hold', caption: '平仓', isShown: mayPlace },
  log: ['[FuturesHoldQry.showSaleStkhold]', '[期货持仓-平仓]'],
  key: () => shortcutOf('clean_stk_hold'),
  run(datas) {
    const held = recordsOf(datas).filter(isOfFutures);
    return order({
      ...{ config: Config.pageConf.futureHoldSale, caption: '平仓', none: '未选中可平仓的持仓' },
      ...{ held, contracts: held, rows: () => closeRows(tradeCacheStore, held), reckon: reckonClosing },
    });
  },
};

const open: ListAction = {
  ...{ id: 'openFutures', action: 'add-stk-hold', caption: '加仓', isShown: mayPlace },
  log: ['[FuturesHoldQry.addStkhold]', '[期货持仓-加仓]'],
  run(datas) {
    const held = recordsOf(datas).filter(isOfFutures);
    const listed = [...CacheStore.futuresInfo.values()];
    const contracts = held.flatMap((row) =>
      contractsLike(listed, { market: textOf(row[F.FN_MARKET]), stkcode: textOf(row[F.FN_STKCODE]) }),
    );
    return order({
      ...{ config: Config.pageConf.futureHoldOpen, caption: '加仓', none: '未选中可加仓的持仓', held },
      contracts: contracts.map(({ market, stkcode }) => ({ market, stkcode })),
      rows: () => openRows(tradeCacheStore, futures, listed, held),
      reckon: (row) => reckonOpening(tradeCacheStore, futures, row),
    });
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
      drawnInstructions(
        futuresInstructions(listHost(instructions, [cancelAs('stockCancelFutures'), chaseInstructions])),
      ),
  },
  { id: 'FuturesOrderQry', label: '委托', describe: () => futuresOrders(listHost(orders, orderActions)) },
  { id: 'FuturesMatchQry', label: '成交', describe: () => futuresMatches(matchesHost(matches)) },
  {
    ...{ id: 'FuturesHoldings', label: '持仓' },
    content: (toolbar) => <HoldingTabs toolbar={toolbar} lists={futuresHoldingLists} />,
  },
  messageTab('FuturesMsgQry'),
];

export const FuturesLists = ({ isShown }: { isShown?: boolean }) => <DayTabs {...{ tabs, isShown }} />;
