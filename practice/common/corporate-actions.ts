/*
 * Works out what issuers do with their securities in a span of days. corporateActions looks up the
 * function for the kind in `all`, has it build its actions, and keeps those that overlap the span.
 * An action has its first and last day, mostly a security whose holders take part, a row for
 * reports and often a function that tells what a given quantity earns or costs. Only dividends use
 * the span while they are built; the other kinds derive their days from `now`, so they move along
 * with today.
 */
import { shiftDay } from '../../base/core/common/calendar';
import { formatDate } from '../../base/core/common/date';
import { div, mul, round } from '../../base/core/common/decimal';
import type { TradeRow } from '../../base/core/common/trade/row';
import { isConvertibleBond } from '../../base/core/common/trade/security-kinds';
import { captionText, Dict } from '../../base/core/common/vocabulary/captions';
import { stkType_const as kind, marketType } from '../../base/core/common/vocabulary/codes';
import { daysLater, openDay } from './agreements/interest';
import { issuesOfYear } from './base-info/new-issues';
import { conversionPriceOf, putBackPriceOf, sharesOf } from './bonds/put-options';
import { FACE, isDefaulted, isTradedBond, termsOf } from './bonds/terms';
import { type Payout, payoutsOf } from './payouts';
import { allotments, orderCodeOf, type Securities, type Security } from './securities';

// What issuers do on which days: new issues, allotments, dividends, options of bonds, redemptions and defaults. The calendar and
// the reports of information tell it from here, and what can be ordered today follows from the same.

export type ActionKind =
  | 'newStock'
  | 'newBond'
  | 'putBack'
  | 'conversion'
  | 'allotment'
  | 'bondAllotment'
  | 'redemption'
  | 'default'
  | 'dividend';

/**
 * Both end days belong to the action; one that lasts a single day has the same text in both.
 */
export interface CorporateAction {
  /** As YYYYMMDD. */
  readonly begins: string;
  readonly ends: string;
  /** Whoever holds this takes part. Nobody holds what is issued first. */
  readonly holders?: Security;
  readonly row: TradeRow;
  /** What belongs to so many. */
  share?(qty: number): TradeRow;
}

/** Days around today between which bonds can be put back, or become shares. */
export const optionPeriodOf = (now: number) => ({ begindate: dayAt(now, -5), enddate: dayAt(now, 10) });

/**
 * Counts days of the calendar, weekends included: with today 20261231, a distance of -5 is
 * 20261226 and 10 is 20270110.
 */
const dayAt = (now: number, distance: number) => shiftDay(formatDate('yyyyMMdd', new Date(now)), distance);
const named = ({ market, code, name }: Security) => ({ market, stkcode: code, stkname: name });

/**
 * One signature lets the table call each kind alike, and functions that need less leave out the
 * last parameters. `from` and `to` merely save work, since corporateActions filters by them
 * afterwards; isAsked is applied nowhere but in `payouts`.
 */
type ActionsOf = (
  securities: Securities,
  now: number,
  from: string,
  to: string,
  isAsked: (share: Security) => boolean,
) => CorporateAction[];

/**
 * The flag splits one list of issues into convertible bonds and the rest. The row's stkcode is the
 * `listed` code, while the issue's own code goes into linkstkid.
 */
const issuesOf =
  (isOfBonds: boolean): ActionsOf =>
  (_securities, now) =>
    issuesOfYear(now)
      .filter(({ stktype }) => isConvertibleBond(stktype) === isOfBonds)
      .map(({ market, code, name, listed, price, unit, most, issued, drawn, due }) => ({
        ...{ begins: String(issued), ends: String(issued) },
        row: {
          ...{ market, linkstkid: code, stkcode: listed, stkname: name, lowerprice: price, applyqtymax: most },
          ...{ applyunit: unit, issuedate: issued, hitdate: drawn, paydate: due },
          ...{ netcirculation: most * 1000, circulation: most * 400 },
        },
      }));

/** The code under which it is done. */
function orderedAs(securities: Securities, { market, code }: Security): string {
  // The derived code may belong to nothing, or to something else. It counts only if the security
  // found there stands for this very code; otherwise the bond keeps its own.
  const own = securities.get(market, orderCodeOf(code));
  return own?.standsFor === code ? own.code : code;
}

/**
 * Putting back and converting differ in just two things: where the price comes from and which
 * fields are added.
 */
const optionsOf =
  (
    priceOf: (bond: Security) => number | undefined,
    more: (bond: Security, securities: Securities) => TradeRow,
  ): ActionsOf =>
  (securities, now) => {
    const period = optionPeriodOf(now);
    return securities.of(isTradedBond).flatMap((bond) => {
      const price = priceOf(bond);
      // Undefined means that the bond has no such option, and it drops out of the list. A price of
      // 0 would stay in.
      if (price === undefined) return [];
      const row = {
        ...named(bond),
        hszgcode: orderedAs(securities, bond),
        price,
        ...period,
        ...more(bond, securities),
      };
      return [{ begins: period.begindate, ends: period.enddate, holders: bond, row }];
    });
  };

