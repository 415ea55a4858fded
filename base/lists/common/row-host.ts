import { mul } from '../../core/common/decimal';
import type { DictName } from '../../core/common/trade/instr-texts';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { isHKMarket } from '../../core/common/trade/security-kinds';
import { businessProps } from '../../core/common/vocabulary/business-props';
import { opTypeConst } from '../../core/common/vocabulary/codes';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { NameOrder, type OrderOf } from './list-orders';

/** What the rows of a page are completed from. */
export interface RowHost {
  account(projectid: unknown): RowAccount | undefined;
  accounts(): readonly RowAccount[];
  /** The caption of a code in one of the firm's dictionaries. */
  readonly dict: DictName;
  /** The first of an account's cards at an exchange. */
  isMainCard?(market: string, secuid: string): boolean;
  /** For one unit of what amounts at an exchange count: Hong Kong's are in dollars. 0 before the day's rate is there. */
  yuanFor?(market: string, isSale: boolean): number;
  /** Repos of agreements name their fee in another field. */
  isRepoFeeExternal?(): boolean;
}

export interface RowAccount {
  readonly projectid?: unknown;
  readonly fundname?: unknown;
  readonly projectname?: unknown;
  readonly custid?: unknown;
  readonly exfundacct?: unknown;
  /** The counter that keeps it. */
  readonly pathtype?: unknown;
}

/** What one unit of a row's amount is in yuan. */
function rateOf({ yuanFor }: Pick<RowHost, 'yuanFor'>, row: TradeRow): number {
  const isSale = businessProps[textOf(row[F.FN_BSFLAG])]?.opType === opTypeConst.Sale;
  return yuanFor?.(textOf(row[F.FN_MARKET]), isSale) ?? 1;
}

/** What a row's amount is in yuan, 0 where nobody knows: whoever adds them up counts these with `isUnrated`. */
export const yuanOf =
  (host: Pick<RowHost, 'yuanFor'>, field: string) =>
  (row: TradeRow): number => {
    const [amount, rate] = [numberOf(row[field]) || 0, rateOf(host, row)];
    return rate === 1 ? amount : mul(amount, rate);
  };

/** What these rows, or a basket of them, come to is told in Hong Kong's dollars. One with shares of both is told in yuan. */
export const areInDollars = (rows: readonly TradeRow[]): boolean =>
  rows.length > 0 && rows.every((row) => isHKMarket(textOf(row[F.FN_MARKET])));

const { FN_INSTRAMT, FN_ORDERAMT, FN_MATCHAMT, FN_MATCHAMT_S, FN_LASTPRICE } = F;
const asTraded = new Set<string>([FN_INSTRAMT, FN_ORDERAMT, FN_MATCHAMT, FN_MATCHAMT_S, FN_LASTPRICE]);

/** Of a record as the firm has it, or a basket of them: the field says what it does in Hong Kong's dollars. */
export function isInDollars(field: string, row: TradeRow): boolean {
  if (!asTraded.has(field) || !numberOf(row[field])) return false;
  const { instrDetail: members = [row] } = row as { instrDetail?: readonly TradeRow[] };
  return areInDollars(members);
}

/** A class word for its cell, which says so: the sums of its list, or what stands beside it, are in yuan. */
export const currencyWord = (field: string, row: TradeRow): string => (isInDollars(field, row) ? ' in-dollars' : '');

/** What its amount comes to isn't known before the day's rate is there. */
export const isUnrated =
  (host: Pick<RowHost, 'yuanFor'>, field: string) =>
  (row: TradeRow): boolean =>
    numberOf(row[field]) > 0 && !rateOf(host, row);

/** What an account is called everywhere: its product and its own name. */
export const accountNameOf = (account: RowAccount | undefined): string =>
  `${textOf(account?.fundname)}/${textOf(account?.projectname)}`;

/** What a shareholder card is called. */
export const cardNameOf = (secuid: string, isMain: boolean): string => (secuid && isMain ? `${secuid} 主卡` : secuid);

/** To choose from. Like the list of accounts it finds them by their numbers, too. */
export const accountOption = (account: RowAccount) => ({
  value: textOf(account.projectid),
  label: accountNameOf(account),
  keys: [account.exfundacct, account.projectid].map(textOf).filter(Boolean).join(' '),
});

/** What a row says of its account. Past days may name one that the user has no more: then the row itself tells. */
export function accountValues(host: RowHost) {
  const of = (row: TradeRow): RowAccount => host.account(row[F.FN_PROJECTID]) ?? row;
  return {
    [F.FN_FUNDNAME_PROJECTNAME]: (row: TradeRow) => accountNameOf(of(row)),
    [F.FN_CUSTID_S]: (row: TradeRow) => textOf(of(row).custid).replace(/(.{4})(?=.)/g, '$1 '),
    [F.FN_CUSTID]: (row: TradeRow) => textOf(of(row).custid),
    [F.FN_EX_FUNDACCT]: (row: TradeRow) => textOf(of(row).exfundacct),
    [F.FN_SECUID]: (row: TradeRow) => {
      const secuid = textOf(row[F.FN_SECUID]);
      return cardNameOf(secuid, host.isMainCard?.(textOf(row[F.FN_MARKET]), secuid) ?? false);
    },
  };
}

/** The same as numbers to sort by. */
export function accountOrders(host: RowHost): Record<string, OrderOf> {
  const of = (row: TradeRow) => host.account(row[F.FN_PROJECTID]);
  const nameOf = accountValues(host)[F.FN_FUNDNAME_PROJECTNAME]!;
  const byName = (name: (row: TradeRow) => string) => {
    let names: NameOrder | undefined;
    return (row: TradeRow) => {
      names ??= new NameOrder(host.accounts().map((account) => name({ [F.FN_PROJECTID]: account.projectid })));
      return names.placeOf(row[F.FN_PROJECTID], () => name(row));
    };
  };
  return {
    [F.FN_FUNDNAME_PROJECTNAME]: byName(nameOf),
    [F.FN_FUNDNAME]: byName((row) => textOf(of(row)?.fundname)),
    [F.FN_PROJECTNAME]: byName((row) => textOf(of(row)?.projectname)),
    [F.FN_CUSTID_S]: (row) => Number(of(row)?.custid) || 0,
    [F.FN_CUSTID]: (row) => Number(of(row)?.custid) || 0,
    [F.FN_EX_FUNDACCT]: (row) => Number(of(row)?.exfundacct) || 0,
  };
}
