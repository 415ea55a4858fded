/*
 * Turns records of the trade into groups of rows that a page can show as they are: amounts are
 * already formatted, and each group carries the menu where the work is done. Each exported
 * function takes one kind of record and returns a list of groups, empty when nothing waits, so
 * that a caller can spread the lists one after another. Which instructions wait for whom is
 * decided by waitingAs, and new issues are split by issuesOfToday.
 */
import {
  add,
  amountOfInstr,
  PBDicts as F,
  formatMoneyDefault,
  formatTimeOfDay,
  getStkName,
  isUnrated,
  numberOf,
  PB_MENU,
  PB_MSG,
  type RowHost,
  type TradeRow,
  textOf,
  type UserPosts,
  yuanOf,
} from '@ob/trade';
import { askedBefore, askedText } from '../../workflow/common/what-is-asked';
import { type Expiring, type PaymentDue, waitingAs } from './reminders';
import { issuesOfToday } from './system-tips';

// What waits for the user: others' instructions, money that is due, what can be subscribed to, contracts that end.

export interface TodoRow {
  readonly key: string;
  /**
   * Not always a time: payments put 今日 here, new issues their code, and contracts month and day.
   */
  readonly when: string;
  readonly text: string;
  readonly value: string;
}

export interface TodoGroup {
  readonly title: string;
  /** Where it is done. */
  readonly menuid: number;
  readonly hint: string;
  readonly rows: readonly TodoRow[];
}

const { INSTR_WAIT_APPROVAL, INSTR_WAIT_EXEC } = PB_MSG.NOTICE_SUB_TYPE;
/**
 * 93100 becomes 09:31, without the seconds.
 */
const minutes = (time: unknown) => formatTimeOfDay(textOf(time)).slice(0, 5);

/** Instructions that wait for him as approver and as dealer, the earliest first. One of several securities is one. */
export function waitingInstructions(
  instructions: Iterable<TradeRow>,
  uid: unknown,
  posts: Pick<UserPosts, 'isAssessor' | 'isDealer'>,
  host: Pick<RowHost, 'yuanFor'> = {},
): TodoGroup[] {
  if (!posts.isAssessor && !posts.isDealer) return [];
  // First by what has to be done, then by instruction number, so that the rows of one instruction
  // come together.
  const waiting = new Map<string, Map<string, TradeRow[]>>();
  for (const row of instructions) {
    const waitsAs = waitingAs(row, uid, posts);
    if (!waitsAs) continue;
    const own = waiting.get(waitsAs) ?? new Map<string, TradeRow[]>();
    const key = textOf(row[F.FN_INSTRSNO]);
    own.set(key, [...(own.get(key) ?? []), row]);
    waiting.set(waitsAs, own);
  }
  const kinds = [
    [INSTR_WAIT_APPROVAL, '指令审批', PB_MENU.INSTR_APPROVAL],
    [INSTR_WAIT_EXEC, '指令执行', PB_MENU.INSTR_EXEC],
  ] as const;
  return kinds.flatMap(([kind, title, menuid]) => {
    // The first row that came stands for its instruction, here in the sort and later in the line's
    // time.
    const timeOf = ([first]: readonly TradeRow[]) => numberOf(first?.[F.FN_DIRECTTIME]);
    const all = [...(waiting.get(kind) ?? [])].sort(([, one], [, other]) => timeOf(one) - timeOf(other));
    const rows = all.map(([key, parts]) => instructionRow(key, parts, host));
    // The rows are sorted by now, so the first one has the earliest time for the hint.
    return rows.length ? [{ title, menuid, hint: `最早 ${rows[0]!.when} 下达`, rows }] : [];
  });
}

function instructionRow(key: string, parts: readonly TradeRow[], host: Pick<RowHost, 'yuanFor'>): TodoRow {
  const first = parts[0]!;
  const what =
    parts.length > 1 ? `${askedBefore(first)}组合指令 ${parts.length} 只` : `${askedText(first)} ${getStkName(first)}`;
  // One unrated part leaves the whole value empty, for a sum of the others would pass for the full
  // amount.
  const isKnown = !parts.some(isUnrated(host, F.FN_INSTRAMT));
  const yuan = yuanOf(host, F.FN_INSTRAMT);
  // Where yuan gives zero or nothing for a part, amountOfInstr steps in.
  const amount = isKnown ? add(0, ...parts.map((row) => yuan(row) || amountOfInstr(row))) : 0;
  return {
    ...{ key, when: minutes(first[F.FN_DIRECTTIME]) },
    text: [textOf(first[F.FN_DIRECTOPERNAME]), what].filter(Boolean).join('　'),
    value: amount ? formatMoneyDefault(amount) : '',
  };
}

export function paymentsDue(due: readonly PaymentDue[]): TodoGroup[] {
  const rows = due.map(({ projectid, fundname, projectname, payAmount }) => ({
    ...{ key: textOf(projectid), when: '今日', text: `${textOf(fundname)}/${textOf(projectname)}` },
    value: formatMoneyDefault(payAmount),
  }));
  return rows.length ? [{ title: '中签缴款', menuid: PB_MENU.IPO_INST, hint: '请确保账户资金充足', rows }] : [];
}

export function subscriptionsOf(issues: readonly TradeRow[]): TodoGroup[] {
  const { shares, bonds } = issuesOfToday(issues);
  const kinds = [
    ['今日新股', PB_MENU.IPO_PURCHASE, shares],
    ['今日新债', PB_MENU.IPO_BONDPURCHASE, bonds],
  ] as const;
  return kinds.flatMap(([title, menuid, list]) => {
    const rows = list.map(({ market, stkcode, stkname, lowerprice }) => ({
      ...{ key: `${textOf(market)}-${textOf(stkcode)}`, when: textOf(stkcode), text: textOf(stkname) },
      value: numberOf(lowerprice) ? `${formatMoneyDefault(lowerprice)} 元` : '',
    }));
    return rows.length ? [{ title, menuid, hint: '可申购', rows }] : [];
  });
}

/** Each contract once, however many accounts hold it. */
export function contractsEnding(expiring: readonly Expiring[]): TodoGroup[] {
  const accounts = new Map<string, { expiry: string; held: number }>();
  for (const { stkcode, expiry } of expiring) {
    // Counts holdings, not quantities. Setting a code again keeps its place in the map, so
    // contracts stand in the order in which they first came.
    accounts.set(stkcode, { expiry, held: (accounts.get(stkcode)?.held ?? 0) + 1 });
  }
  // Takes the expiry as eight digits: 20270104 gives 01-04.
  const rows = [...accounts].map(([stkcode, { expiry, held }]) => ({
    ...{ key: stkcode, when: `${expiry.slice(4, 6)}-${expiry.slice(6)}`, text: stkcode, value: `${held} 笔持仓` },
  }));
  return rows.length ? [{ title: '到期合约', menuid: PB_MENU.FUTURES_INST, hint: '请及时平仓', rows }] : [];
}
