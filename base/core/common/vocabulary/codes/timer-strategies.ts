// Strategies that order at a time of the day: what terminals ask for them, and how they stand. Terminal and firm have to
// mean the same by each number.

/** What is done to a strategy. */
export const TimerStrategyCmd = { start: 1, stop: 2 } as const;

/** What is done to what a strategy wants ordered. */
export const TimerOrderCmd = { order: 1 } as const;

export const TimerStrategyType = { reverseRepo: 1 } as const;

/** What is asked about: the strategies, or what they want ordered today. */
export const TimerQueryType = { strategies: 0, ordersOfToday: 1 } as const;

export const TimerStrategyState = { stopped: '0', running: '1' } as const;

/** How it stands with an order that a strategy wanted. */
export const TimerOrderState = { unconfirmed: '1', ordered: '2', failed: '5' } as const;

/** How much a strategy orders for: so much, or a part of the money that there is. */
export const TimerAmountType = { money: '0', ratio: '1' } as const;
