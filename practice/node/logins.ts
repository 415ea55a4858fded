import {
  constants,
  createPrivateKey,
  createPublicKey,
  generateKeyPair,
  type KeyPairKeyObjectResult,
  privateDecrypt,
  randomBytes,
} from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { LoginErrno } from '../../base/backend/common/login-answer';
import type { CenterName } from '../../base/core/common/vocabulary/enums';
import { writeWholeFile } from '../../base/core/node/files';
import { PRACTICE_PASSWORD, SEED_USERS, type SeedUser } from '../common/seed-users';
import { type Line, type Reply, refuse } from './calls';

export interface Session {
  readonly id: string;
  readonly user: SeedUser;
  /** Where the user's pushes go: the "msg" line that carried the login, or the one that took its place. */
  line: Line | undefined;
}

/** For what a login must not show. They last, as a terminal that starts anew by itself may still have what they hide. */
export async function createLoginKeys(folder: string): Promise<KeyPairKeyObjectResult> {
  const file = join(folder, 'login-key.pem');
  if (existsSync(file)) {
    const privateKey = createPrivateKey(readFileSync(file));
    return { privateKey, publicKey: createPublicKey(privateKey) };
  }
  const keys = await promisify(generateKeyPair)('rsa', { modulusLength: 2048 });
  writeWholeFile(file, keys.privateKey.export({ type: 'pkcs8', format: 'pem' }), 0o600);
  return keys;
}

/** Who is logged in, and with which password. Lasts as long as the servers run. */
export class Logins {
  private readonly sessions = new Map<string, Session>();
  private readonly passwords = new Map<SeedUser, string>();
  private readonly users: readonly SeedUser[];
  private readonly unregistered: Set<SeedUser>;
  private readonly elsewhere: Set<SeedUser>;
  readonly publicKey: string;

  /** The firm has so many projects; users may trade fewer. */
  constructor(
    private readonly keys: KeyPairKeyObjectResult,
    projects: number,
  ) {
    this.users = SEED_USERS.map((user) => ({ ...user, projects: Math.min(user.projects, projects) }));
    this.unregistered = new Set(this.users.filter((user) => user.unregistered));
    this.elsewhere = new Set(this.users.filter((user) => user.loggedInElsewhere));
    this.publicKey = keys.publicKey.export({ type: 'spki', format: 'pem' }).toString();
  }

  /** The clear text, or nothing when it was not encrypted for these servers. */
  decrypt(secret: string): string | undefined {
    const key = { key: this.keys.privateKey, padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha256' };
    try {
      return privateDecrypt(key, Buffer.from(secret, 'base64')).toString();
    } catch {
      return undefined;
    }
  }

  /** The user with this account and (encrypted) password. */
  find(account: string, secret: string): SeedUser | undefined {
    const user = this.users.find((user) => user.account === account || String(user.uid) === account);
    return user && this.decrypt(secret) === this.password(user) ? user : undefined;
  }

  /** The user, or why the login is refused. */
  check(account: string, secret: string, centre: CenterName, force: boolean): SeedUser | Reply {
    const user = this.find(account, secret);
    if (!user) return refuse(LoginErrno.WRONG_PASSWORD, '账户或密码错误');
    if (!user.centres.includes(centre)) return refuse(LoginErrno.WRONG_CENTRE, '账户不在该交易中心，请更换站点');
    if (this.unregistered.has(user)) return refuse(LoginErrno.NOT_REGISTERED, '账户尚未注册');
    const isElsewhere = this.elsewhere.has(user) || this.sessionsOf(user).some((session) => session.line?.isOpen);
    if (isElsewhere && !force) return refuse(LoginErrno.LOGGED_IN, '该账户已在其他终端登录，是否继续登录？');
    return user;
  }

  /** Ends the user's other sessions. */
  open(user: SeedUser, line: Line): Session {
    for (const other of this.sessionsOf(user)) {
      this.end(other);
      if (other.line !== line) {
        other.line?.send(JSON.stringify({ topic: 'sys.userManager', data: { err: 'invalidSession' } }));
      }
    }
    this.elsewhere.delete(user);
    const session = { id: randomBytes(32).toString('hex'), user, line };
    this.sessions.set(session.id, session);
    return session;
  }

  session(id: unknown): Session | undefined {
    return typeof id === 'string' ? this.sessions.get(id) : undefined;
  }

  all(): Session[] {
    return [...this.sessions.values()];
  }

  /** Nobody hears of it. */
  forget(): void {
    this.sessions.clear();
  }

  end(session: Session): void {
    this.sessions.delete(session.id);
  }

  register(user: SeedUser): void {
    this.unregistered.delete(user);
  }

  changePassword(user: SeedUser, password: string): void {
    this.passwords.set(user, password);
  }

  mustChangePassword(user: SeedUser): boolean {
    return Boolean(user.mustChangePassword) && !this.passwords.has(user);
  }

  private password(user: SeedUser): string {
    return this.passwords.get(user) ?? PRACTICE_PASSWORD;
  }

  private sessionsOf(user: SeedUser): Session[] {
    return this.all().filter((session) => session.user === user);
  }
}
