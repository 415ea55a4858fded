/*
 * Puts together the rules for orders in common stock: `commonStock` joins the sides for buying and
 * selling, which differ for repos, to a list of checks. A check reads the form and returns
 * conditions with the field and message that go with them; it changes nothing itself.
 */
import { marketType, opTypeConst, PriceType } from '@ob/trade';
import type { Sides } from './order-rows';
import type { Business } from './order-rules-base';
import { borrowing, isRepo, lending, unlessRepo } from './repos';
import { shares } from './sides';
import { buyUnits, type Check, hasProtectionPrice, isMarketPrice, newListing, protectionPrice } from './stock-checks';

// A-shares outside the STAR market.

/** Kinds of market order that only shares can take, which have a price of their own. */
const starOnly = new Set<unknown>([PriceType.SHJ, PriceType.SHI]);

/**
 * A security that isn't known yet counts as outside the STAR market, since `!security?.isSTI()` is
 * true for undefined.
 */
const priceType: Check = (form) => {
  const { input, security } = form;
  const isOther = input.market === marketType.sh && !security?.isSTI() && !hasProtectionPrice(form);
  return [
    {
      isError: isOther && isMarketPrice(input) && starOnly.has(input.priceTypeSH),
      errorField: 'stkcode',
      errorMsg: '当前市价不支持非科创板股票',
    },
  ];
};

/** Accounts on credit trade on forms of their own. */
const noCreditAccounts: Check = ({ input: { funds = [] }, security }) => [
  {
    isError: funds.length > 0 && funds.every(({ asset }) => asset.isCreditAsset()),
    errorField: 'stkcode',
    errorMsg: isRepo({ security }) ? '信用账户不允许进行逆回购交易' : '信用账户不允许进行非担保品交易',
  },
];

const heldRepo: Check = (form) => [
  {
    isError: isRepo(form) && form.input.opType === opTypeConst.Transfer,
    errorField: 'stkcode',
    errorMsg: '回购没有持仓，不能调仓',
  },
];

/**
 * For a repo, Buy is given the borrowing side and Sale the lending side.
 */
const sides: Sides = { Buy: unlessRepo(shares.Buy, borrowing), Sale: unlessRepo(shares.Sale, lending) };

export const commonStock: Business = {
  sides,
  checks: [protectionPrice, priceType, newListing, noCreditAccounts, heldRepo, buyUnits],
  isUnpriced: (form) => isRepo(form) && form.input.opType === opTypeConst.Buy,
};
