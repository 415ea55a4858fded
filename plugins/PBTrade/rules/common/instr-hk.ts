import { PBDicts as F, mul, numberOf, opTypeConst, round } from '@ob/trade';
import type { OrderForm, OrderRow } from './order-form';
import { getMaxQty } from './order-remarks';
import type { Business, RulesHost } from './order-rules-base';
import { buying, selling } from './sides';
import { buyUnits } from './stock-checks';

// Hong Kong's shares. Prices are in dollars and accounts in yuan: who buys pays the rate at which dollars are sold.

const { Buy, Sale, Transfer } = opTypeConst;

function rateOf(side: typeof Buy | typeof Sale) {
  return ({ cache, input }: OrderForm): number => {
    const { buy, sale, mid } = cache.getHKExchangeRate(input.market);
    // a rebalancing buys for some accounts and sells for others
    return round(input.opType === Transfer ? mid : side === Buy ? sale : buy, 4);
  };
}

/** Paid for two days later. */
const purchase = buying({ money: ({ detail }) => numberOf(detail?.[F.FN_T2INSASSETAVL]) || 0, rate: rateOf(Buy) });

/** The exchange takes so many lots as one order. */
const MOST_LOTS = 3000;

export function hongKongStock({ cache, isTrader }: Pick<RulesHost, 'cache' | 'isTrader'>): Business {
  return {
    sides: {
      Buy: {
        ...purchase,
        // whatever it is for, its money is frozen at the rate of purchases
        quantity: (form, asset) => purchase.quantity({ ...form, input: { ...form.input, opType: Buy } }, asset),
      },
      Sale: selling({ rate: rateOf(Sale) }),
    },
    checks: [buyUnits],
    // who trades himself sends as many orders as he needs, and so does an algorithm
    quantityRemark({ projectid, bsflag, market, stkcode, pricemode, qty }: OrderRow, { input }) {
      const security = cache.stock(market, stkcode);
      if (!security || input.paramStore?.isQXAlgo || isTrader(projectid, bsflag, market)) return '';
      const most = Math.min(getMaxQty(security, pricemode), mul(security.buyunit, MOST_LOTS));
      return qty > most ? `下达数量超过交易所单笔上限${most}` : '';
    },
  };
}
