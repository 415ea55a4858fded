import { div, formatNumWithUnit, isBlankValue, mul, type Numeric, numberOf } from '@ob/trade';

// Bonds are counted in 张 everywhere: in rules, rows, requests and records. Only a field may show their face value instead,
// and what stands beside a quantity tells both.

/** The face value of one bond in yuan. */
export const BOND_FACE = 100;

export const faceOf = (bonds: Numeric): number => mul(bonds, BOND_FACE);
export const bondsOf = (face: Numeric): number => div(face, BOND_FACE);

/** What a field shows of a typed quantity, and what is typed there as a quantity. */
export const faceText = (bonds: string): string => (isBlankValue(bonds) ? '' : String(faceOf(bonds)));
export const bondsText = (face: string): string => (isBlankValue(face) ? '' : String(bondsOf(face)));

/** What is told of a quantity, such as 可入库1000张, in yuan of face value. */
export const toldInFace = (told: string): string =>
  told.replace(/(\d+)(张?)/, (_, bonds: string, unit) => `${faceOf(bonds)}${unit && '元'}`);

/** A part of what is available, in whole trading units: a third of 1000 by tens comes to 330. */
export function shareOf(available: number, parts: number, unit: unknown): number {
  const [share, step] = [div(available, parts), numberOf(unit) || 1];
  return Math.floor(div(share, step)) * step;
}

/** A quantity in the other way of telling it: 1000 comes to "1000张 = 10万元面额", or the other way round. Nothing for nothing. */
export function bothWays(bonds: Numeric, isFaceFirst = false): string {
  const qty = numberOf(bonds) || 0;
  const ways = [`${formatNumWithUnit(qty)}张`, `${formatNumWithUnit(faceOf(qty))}元面额`];
  return qty ? (isFaceFirst ? ways.reverse() : ways).join(' = ') : '';
}
