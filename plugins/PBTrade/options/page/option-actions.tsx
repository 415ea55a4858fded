/*
 * Turns ticked rows into instructions: closing or exercising options, locking or unlocking the
 * shares below them, and chasing or cancelling what was placed. The actions on holdings first
 * narrow the ticked rows to those that qualify and tell the user if none are left. The rest goes
 * through orderPositions, which fills in the defaults and hands over to the shared confirmation.
 * An empty result means that no holding was dealt with.
 */
import { LangUtil, type ListAction, type TradeRow } from '@ob/trade';
import { ShowMessageBox } from '@ob/ui';
import type { PopupKey } from '../../confirm-popups/common/popup-keys';
import { PriceParamStore } from '../../confirm-popups/common/price-params';
import { PriceTerms } from '../../confirm-popups/common/price-terms';
import { Config } from '../../confirm-popups/page/config';
import { PriceParams } from '../../confirm-popups/page/price-params';
import { rowQuotes } from '../../confirm-popups/page/row-quotes';
import { tradeCacheStore } from '../../data/page/trade-data';
import { chaseWithConfirm } from '../../workflow/page/chase-instructions';
import { cancelAs, chaseInstructions, mayPlace } from '../../workflow/page/list-actions';
import { orderWithConfirm, type RowOrders } from '../../workflow/page/order-with-confirm';
import { closingRows, exerciseRows, lockingRows } from '../common/option-positions';
import { hasOwnPrice, optionRequest } from '../common/option-requests';
import { exerciseRemark, exerciseSending } from './exercise-send';
import { OptionPriceRiskCheck, optionSending, remarkOf } from './option-send';

// What can be done with ticked holdings of options, and of the shares below them.

const { Lang } = LangUtil;

/**
 * What orderPositions works out itself is left out here: entry stands in for config, and send is
 * optional because there is a default.
 */
type Positions = Omit<RowOrders, 'config' | 'requestOf' | 'send'> & {
  readonly entry: PopupKey;
  readonly send?: RowOrders['send'];
  /** The user knows that his prices may interrupt the trade. */
  isInterrupting?(): boolean;
};

/** Gives the holdings that are done with. */
function orderPositions({ entry, isInterrupting = () => false, ...orders }: Positions): Promise<readonly TradeRow[]> {
  // Defaults come first, so an action replaces the sender, remark or label by naming its own, as
  // exercise does with send and remarkOf. Config and requestOf aren't open to that by type.
  return orderWithConfirm({
    ...{ config: Config.pageConf[entry], remarkOf, send: optionSending.send, label: Lang('Save') },
    ...orders,
    // The flag is asked for when a request is built, so it has the value of that moment and not of
    // the call to orderPositions.
    requestOf: (row, wishes) => optionRequest(row, wishes, isInterrupting()),
  });
}

/**
 * Returns the empty list so that a run can end with it in one statement. With 平仓 the user reads
 * 请选择可平仓的持仓.
 */
function tellNone(caption: string): readonly TradeRow[] {
  ShowMessageBox(Lang('Hint'), `请选择可${caption}的持仓`);
  return [];
}

const closePositions: ListAction = {
  ...{ id: 'StockOptionClosePosition', action: 'close-options', caption: '平仓', isShown: mayPlace },
  log: ['[StockOptionClosePosition]', '[期权持仓-平仓]'],
  async run(datas) {
    const rows = closingRows(datas);
    if (!rows.length) return tellNone('平仓');
    const entry = 'stockOptionCloseHold';
    const { settingHandler } = Config.pageConf[entry];
    // The price choices start from what was saved under this entry; the optional access covers a
    // user who has saved nothing yet.
    const store = new PriceParamStore(tradeCacheStore, rows, settingHandler.getVal(entry)?.priceParam, entry);
    // Held for as long as the popup is open. The finally below disposes of them whether the order
    // succeeds, fails or is given up.
    const quotes = rowQuotes(rows);
    const save = (choices: TradeRow) => settingHandler.save(entry, 'priceParam', choices);
    // Belongs to this one run: allows writes it, isInterrupting reads it, and the next run starts
    // at false again.
    let isInterrupting = false;
    return orderPositions({
      ...{ entry, rows, title: '期权持仓平仓', caption: '平仓' },
      terms: new PriceTerms(tradeCacheStore, store, quotes, save),
      header: () => <PriceParams store={store} />,
      async allows(agreed) {
        // Only rows with a price of their own are checked. The flag is written before the answer
        // is returned, so requests built after an agreement carry it.
        const { isContinue, isFusing } = await OptionPriceRiskCheck(agreed.filter(hasOwnPrice));
        isInterrupting = isFusing;
        return isContinue;
      },
      // A function, because the value itself would still be false at this point.
      isInterrupting: () => isInterrupting,
    }).finally(() => quotes.dispose());
  },
};

