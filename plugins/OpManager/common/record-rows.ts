/*
 * Turns the raw codes in task and bill rows into what users read, and builds the choices offered
 * for organisations and accounts. Everything known about them comes from a RecordRowHost that the
 * caller passes in, so the functions stay free of any store. Codes that the host doesn't know are
 * mostly shown as they are and not hidden.
 */
import {
  PBDicts as F,
  getStkName,
  isFtMarket,
  type RowHost,
  splitList,
  type TradeRow,
  textOf,
  unitNameOf,
} from '@ob/trade';

// What tasks and bills say of their organisations, accounts and securities.

export interface Choice {
  readonly value: string;
  readonly label: string;
}

/** Codes with their captions, to be chosen from. */
export const choicesOf = (captions: Readonly<Record<string, string>>): Choice[] =>
  Object.entries(captions).map(([value, label]) => ({ value, label }));

/**
 * Where names and owners are looked up. Callers that need just a part of it ask for just that
 * part.
 */
export interface RecordRowHost {
  /** As the user sees them. */
  organisations(): readonly { readonly orgid: string; readonly orgname: string }[];
  accounts(): readonly (ReturnType<RowHost['accounts']>[number] & TradeRow)[];
  fundOrganisation(fundid: unknown): string;
  security(of: SecurityId | '' | undefined): { stktype: string; stkcode: string; name: string } | undefined;
}

interface SecurityId {
  readonly market: string;
  readonly stkcode: string;
}

/** The greater number first. */
const downwards = (choices: readonly Choice[]) =>
  choices.toSorted((one, other) => other.value.localeCompare(one.value, 'en', { numeric: true }));

/**
 * Sorting compares numbers as numbers: 1002 stands before 999, which plain text order would turn
 * round.
 */
export const organisationChoices = (host: Pick<RecordRowHost, 'organisations'>): readonly Choice[] =>
  downwards(host.organisations().map(({ orgid, orgname }) => ({ value: orgid, label: `${orgid} ${orgname}` })));

export const accountLabel = (account: TradeRow): string =>
  `${textOf(account['fundacct'])}-${textOf(account['fundacctfullname'])}`;

/** Those whose products belong to one of the organisations, or all while none is chosen. */
export function accountChoices(host: RecordRowHost, orgids: readonly string[]): readonly Choice[] {
  // The owner isn't in the account itself; it is found through the account's fundid.
  const own = host
    .accounts()
    .filter((account) => !orgids.length || orgids.includes(host.fundOrganisation(account['fundid'])));
  return downwards(own.map((account) => ({ value: textOf(account['fundacct']), label: accountLabel(account) })));
}

/** What a column shows, '-' for nothing. */
export const shown = (value: unknown): string => textOf(value) || '-';

/**
 * Makes the functions that give columns their text, by field name. They look things up when a row
 * is drawn, not when they are made.
 */
export function recordValues(host: RecordRowHost) {
  // Filled at first use and then kept. While the host has no organisations it stays empty, and the
  // next call tries again.
  let names: ReadonlyMap<string, string> = new Map();
  const nameOf = (id: string) => {
    // they are told at login, lists may be described before
    if (!names.size) names = new Map(host.organisations().map(({ orgid, orgname }) => [orgid, orgname]));
    return names.get(id) ?? id;
  };
  return {
    orgid: (row: TradeRow) => shown(splitList(row['orgid']).map(nameOf).join('; ')),
    [F.FN_FUNDACCT]: (row: TradeRow) =>
      shown(
        splitList(row[F.FN_FUNDACCT])
          .map((number) => {
            const account = host.accounts().find((one) => textOf(one['fundacct']) === number);
            // An account that the host doesn't list is shown by its bare number.
            return account ? accountLabel(account) : number;
          })
          .join('; '),
      ),
    [F.FN_STKNAME]: (row: TradeRow) => {
      // A name that the host knows replaces the row's own; without one the spread adds nothing and
      // the row's name stands.
      const known = host.security({ market: textOf(row[F.FN_MARKET]), stkcode: textOf(row[F.FN_STKCODE]) });
      return shown(getStkName({ ...row, ...(known && { [F.FN_STKNAME]: known.name }) }));
    },
  };
}

export const directions: Readonly<Record<string, string>> = { B: '买入', S: '卖出' };
/**
 * Keyed by caption, not by code: 买入 is red, while a bare B would be white.
 */
const colours: Readonly<Record<string, string>> = { 买入: 'red', 卖出: 'green' };

export function recordCellClass(field: string, row: TradeRow): string {
  if (field === 'bsdirection') return `${colours[textOf(row[field])] ?? 'white'} text-left`;
  if (field === F.FN_STKNAME) return 'yellow1 text-left';
  // Matching the ending catches bidtradeqty and blocktradeqty along with tradeqty.
  return field.endsWith('tradeqty') ? 'white data' : 'white text-left';
}

/** What quantities of a security are counted in. '' while none is chosen. */
export function unitOf(host: Pick<RecordRowHost, 'security'>, of: SecurityId | '' | undefined): string {
  if (!of) return '';
  // The market alone settles it here, so the security needn't be known.
  if (isFtMarket(of.market)) return '手';
  const security = host.security(of);
  return security ? unitNameOf(security.stktype) : '';
}

/** 20240105093000. */
export function momentText(value: unknown): string {
  const digits = textOf(value);
  // Fourteen digits exactly: 20240105093000 becomes 20240105 09:30:00. Anything else fails to
  // match, leaves date undefined and gives an empty text.
  const [, date, hour, minute, second] = /^(\d{8})(\d\d)(\d\d)(\d\d)$/.exec(digits) ?? [];
  return date ? `${date} ${hour}:${minute}:${second}` : '';
}
