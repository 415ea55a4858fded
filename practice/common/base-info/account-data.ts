import { formatDate } from '../../../base/core/common/date';
import { div, round, sub } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isConvertibleBond } from '../../../base/core/common/trade/security-kinds';
import {
  ftHedgeFlag,
  HK_STKTYPE,
  marketType,
  netpriceflag,
  stkType_const,
  uderlying,
} from '../../../base/core/common/vocabulary/codes';
import { costOf, daysLater } from '../agreements/interest';
import { conversionPriceOf, putBackPriceOf } from '../bonds/put-options';
import { exchangeRateOf } from '../bonds/terms';
import { optionPeriodOf } from '../corporate-actions';
import { hongKongSteps } from '../hong-kong';
import type { Prices } from '../prices';
import { orderCodeOf, type Securities, type Security } from '../securities';
import type { Project } from '../seed-projects';

// What belongs to accounts by their kind, and lists of funds, bonds and prices that trading screens read.

const { gp, etf, lof } = stkType_const;

export const isCollateral = ({ stktype, code }: Security) =>
  [gp, etf].includes(stktype as typeof gp) && Number(code) % 5 === 0;
export const isFinanced = ({ stktype, code }: Security) => stktype === gp && Number(code) % 10 === 0;
export const isLent = (one: Security) => isFinanced(one) && !one.code.endsWith('50');
export const lendableOf = ({ code }: Security) => 1000 * (1 + (Number(code) % 7));

/** Of a credit account: shares and ETFs whose codes end in 0 or 5. */
export function collateralRows(securities: Securities, { projectid }: Project, market: string): TradeRow[] {
  return securities
    .of((one) => one.market === market && isCollateral(one))
    .map(({ code: stkcode, stktype }) => ({
      ...{ projectid, market, stkcode, pledgerate: stktype === gp ? '0.70' : '0.90', status: '0' },
      ...{ stockgroup_name: stktype === gp ? '股票' : 'ETF', upddate: COLLATERAL_DAY },
    }));
}
/** When the list was last looked through. */
const COLLATERAL_DAY = 20260104;

/** Of them, shares that end in 0 may be bought and sold on credit; those in 50 only bought. */
export function targetRows(securities: Securities, { projectid, pathtype }: Project, market: string): TradeRow[] {
  return securities
    .of((one) => one.market === market && isFinanced(one))
    .map((one) => ({
      ...{ projectid, pathtype, market, stkcode: one.code, rzmarginrate: '1.00', rqmarginrate: '0.50' },
      ...{ creditfundctrl: uderlying.yes, creditstkctrl: isLent(one) ? uderlying.yes : uderlying.no },
      enable_qty: String(lendableOf(one)),
    }));
}

/** Of shares that end in 30 the firm keeps some for each credit account alone. */
export function reservedRows(securities: Securities, { projectid, fundid }: Project) {
  return securities
    .of((one) => isLent(one) && one.code.endsWith('30') && !one.isSuspended)
    .map(({ market, code: stkcode, name: stkname }) => ({
      ...{ kid: `${projectid}_${market}_${stkcode}`, fundid, projectid, market, stkcode, stkname },
      ...{ marginrate: 0.5, enable_qty: 3000, slo_status: '0', today_repaid_amount: 0 },
    }));
}

export function creditRateRow({ projectid }: Project): TradeRow {
  return { projectid, rzintrrate: '0.0650', rqintrrate: '0.0850', maintain_ratio: '1.30', warn_ratio: '1.50' };
}

/** The same share of a contract's value that the exchange asks for. */
export function futuresMarginRows(securities: Securities, { projectid }: Project): TradeRow[] {
  return securities
    .of(({ stktype }) => stktype === 'f')
    .map(({ market, code: stkcode, margin }) => {
      const sides = ['specu', 'hedge', 'arbi'].flatMap((kind) => [`${kind}_buy`, `${kind}_sell`]);
      const rates = Object.fromEntries(sides.map((side) => [side, String(margin)]));
      return { projectid, market, stkcode, hedgeflag: ftHedgeFlag.spec, upd_date: '', ...rates };
    });
}

/** Of each three funds the second and the third are parts of the first. */
export function structuredFundRows(securities: Securities): TradeRow[] {
  const funds = securities.of(({ stktype }) => stktype === lof).slice(0, 30);
  return funds.map(({ market, code }, index) => ({
    ...{ market, stkcode: code, mststkcode: funds[index - (index % 3)]!.code },
  }));
}

