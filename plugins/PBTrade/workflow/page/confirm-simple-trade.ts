import { processLog, type TradeRow } from '@ob/trade';
import { Config } from '../../confirm-popups/page/config';
import { openConfirmation } from '../../confirm-popups/page/open-confirmation';

export interface SimpleTradeAction {
  /** Orders of combinations. */
  readonly isCombine?: boolean;
  /** What the button says: 撤单. */
  readonly type: string;
  readonly data: readonly TradeRow[];
  /** What it does beyond these rows. The user has to see that, though he wants no question. */
  readonly tips?: string;
  /** Asked before anything is done: false keeps the question open. */
  allows?(rows: readonly TradeRow[]): Promise<boolean>;
  /** Gets the rows to which the user said yes. */
  onConfirm(rows: readonly TradeRow[]): void;
  /** He said no. */
  onDecline?(): void;
}

/** Guards what the panels of simple trading do with many rows at once. True when the user wants no question. */
export function confirmSimpleTradeAction({
  isCombine,
  type,
  data,
  tips = '',
  allows,
  onConfirm,
  onDecline,
}: SimpleTradeAction): boolean {
  processLog.info(`[简易交易][用户操作] 点击[${isCombine ? '组合委托' : '委托等'}]的[${type}]按钮 `);
  const config = Config.pageConf[isCombine ? 'simpleCombineDoCancel' : 'simpleDoCancel'];
  if (!tips && config.settingHandler.getVal(config.popupKey)?.noLongerRemind) {
    onConfirm(data);
    return true;
  }
  void openConfirmation({
    ...{ config, title: `${type}确认`, rows: data, tips, placed: { label: type } },
    ...(allows && { allows }),
    async confirmed(rows) {
      onConfirm(rows);
      return [];
    },
  }).then((outcomes) => outcomes ?? onDecline?.());
  return false;
}