const exercise: ListAction = {
  ...{ id: 'StockOptionExercise', action: 'exercise-options', caption: '行权', isShown: mayPlace },
  log: ['[StockOptionExercise]', '[期权持仓-行权]'],
  async run(datas) {
    const rows = exerciseRows(datas, (market, stkcode) => tradeCacheStore.getStockOption(market, stkcode));
    if (!rows.length) return tellNone('行权');
    // The remark is put on copies, which leaves the given rows untouched.
    const told = rows.map((row) => ({ ...row, remark: exerciseRemark(row) }));
    return orderPositions({
      ...{ entry: 'stockOptionBatchExecute', rows: told, title: '行权确认', caption: '行权' },
      ...{ send: exerciseSending.send, remarkOf: exerciseRemark },
    });
  },
};

/**
 * One factory for both directions: true gives StockOptionLock with lock-shares, false gives
 * StockOptionUnlock with unlock-shares.
 */
const locking = (isLock: boolean): ListAction => {
  const caption = isLock ? '锁仓' : '解锁';
  return {
    ...{ id: `StockOption${isLock ? 'Lock' : 'Unlock'}`, action: isLock ? 'lock-shares' : 'unlock-shares', caption },
    ...{ isShown: mayPlace, log: ['[StockOptionLockUnlock]', `[标的持仓-${caption}]`] as const },
    async run(datas) {
      const { rows, hasOthers } = lockingRows(datas, isLock);
      const tips = hasOthers ? `深圳期权不支持手工${caption}功能` : '';
      if (!rows.length) {
        // With nothing left, the user is told about the Shenzhen options if there were any among
        // the ticked rows, and otherwise to choose other holdings.
        if (!tips) return tellNone(caption);
        ShowMessageBox(Lang('Hint'), tips);
        return [];
      }
      // Written as a negation so that a missing quantity or NaN is caught along with 0. One such
      // row stops the whole selection.
      if (rows.some(({ qty }) => !(qty > 0))) {
        ShowMessageBox(Lang('Hint'), `选中持仓明细可${caption}数量为0`);
        return [];
      }
      const entry = isLock ? 'stockOptionLockHold' : 'stockOptionUnLockHold';
      return orderPositions({
        entry,
        rows,
        title: `${caption}确认`,
        caption,
        tips,
        remarkOf: lockRemark,
        isUntried: true,
      });
    },
  };
};

/** What is typed beyond what there is: the firm would refuse it. */
function lockRemark(row: TradeRow): string {
  // With 300 available, a quantity of 400 gives 数量超过可用数量300 and one of 300 gives no remark. A row
  // without either amount counts as 0, so any positive quantity is remarked on.
  const most = Number(row['enable_lock_amount'] ?? row['enable_unlock_amount'] ?? 0);
  return Number(row['qty']) > most ? `数量超过可用数量${most}` : '';
}

export const optionHoldingActions: readonly ListAction[] = [closePositions, exercise];
export const underlyingActions: readonly ListAction[] = [locking(true), locking(false)];

/** For those who place instructions: the same as everywhere, with the words of options. Only securities are made up (补单). */
export const optionInstructionActions: readonly ListAction[] = [
  cancelAs('stockOptionCancelOrder'),
  {
    ...chaseInstructions,
    // Replaces the run that came with the spread, so that chased prices pass the same interruption
    // check as closing does.
    run: (datas) =>
      chaseWithConfirm(datas, 'stockOptionAdditionOrder', {
        businessType: 'stockoption_trade',
        checkPrices: OptionPriceRiskCheck,
      }),
  },
];
