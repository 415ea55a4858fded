/*
 * Turns the raw row of an instruction, plus what it declares about its contract, into typed terms.
 * readTerms flattens the row and its nested contractterms and looks up the security; pledgesOf
 * then takes that half-built result and works out which bonds enter and leave the pledge. A bond
 * that securities doesn't find gives no pledge instead of an error, so an empty list can also mean
 * an unknown code.
 */
import { parseStkid } from '../../../base/core/common/trade/markets';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { MULTI_PLEDGED_BOND_CODE, marketType } from '../../../base/core/common/vocabulary/codes';
import type { Securities, Security } from '../securities';
import type { Pledged } from './contracts';
import type { Declared } from './declared';

// What an instruction about a contract asks for, read from the terms that came with it.

export interface Terms extends Declared {
  projectid: number;
  market: string;
  stkcode: string;
  /**
   * Undefined when securities has nothing under this market and code; a plain pledge of one bond
   * then has an empty `in`.
   */
  security: Security | undefined;
  qty: number;
  rate: number;
  amount: number;
  days: number;
  due: number;
  /** Bonds that go into the pledge, those that leave it, and what of its yield does. */
  in: readonly Pledged[];
  out: readonly Pledged[];
  /**
   * Taken from trans_out_balance, or from out_balance when the first is 0 or can't be read.
   */
  fruits: number;
  /** Of the other side. */
  trader: string;
  investor: string;
  company: string;
  /** Of the declaration that it answers. */
  answered: string;
  /** All that was told, by the names that terminals use. */
  told: TradeRow;
}

/** Codes may have been filled in since, and stand with the instruction itself. */
export function readTerms(row: TradeRow, declared: Declared, securities: Securities): Terms {
  // The list of the row comes last and so replaces one inside contractterms, even with undefined.
  // Without contractterms the spread adds nothing.
  const told: TradeRow = { ...(row['contractterms'] as TradeRow), impawn_list: row['impawn_list'] };
  const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
  // Reads from the told terms, not from the row, and turns NaN or an absent value into 0.
  const of = (name: string) => numberOf(told[name]) || 0;
  const security = securities.get(market, stkcode);
  const terms = {
    ...{ ...declared, projectid: Number(row['projectid']), market, stkcode, security, told },
    ...{ qty: numberOf(row['instrqty']) || 0, rate: numberOf(row['instrprice']) || 0, amount: of('matchamt') },
    ...{ days: of('bb_days'), due: of('bb_matchdate'), trader: textOf(row['trdrivaltrader']) },
    ...{ investor: textOf(row['trdrivalinvestor']), company: textOf(row['trdrivalcompany']) },
    answered: textOf(row['exec_id'] || row['cbpconfer_id']),
    fruits: of('trans_out_balance') || of('out_balance'),
  };
  return { ...terms, ...pledgesOf(terms, securities) };
}

type Line = Omit<Terms, 'in' | 'out'>;

function pledgesOf(terms: Line, securities: Securities): Pick<Terms, 'in' | 'out'> {
  const { told, security, qty, amount, business, what, market, stkcode } = terms;
  const listed = Array.isArray(told['impawn_list']) ? (told['impawn_list'] as TradeRow[]) : [];
  // Only a change in this market names one bond for each way. A change elsewhere falls to the list
  // when its code is the multi-bond one, and otherwise to the single security.
  const isSwap = what === 'change' && market === marketType.sz;
  if (business === 'loan' || (stkcode === MULTI_PLEDGED_BOND_CODE && !isSwap)) {
    // Going out needs an explicit 2, while a bond without any letter goes in. One with another
    // letter lands in neither list.
    const isOut = (bond: TradeRow) => letterOf(bond['impawn_bs']) === '2';
    const isIn = (bond: TradeRow) => !bond['impawn_bs'] || letterOf(bond['impawn_bs']) === '1';
    const read = (bonds: readonly TradeRow[]) => bonds.flatMap((bond) => pledgedOf(bond, securities));
    return { in: read(listed.filter(isIn)), out: read(listed.filter(isOut)) };
  }
  const property = textOf(told['stock_property']);
  if (!isSwap) {
    return { in: security ? [{ security, qty, amount, property }] : [], out: [] };
  }
  const swapped = (way: 'in' | 'out'): Pledged[] => {
    const bond = securities.get(market, textOf(told[`trans_${way}_stkcode`]));
    // Each way has fields of its own: `in` reads trans_in_stkcode and trans_in_stkqty. No amount
    // is read for them, so it stays 0.
    const number = numberOf(told[`trans_${way}_stkqty`]) || 0;
    const kind = textOf(told[`stock_property_${way}`]) || property;
    return bond ? [{ security: bond, qty: number, amount: 0, property: kind }] : [];
  };
  return { in: swapped('in'), out: swapped('out') };
}

/**
 * Gives one entry or none, so that flatMap drops bonds whose stkid can't be parsed or isn't known.
 */
function pledgedOf({ stkid, impawnqty, impawnamt, stock_property }: TradeRow, securities: Securities): Pledged[] {
  const named = parseStkid(textOf(stkid));
  const security = named && securities.get(named.market, named.stkcode);
  const property = textOf(stock_property);
  return security ? [{ security, qty: numberOf(impawnqty) || 0, amount: numberOf(impawnamt) || 0, property }] : [];
}

/** Messages carry letters as their codes. */
export function letterOf(value: unknown): string {
  // The number 50 becomes "2" and 49 becomes "1", while text goes through textOf. A plain number 1
  // would not become "1".
  return typeof value === 'number' ? String.fromCharCode(value) : textOf(value);
}
