/*
 * Builds the declarations that outside partners have waiting for the seeded accounts when a day
 * begins. partnersWishes takes the date from the books, goes through each seeded account and kind
 * of business, and joins new contracts made by beginning with steps on running ones, which changes
 * picks and changing words. A last batch is addressed to nobody. The contracts must already be in
 * the books when this runs, or changes has nothing to pick from.
 */
import { add } from '../../../base/core/common/decimal';
import { MULTI_PLEDGED_BOND_CODE, marketType } from '../../../base/core/common/vocabulary/codes';
import { outsiders, type Participant, participantOf } from '../bonds/participants';
import type { Account } from '../exchange/account';
import type { Books, ExchangeHost } from '../exchange/books';
import type { Security } from '../securities';
import { type Contract, numberOfContract, type Pledged } from './contracts';
import { type Business, type Declared, declaredAs, type Side, type What } from './declared';
import { daysBetween, daysLater } from './interest';
import { bondsOf, isSeeded } from './seed-contracts';
import type { Terms } from './terms';

// What partners outside want when the day begins. It stands until somebody answers it.

export interface Wish {
  terms: Terms;
  by: Participant;
  /** Nobody: it is for everybody to read. */
  to: Participant | undefined;
  /**
   * Set when the wish is about a contract that runs; a wish to begin one has none.
   */
  contract?: Contract | undefined;
}

const DAYS = 7;
const QTY = 500;
const RATE = 0.0215;
/** Of each there are two, one to take and one to refuse. */
const TWICE = [0, 1];
const INTENTIONS = 12;

export function partnersWishes(books: Books, { securities }: Pick<ExchangeHost, 'securities'>): Wish[] {
  const today = books.moment().date;
  const own = [...books.accounts.values()].filter(isSeeded);
  const begin = (business: Business, side: Side, bonds: readonly Security[], more: Partial<Declared> = {}): Terms =>
    beginning({ business, what: 'begin', side, ...more }, bonds, today);
  const wishes = own.flatMap((account) =>
    (['sh', 'sz', 'loan'] as const).flatMap((business) => {
      // Loans fall to Shenzhen together with sz, so their partner and the account's own
      // participant are looked up in that market.
      const market = business === 'sh' ? marketType.sh : marketType.sz;
      const [by] = outsiders.filter((one) => one.market === market) as [Participant];
      const to = participantOf(account.project, market);
      const bonds = bondsOf(securities, business);
      // Each of the two passes gives three wishes in Shanghai, two in Shenzhen and one for loans.
      // A loan takes two neighbouring bonds, the first to borrow and the second to pledge, so the
      // second pass reads bonds[1] and bonds[2].
      const fresh = TWICE.flatMap((at) => [
        begin(business, 'borrower', business === 'loan' ? [bonds[at]!, bonds[at + 1]!] : [bonds[at]!]),
        ...(business === 'loan' ? [] : [begin(business, 'lender', [bonds[at]!])]),
        ...(business === 'sh' ? [begin(business, 'borrower', bonds.slice(0, 3))] : []),
      ]);
      return [...fresh.map((terms): Wish => ({ terms, by, to })), ...changes(books, account, business, today)];
    }),
  );
  const bonds = securities.of(({ market, code }) => market === marketType.sh && code.startsWith('1754'));
  const open = outsiders.slice(0, INTENTIONS).map((by, at): Wish => {
    const terms = begin('sh', at % 2 ? 'lender' : 'borrower', [bonds[at]!], { isIntention: true });
    // The rate rises by 0.0001 with each intention: 0.0215 for the first, 0.0216 for the next,
    // 0.0226 for a twelfth.
    return { terms: { ...terms, rate: add(terms.rate, at / 10_000) }, by, to: undefined };
  });
  return [...wishes, ...open];
}

