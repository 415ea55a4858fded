// What a strategy that buys at the upper limit says of itself in `strategy_desc`, in codes that the firm reads, too.

/** What it waits for: a rise in per cent, the limit, or the limit with few enough orders that wait there. */
export const limitUpConditions = { lastPrice: '1', limitUp: '2', limitUpQueue: '3' } as const;
/** What it spends: so much money, or so much of what the account has. */
export const limitUpAmounts = { money: '1', ratio: '2' } as const;
/** What of the orders that wait at the limit is looked at: yuan, or ten thousand lots. */
export const limitUpQueues = { amount: '1', quantity: '2' } as const;
/** Shares in ten thousand lots. */
export const QUEUE_UNIT = 1_000_000;
