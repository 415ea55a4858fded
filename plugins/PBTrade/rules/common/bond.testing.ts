import { createBondRules } from './bond-registry';
import { declarationLimits } from './declaration-limits';
import type { BondHost } from './declarations';
import { type TestWorld, testRules } from './rules.testing';

/** The rules of bonds on the last day of 2025, for a user whose instructions others carry out. */
export function testBonds(world: TestWorld, over: Partial<BondHost> = {}) {
  const { host, sent, cache } = testRules(world);
  const bond = createBondRules({
    ...host,
    ...{ isFirst: () => true, today: () => '20251231', isFreeAccountUser: () => false },
    ...{ limits: declarationLimits(undefined), hasMinimumDeals: () => false, matchesOf: () => [] },
    ...{ exchangeRate: () => 0.9, loadExchangeRates: async () => {}, tradingInfo: async () => new Map() },
    ...{ queryBuybackList: async () => [], queryTradePartner: async () => [], ...over },
  });
  return { bond, sent, cache };
}
