import { focusToEnd, useActions } from '@ob/renderer';
import { ActionTypes, AppConstants } from '@ob/trade';
import { type RefObject, useEffect } from 'react';
import type { AnyPricedOrder } from '../common/order-price';
import { STOCK_FIELD, useCodeField } from './code-field';

/** A form follows quotes and hears keys for as long as it is seen. `root`: the place that it stands in. */
export function useSeenForm(
  order: Pick<AnyPricedOrder, 'watch' | 'recheck'> & { readonly form: Pick<AnyPricedOrder['form'], 'submit'> },
  root: RefObject<HTMLElement | null>,
  isShown: boolean,
): void {
  useEffect(() => {
    if (!isShown) return;
    const watching = order.watch();
    return () => watching.dispose();
  }, [order, isShown]);
  useCodeField(() => root.current?.querySelector<HTMLInputElement>(STOCK_FIELD), isShown);
  useActions(({ type }) => {
    if (type === AppConstants.Events.SetPBTradeCheckAssetHold) order.recheck();
    if (!isShown || !root.current?.checkVisibility()) return;
    if (type === ActionTypes.INSTR_DO_ORDER) void order.form.submit();
    if (type === ActionTypes.INSTR_STOCK_CODE_INPUT_FOCUS) focusToEnd(root.current.querySelector(STOCK_FIELD));
  });
}
