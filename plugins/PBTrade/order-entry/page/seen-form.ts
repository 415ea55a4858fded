import { focusToEnd, useActions } from '@ob/renderer';
import { ActionTypes, AppConstants } from '@ob/trade';
import { type RefObject, useEffect } from 'react';
import type { AnyPricedOrder } from '../common/order-price';
import { STOCK_FIELD, useCodeField } from './code-field';

/**
 * A form follows quotes and hears keys for as long as it is seen. `root`: the place that it stands in. Of several that are
 * seen none hears what is meant for one: the page says which it is.
 */
export function useSeenForm(
  order: Pick<AnyPricedOrder, 'watch' | 'recheck'> & { readonly form: Pick<AnyPricedOrder['form'], 'submit'> },
  root: RefObject<HTMLElement | null>,
  isShown: boolean,
  isAlone = true,
): void {
  useEffect(() => {
    if (!isShown) return;
    const watching = order.watch();
    return () => watching.dispose();
  }, [order, isShown]);
  useCodeField(() => root.current?.querySelector<HTMLInputElement>(STOCK_FIELD), isShown && isAlone);
  useActions(({ type }) => {
    if (type === AppConstants.Events.SetPBTradeCheckAssetHold) order.recheck();
    if (!isShown || !isAlone || !root.current?.checkVisibility()) return;
    if (type === ActionTypes.INSTR_DO_ORDER) void order.form.submit();
    if (type === ActionTypes.INSTR_STOCK_CODE_INPUT_FOCUS) focusToEnd(root.current.querySelector(STOCK_FIELD));
  });
}