/** Of what an account has lent, so that each kind of contract that it can have is left without a wish, too. */
function changes({ contracts }: Books, account: Account, business: Business, today: number): Wish[] {
  // A borrower with a projectid is one of the own accounts, so no partner outside could ask for
  // anything on that contract.
  const lent = [...contracts.of(account.project.projectid)].flatMap(({ contract, side }) =>
    side === 'lender' && contract.business === business && !contract.borrower.projectid ? [contract] : [],
  );
  const [past, due, later] = [
    lent.filter((one) => one.due < today),
    lent.filter((one) => one.due === today),
    lent.filter((one) => one.due > today),
  ];
  // Index 0 of each group is passed over, which is the contract left without a wish. A group that
  // is too short gives undefined here, and the flatMap below drops that entry.
  const wanted: [What, Contract | undefined][] = [
    ['release', past[1]],
    ['renew', due[1]],
    ['stop', later[1]],
    ['change', later[2]],
    ...(business === 'loan' ? [['buyBack', due[2]] as [What, Contract | undefined]] : []),
  ];
  return wanted.flatMap(([what, contract]) =>
    contract ? [{ terms: changing(what, contract, today), by: contract.borrower, to: contract.lender, contract }] : [],
  );
}

function beginning(declared: Declared, bonds: readonly Security[], today: number): Terms {
  const [security, ...others] = bonds as [Security];
  const isLoan = declared.business === 'loan';
  const property = declared.business === 'sh' ? '' : '00';
  // nobody borrows a bond against the same one
  const given = isLoan ? bonds.slice(1) : bonds;
  // A repo asks 95 for each bond: 500 of one make 47,500, and three bonds make 1,500 and 142,500
  // in the totals below. A loan moves bonds and no money, so its amounts stay 0.
  const pledged = given.map((bond): Pledged => ({ security: bond, qty: QTY, amount: isLoan ? 0 : QTY * 95, property }));
  return {
    ...{ ...blank, ...declared, market: security.market, security, in: pledged, rate: RATE },
    stkcode: others.length && !isLoan ? MULTI_PLEDGED_BOND_CODE : security.code,
    ...{ qty: isLoan ? QTY : QTY * bonds.length, amount: isLoan ? 0 : QTY * 95 * bonds.length },
    ...{ days: DAYS, due: daysLater(today, DAYS), told: { entrust_prop: declaredAs[declared.business].begin } },
  };
}

function changing(what: What, contract: Contract, today: number): Terms {
  const { business, pledged, lent, rate, begun, due, amount } = contract;
  const security = lent?.security ?? pledged[0]!.security;
  const isRenewal = what === 'renew';
  // A change swaps the first pledged bond for itself. With 1,000 in pledge, Shenzhen terms send
  // 1,000 out and bring 1,100 in; Shanghai terms tell only the 1,100, because pledgeAfter reads
  // those as the whole new pledge.
  const swapped = what === 'change' ? pledged.slice(0, 1) : [];
  return {
    ...{ ...blank, business, what, side: 'borrower', market: security.market, stkcode: security.code, security },
    ...{ qty: lent?.qty ?? add(0, ...pledged.map(({ qty }) => qty)), rate, amount: lent ? 0 : amount },
    days: isRenewal ? DAYS : daysBetween(begun, what === 'stop' ? today : due),
    due: isRenewal ? daysLater(today, DAYS) : what === 'stop' ? today : due,
    // the same bond, a few more of it
    in: isRenewal && !lent ? pledged : swapped.map((bond) => ({ ...bond, qty: bond.qty + 100 })),
    out: business === 'sh' ? [] : swapped,
    told: { entrust_prop: declaredAs[business][what], contract: numberOfContract(contract) },
  };
}

/**
 * Both builders spread this first, so whatever they set later wins. Terms from beginning keep this
 * very `out` array, so it must not be changed in place.
 */
const blank = {
  ...{ projectid: 0, in: [], out: [], fruits: 0, trader: '', investor: '', company: '', answered: '' },
} satisfies Partial<Terms>;
