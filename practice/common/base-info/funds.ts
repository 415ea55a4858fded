/*
 * Turns the listed funds among the securities into rows of texts, separately for ETFs and LOFs.
 * For an ETF, `etfRows` gives the head data once for each way of creation, and `constituentRows`
 * gives the basket behind one such row, so the two are joined by `ofcode` and `chaneltype`.
 * `lofRows` builds on `fundLimitsRow`, which can also be asked for alone. Whether a fund takes
 * orders comes from `offerOf` in both families, but each writes it in codes of its own. Nothing is
 * kept between calls: the securities and the time are handed in.
 */
import { formatDate } from '../../../base/core/common/date';
import { buildStkid } from '../../../base/core/common/trade/markets';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isETFStkType, isLofStkType } from '../../../base/core/common/trade/security-kinds';
import { replaceflagConst } from '../../../base/core/common/vocabulary/codes';
import {
  cashComponentOf,
  constituentsOf,
  etfTypeOf,
  isListedFund,
  LEAST_AMOUNT,
  LEAST_UNITS,
  offerOf,
  sharesAbroadOf,
  unitsOf,
  waysOf,
  yuanOf,
} from '../funds';
import type { Securities, Security } from '../securities';

// What terminals read of listed funds: how their shares are bought from the issuer and given back.

const DAY = 24 * 3600 * 1000;
/** As the firm numbers its dictionaries: in which way an ETF changes hands, and how a LOF stands. */
export const fundDictionaries: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  900001: { 0: '默认', 1: '现金申赎', 2: '实物申赎' },
  203017: {
    1: '认购期',
    2: '正常开放',
    3: '暂停交易',
    4: '暂停申购',
    5: '暂停赎回',
    6: '基金终止',
    9: '基金封闭',
  },
};

/**
 * Packs both permissions into one digit: '1' for buying and redeeming, '2' for buying alone, '3'
 * for redeeming alone, '0' for neither. These aren't the numbers of `ofcodestatus` in `lofRows`,
 * where '2' means that both are open.
 */
const stateOf = ({ canBuy, canRedeem }: ReturnType<typeof offerOf>) =>
  canBuy ? (canRedeem ? '1' : '2') : canRedeem ? '3' : '0';

/** One row for each way. */
export function etfRows(securities: Securities, now: number): TradeRow[] {
  const [tradingday, pretradingday] = [now, now - DAY].map((time) => formatDate('yyyyMMdd', new Date(time)));
  return securities
    .of((fund) => isListedFund(fund) && isETFStkType(fund.stktype))
    .flatMap((fund) => {
      const { market, code, name, close } = fund;
      // Counted once for the fund, without naming a way, so all its rows carry the same number
      // whatever their `chaneltype`.
      const recordnum = String(constituentsOf(securities, fund).length);
      const row = {
        ...{ market, ofcode: code, ofname: name, etfcode0: code, etfcode1: code, etfcode3: code, stkcode: code },
        ...{ etftype: etfTypeOf(fund), tradestate: stateOf(offerOf(fund)), tradingday, pretradingday },
        ...{ tradeunit: String(unitsOf(fund)), iopv: String(close), nav: String(close), maxcashratio: '0.5' },
        ...{ totalrecordnum: recordnum, recordnum, creationlimit: '100000000', redemptionlimit: '100000000' },
        ...{
          cashcomponent: cashComponentOf(securities, fund).toFixed(2),
          updatedate: tradingday,
          ofstkid: buildStkid(market, code),
        },
        // exchanges don't take what the counter wouldn't
        ...{ ex_tradestate: stateOf(offerOf(fund)), ext_etftype: sharesAbroadOf(fund) },
      };
      // Rows of one fund differ in `chaneltype` alone. A fund for which `waysOf` gives an empty
      // list has no row at all.
      return waysOf(fund).map((chaneltype) => ({ ...row, chaneltype }));
    });
}

/**
 * A fraction, sent as the text '0.1' with each share. The cash line has '0' instead.
 */
