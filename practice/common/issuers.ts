import { stkType_const } from '../../base/core/common/vocabulary/codes';
import { isBond } from './bonds/terms';
import type { Securities, Security } from './securities';

// Who has issued a security: companies issue their shares, the groups that they belong to bonds.

/** '' for what no company has issued. */
export function issuerNameOf({ stktype, name }: Security): string {
  if (stktype === stkType_const.gp) return `${name}股份有限公司`;
  if (stktype === 'C') return `${name.slice(0, 2)}集团有限公司`;
  return stktype === '2' ? `${name.slice(2, 4)}集团有限公司` : '';
}

export class Issuers {
  /** Numbers under which companies are registered, by their names. */
  private numbers: Map<string, string> | undefined;
  private names = new Map<string, string>();

  constructor(private readonly securities: Pick<Securities, 'all'>) {}

  /** '' for what no company has issued. */
  numberOf(security: Security): string {
    return this.byName().get(issuerNameOf(security)) ?? '';
  }

  nameOf(register: string): string | undefined {
    this.byName();
    return this.names.get(register);
  }

  private byName(): Map<string, string> {
    if (this.numbers) return this.numbers;
    const names = new Set(this.securities.all.map(issuerNameOf).filter(Boolean));
    this.numbers = new Map([...names].map((name, at) => [name, registerNumber(at)]));
    this.names = new Map([...this.numbers].map(([name, register]) => [register, name]));
    return this.numbers;
  }
}

/** 18 characters: the district, the company there, and one by which mistakes are found. */
function registerNumber(at: number): string {
  const number = `91310000MA${String(at + 1).padStart(7, '0')}`;
  const sum = [...number].reduce((all, letter, place) => all + letter.charCodeAt(0) * 3 ** (place % 17), 0);
  return number + '0123456789ABCDEFGHJKLMNPQRTUWXY'[sum % 31];
}

const agencies = ['中诚评级', '联合评级', '东方评级', '新世纪评级', '大公评级'];
/** Who has rated a bond. */
export const agencyOf = ({ code }: Security): string => agencies[Number(code.slice(-3)) % agencies.length]!;
export const ratingAgencies: readonly string[] = agencies;
export const isRated = (security: Security): boolean => isBond(security) && issuerNameOf(security) !== '';
