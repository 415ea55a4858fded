/*
 * Changes one of an account's two passwords at the firm and keeps what the panel shows meanwhile.
 * `change` checks what `type` has gathered, marks the shared `Running` as busy and hands both
 * passwords to `askWithSecret`; the outcome returns through `told`, once or, after a timeout,
 * possibly a second time. The number of the attempt decides whether it still belongs in the panel,
 * and `hasLeft` whether it goes to `notify` as well, until `open` is called again.
 */
import { AccountPassword, type Asset, PB_LBM, textOf } from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import { digitsOf } from './amounts';
import { accountLabel } from './bank-transfer';
import {
  askWithSecret,
  JustTold,
  type MoneyNotice,
  type Notify,
  Running,
  type SecretHost,
  type Told,
} from './secret-request';

// Another password for an account: the one that its trades ask for, or the one for its money.

export const passwordKinds = [
  { value: AccountPassword.trade, label: '交易密码' },
  { value: AccountPassword.fund, label: '资金密码' },
] as const;
type Kind = (typeof passwordKinds)[number]['value'];
type Field = 'old' | 'next' | 'again';

export interface PasswordHost extends SecretHost {
  accounts(): readonly Asset[];
  readonly notify: Notify;
}

export class PasswordChange {
  projectid = '';
  kind: Kind = AccountPassword.trade;
  typed: Readonly<Record<Field, string>> = empty;
  tip = '';
  isSuccess = false;
  private hasLeft = false;
  private attempts = 0;
  private readonly justTold: JustTold;

  /** `changes`: those of the whole window, whichever panel began them. */
  constructor(
    private readonly host: PasswordHost,
    private readonly changes = new Running(),
  ) {
    this.justTold = new JustTold(host.clock);
    makeObservable<this, 'told' | 'clear'>(this, {
      ...{ projectid: observableRef, kind: observableRef, typed: observableRef, tip: observableRef },
      isSuccess: observableRef,
      ...{ choose: action, type: action, change: action, leave: action, clear: action, told: action },
    });
  }

  get isRunning(): boolean {
    return this.changes.isRunning;
  }

  get options(): readonly { value: string; label: string }[] {
    return this.host.accounts().map((account) => ({ value: textOf(account.projectid), label: accountLabel(account) }));
  }

  /**
   * Overwrites just what is given. The digits go too, as they were typed for the choice before.
   */
  choose(choice: { projectid?: string; kind?: Kind }): void {
    Object.assign(this, choice);
    this.clear();
  }

  open(): void {
    this.hasLeft = false;
  }

  /** Nobody sees it any more. */
  leave(): void {
    this.hasLeft = true;
    this.clear();
  }

  private clear(): void {
    this.typed = empty;
    this.tip = '';
    this.isSuccess = false;
  }

  type(field: Field, text: string): void {
    this.justTold.type();
    this.typed = { ...this.typed, [field]: digitsOf(text).slice(0, 8) };
  }

  private get account(): Asset | undefined {
    return this.host.accounts().find(({ projectid }) => textOf(projectid) === this.projectid);
  }

  /**
   * The first broken rule is the one told. The upper bound of 8 isn't checked here, since `type`
   * cuts there.
   */
  private get refusal(): string {
    const { old, next, again } = this.typed;
    if (!this.account) return '请选择需修改密码的产品账户';
    if (!old) return '请输入原密码';
    if (next.length < 6) return '新密码应为6至8位数字';
    if (next === old) return '新密码不能与原密码相同';
    return next === again ? '' : '两次输入的新密码不一致';
  }

  change(): void {
    // `leavesPress` starts its wait anew when it says yes, so it isn't asked while a change runs.
    if (this.isRunning || this.justTold.leavesPress()) return;
    const { account, kind, typed } = this;
    this.isSuccess = false;
    this.tip = this.refusal;
    if (this.tip || !account) return;
    // Begun after the checks: a refusal would otherwise leave all panels that share `changes`
    // busy.
    const end = this.changes.begin();
    const attempt = ++this.attempts;
    const { label } = passwordKinds.find(({ value }) => value === kind)!;
    // Empties the fields; the local `typed` still holds the passwords for the request.
    this.typed = empty;
    const params = (old_password = '', new_password = '') => ({
      ...{ fundacct: account.fundacct, password_type: kind, old_password, new_password },
    });
    const request = { funcid: PB_LBM.ACCOUNT_CHANGE_PASSWORD, passwords: [typed.old, typed.next], params };
    askWithSecret(this.host, request, (told) => {
      // Does nothing the second time, so a late answer doesn't free the button while a newer
      // change runs.
      end();
      this.told(told, `${account.fundname}/${account.projectname} ${label}`, attempt);
    });
  }

  private told(told: Told, name: string, attempt: number): void {
    const { kind, text } = outcomeOf(told);
    // If change 1 times out, 2 is sent and 1 is answered then, 1 isn't 2: the panel stays as it is
    // and a notice tells of 1.
    const isLatest = attempt === this.attempts;
    if (isLatest) {
      this.isSuccess = kind === 'done';
      this.tip = `${name}：${text}`;
      this.justTold.tell();
    }
    // a late answer is no word about the change that was sent since
    if (this.hasLeft || !isLatest) this.host.notify({ kind, text, about: name });
  }
}

function outcomeOf(told: Told): Omit<MoneyNotice, 'about'> {
  if (told.state === 'done') return { kind: 'done', text: '密码修改成功' };
  if (told.state === 'unknown') return { kind: 'warn', text: '密码修改超时，新密码可能已生效，请核对' };
  return { kind: 'error', text: told.errmsg || '密码修改失败' };
}

/**
 * May stand below the class, because field initializers read it when an instance is made, not when
 * the class is defined.
 */
const empty = { old: '', next: '', again: '' } as const;