/** Shares go to Shanghai directly, everything else by way of the counter. */
export const reportModeRows: readonly TradeRow[] = [
  { market: marketType.sh, kind: '1', stktype: gp, rptmode: '2' },
  { market: marketType.sh, kind: '1', stktype: '', rptmode: '1' },
  { market: marketType.sz, kind: '1', stktype: '', rptmode: '1' },
];

export function exchangeRateRow(bond: Security): TradeRow {
  return { market: bond.market, stkcode: bond.code, exchrate: exchangeRateOf(bond).toFixed(4) };
}

export function priceUnitRow({ market, code, tick }: Security, tradingtype: string): TradeRow {
  const priceunit = String(tradingtype === '1' ? tick : 0.0001);
  const units = { buyunit: 10, minbuyqty: 100, saleunit: 1, minsaleqty: 1 };
  return { market, stkcode: code, tradingtype, priceunit, ...units, netpriceflag: netpriceflag.netprice };
}

export const priceStepRows = (): TradeRow[] =>
  Object.values(HK_STKTYPE).flatMap((hk_stktype) =>
    hongKongSteps.map(([endprice, priceunit], at) => ({
      ...{ hk_stktype, startprice: String(hongKongSteps[at - 1]?.[0] ?? 0) },
      ...{ endprice: String(endprice), priceunit: String(priceunit) },
    })),
  );

/** For how many days a repo of today takes the money. Its name tells its term. */
export function repoDaysRow({ market, code, name }: Security, today: number): TradeRow {
  const term = Number(/\d+/.exec(name)?.[0] ?? 0);
  const { days } = costOf({ amount: 0, rate: 0, begun: today, due: daysLater(today, term) });
  return { market, stkcode: code, cashholdingdays: days || term };
}

/** Of the bonds that can be changed into shares, the first can be sold back and the others be changed. */
export function putBackRows(securities: Securities, now: number): TradeRow[] {
  const period = optionPeriodOf(now);
  const bonds = securities.of(({ stktype }) => isConvertibleBond(stktype)).slice(0, 4);
  return bonds.map((bond, index) => {
    const { market, code } = bond;
    const suffix = market === marketType.sh ? 'SS' : 'SZ';
    const price = index ? conversionPriceOf(bond) : putBackPriceOf(bond);
    const option = { type: index ? '2' : '1', hszgcode: orderCodeOf(code) + suffix, price: String(price) };
    return { stkid: code + suffix, ...option, ...period };
  });
}

const LEVELS = [1, 2, 3, 4, 5];

/** As the firm's own quotes say it. */
export function quoteRow(security: Security, prices: Prices, now: number): TradeRow {
  const { market, code: stkcode, name: stkname, close, tick, isSuspended } = security;
  const { last, bid, ask, highest, lowest } = prices.quote(security);
  const moment = new Date(now);
  const levels = LEVELS.flatMap((level) => [
    [`buyprice${level}`, bid && round(bid - (level - 1) * tick, 4)],
    [`buyvolume${level}`, bid && level * 1000],
    [`saleprice${level}`, ask && round(ask + (level - 1) * tick, 4)],
    [`salevolume${level}`, ask && level * 1000],
  ]);
  return {
    ...{ market, stkcode, stkname, closeprice: close, openprice: close, lastprice: last, avgprice: last },
    ...{ pricechange: round(div(sub(last, close), close), 4), maxrisevalue: highest, maxdownvalue: lowest },
    ...{ busidate: formatDate('yyyyMMdd', moment), updatetime: Number(formatDate('hhmmss', moment)) },
    stop: isSuspended ? 1 : 0,
    ...Object.fromEntries(levels),
  };
}

/** Groups of settings, and what belongs to them. */
export const businessParameterSets: readonly (readonly TradeRow[])[] = [
  [
    { groupid: '1', groupname: '交易参数' },
    { groupid: '2', groupname: '风控参数' },
  ],
  [
    { groupid: '11', groupname: '指令参数', parentgroupid: '1' },
    { groupid: '12', groupname: '委托参数', parentgroupid: '1' },
    { groupid: '21', groupname: '事前风控', parentgroupid: '2' },
  ],
];
