/*
 * Builds the rules for bonds from one host and returns them as a single record. The order rules
 * come first because the pledge rules need them, and the repo rules in turn need the pledge rules.
 * Both are handed on as shared instances, so the order of the first two lines matters.
 */
import { summarizeValidation, type TradeRow } from '@ob/trade';
import { BondPledgeRules } from './bond-pledge';
import { BondPutOptionRules } from './bond-put-option';
import { BondRepoRules } from './bond-repo';
import { pledgedBondChecks, shanghaiRepo } from './bond-sh-repurchase';
import { bondLending } from './bond-sz-lending';
import { shenzhenRepo } from './bond-sz-repurchase';
import { BondTradeRules } from './bond-trade';
import { type BondHost, Declaration, declarationRules } from './declarations';
import { beijingPlatform, FixedIncomeRules, shanghaiPlatform, shenzhenPlatform } from './fixed-income';
import { NegotiatedTradeRules } from './negotiated-trades';
import { OrderRulesBase } from './order-rules-base';

/** The rules of everything that is done with bonds. */
export function createBondRules(host: BondHost) {
  const orders = new OrderRulesBase(host);
  // The same object is returned as pledge and given to the repo rules, whose load also loads it.
  // With a second instance, what can be borrowed would be reckoned apart from what the pledge
  // forms show.
  const pledge = new BondPledgeRules(host, orders);
  return {
    trade: new BondTradeRules(host),
    pledge,
    repo: new BondRepoRules(host, pledge),
    putOption: new BondPutOptionRules(host, orders),
    blockTrade: new NegotiatedTradeRules(host, orders),
    /** In Shanghai, Shenzhen and Beijing. */
    fixedIncome: new FixedIncomeRules(host, orders, shanghaiPlatform),
    szFixedIncome: new FixedIncomeRules(host, orders, shenzhenPlatform),
    bjFixedIncome: new FixedIncomeRules(host, orders, beijingPlatform),
    SHRepurchase: {
      ...declarationRules(host, orders, shanghaiRepo),
      /** One that is added to a list of several. */
      pledgedBond: (input: TradeRow) => summarizeValidation(pledgedBondChecks(new Declaration(host, input))),
    },
    SZRepurchaseNew: declarationRules(host, orders, shenzhenRepo),
    SZBondLending: declarationRules(host, orders, bondLending),
  };
}
