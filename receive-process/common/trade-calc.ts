// The arithmetic of the service for other programs. It is the terminal's own, so that both come to the same quantities and
// amounts; a figure that the service reports is worked out by these.

export { calcBuyAvlQtyFt } from '../../base/core/common/trade/futures';
export { calcInstrHedgeStatus } from '../../base/core/common/trade/instr-status';
export { operateListsOf } from '../../base/core/common/trade/operate-lists';
export { getAvailableQuantity } from '../../base/core/common/trade/order-quantity';
export * from '../../base/core/common/trade/quantities';
export * from '../../base/core/common/trade/security-kinds';
export { calcProgressBarValue } from '../../base/lists/common/progress';