/** Shares that shareholders may have more of, cheaper than the others: some until lately, others soon. */
const offered = [
  { market: marketType.sh, code: '600207', ordered: '700207', registered: -22 },
  { market: marketType.sh, code: '603214', ordered: '753214', registered: -15 },
  { market: marketType.sz, code: '002208', ordered: '082208', registered: 6 },
] as const;
/**
 * With `registered` at -22, paying runs from day -21 to day -17, and exdate is day -15.
 */
const [PAYMENT_DAYS, PER_TEN] = [5, 3];

const shareAllotments: ActionsOf = (securities, now) =>
  offered.flatMap(({ market, code, ordered, registered }) => {
    const share = securities.get(market, code);
    // A code that isn't among the securities is passed over, and the others are still told.
    if (!share) return [];
    const [registdate, paybegindate] = [dayAt(now, registered), dayAt(now, registered + 1)];
    const payenddate = dayAt(now, registered + PAYMENT_DAYS);
    // Seven tenths of the close, in cents: 12.34 gives 8.638, so 8.64.
    const price = round(mul(share.close, 0.7), 2);
    return [
      {
        ...{ begins: registdate, ends: payenddate, holders: share },
        row: {
          ...{ ...named(share), allotcode: ordered, allotprice: price, allotratio: PER_TEN },
          ...{ registdate, paybegindate, payenddate, exdate: dayAt(now, registered + PAYMENT_DAYS + 2) },
        },
        // Rounds down to whole shares before it counts the money: 1,255 held gives 376.5, so 376,
        // and at 8.64 that costs 3,248.64.
        share(qty: number) {
          const allotqty = Math.floor(div(mul(qty, PER_TEN), 10));
          return { holdqty: qty, allotqty, payamt: mul(allotqty, price) };
        },
      },
    ];
  });

/** What can be paid for now is held already, as much of it as everybody may have. */
const bondAllotments: ActionsOf = (securities, now) =>
  allotments.map((bond) => {
    // One issuer is named for every bond here. If it isn't found, the two link fields are
    // undefined and the row is still told.
    const issuer = securities.get(marketType.sh, '600000');
    // Registered yesterday and payable from today, so there is something to pay for whatever today
    // is.
    const [registdate, paybegindate, payenddate] = [-1, 0, 4].map((distance) => dayAt(now, distance));
    return {
      ...{ begins: registdate!, ends: payenddate!, holders: bond },
      row: {
        ...{ ...named(bond), linkstkid: issuer?.code, linkstkname: issuer?.name, allotprice: bond.close },
        ...{ registdate, paybegindate, payenddate },
      },
      // One for one, unlike the shares above: the quantity held is the quantity that can be paid
      // for.
      share: (qty) => ({ allotqty: qty, payamt: mul(qty, bond.close) }),
    };
  });

/** Their shares cost so much more by now that the issuer would rather pay than wait. */
const redemptions: ActionsOf = (securities, now) =>
  securities
    .of((one) => isTradedBond(one) && isConvertibleBond(one.stktype) && one.code.endsWith('60'))
    .map((bond) => {
      // Noticed 12 days ago and paid in 11 days, so each of these is under way today. The third
      // day serves as both lastchangedate and recorddate.
      const [noticedate, lasttradedate, recorddate, paydate] = [-12, 7, 10, 11].map((distance) => dayAt(now, distance));
      // Half of the yearly rate comes on top of the face value: a rate of 1.5 adds 0.75.
      const price = round(FACE + termsOf(bond).rate / 2, 3);
      const days = { noticedate, lasttradedate, lastchangedate: recorddate, recorddate, redemptiondate: paydate };
      return {
        ...{ begins: noticedate!, ends: paydate!, holders: bond },
        row: { ...named(bond), ...days, redemptionprice: price, changeprice: conversionPriceOf(bond) },
        share: (qty: number) => ({ holdqty: qty, redemptionamt: mul(qty, price) }),
      };
    });