const PREMIUM = 0.1;

/**
 * The basket of one fund in one way: a row for each constituent, then the cash line. `chaneltype`
 * both chooses the constituents and is copied into the rows.
 */
export function constituentRows(securities: Securities, fund: Security, chaneltype: string): TradeRow[] {
  const shares = constituentsOf(securities, fund, chaneltype).map(({ security, amount, flag }) => {
    // Price times amount, to two decimals: 300 shares at 12.34 yuan give '3702.00'. It is shown
    // only where cash must replace the share, and then equally for buying and redeeming; other
    // shares have '0' in both fields.
    const worth = (yuanOf(security) * amount).toFixed(2);
    const isPaid = flag === replaceflagConst.MustCashRepl;
    return {
      ...{ ofcode: fund.code, chaneltype, market: security.market, stkmic: security.market, stkcode: security.code },
      ...{ stkname: security.name, stktype: security.stktype, amount: String(amount) },
      ...{ replaceflag: flag, overpricerate: String(PREMIUM) },
      ...{ dispricerate: '0', applyreplaceamt: isPaid ? worth : '0', redeemreplaceamt: isPaid ? worth : '0' },
    };
  });
  const cash = cashComponentOf(securities, fund).toFixed(2);
  // what is left over stands among the shares
  const rest = {
    stkcode: '159900',
    stkname: '申赎现金',
    stktype: '',
    amount: '0',
    overpricerate: '0',
    dispricerate: '0',
  };
  // The cash line stands last and is there even if there are no constituents, so the result is
  // never empty. It has the fund's own market, an amount of '0', and the cash in both replacement
  // fields.
  return [
    ...shares,
    {
      ...{ ofcode: fund.code, chaneltype, market: fund.market, stkmic: fund.market, ...rest },
      ...{ replaceflag: replaceflagConst.MustCashRepl, applyreplaceamt: cash, redeemreplaceamt: cash },
    },
  ];
}

/** What a LOF asks for at least. */
export function fundLimitsRow({ market, code }: Security): TradeRow {
  // The first minimum is an amount of money, the second a number of units. `lofRows` spreads this
  // row into its own, so a change here reaches both.
  return { market, stkcode: code, minamountbyinst: String(LEAST_AMOUNT), minvolbyinst: String(LEAST_UNITS) };
}

/**
 * One row for each listed LOF, whatever its state: closed funds stay in the list and are told
 * apart by `ofcodestatus`.
 */
export function lofRows(securities: Securities): TradeRow[] {
  return securities
    .of((fund) => isListedFund(fund) && isLofStkType(fund.stktype))
    .map((fund) => {
      const { isIssued, canBuy, canRedeem } = offerOf(fund);
      // Codes of dictionary 203017 above. A fund not yet issued is '1' whatever else it allows;
      // after that both directions open give '2', buying alone '5', redeeming alone '4' and
      // neither '3'. So a fund that can be redeemed but not bought reads as 暂停申购.
      const status = !isIssued ? '1' : canBuy ? (canRedeem ? '2' : '5') : canRedeem ? '4' : '3';
      // All limits below are made of these three texts: `least` is money, `units` and `most` are
      // numbers of units. They are the same for all LOFs.
      const [least, units, most] = [`${LEAST_AMOUNT}.00`, `${LEAST_UNITS}.00`, '100000000.00'];
      return {
        ...fundLimitsRow(fund),
        ...{ etfcode0: fund.code, stkname: fund.name, spellid: fund.spell, ofcodestatus: status, unassureflag: '0' },
        ...{ instappsubsvol: units, indiappsubsvol: units, minredemptionvol: units, maxredemptionvol: most },
        ...{ minaccountbalance: units, appunit: '1.00', subunit: '1.00', redemptionunit: '1.00' },
        ...{ instappsubsamnt: least, indiappsubsamount: least, maxinstsubsvolbyindi: most, minsubsvolbyindi: units },
        ...{ minsubsamountbyindi: least, minfsubbalance: least },
      };
    });
}
