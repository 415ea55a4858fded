import { marketType } from '@ob/trade';
import type { ChosenSecurity } from '../../order-entry/common/order-business';

export interface RepoTerm {
  readonly days: number;
  /** By market. */
  readonly repos: ReadonlyMap<string, ChosenSecurity>;
}

/** The exchanges' repos by the days that their names tell, so that those of the same length stand beside each other. */
export function repoTerms(repos: readonly ChosenSecurity[]): readonly RepoTerm[] {
  const terms = new Map<number, Map<string, ChosenSecurity>>();
  for (const repo of repos) {
    const days = Number(/\d+/.exec(repo.name ?? '')?.[0]);
    if (!days || !exchanges.some(({ market }) => market === repo.market)) continue;
    terms.set(days, (terms.get(days) ?? new Map()).set(repo.market, repo));
  }
  return [...terms].map(([days, of]) => ({ days, repos: of })).sort((one, other) => one.days - other.days);
}

export const exchanges = [
  { market: marketType.sh, label: '沪市' },
  { market: marketType.sz, label: '深市' },
] as const;