const defaults: ActionsOf = (securities, now) =>
  securities.of(isDefaulted).map((bond, index) => {
    // The place in the list spreads them out: 3, 12, 21 days ago and so on.
    const day = dayAt(now, -3 - index * 9);
    // Every third bond fails to pay face value and interest, the others interest alone. For those
    // a rate of 6 makes a defaultamt of 30,000,000.
    const [isWhole, { rate }] = [index % 3 === 2, termsOf(bond)];
    return {
      ...{ begins: day, ends: day, holders: bond },
      row: {
        ...{
          ...named(bond),
          defaultdate: day,
          issuer: bond.name.slice(2, 4),
          defaulttype: isWhole ? '未按时兑付本息' : '未按时付息',
        },
        ...{ defaultamt: mul(isWhole ? FACE + rate : rate, 5_000_000), balance: 500_000_000 },
      },
      share: (qty) => ({ holdqty: qty }),
    };
  });

const reasons = [
  ['重大事项', '筹划重大资产重组'],
  ['重要公告', '拟披露重要信息'],
  ['股东大会', '召开股东大会'],
] as const;

/** Of a share that can't be traded today. Some are told when they can. */
export function suspensionRow(share: Security, today: string): TradeRow {
  // Everything follows from the code without its last two digits, so whoever asks on one day hears
  // the same. 600123 gives 6001: the second reason, suspended since yesterday, and, being odd,
  // back in 1 + 7 = 8 days. An even number has no day of return.
  const place = Math.floor(Number(share.code) / 100);
  const [susp_rsn, remark] = reasons[place % reasons.length]!;
  return {
    ...{
      ...named(share),
      mktname: captionText(Dict.MarketCn, share.market),
      susp_date: shiftDay(today, -(place % 20)),
    },
    ...{ susp_type: place % 20 ? '连续停牌' : '停牌1天', susp_rsn, remark },
    rsusp_date: place % 2 ? shiftDay(today, 1 + (place % 9)) : '',
  };
}

/** Whoever has it in the evening before gets what it pays. */
const payouts: ActionsOf = (securities, _now, from, to, isAsked) => {
  // Payouts are looked up by the day they are paid, but the final filter goes by registdate, which
  // is earlier. Without the wider span, a payment on Monday would be missed by whoever asks up to
  // the Friday before.
  const days = [Number(shiftDay(from, -7)), Number(shiftDay(to, 7))] as const;
  return securities
    .of((share) => (share.stktype === kind.gp || share.stktype === kind.fgkyxg) && isAsked(share))
    .flatMap((share) => [
      ...payoutsOf(share, 'dividend', ...days).map((payout) => paidBy(share, payout, 0)),
      ...payoutsOf(share, 'bonus', ...days).map((payout) => paidBy(share, { ...payout, each: 0 }, payout.each)),
    ])
    .sort((one, other) => Number(one.begins) - Number(other.begins));
};

/**
 * Cash and shares are both for one share held. Each caller passes 0 for one of them, so a share
 * that pays both gets two actions.
 */
function paidBy(share: Security, { day, each: cash }: Payout, shares: number): CorporateAction {
  // Starts from the day before the payment and looks backwards for an open day.
  const registdate = String(openDay(daysLater(day, -1), -1));
  const perTen = { cashdividend: mul(cash, 10), bonusshare: mul(shares, 10) };
  return {
    ...{ begins: registdate, ends: registdate, holders: share },
    row: { ...named(share), registdate, exdate: String(day), paydate: String(day), ...perTen },
    // Cash is rounded to cents, shares are cut to whole ones: 1,255 held at 0.1 a share brings
    // 125.
    share: (qty) => ({
      ...{ holdqty: qty, dividendamt: round(mul(qty, cash), 2), dividendqty: Math.floor(mul(qty, shares)) },
    }),
  };
}

/**
 * The Record type asks for an entry for every ActionKind, so a new kind doesn't compile until it
 * has its function here.
 */
const all: Readonly<Record<ActionKind, ActionsOf>> = {
  newStock: issuesOf(false),
  newBond: issuesOf(true),
  putBack: optionsOf(putBackPriceOf, (bond) => ({ yearrate: termsOf(bond).rate })),
  conversion: optionsOf(conversionPriceOf, (bond, securities) => {
    const share = sharesOf(securities, bond);
    return { linkstkid: share?.code, linkstkname: share?.name };
  }),
  allotment: shareAllotments,
  bondAllotment: bondAllotments,
  redemption: redemptions,
  default: defaults,
  dividend: payouts,
};

interface Asked {
  securities: Securities;
  now: number;
  from: string;
  to: string;
  /** Which shares' dividends are wanted: there are thousands. */
  isAsked?: (share: Security) => boolean;
}

/** Whatever touches these days. */
export function corporateActions(
  what: ActionKind,
  { securities, now, from, to, isAsked = () => true }: Asked,
): CorporateAction[] {
  // Overlap is enough: what runs from 20261230 to 20270104 is found by asking for 20261231 alone.
  // Days of eight digits compare as text just as they do as dates.
  return all[what](securities, now, from, to, isAsked).filter(({ begins, ends }) => begins <= to && ends >= from);
}
