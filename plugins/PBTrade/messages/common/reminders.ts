import {
  add,
  bsFlagConst,
  Dict,
  PBDicts as F,
  filterAwaitList,
  formatMoneyDefault,
  instr_status_const,
  isFtMarket,
  LangUtil,
  marketType,
  mul,
  numberOf,
  PB_GSDT_InstrType,
  PB_MSG,
  sub,
  type TradeRow,
  textOf,
  type UserPosts,
} from '@ob/trade';
import { askedText } from '../../workflow/common/what-is-asked';

// What users are told in time without asking: money that is due, contracts that end, instructions that wait for them.

const { INSTR_WAIT_APPROVAL, INSTR_WAIT_EXEC, IPO_PAY_AMOUNT } = PB_MSG.NOTICE_SUB_TYPE;
const { NotApprove, NotExec } = instr_status_const;

// Futures

/** From so many trading days before its last one, whoever holds a contract is warned. */
const WARNED = 2;

/** 1 on the last day. Nothing where the calendar doesn't reach so far, or when it is over. */
export function tradingDaysLeft(calendar: readonly TradeRow[], today: string, expiry: string): number | undefined {
  if (expiry === today) return 1;
  if (expiry < today || !calendar.some(({ phydate }) => textOf(phydate) >= expiry)) return undefined;
  // exchanges for futures all trade on the same days
  const isTraded = ({ phydate, markets }: TradeRow) =>
    textOf(phydate) > today && textOf(phydate) <= expiry && textOf(markets).includes(marketType.DCE);
  return calendar.filter(isTraded).length;
}

export interface Expiring {
  readonly holding: TradeRow;
  readonly stkcode: string;
  readonly expiry: string;
}

/** What is held in futures, whole accounts only: a scheme's part stands in them too. */
export function heldFutures(holdings: Iterable<TradeRow>): TradeRow[] {
  return [...holdings].filter(
    (row) =>
      (numberOf(row[F.FN_BASEQTY]) || numberOf(row[F.FN_STKHOLDQTY])) &&
      !numberOf(row[F.FN_SCHEMEID]) &&
      isFtMarket(textOf(row[F.FN_MARKET])),
  );
}

export function expiringOf(
  holdings: readonly TradeRow[],
  expiryOf: (market: string, stkcode: string) => string | undefined,
  calendar: readonly TradeRow[],
  today: string,
): Expiring[] {
  const left = new Map<string, number | undefined>();
  return holdings.flatMap((holding) => {
    const stkcode = textOf(holding[F.FN_STKCODE]);
    const expiry = expiryOf(textOf(holding[F.FN_MARKET]), stkcode);
    if (!expiry) return [];
    if (!left.has(expiry)) left.set(expiry, tradingDaysLeft(calendar, today, expiry));
    const days = left.get(expiry);
    return days !== undefined && days <= WARNED ? [{ holding, stkcode, expiry }] : [];
  });
}

export function expiryNotice({ holding, stkcode, expiry }: Expiring, today: string): TradeRow {
  const remark = `持仓期货合约[${stkcode}] 到期日为${expiry}，请注意进行平仓`;
  return {
    // tomorrow it is news again, even to who has read it
    [F.FN_KID]: `expiry-${today}-${textOf(holding[F.FN_KID])}`,
    [F.FN_TITLE]: '期货合约即将到期',
    [F.FN_NOTICE_SUB_TYPE]: IPO_PAY_AMOUNT,
    [F.FN_NOTICE_REMARK]: remark,
    [F.FN_REMARK]: remark,
    [F.FN_INSTRTYPE]: PB_GSDT_InstrType.Single,
    ...pick(holding, F.FN_MARKET, F.FN_FUNDID, F.FN_PROJECTID, F.FN_COMBID),
  };
}

/** For the status bar: each contract once. */
export function expiryLine(expiring: readonly Expiring[]): string {
  const contracts = new Set(expiring.map(({ stkcode, expiry }) => `期货合约[${stkcode}] 到期日为${expiry}`));
  return `持仓${[...contracts].join('，')}，请注意进行平仓。`;
}

// New issues

export interface PaymentDue {
  payAmount: number;
  readonly fundid: unknown;
  readonly fundname: unknown;
  readonly projectname: unknown;
  readonly projectid: unknown;
}

