import { SEED_USERS } from './seed-users';

/** Each user has an account at both sources of the second quote level, which comes with the firm's parameters. */
export function level2Account(uid: number, source: 'plus' | 'ama'): { account: string; pwd: string } {
  return { account: `${source}-${uid}`, pwd: `secret-of-${source}-${uid}` };
}

export function level2Password(account: string): string | undefined {
  const [source, uid] = account.split('-');
  const isKnown = SEED_USERS.some((user) => String(user.uid) === uid) && (source === 'plus' || source === 'ama');
  return isKnown ? level2Account(Number(uid), source).pwd : undefined;
}
