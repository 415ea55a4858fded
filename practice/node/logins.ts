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
import { writeWholeFile } from '../../base/core/node/files';
import { type Employee, userStates } from '../common/back-office/staff-records';
import { PRACTICE_PASSWORD } from '../common/seed-users';
import { type Line, type Reply, refuse } from './calls';

export interface Session {
  readonly id: string;
  readonly user: Employee;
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
  private readonly passwords = new Map<Employee, string>();
  private readonly unregistered: Set<Employee>;
  private readonly elsewhere: Set<Employee>;
  readonly publicKey: string;

  /** Whoever joins the firm later is in the list, too. */
  constructor(
    private readonly keys: KeyPairKeyObjectResult,
    private readonly users: readonly Employee[],
    private readonly today: () => number,
  ) {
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
  find(account: string, secret: string): Employee | undefined {
    const user = this.users.find((user) => user.account === account || String(user.uid) === account);
    return user && this.decrypt(secret) === this.password(user) ? user : undefined;
  }

  /** The user, or why the login is refused. */
  check(
    account: string,
    secret: string,
    { centre, site }: Pick<Line, 'centre' | 'site'>,
    force: boolean,
  ): Employee | Reply {
    const user = this.find(account, secret);
    if (!user) return refuse(LoginErrno.WRONG_PASSWORD, '账户或密码错误');
    if (!user.centres.includes(centre)) return refuse(LoginErrno.WRONG_CENTRE, '账户不在该交易中心，请更换站点');
    if (user.barredSites.has(site)) return refuse(LoginErrno.WRONG_CENTRE, '账户不能在该网点登录，请更换站点');
    if (user.status !== userStates.normal) return refuse(LoginErrno.WRONG_PASSWORD, '账户已被冻结或注销，请联系管理员');
    if (Number(user.details['user_validdate']) < this.today())
      return refuse(LoginErrno.WRONG_PASSWORD, '账户已过有效日期，请联系管理员');
    if (this.unregistered.has(user)) return refuse(LoginErrno.NOT_REGISTERED, '账户尚未注册');
    const isElsewhere = this.elsewhere.has(user) || this.sessionsOf(user).some((session) => session.line?.isOpen);
    if (isElsewhere && !force) return refuse(LoginErrno.LOGGED_IN, '该账户已在其他终端登录，是否继续登录？');
    return user;
  }

  /** Ends the user's other sessions. */
  open(user: Employee, line: Line): Session {
    this.dismiss(user, line);
    this.elsewhere.delete(user);
    const session = { id: randomBytes(32).toString('hex'), user, line };
    this.sessions.set(session.id, session);
    return session;
  }

  /** His sessions end, and their terminals hear of it: but for the one at this line. */
  dismiss(user: Employee, line?: Line): void {
    for (const other of this.sessionsOf(user)) {
      this.end(other);
      if (other.line !== line) {
        other.line?.send(JSON.stringify({ topic: 'sys.userManager', data: { err: 'invalidSession' } }));
      }
    }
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

  register(user: Employee): void {
    this.unregistered.delete(user);
  }

  changePassword(user: Employee, password: string): void {
    this.passwords.set(user, password);
  }

  mustChangePassword(user: Employee): boolean {
    return Boolean(user.mustChangePassword) && !this.passwords.has(user);
  }

  private password(user: Employee): string {
    return this.passwords.get(user) ?? PRACTICE_PASSWORD;
  }

  private sessionsOf(user: Employee): Session[] {
    return this.all().filter((session) => session.user === user);
  }
}
