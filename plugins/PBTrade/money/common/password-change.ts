import { AccountPassword, type Asset, PB_LBM, textOf } from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import { digitsOf } from './amounts';
import { askWithSecret, type SecretHost, type Told } from './secret-request';

// Another password for an account: the one that its trades ask for, or the one for its money.

export const passwordKinds = [
  { value: AccountPassword.trade, label: '交易密码' },
  { value: AccountPassword.fund, label: '资金密码' },
] as const;
type Kind = (typeof passwordKinds)[number]['value'];
type Field = 'old' | 'next' | 'again';

export class PasswordChange {
  projectid = '';
  kind: Kind = AccountPassword.trade;
  typed: Readonly<Record<Field, string>> = empty;
  tip = '';
  isSuccess = false;
  isRunning = false;

  constructor(private readonly host: SecretHost & { accounts(): readonly Asset[] }) {
    makeObservable<this, 'told'>(this, {
      ...{ projectid: observableRef, kind: observableRef, typed: observableRef, tip: observableRef },
      ...{ isSuccess: observableRef, isRunning: observableRef },
      ...{ choose: action, type: action, change: action, leave: action, told: action },
    });
  }

  choose(choice: { projectid?: string; kind?: Kind }): void {
    Object.assign(this, choice);
    this.leave();
  }

  leave(): void {
    this.typed = empty;
    this.tip = '';
    this.isSuccess = false;
  }

  type(field: Field, text: string): void {
    this.typed = { ...this.typed, [field]: digitsOf(text).slice(0, 8) };
  }

  private get refusal(): string {
    const { old, next, again } = this.typed;
    if (!this.projectid) return '请选择需修改密码的产品账户';
    if (!old) return '请输入原密码';
    if (next.length < 6) return '新密码应为6至8位数字';
    if (next === old) return '新密码不能与原密码相同';
    return next === again ? '' : '两次输入的新密码不一致';
  }

  change(): void {
    if (this.isRunning) return;
    const { kind, projectid, typed } = this;
    const account = this.host.accounts().find((one) => textOf(one.projectid) === projectid);
    this.isSuccess = false;
    this.tip = this.refusal;
    if (this.tip || !account) return;
    this.isRunning = true;
    this.typed = empty;
    const params = (old_password = '', new_password = '') => ({
      ...{ fundacct: account.fundacct, password_type: kind, old_password, new_password },
    });
    const request = { funcid: PB_LBM.ACCOUNT_CHANGE_PASSWORD, passwords: [typed.old, typed.next], params };
    askWithSecret(this.host, request, (told) => this.told(told, `${account.fundname}/${account.projectname}`));
  }

  private told(told: Told, name: string): void {
    this.isRunning = false;
    this.isSuccess = told.state === 'done';
    if ('errmsg' in told) this.tip = `${name}：${told.errmsg || '密码修改失败'}`;
    else this.tip = this.isSuccess ? `${name}：密码修改成功` : `${name}：密码修改超时，新密码可能已生效，请核对`;
  }
}

const empty = { old: '', next: '', again: '' } as const;
