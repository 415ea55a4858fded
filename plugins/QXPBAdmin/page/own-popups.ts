import type { TradeRow } from '@ob/trade';
import type { FormAction } from '../forms/common/definitions';

type Open = (action: FormAction, row: TradeRow | undefined, again: () => Promise<void>) => void;

/** Dialogs that an action of a described page may name (`popup`) instead of having fields. */
export const ownPopups: Readonly<Record<string, () => Promise<Open>>> = {
  AOACalculationResult: async () => (await import('../forms/page/calculation-result')).showCalculation,
  fastOpenAccountPopup: async () => {
    const { openFast } = await import('../products/page/fast-open-account');
    return (_action, _row, again) => openFast(again);
  },
};
