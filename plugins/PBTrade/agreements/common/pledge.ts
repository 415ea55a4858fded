import { Dict, isBlankValue, numberOf, type TradeRow, textOf } from '@ob/trade';

// What a declaration pledges, and what it takes out of the pledge.

export interface PledgedBond {
  readonly stkid: string;
  readonly stkcode: string;
  readonly name: string;
  readonly qty: string;
  /** Freely traded, or not before some day. */
  readonly property: string;
}

export interface PledgeChange {
  readonly in: readonly PledgedBond[];
  readonly out: readonly PledgedBond[];
}

export const noPledge: PledgeChange = { in: [], out: [] };
/** So many can be told at once. */
export const MOST_PLEDGED = 30;
export const properties = Object.entries(Dict.stockPropertyCn).map(([value, label]) => ({ value, label }));

/** A bond can be in pledge twice, with one property and with another. */
export const isPledgedAs = ({ stkid, property }: Pick<PledgedBond, 'stkid' | 'property'>, row: TradeRow): boolean =>
  textOf(row['stkid']) === stkid && textOf(row['stock_property'] ?? property) === property;

const IN = '1';
const OUT = '2';

/** What comes in first. Of what has no quantity the firm hears nothing. */
export function pledgeEntries(change: PledgeChange): TradeRow[] {
  const entries = (bonds: readonly PledgedBond[], impawn_bs: string) =>
    bonds
      .filter(({ qty }) => numberOf(qty) > 0)
      .map(({ stkid, qty, property }) => ({ stkid, impawnqty: qty, stock_property: property, impawn_bs }));
  return [...entries(change.in, IN), ...entries(change.out, OUT)];
}

/** Why a change can't go out. '' when it can. `pledged`: what is there. */
export function pledgeFault(change: PledgeChange, pledged: readonly TradeRow[]): string {
  if (change.in.some(({ qty }) => !(numberOf(qty) > 0))) return '请填写大于0的【质押数量】';
  for (const bond of change.out) {
    const { qty, stkcode } = bond;
    const held = pledged.filter((row) => isPledgedAs(bond, row)).map((row) => numberOf(row['impawnqty']));
    const most = held.reduce((sum, one) => sum + one, 0);
    if (!isBlankValue(qty) && numberOf(qty) > most) return `${stkcode}出质数量超过已质押数量${most}张`;
  }
  return pledgeEntries(change).length > MOST_PLEDGED ? `一次最多变更${MOST_PLEDGED}只质押券` : '';
}
