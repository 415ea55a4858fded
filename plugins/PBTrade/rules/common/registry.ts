import { EntrustPropRules } from './entrust-prop';
import { FundManageRules } from './fund-manage';
import { MultiFundRedemptionRules, MultiFundRules, multiFundTrade } from './fund-multi';
import { FundRedemptionRules, fundRedemption } from './fund-redemption';
import { FundRules, fundTrade } from './fund-trade';
import { FuturesRules } from './futures-rules';
import { commonStock } from './instr-common';
import { CreditRules } from './instr-crdt';
import { hongKongStock } from './instr-hk';
import { ImportRules } from './instr-import';
import { placement } from './instr-place';
import { InstrRules } from './instr-rules';
import { starStock } from './instr-stib';
import { IpoRules } from './ipo';
import { BasketRules } from './minstr-rules';
import { NegotiatedTradeRules } from './negotiated-trades';
import { OrderRulesBase, type RulesHost } from './order-rules-base';
import { StockOptionRules } from './stock-option';
import { StockOptionExecuteRules } from './stock-option-execute';
import { UniversalRules } from './universal';

export type OrderRulesRegistry = ReturnType<typeof createOrderRules>;

/** The rules of every business, by the names under which screens ask for them. One of each, for as long as the page lives. */
export function createOrderRules(host: RulesHost) {
  return {
    /** Holdings, and instructions that are there. */
    stock: new InstrRules(host),
    crdt: new CreditRules(host),
    minstr: new BasketRules(host),
    futures: new FuturesRules(host),
    /** Shares against futures: their instructions are handled like all others. */
    hedge: new InstrRules(host),
    neeq: { preferredStockAssign: new NegotiatedTradeRules(host, new OrderRulesBase(host)) },
    instr: {
      common: new InstrRules(host, commonStock),
      stib: new InstrRules(host, starStock),
      hk: new InstrRules(host, hongKongStock(host)),
      place: new InstrRules(host, placement),
    },
    fund: {
      trade: new FundRules(host, fundTrade),
      redemption: new FundRedemptionRules(host, fundRedemption),
    },
    /** The same on several shareholder cards of an account. */
    multiFund: {
      trade: new MultiFundRules(host, multiFundTrade),
      redemption: new MultiFundRedemptionRules(host, fundRedemption),
    },
    stockOption: {
      trade: new StockOptionRules(host),
      execute: new StockOptionExecuteRules(host),
    },
    fundManage: new FundManageRules(host),
    ipo: new IpoRules(host),
    universal: new UniversalRules(host),
    entrustProp: new EntrustPropRules(host),
    instrImport: new ImportRules(host),
  };
}
