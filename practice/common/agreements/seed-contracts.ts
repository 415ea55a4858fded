import { ftPositionType, marketType } from '../../../base/core/common/vocabulary/codes';
import { outsiders, type Participant, participantOf } from '../bonds/participants';
import type { Account } from '../exchange/account';
import type { Securities, Security } from '../securities';
import type { ContractBook, NewContract, Pledged } from './contracts';
import type { Business, Side } from './declared';
import { daysLater, openDay } from './interest';

// Contracts that run when the day begins. Of each product the first account for shares has them: some were due
// on the last day of trading, some are today, some later.

export interface Seeded {
  accounts: ReadonlyMap<number, Account>;
  securities: Securities;
  today: number;
}

/** With whom: 0 takes whatever is declared to him, 1 refuses it, 2 lets time pass. */
type Wish = readonly [side: Side, due: number | 'weekend', partner: 0 | 1 | 2, bonds?: number];

const wishes: readonly Wish[] = [
  ['borrower', -1, 0],
  ['borrower', 0, 0],
  ['borrower', 0, 0],
  ['borrower', 0, 1],
  ['borrower', 5, 0],
  ['borrower', 6, 1],
  ['borrower', 10, 0, 3],
  ['borrower', 12, 2],
  ['borrower', 'weekend', 0],
  ['lender', -1, 0],
  ['lender', -1, 0],
  ['lender', 0, 0],
  ['lender', 0, 0],
  ['lender', 0, 0],
  ['lender', 9, 0],
  ['lender', 11, 0],
  ['lender', 13, 0],
];

const first: Readonly<Record<Business, number>> = { sh: 175_301, sz: 148_301, loan: 148_301 };
const BONDS = 4;
const HELD = 40_000;
const QTY = 1000;
const COUPON = 50;

const marketOf = (business: Business) => (business === 'sh' ? marketType.sh : marketType.sz);
/** The bonds that such accounts pledge and lend. */
export const bondsOf = (securities: Securities, business: Business): Security[] =>
  Array.from({ length: BONDS }, (_, index) => securities.get(marketOf(business), String(first[business] + index))!);

export const isSeeded = ({ project }: Account): boolean => project.projectname === '普通二号';

export function seedContracts(book: ContractBook, { accounts, securities, today }: Seeded): void {
  const own = [...accounts.values()].filter(isSeeded);
  for (const account of own) {
    for (const business of ['sh', 'sz'] as const) {
      for (const bond of bondsOf(securities, business)) account.hold(bond, HELD);
    }
  }
  for (const [index, account] of own.entries()) {
    for (const business of ['sh', 'sz', 'loan'] as const) {
      const self = participantOf(account.project, marketOf(business));
      const others = outsiders.filter(({ market }) => market === self.market);
      const run = (wish: Wish, other: Participant, at: number) => {
        const terms = termsOf(wish, { business, self, other, at, today, bonds: bondsOf(securities, business) });
        const contract = book.note(terms);
        const { borrower, lender, pledged, amount, lent } = contract;
        // in Shenzhen what bonds have earned in pledge stays there until it is asked for
        if (business !== 'sh') contract.fruits = COUPON * pledged.length;
        for (const [side, sign] of [
          [borrower, -1],
          [lender, 1],
        ] as const) {
          // their money has gone its way before
          if (!lent) accounts.get(side.projectid ?? 0)?.lend(amount * sign, amount * sign);
        }
        const owner = accounts.get(borrower.projectid ?? 0);
        for (const { security, qty } of pledged) if (owner) setAside(owner, security, qty);
      };
      for (const [at, wish] of wishes.entries()) run(wish, others[wish[2]]!, at);
      // of two products that follow each other one borrows from the other
      const next = own[index + 1];
      if (index % 2 || !next) continue;
      const lender = participantOf(next.project, self.market);
      for (const due of [0, 8]) run(['borrower', due, 0], lender, due);
    }
  }
}

function setAside(account: Account, security: Security, qty: number): void {
  const holding = account.holding(security, ftPositionType.Long);
  holding.sellable -= qty;
}

interface Parts {
  business: Business;
  self: Participant;
  other: Participant;
  at: number;
  today: number;
  bonds: readonly Security[];
}

function termsOf([side, when, , count = 1]: Wish, { business, self, other, at, today, bonds }: Parts): NewContract {
  const due = dueOn(when, today);
  const pledged: Pledged[] = Array.from({ length: count }, (_, index) => ({
    ...{ security: bonds[(at + index) % (BONDS - 1)]!, qty: QTY, property: business === 'sh' ? '' : '00' },
    amount: business === 'loan' ? 0 : QTY * 90,
  }));
  const sides = side === 'borrower' ? { borrower: self, lender: other } : { borrower: other, lender: self };
  const lent = { security: bonds[BONDS - 1]!, qty: 800 };
  return {
    ...{ business, ...sides, pledged, due, by: side, remark: '', rate: (200 + at * 5) / 10_000 },
    begun: openDay(daysLater(due, -(14 + at)), -1),
    ...(business === 'loan' ? { lent, amount: lent.qty * 100 } : { amount: QTY * 90 * count }),
  };
}

function dueOn(when: Wish[1], today: number): number {
  if (when === 'weekend') return saturdayAfter(today);
  const day = daysLater(today, when);
  // what ends on a weekend is due until the next day of trading
  return when < 0 ? openDay(day, -1) : day;
}

function saturdayAfter(today: number): number {
  for (let day = daysLater(today, 1); ; day = daysLater(day, 1)) {
    if (openDay(day) === daysLater(day, 2)) return day;
  }
}
