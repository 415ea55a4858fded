// The records that the trade works with, under one roof.
export { Fund, type FuturesPositionLimit as FuturesMargin, type Stock } from '@ob/trade';
export { Asset } from './account';
export type { Futures } from './futures';
export { interfaceIdObj, systemIdObj } from './service-ids';
