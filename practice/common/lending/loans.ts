import { add } from '../../../base/core/common/decimal';

// Securities that the firm has borrowed for one client alone, until a day. What he sells short of them is given back by
// buying it; the rest stays his to sell.

export interface Loan {
  readonly compactId: string;
  readonly projectid: number;
  readonly market: string;
  readonly code: string;
  readonly name: string;
  readonly qty: number;
  /** What isn't sold yet. */
  unsold: number;
  /** What one was worth when it was borrowed. */
  readonly price: number;
  /** A year's, as a fraction. */
  rate: number;
  days: number;
  /** As 20261231. It can be sold from the first day on. */
  readonly begin: number;
  end: number;
}

export type NewLoan = Omit<Loan, 'compactId' | 'unsold'> & { unsold?: number };

export class Loans {
  private readonly all: Loan[] = [];

  add(loan: NewLoan): Loan {
    const made = { unsold: loan.qty, ...loan, compactId: String(20_260_001 + this.all.length) };
    this.all.push(made);
    return made;
  }

  of(projectid: number, today: number): Loan[] {
    return this.all.filter((loan) => loan.projectid === projectid && loan.begin <= today);
  }

  find(projectid: number, compactId: string): Loan | undefined {
    return this.all.find((loan) => loan.projectid === projectid && loan.compactId === compactId);
  }

  /** What is sold of them, the oldest first. What none of them has is one part more, without a loan. */
  sell(
    { projectid, market, stkcode }: { projectid: number; market: string; stkcode: string },
    qty: number,
    today: number,
  ) {
    const parts: { loan?: Loan; qty: number }[] = [];
    let left = qty;
    for (const loan of this.of(projectid, today)) {
      if (loan.market !== market || loan.code !== stkcode) continue;
      const part = Math.min(left, loan.unsold);
      if (!part) continue;
      loan.unsold = add(loan.unsold, -part);
      left = add(left, -part);
      parts.push({ loan, qty: part });
    }
    return left ? [...parts, { qty: left }] : parts;
  }
}
