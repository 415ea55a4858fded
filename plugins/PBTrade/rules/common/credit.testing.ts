/*
 * Gives credit tests an account and a set of cache lookups that answer from plain records held in
 * memory. `CreditAccount` tells what counts as collateral and which targets it may trade, while
 * `creditCache` turns contracts, instructions, loans, bonds and prices into the lookups of a
 * `RulesCache`. What a test leaves out reads as an empty table, a missing row or a price of 0.
 */
import type { Bond, TradeRow } from '@ob/trade';
import type { RulesCache } from './order-form';
import { TestAccount } from './rules.testing';

/** An account with what counts as its collateral, and what it may trade on credit. */
export class CreditAccount extends TestAccount {
  constructor(
    row: TradeRow,
    detail: TradeRow = {},
    readonly lists: { collateral?: readonly string[]; targets?: Readonly<Record<string, TradeRow>> } = {},
  ) {
    // `row` is spread last, so a test can replace either default.
    super({ busiflag: '3', pathtype: 'm', ...row }, detail);
  }

  getCollateral(_market: string, stkcode: string): TradeRow | undefined {
    // An empty row means yes and `undefined` means no; callers get no details of the collateral.
    return this.lists.collateral?.includes(stkcode) ? {} : undefined;
  }

  getTargetStock(_market: string, stkcode: string): TradeRow | undefined {
    return this.lists.targets?.[stkcode];
  }
}

export interface CreditRecords {
  contracts?: readonly TradeRow[];
  instrs?: readonly TradeRow[];
  /** What the firm lends to one account alone, and by code what it lends to everybody. */
  reserved?: readonly TradeRow[];
  lendable?: Readonly<Record<string, number>>;
  bonds?: Readonly<Record<string, Bond>>;
  prices?: Readonly<Record<string, number>>;
}

export function creditCache({ contracts, instrs, reserved, lendable, bonds, prices }: CreditRecords) {
  // Keys are row positions, so equal rows all stay.
  const table = (rows: readonly TradeRow[] = []) => new Map(rows.map((row, index) => [String(index), row]));
  return {
    getCreditContract: () => table(contracts),
    ...{ getInstr: () => table(instrs), placedInstrs: () => instrs ?? [] },
    getCreditPrivate: (id, market, code) =>
      reserved?.find((row) => row['projectid'] === id && row['market'] === market && row['stkcode'] === code),
    getCreditCashPublicByMarketCode: (_pathtype, _market, code) => ({ enable_qty: lendable?.[code] }),
    bond: (_market, code) => bonds?.[code],
    quote: (_market, code) => ({ lastprice: prices?.[code] ?? 0 }),
  } satisfies Partial<RulesCache>;
}
