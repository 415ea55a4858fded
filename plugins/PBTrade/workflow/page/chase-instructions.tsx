/*
 * Chases instructions through one confirmation popup. The rules first pick those that can be
 * chased, and each becomes a row whose price follows the choices in a shared `PriceParamStore`.
 * The popup then calls `allows` before it closes and `confirmed` to send. These two share
 * `priceRisk`, so the check has to come before the request.
 */
import { type BusinessType, PBDicts as F, LangUtil, PriceMode, type TradeRow } from '@ob/trade';
import { followOutcomes, notice, tellOutcomes } from '@ob/ui';
import { chaseRow } from '../../confirm-popups/common/additional-order';
import { withColumns } from '../../confirm-popups/common/popup-config';
import type { PopupKey } from '../../confirm-popups/common/popup-keys';
import { PriceParamStore } from '../../confirm-popups/common/price-params';
import { PriceTerms } from '../../confirm-popups/common/price-terms';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { PriceParams } from '../../confirm-popups/page/price-params';
import { rowQuotes } from '../../confirm-popups/page/row-quotes';
import { topInfoOf } from '../../confirm-popups/page/top-info';
import { tradeCacheStore } from '../../data/page/trade-data';
import { managersFault } from '../../intentions/common/managers-price';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { chaseRequest } from '../common/chase';
import { heardOfExchange } from '../common/thrown-out';
import { checkNextPersons } from './divergence';
import { exchangeHost } from './exchange-host';

const { Lang } = LangUtil;

/** Options may interrupt the trade in their contract. */
export interface OptionChase {
  readonly businessType: BusinessType;
  /**
   * `isContinue` false stops the confirmation; `isFusing` doesn't stop it but is sent along with
   * the order.
   */
  checkPrices(rows: readonly TradeRow[]): Promise<{ isContinue: boolean; isFusing: boolean }>;
}

/**
 * What "追单" does with ticked instructions: their open rest is taken back and ordered anew at the price that is chosen.
 * Gives those for which that was done.
 */
export async function chaseWithConfirm(
  datas: readonly TradeRow[],
  entry: PopupKey = 'stockAdditionOrder',
  option?: OptionChase,
): Promise<readonly TradeRow[] | undefined> {
  // Ticked instructions that the rules leave out are dropped silently. Only when none is left does
  // a notice appear, and the result is then undefined instead of a list.
  const { filterData } = orderRulesRegistry.instr.common.calcAdditionalData({ datas });
  if (!filterData.length) return void notice(Lang('InstrStockMessageTitle'), Lang('InstrStockAdditionalOrderNull'));
  const config = Config.pageConf[entry];
  const { settingHandler } = config;
  const rows = filterData.map((instr) => chaseRow(tradeCacheStore, instr));
  const hasCards = rows.some((row) => row[F.FN_SECUID]);
  // The choices saved for this entry are the starting point. `PriceTerms` gets the callback that
  // saves them again under the same key.
  const store = new PriceParamStore(tradeCacheStore, rows, settingHandler.getVal(entry)?.priceParam, entry);
  const quotes = rowQuotes(rows);
  let priceRisk = false;
  const outcomes = await openConfirmation({
    config: withColumns(config, (columns) => columns.filter(({ title }) => title !== F.FN_SECUID || hasCards)),
    ...{ title: Lang('AdditionalOrderTitle'), label: Lang('AdditionalOrder'), rows, topInfo: topInfoOf(rows) },
    terms: new PriceTerms(tradeCacheStore, store, quotes, (choices) =>
      settingHandler.save(entry, 'priceParam', choices),
    ),
    renewed: (instr) => chaseRow(tradeCacheStore, instr),
    header: () => <PriceParams store={store} />,
    faultOf: (row) => managersFault(tradeCacheStore, row),
    async allows(chosen) {
      // what was said of another price says nothing of this one
      priceRisk = false;
      if (!(await checkNextPersons(chosen, 'additional'))) return false;
      // Without options, or at market price, `checkPrices` is skipped and `priceRisk` stays false
      // from the reset above.
      if (!option || store.choices.priceMode === PriceMode.MARKET_PRICE) return true;
      const { isContinue, isFusing } = await option.checkPrices(chosen);
      priceRisk = isFusing;
      return isContinue;
    },
    confirmed(chosen) {
      const request = chaseRequest(chosen, store.sent);
      // Wrapped in a function so that `heardOfExchange` gets the sending itself and not an answer
      // already under way. `priceRisk` is read when it runs, after `allows` has set it.
      const send = () => orderRulesRegistry.stock.additionalOrder(request, option?.businessType, priceRisk);
      const sent = heardOfExchange(exchangeHost, chosen, send, () => '原委托已撤回，可重新追单');
      // The same promise goes to the progress display and back to the popup, so the order isn't
      // sent twice.
      followOutcomes('追单', chosen.length, sent);
      return sent;
    },
  }).finally(() => quotes.dispose());
  // The popup gives undefined when the user declines, which counts here as no outcomes.
  return tellOutcomes('追单', outcomes ?? []);
}
