import { summarizeValidation, type TradeRow } from '@ob/trade';
import { pledgedBondChecks, shanghaiRepo } from './bond-sh-repurchase';
import { bondLending } from './bond-sz-lending';
import { shenzhenRepo } from './bond-sz-repurchase';
import { type BondHost, Declaration, declarationRules } from './declarations';
import { OrderRulesBase } from './order-rules-base';

/** The rules of everything that is done with bonds. */
export function createBondRules(host: BondHost) {
  const orders = new OrderRulesBase(host);
  return {
    SHRepurchase: {
      ...declarationRules(host, orders, shanghaiRepo),
      /** One that is added to a list of several. */
      pledgedBond: (input: TradeRow) => summarizeValidation(pledgedBondChecks(new Declaration(host, input))),
    },
    SZRepurchaseNew: declarationRules(host, orders, shenzhenRepo),
    SZBondLending: declarationRules(host, orders, bondLending),
  };
}
