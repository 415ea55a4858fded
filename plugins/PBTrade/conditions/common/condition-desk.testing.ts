/*
 * Supplies a fixed desk for tests of condition orders: a few securities, accounts and baskets held
 * in memory, and the words of one valid order. The cache looks everything up in two tables and
 * answers undefined for what isn't in them, so a test gets an unknown security or account just by
 * naming another one.
 */
import { accountBusiFlag, type Security, type TradeRow } from '@ob/trade';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import type { ConditionDesk } from './condition-row';

/**
 * Keyed as `stock` builds its key: market '1' and code '600000' find '1:600000'. Each entry states
 * only what matters to it and leaves the rest to `securityOf`.
 */
const securities: Readonly<Record<string, Partial<Security> & { stkname: string }>> = {
  '1:600000': { stkname: '海天股份', precision: 2, maxqty: 1_000_000 },
  '1:688001': { stkname: '星辰科技', precision: 2, buyunit: 1, minbuyqty: 200, isSTI: () => true },
  '1:510300': { stkname: '大盘ETF', stktype: 'E', precision: 3 },
  '1:508000': { stkname: '园区REIT', stktype: 'R' },
  '1:204001': { stkname: '一天回购', stktype: 'G' },
  '0:127001': { stkname: '某某转债', stktype: 'C' },
  '0:000001': { stkname: '深海股份', precision: 2 },
  '8:00700': { stkname: '港湾控股', precision: 3 },
  '9:920001': { stkname: '京北股份', precision: 2 },
};

const accounts: Readonly<Record<string, string>> = {
  1001: accountBusiFlag.stock,
  1002: accountBusiFlag.credit,
  1003: accountBusiFlag.stock,
};

/** An ordinary account, one on credit, and one that isn't activated. */
export const conditionDesk: ConditionDesk = {
  cache: {
    isRegistration: () => true,
    stock(market, stkcode) {
      const over = securities[`${market}:${stkcode}`];
      return over && securityOf({ market, stkcode, ...over });
    },
    asset(projectid) {
      // The id may be a number or a string: 1001 and '1001' find the same account.
      const busiflag = accounts[String(projectid)];
      if (busiflag === undefined) return undefined;
      const isCredit = busiflag === accountBusiFlag.credit;
      return { projectid, busiflag, isCreditAsset: () => isCredit, isUnavailable: () => String(projectid) === '1003' };
    },
    getBasketInfo: (): readonly TradeRow[] => [
      { indexid: 'B1', indexname: '数量篮子', righttype: '1' },
      { indexid: 'B2', indexname: '权重篮子', righttype: '2' },
    ],
  },
  // 1003 is allowed too, so what speaks against it can only come from `isUnavailable`.
  isAllowed: (projectid) => projectid in accounts,
  isFreeUser: () => false,
};

/** Buys 100 shares at a limit once they are at 10.5. */
export const conditionWords = {
  ...{ projectid: '1001', instr_type: '1', stkid: '600000SS', bsflag: '0B', price_mode: '2', price: '10.6' },
  ...{ qty: '100', valid_period: '0', condition: 'LAST(600000SS)>=10.5' },
};
