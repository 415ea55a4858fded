import {
  type AllPages,
  type AskPage,
  accountNameOf,
  concurrency,
  type RowAccount,
  type RowPage,
  reasonOf,
  type TradeRow,
  textOf,
} from '@ob/trade';

// Questions that no one system answers: each account's own counter is asked. One that fails keeps nothing from the others. It
// is named above the list with its reason, and no file is written without it.

/** What an account's counter told, and why there may be more. */
export type Answered = Pick<AllPages, 'rows' | 'missing'>;

interface Failed {
  readonly account: RowAccount;
  readonly reason: string;
  /** It has told some rows before. */
  readonly isPart: boolean;
}

const AT_ONCE = 5;

const nameOf = (account: RowAccount) => `${accountNameOf(account)} ${textOf(account.exfundacct)}`.trim();

/** Who failed for the same reason is told together. */
function told(failed: readonly Failed[], text: (names: string, first: Failed, count: number) => string): string {
  const groups = new Map<string, Failed[]>();
  for (const one of failed) {
    const key = `${one.isPart} ${one.reason}`;
    groups.set(key, [...(groups.get(key) ?? []), one]);
  }
  return [...groups.values()]
    .map((group) => text(group.map(({ account }) => nameOf(account)).join('、'), group[0]!, group.length))
    .join('；');
}

const noteOf = (failed: readonly Failed[]) =>
  told(failed, (names, { reason, isPart }, count) => {
    const who = count > 1 ? '这些账户' : '该账户';
    return `${names} 查询失败：${reason}，以下${isPart ? `只有${who}的部分记录` : `记录和合计不含${who}`}`;
  });

/** Where all have failed for the same reason, nobody needs their names. */
const errorOf = (failed: readonly Failed[], asked: number) =>
  new Error(told(failed, (names, { reason }, count) => (count < asked ? `${names} ${reason}` : reason)));

/** Where nobody has told anything, the question as a whole has failed. */
function pageOf<Next>(page: RowPage<Next>, failed: readonly Failed[], asked: number): RowPage<Next> {
  if (!failed.length) return page;
  if (failed.length === asked && !page.rows.length) throw errorOf(failed, asked);
  return { ...page, note: noteOf(failed) };
}

/**
 * Some are asked at once. Their rows stand in the order of the accounts, whoever answers first. For a file nothing may be
 * missing.
 */
export function everyAccount<Account extends RowAccount, Next = never>(
  accounts: readonly Account[],
  read: (account: Account) => Promise<Answered>,
  isForFile = false,
): AskPage<Next> {
  const answerOf = async (account: Account): Promise<Answered> => {
    try {
      return await read(account);
    } catch (error) {
      return { rows: [], missing: reasonOf(error) };
    }
  };
  return async () => {
    const answers = await concurrency(
      accounts.map((account) => () => answerOf(account)),
      AT_ONCE,
    );
    const failed = answers.flatMap(({ rows, missing }, at) =>
      missing ? [{ account: accounts[at]!, reason: missing, isPart: rows.length > 0 }] : [],
    );
    if (isForFile && failed.length) throw errorOf(failed, accounts.length);
    return pageOf({ rows: answers.flatMap(({ rows }) => rows) }, failed, accounts.length);
  };
}

/** A place in the rows of all accounts: so far in those of one. */
export interface Place<Next> {
  readonly at: number;
  readonly from?: Next | undefined;
}

/** Asks for so many rows of an account, or for fewer than are wanted: it is asked again until it names no next ones. */
export type AskAccount<Account, Next> = (
  account: Account,
  from: Next | undefined,
  wanted: number,
) => Promise<RowPage<Next>>;

/** For answers too long for one page: account after account, and the next page goes on in the middle of one. */
export function accountAfterAccount<Account extends RowAccount, Next>(
  accounts: readonly Account[],
  ask: AskAccount<Account, Next>,
  size: number,
): AskPage<Place<Next>> {
  return async (place = { at: 0 }) => {
    const rows: TradeRow[] = [];
    const failed: Failed[] = [];
    let { at, from } = place;
    while (at < accounts.length && rows.length < size) {
      const account = accounts[at]!;
      try {
        const page = await ask(account, from, size - rows.length);
        if (page.next !== undefined && JSON.stringify(page.next) === JSON.stringify(from)) {
          throw new Error('服务器重复返回同一页');
        }
        rows.push(...page.rows);
        from = page.next;
      } catch (error) {
        failed.push({ account, reason: reasonOf(error), isPart: from !== undefined });
        from = undefined;
      }
      if (from === undefined) at++;
    }
    return pageOf({ rows, next: at < accounts.length ? { at, from } : undefined }, failed, accounts.length);
  };
}
