import type { OrderPageParts } from '../../order-entry/page/order-page';

/**
 * What stands above the lists on tabs of the bond page that have no order form of the usual kind. Whoever builds such a
 * business adds its line here, and its tab is offered.
 */
export const bondPanels: NonNullable<OrderPageParts['panels']> = {};
