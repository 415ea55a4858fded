import { type Account, canTrade, isFrozen, type TradeRow, type Trader, textOf } from '@ob/trade';

// Which accounts may be ticked for an order, and what their user has to know or decide first.

/** What a tick is for: an account, or where orders go to shareholder cards one of its cards. */
export const tickKeyOf = ({
  projectid,
  secuid,
}: {
  readonly projectid?: unknown;
  readonly secuid?: unknown;
}): string => (secuid ? `${textOf(projectid)}_${textOf(secuid)}` : textOf(projectid));

export type TradeAccount = Account & Readonly<TradeRow>;

export interface TickRules extends Trader {
  /** What is ordered is for professional investors only. */
  readonly isForProfessionals?: boolean;
}

/** How an account that needs no password stands. */
export function agencyStatus({ mm_flag, mm_status }: Readonly<TradeRow>): string {
  if (textOf(mm_flag) !== '1') return '非免密账号';
  return textOf(mm_status) === '0' ? '正常' : '冻结';
}

export const isProfessional = (account: TradeAccount): boolean => textOf(account['prof_flag']) === '1';

export interface Judged {
  /** May be ticked as they are. */
  readonly ready: readonly TradeAccount[];
  /** Only if the user wants that in spite of what may happen to the order. */
  readonly frozen: readonly TradeAccount[];
  /** Have to be activated first. */
  readonly inactive: readonly TradeAccount[];
  readonly laymen: readonly TradeAccount[];
}

/** That an account is frozen is no reason to ask about it when it couldn't trade anyway. */
export function judge(accounts: readonly TradeAccount[], rules: TickRules): Judged {
  const inactive = accounts.filter((account) => !canTrade(account, rules));
  const others = accounts.filter((account) => !inactive.includes(account));
  const laymen = rules.isForProfessionals ? others.filter((account) => !isProfessional(account)) : [];
  const fit = others.filter((account) => !laymen.includes(account));
  return { ready: fit.filter((account) => !isFrozen(account)), frozen: fit.filter(isFrozen), inactive, laymen };
}

/** Who isn't a professional investor, once however many cards he has. */
export const laymenIn = (chosen: readonly { readonly asset: Account }[]): readonly TradeAccount[] =>
  [...new Set(chosen.map(({ asset }) => asset as TradeAccount))].filter((account) => !isProfessional(account));

export function frozenQuestion(count: number, isAll: boolean): string {
  const who = isAll ? `${count}个` : '该';
  return `${who}账户已被冻结，可能会下单失败，是否确定勾选？如急需解冻，请联系您的客户经理或运营人员。`;
}

export function laymenNotice(accounts: readonly TradeAccount[], isAll: boolean): string {
  const names = isAll ? accounts.map((account) => `"${textOf(account['projectname'])}"`).join('、') : '';
  return `${names ? '' : '该'}账户${names}为非专业投资者，暂不支持认购和申购，请联系您的客户经理。`;
}

/** Of a holding that was double-clicked. `ticked`: what the form, which holds its sale by now, would go out for. */
export function missingAccountNotice(ticked: number): string {
  const left = ticked ? `原先勾选的${ticked}个仍然勾选，请核对后再下单。` : '已取消勾选所有账户。';
  return `该持仓的账户不在账户信息中，或不能交易。${left}`;
}

/** Stands for a choice of all accounts: it holds for later ones too. */
export const ALL_ACCOUNTS = '-1';

/** Those that the user has chosen to work with. Nothing where he meant all, or none of them is there any more. */
export function chosenAccounts(stored: unknown, all: readonly string[]): ReadonlySet<string> | undefined {
  const wanted = new Set(Array.isArray(stored) ? stored.map(textOf) : []);
  const known = all.filter((id) => wanted.has(id));
  return known.length ? new Set(known) : undefined;
}

/** What keeps accounts from trading, and what to do about it. */
export function activationGuide(accounts: readonly TradeAccount[], { isAgency }: Trader): string[] {
  const [first] = accounts;
  const name = textOf(first?.['fundacctfullname']) || textOf(first?.['fundacct']);
  const others = accounts.length > 1 ? `等${accounts.length}个账户` : '';
  return isAgency
    ? [`账户：${name}${others}免密状态非正常`, '请确认免密账户后进行操作！']
    : [`账户：${name}${others}未激活`, '请激活后进行操作！'];
}
