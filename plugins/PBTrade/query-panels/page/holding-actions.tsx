/*
 * Defines what users can do with the holdings they have ticked: sell, bring to target, pledge,
 * close, or export as a basket. The ordering actions turn rows into order rows, show a
 * confirmation through `orderWithConfirm` and send one request for each row that is left.
 * `orderHoldings` serves both selling and making up, with `deals` supplying what differs between
 * them. Actions return the rows they dealt with, and an empty list where nothing was done. The
 * arrays at the end decide which list offers which action.
 */
import { api, CacheStore, host } from '@ob/renderer';
import {
  ANSWER_LIMIT,
  calcExportBasketData,
  exportBasket,
  PBDicts as F,
  HoldingOperationType,
  isGroupRow,
  isHKMarket,
  LangUtil,
  type LbmAnswer,
  type ListAction,
  numberOf,
  opTypeConst,
  processLog,
  standardBonds,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { notice, openInForm, schemeActionsOf } from '@ob/ui';
import { pledgeEditing } from '../../confirm-popups/common/bond-pledge';
import { PriceParamStore } from '../../confirm-popups/common/price-params';
import { PriceTerms } from '../../confirm-popups/common/price-terms';
import { Config } from '../../confirm-popups/page/config';
import { PriceParams } from '../../confirm-popups/page/price-params';
import { rowQuotes } from '../../confirm-popups/page/row-quotes';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { shortcutOf } from '../../data/page/user';
import { holdingFault } from '../../rules/common/order-rows';
import { pledgeRequest, pledgeRows } from '../../rules/common/pledge-orders';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { closeShortPositions } from '../../workflow/page/issue-orders';
import { mayPlace } from '../../workflow/page/list-actions';
import { orderWithConfirm } from '../../workflow/page/order-with-confirm';
import {
  type HoldingDeal,
  type HoldingOrderRow,
  holdingOrderRequest,
  holdingOrderRows,
  orderedQty,
  quantityRemark,
} from '../common/holdings/holding-orders';
import { ReduceHoldRatioStore, ReduceTerms } from '../common/holdings/reduce-ratio';
import { askForBasket } from './holding-popups';
import { ReduceHoldRatioSelect } from './reduce-ratio';

// What can be done with ticked holdings.

const { Lang } = LangUtil;
const { CLEAN, MAKE_TARGET } = HoldingOperationType;
const cache = tradeCacheStore;

/** 0 while there is none. */
const lastOf = (row: TradeRow) => numberOf(row[F.FN_LASTPRICE]) || 0;

/** The records behind the rows, at their last price. */
function recordsOf(datas: readonly TradeRow[]): TradeRow[] {
  // Rows whose record has left the cache are dropped, so the result can be shorter than what was
  // ticked. Each record is copied before the price is put in, which leaves the cached one as it
  // was.
  return datas.flatMap((row) => {
    const record = cache.getStkhold().get(textOf(row[F.FN_KID]));
    return record ? [{ ...record, [F.FN_LASTPRICE]: lastOf(row) }] : [];
  });
}

/**
 * Texts and settings by deal. `none` holds the title and the message for when no ticked holding
 * can be ordered; `entry` names the confirmation whose saved choices are used.
 */
const deals = {
  [CLEAN]: {
    ...{ entry: Config.pageConf.stockHoldSale, caption: '减仓', title: '减仓确认' },
    none: ['减仓', '未选中任何持仓明细'],
  },
  [MAKE_TARGET]: {
    ...{ entry: Config.pageConf.stockHoldToTarget, caption: Lang('FtCatchUpStkhold'), title: Lang('FtCatchUpStkhold') },
    none: [
      Lang('Hint'),
      '未选中可补仓持仓。不可补仓持仓篮子为公仓、持仓证券明细【持仓数量】=【目标数量】、补仓数量为零股或者持仓篮子下有正在进行中的指令。',
    ],
  },
} as const;

/** Sold as far as they can be, or brought to what their scheme wants. */
async function orderHoldings(datas: readonly TradeRow[], deal: HoldingDeal): Promise<readonly TradeRow[]> {
  const { entry: config, caption, title, none } = deals[deal];
  const ticked = recordsOf(datas);
  const rows = holdingOrderRows(cache, ticked, deal);
  if (!rows.length) {
    // Only making up looks for a particular fault. For a sale this is `false`, and the general
    // message is shown, as it is when no fault is found.
    const fault = deal === MAKE_TARGET && holdingFault(cache, opTypeConst.Transfer, ticked);
    notice(none[0], fault || none[1]);
    return [];
  }
  // Counted against the records found, not the ticked rows: 10 records of which 7 can be ordered
  // make a tip about 3.
  const left = ticked.length - rows.length;
  const { popupKey, settingHandler } = config;
  // Begins with the price choices that were saved under this popup's key. The callback given to
  // `PriceTerms` writes them back to the same place, so the next confirmation opens with them.
  const store = new PriceParamStore(cache, rows, settingHandler.getVal(popupKey)?.priceParam, popupKey);
  // Opened for these rows only, and given up in the `finally` below however the confirmation ends.
  // Without that the quotes would outlive the popup.
  const quotes = rowQuotes(rows);
  const prices = new PriceTerms(cache, store, quotes, (choices) =>
    settingHandler.save(popupKey, 'priceParam', choices),
  );
  // Only a sale can be cut down to a share of the holding. Its terms then wrap the price terms,
  // and its selector joins the header; making up uses the price terms alone.
  const ratio = deal === CLEAN ? new ReduceHoldRatioStore() : undefined;
  return orderWithConfirm({
    ...{ config, title, caption, rows, remarkOf: (row) => quantityRemark(cache, row) },
    isToTarget: deal === MAKE_TARGET,
    tips: left ? `另有${left}条所选持仓不可${caption}，未列入` : '',
    terms: ratio ? new ReduceTerms(cache, ratio, prices) : prices,
    header: (confirmation) => (
      <div className="reduce-header">
        {ratio && <ReduceHoldRatioSelect {...{ store: ratio, confirmation }} />}
        <PriceParams store={store} />
      </div>
    ),
    // The quantity is worked out anew when the request is made, and a row that comes to 0 gives no
    // request.
    requestOf: (row, wishes) =>
      orderedQty(cache, row) > 0 ? holdingOrderRequest(cache, row as HoldingOrderRow, deal, wishes) : undefined,
    send: (request) => orderRulesRegistry.stock.instrOrderMulti(request),
  }).finally(() => quotes.dispose());
}

const reduce: ListAction = {
  ...{ id: 'cleanStkHold', action: 'clean-stk-hold', caption: '减仓', isShown: mayPlace },
  log: ['[InstrHoldQry.showSaleStkhold]', '[持仓-清仓]'],
  // A function, so the shortcut is looked up when it is needed and not when this module loads.
  key: () => shortcutOf('clean_stk_hold'),
  run: (datas) => orderHoldings(datas, CLEAN),
};

const makeUp: ListAction = {
  ...{ id: 'makeUpToTargetqty', action: 'make-up-to-target', caption: 'FtCatchUpStkhold', isShown: mayPlace },
  log: ['[InstrHoldQry.makeUpToTargetqty]', '[持仓-补单]'],
  key: () => shortcutOf('make_up_to_targetqty'),
  // The same path as a sale; the deal decides which holdings qualify, the texts, and that orders
  // go towards a target.
  run: (datas) => orderHoldings(datas, MAKE_TARGET),
};

/** Bonds are pledged to borrow money on them. */
const pledge: ListAction = {
  ...{ id: 'bondPledge', action: 'bond-pledge', caption: '批量入库' },
  log: ['[InstrHoldQry.bondPledgeHandler]', '[持仓-批量入库]'],
  async run(datas) {
    const rules = orderRulesRegistry.bond.pledge;
    // Works on cached records, and waits because `pledgeRows` answers later. What the rules leave
    // out doesn't get into the confirmation.
    const rows = await pledgeRows(cache, rules, recordsOf(datas));
    if (!rows.length) {
      notice('批量入库', '未选中可入库的债券持仓');
      return [];
    }
    return orderWithConfirm({
      ...{ config: Config.pageConf.pledgeDoOrder, title: '批量入库', caption: '批量入库', rows },
      ...pledgeEditing(rules, (projectid) => cache.asset(projectid)),
      requestOf: pledgeRequest,
      // Pledges go out by the common instruction service, where sales and making up use the one
      // for stocks.
      send: (request) => orderRulesRegistry.instr.common.instrOrderMulti(request),
    });
  },
};

const toBasket: ListAction = {
  ...{ id: 'addIndexInfo', action: 'export-to-basket', caption: 'Export' },
  log: ['[InstrHoldQry.addIndexInfo]', '[持仓-导成篮子]'],
  key: () => shortcutOf('export_to_basket_template'),
  async run(datas) {
    // Uses the rows as listed and not the cached records. The market value is the row's
    // `FN_STKMKTVALUE_S`, or the short one where that is missing, and 0 where neither is a number.
    const valued = datas.map((row) => ({
      ...row,
      [F.FN_STKMKTVALUE]: numberOf(row[F.FN_STKMKTVALUE_S] ?? row[F.FN_EX_SHORT_STKMKTVALUE]) || 0,
      [F.FN_LASTPRICE]: lastOf(row),
    }));
    // Hong Kong stocks and standard bonds are taken out before the check for emptiness, so ticking
    // nothing else ends in the notice, and the popup is told the number of rows that really go
    // into the basket.
    const rows = calcExportBasketData(valued).filter(
      (row) => !isHKMarket(textOf(row[F.FN_MARKET])) && !standardBonds.has(textOf(row[F.FN_STKCODE])),
    );
    if (!rows.length) {
      notice(Lang('Export'), '未选中任何持仓明细');
      return [];
    }
    const wish = await askForBasket(rows.length);
    // No wish means that the popup gave nothing to go on, and nothing is exported.
    if (!wish) return [];
    // Success becomes `true`. A failure is logged and becomes `undefined`, so the action ends with
    // an empty list and doesn't throw.
    const outcome = await exportBasket(
      { ...wish, datas: rows },
      {
        call: (funcid, params) => api.callLBMAsync(funcid, params, { timeout: ANSWER_LIMIT }) as never,
        sendMsgToNotice: (request, answer) => tradeRequestService.sendMsgToNotice(request, answer as LbmAnswer),
        stock: (market, stkcode) => CacheStore.getStockAsync(market, stkcode),
      },
    ).then(
      () => true,
      (error) => void processLog.warn('[exportBasket]', error),
    );
    return outcome ? datas : [];
  },
};

/**
 * Renaming and removing schemes is shared code; it gets this window's accounts, instructions and
 * request service as functions, so it reads the cache as it is when the action runs.
 */
const { rename, remove } = schemeActionsOf({
  account: (projectid) => cache.asset(projectid) as TradeRow | undefined,
  instructions: async () => cache.getInstr().values(),
  manage: (action, schemeInfo) => orderRulesRegistry.futures.managerSchemeInfo({ action, schemeInfo }),
  isShown: mayPlace,
});

const close: ListAction = {
  ...{ id: 'closePositions', action: 'close-positions', caption: '平仓', isShown: mayPlace },
  log: ['[InstrHoldQry.closePositions]', '[持仓-空头仓平仓]'],
  // The last price of each row goes along as the instruction price, and is 0 where there is none.
  run: (datas) => closeShortPositions(datas.map((row) => ({ ...row, [F.FN_INSTRPRICE]: lastOf(row) }))),
};

/**
 * The lists share the same action objects, so a change to one action shows wherever it is offered.
 */
export const holdingActions: readonly ListAction[] = [toBasket, reduce, pledge];
export const schemeActions: readonly ListAction[] = [toBasket, reduce, pledge, makeUp, rename, remove];
export const shortActions: readonly ListAction[] = [toBasket, close];

/** A double click: the order form gets the sale of what can be sold. */
export const takeIntoForm = openInForm((row) => {
  // A group row isn't a single holding that a form could take. The preference is read at each
  // double click, so switching it works at once.
  if (isGroupRow(row) || !host.prefs.getPref('holdConfig')['isAutoBroughtInSale']) return;
  const { [F.FN_PROJECTID]: projectid, [F.FN_STKCODE]: stkcode, [F.FN_MARKET]: market } = row;
  const about = `projectid:${projectid} stkcode:${stkcode} market:${market}`;
  processLog.info('[持仓双击]', '[事件派发]', '[持仓到交易下单组件]', about);
  // The row is only announced here; whatever listens for this event on the cache does the filling.
  cache.emit(storeEvent.HoldingsDblClick, row);
});
