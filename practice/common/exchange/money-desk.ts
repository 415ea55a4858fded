import { add, sub } from '../../../base/core/common/decimal';
import {
  AccountPassword,
  AtpTransDirection,
  accountBusiFlag,
  asset_path_type,
  BankTransferDirection,
  FundTransferType,
} from '../../../base/core/common/vocabulary/codes';
import { hasTwoCentres } from '../base-info/accounts';
import type { Project } from '../seed-projects';
import { type Account, money } from './account';
import type { Books } from './books';

// Money beside what accounts trade with: at banks, and at the counter UF20 where another one trades. What leaves one
// place comes to the other, and each move is written down.

export interface Bank {
  no: string;
  name: string;
  /** Milliseconds until it answers. */
  late?: number;
  /** Says this to every transfer. */
  refusal?: string;
}

const banks: readonly Bank[] = [
  { no: '1', name: '衡江银行' },
  { no: '2', name: '远岫银行', late: 8000 },
  { no: '3', name: '止水银行', refusal: '止水银行拒绝：超过单日转账限额' },
];

/** Of the bank, and those that clients give their fund accounts. They are digits only. */
export const BANK_PASSWORD = '123456';
const FUND_PASSWORD = '654321';

/** Which money it was: 银证 for banks, 资金调整 where the books were corrected, else between counters. */
export type MoneyKind = '银证转入' | '银证转出' | '资金划入' | '资金划出' | '资金调整';

export interface MoneyMove {
  serial: number;
  projectid: number;
  date: number;
  time: number;
  kind: MoneyKind;
  /** Below 0: it left the account. */
  amount: number;
  /** What the account had afterwards. */
  left: number;
  remark: string;
}

export interface Refusal {
  errno: number;
  errmsg: string;
}

type Centre = 'atpsh' | 'atpsz';
type Place = 'uf20' | 'trade' | Centre;

const { SINGLE_PARTITIONS, ...twoCentres } = AtpTransDirection;
const ways: Readonly<Record<string, readonly [from: Place, to: Place]>> = {
  [twoCentres.UF20_TO_ATP_SHENGHAI]: ['uf20', 'atpsh'],
  [twoCentres.UF20_TO_ATP_SHENZHEN]: ['uf20', 'atpsz'],
  [twoCentres.ATP_SHANGHAI_TO_UF20]: ['atpsh', 'uf20'],
  [twoCentres.ATP_SHENEN_TO_UF20]: ['atpsz', 'uf20'],
  [twoCentres.ATP_SHANGHAI_TO_SHENZHEN]: ['atpsh', 'atpsz'],
  [twoCentres.ATP_SHENZHEN_TO_ATP_SHANGHAI]: ['atpsz', 'atpsh'],
};

const AT_BANKS = 20_000_000;
const AT_UF20 = 3_000_000;
const PENDING = 60314006;
const refused = (errmsg: string, errno = 60314001): Refusal => ({ errno, errmsg });

export class MoneyDesk {
  readonly moves: MoneyMove[] = [];
  private readonly atBanks = new Map<string, number>();
  /** Of accounts that trade at another counter. */
  private readonly atUf20 = new Map<number, number>();
  /** Of what an account with two centres has. The rest is in Shanghai. */
  private readonly inShenzhen = new Map<number, number>();
  private readonly passwords = new Map<string, string>();

  constructor(private readonly books: Books) {}

  /** The first account of each product has one at each bank, the others at the first. */
  banksOf({ projectname, busiflag }: Project): readonly Bank[] {
    if (busiflag === accountBusiFlag.futures) return [];
    return projectname === '普通一号' ? banks : banks.slice(0, 1);
  }

  atBank({ projectid }: Project, { no }: Bank): number {
    return this.atBanks.get(`${projectid}:${no}`) ?? AT_BANKS;
  }

  isPassword({ projectid }: Project, kind: string, text: string | undefined): boolean {
    return text === (this.passwords.get(`${projectid}:${kind}`) ?? FUND_PASSWORD);
  }

  changePassword({ projectid }: Project, kind: string, text: string): void {
    this.passwords.set(`${projectid}:${kind}`, text);
  }

  /** What can go to a bank: on ATP what is at UF20, on credit nothing that is owed. */
  fetchable(account: Account): number {
    if (account.project.pathtype === asset_path_type.ATP) return this.at('uf20', account);
    return this.at('trade', account);
  }

