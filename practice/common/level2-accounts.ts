import { PB_MENU } from '../../base/core/common/vocabulary/menus';
import type { SeedUser } from './seed-users';

/** Each user has an account at both sources of the second quote level, which comes with the firm's parameters. */
export function level2Account(uid: number, source: 'plus' | 'ama'): { account: string; pwd: string } {
  return { account: `${source}-${uid}`, pwd: `secret-of-${source}-${uid}` };
}

export function level2Password(account: string): string | undefined {
  const [source, uid] = account.split('-');
  const isKnown = /^\d+$/.test(uid ?? '') && (source === 'plus' || source === 'ama');
  return isKnown ? level2Account(Number(uid), source).pwd : undefined;
}

/** Day traders order from books of the second level, all others from ordinary quotes. */
export function quoteLevels({ extraMenus = [] }: SeedUser): object {
  return {
    optimumQuote: extraMenus.includes(PB_MENU.T0_TRADE) ? '2,1' : '1',
    ...{ targetStock: '510300:1,000001:0', minReceiveCount: 3, setTimeCheck: 10_000 },
    ...{ lv1ActiveCount: 2, lv2ActiveCount: 6 },
  };
}
