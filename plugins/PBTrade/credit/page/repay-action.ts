import { type ListAction, leading, systemClock, type TradeRow } from '@ob/trade';

/** Milliseconds. Who presses a button twice means it once. */
const PRESSED_AGAIN = 3000;

/** A button that asks what is to be paid back. It gets the ticked contracts. */
export function repayAction(
  id: 'reFund' | 'reStock',
  caption: string,
  ask: (ticked: readonly TradeRow[]) => Promise<void>,
): ListAction {
  const press = leading((ticked: readonly TradeRow[]) => void ask(ticked), systemClock, PRESSED_AGAIN);
  return {
    ...{ id, caption, action: id, log: [`[InstrStockQry.${id}]`, `[合约-${caption}]`] },
    async run(ticked) {
      press(ticked);
      return [];
    },
  };
}