  /** Why it doesn't go, or nothing when it went. */
  transfer(account: Account, bank: Bank, direction: string, amount: number): Refusal | undefined {
    const { project } = account;
    const isIn = direction === BankTransferDirection.toSecurities;
    if (bank.refusal) return refused(bank.refusal);
    if (isIn && amount > this.atBank(project, bank)) return refused('银行账户余额不足，请核对后再试', PENDING);
    if (!isIn && amount > this.fetchable(account)) return refused('转出金额大于账户可取资金');
    const signed = isIn ? amount : -amount;
    this.atBanks.set(`${project.projectid}:${bank.no}`, money(sub(this.atBank(project, bank), signed)));
    this.move(project.pathtype === asset_path_type.ATP ? 'uf20' : 'trade', account, signed);
    this.note(account, isIn ? '银证转入' : '银证转出', signed, bank.name);
    return undefined;
  }

  balances(account: Account): Readonly<Record<string, number>> {
    const { project } = account;
    const isSplit = hasTwoCentres(project);
    return {
      ...{ enable_balance_uft: account.available, fetch_balance_uft: this.at('trade', account) },
      ...{ enable_balance_uf20: this.at('uf20', account), fetch_balance_uf20: this.at('uf20', account) },
      ...(isSplit && {
        enable_balance_atpsh: this.at('atpsh', account),
        enable_balance_atpsz: this.at('atpsz', account),
      }),
    };
  }

  /** Between counters, and the centres of one. */
  allocate(account: Account, type: string, way: string, amount: number): Refusal | undefined {
    const { project } = account;
    const isIn = type === FundTransferType.in;
    if (hasTwoCentres(project) !== way in ways) return refused('划拨方向与账户的中心数量不符：atp_trans_direction');
    const [from, to] = ways[way] ?? (isIn ? (['uf20', 'trade'] as const) : (['trade', 'uf20'] as const));
    if ((isIn && to === 'uf20') || (!isIn && from === 'uf20')) return refused('划拨方向不符：trans_direction');
    if (amount > this.at(from, account)) return refused('划拨金额大于转出方可用资金');
    this.move(from, account, -amount);
    this.move(to, account, amount);
    this.note(account, isIn ? '资金划入' : '资金划出', isIn ? amount : -amount, `${names[from]}至${names[to]}`);
    return undefined;
  }

  /** Corrects the books. What isn't there can't be taken. */
  adjust(account: Account, amount: number, remark: string): string {
    if (-amount > account.available) return `调减金额大于可用资金${account.available}`;
    account.bring(amount);
    this.note(account, '资金调整', amount, remark);
    return '';
  }

  private at(place: Place, account: Account): number {
    const { projectid, pathtype } = account.project;
    const isElsewhere = pathtype === asset_path_type.uf20 || pathtype === asset_path_type.uf20JG;
    if (place === 'uf20') return isElsewhere ? 0 : (this.atUf20.get(projectid) ?? AT_UF20);
    if (place === 'trade') return Math.max(0, money(sub(account.available, account.loan)));
    const shenzhen = Math.min(account.available, this.inShenzhen.get(projectid) ?? money(account.available / 2));
    return place === 'atpsz' ? shenzhen : money(sub(account.available, shenzhen));
  }

  private move(place: Place, account: Account, amount: number): void {
    const { projectid } = account.project;
    if (place === 'uf20') return void this.atUf20.set(projectid, money(add(this.at(place, account), amount)));
    // what is there is counted before the whole changes
    const shenzhen = this.at('atpsz', account);
    account.bring(amount);
    if (place !== 'trade') this.inShenzhen.set(projectid, place === 'atpsz' ? money(add(shenzhen, amount)) : shenzhen);
  }

  private note(account: Account, kind: MoneyKind, amount: number, remark: string): void {
    const { projectid } = account.project;
    const left = account.available;
    this.moves.push({ serial: this.moves.length + 1, projectid, ...this.books.moment(), kind, amount, left, remark });
    this.books.changedHolding({ account });
    this.books.publish();
  }
}

const names: Readonly<Record<Place, string>> = { uf20: 'UF20', trade: '交易柜台', atpsh: 'ATP上海', atpsz: 'ATP深圳' };
export const isAccountPassword = (kind: string): boolean => Object.values<string>(AccountPassword).includes(kind);