/** What accounts still owe for what they have won. Several may have one number in common. */
export function getPayAmountFundInfo(won: readonly TradeRow[], accounts: Iterable<Readonly<TradeRow>>): PaymentDue[] {
  const all = [...accounts];
  const byId = new Map(all.map((account) => [textOf(account['projectid']), account]));
  const byNumber = new Map(all.map((account) => [textOf(account['fundacct']), account]));
  const due = new Map<unknown, PaymentDue>();
  for (const row of won) {
    const account = byId.get(textOf(row['projectid'])) ?? byNumber.get(textOf(row['fundacct']));
    if (!account || !(numberOf(row['payamt']) > 0)) continue;
    const { projectid, projectname } = account;
    const [owed, paid, givenUp] = [
      mul(numberOf(row['hitqty']), numberOf(row['orderprice'])),
      numberOf(row['settlepayamt']),
      numberOf(row['giveupamt']),
    ];
    const one = due.get(projectid) ?? {
      ...{ payAmount: 0, fundid: row['fundid'] ?? account['fundid'], fundname: row['fundname'] ?? account['fundname'] },
      ...{ projectname, projectid },
    };
    one.payAmount = add(one.payAmount, sub(sub(owed, paid || 0), givenUp || 0));
    due.set(projectid, one);
  }
  return [...due.values()].filter(({ payAmount }) => payAmount > 0);
}

/** For the status bar: all of them, however many there are. */
export function paymentLine(due: readonly PaymentDue[]): string {
  const [first] = due;
  if (first && due.length === 1) return paymentText(first);
  const sum = due.reduce((all, { payAmount }) => add(all, payAmount), 0);
  return `${due.length}个账户新股中签，应缴款共${formatMoneyDefault(sum)}元`;
}

const paymentText = ({ fundname, projectname, payAmount }: PaymentDue) =>
  LangUtil.Lang('IPO_PAY_AMOUNT_TIPS', textOf(fundname), textOf(projectname), formatMoneyDefault(payAmount));

/** Whether the status bar tells of it in a line of its own. */
export const hasOwnLine = (kid: string): boolean => /^(expiry|payment)-/.test(kid);

export function paymentNotice(due: PaymentDue, today: string): TradeRow {
  const { fundid, projectid, payAmount } = due;
  return {
    // another amount is news, even to who has read the one before
    [F.FN_KID]: `payment-${today}-${textOf(projectid)}-${payAmount}`,
    [F.FN_TITLE]: Dict.notice_sub_type[IPO_PAY_AMOUNT],
    [F.FN_NOTICE_SUB_TYPE]: IPO_PAY_AMOUNT,
    [F.FN_FUNDID]: fundid,
    [F.FN_PROJECTID]: projectid,
    [F.FN_INSTRTYPE]: PB_GSDT_InstrType.Single,
    [F.FN_BSFLAG]: bsFlagConst.XGSG,
    [F.FN_REMARK]: paymentText(due),
  };
}

// Instructions

/** For whom it waits, and as what: who approves and trades is told of each. */
export function waitingAs(row: TradeRow, uid: unknown, posts: Pick<UserPosts, 'isAssessor' | 'isDealer'>): string {
  const state = textOf(row[F.FN_EX_INSTRSTATUS]);
  const isMeant = (state === NotApprove && posts.isAssessor) || (state === NotExec && posts.isDealer);
  if (!isMeant || !filterAwaitList(row, uid)) return '';
  return state === NotApprove ? INSTR_WAIT_APPROVAL : INSTR_WAIT_EXEC;
}

export function waitingNotice(row: TradeRow, subType: string, kid: string): TradeRow {
  const isApproval = subType === INSTR_WAIT_APPROVAL;
  return {
    [F.FN_KID]: kid,
    [F.FN_TITLE]: LangUtil.Lang(isApproval ? 'INSTR_WAIT_APPROVAL' : 'INSTR_WAIT_EXEC'),
    [F.FN_NOTICE_SUB_TYPE]: subType,
    [F.FN_REMARK]: '',
    [F.FN_BSNAME]: askedText(row),
    ...pick(row, F.FN_FUNDID, F.FN_PROJECTID, F.FN_COMBID, F.FN_SCHEMEID, F.FN_INSTRTYPE, F.FN_INSTRSNO),
    ...pick(row, F.FN_BSFLAG, F.FN_INSTRSNOMODI, F.FN_MARKET, F.FN_STKCODE, F.FN_STKNAME, F.FN_INSTRPRICE),
    ...pick(row, F.FN_INSTRQTY, F.FN_ORDEROPERID),
  };
}

function pick(row: TradeRow, ...names: string[]): TradeRow {
  return Object.fromEntries(names.map((name) => [name, row[name]]));
}
