/*
 * Builds the filters that narrow lists to accounts. accountFilters makes one per kind of account,
 * plus one that switches between choosing accounts and choosing customers. A choice is held as
 * codes; these are matched against the accounts on offer, and isOf turns the accounts found into a
 * test on a row's project and fund ids. The accounts come from functions, so they are asked for
 * anew whenever options or tests are built.
 */
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { accountBusiFlag } from '../../core/common/vocabulary/codes/accounts';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { ALL, type CodesFilter, codesFilter, type EitherFilter, type RowTest, type Search } from './list-filter';

/** An account as filters offer it. */
export interface FilterAccount {
  readonly projectid: unknown;
  readonly fundid: unknown;
  readonly projectname: string;
  readonly fundname: string;
  readonly exfundacct?: unknown;
  readonly busiflag: string;
  readonly custid?: unknown;
  isCreditAsset(): boolean;
}

const isFutures = ({ busiflag }: FilterAccount) => busiflag === accountBusiFlag.futures;
const isOption = ({ busiflag }: FilterAccount) => busiflag === accountBusiFlag.derivative;
/**
 * Whatever is neither futures nor derivative, so an account with an unknown busiflag counts as
 * stock, and a credit account can be in both groups.
 */
export const isStockAccount = (account: FilterAccount) => !isFutures(account) && !isOption(account);
export const isCreditAccount = (account: FilterAccount) => account.isCreditAsset();

export const ALL_ACCOUNTS = '全部账户';

/** By account, of the kinds that lists are about. The names under which choices are kept may not change. */
export function accountFilters(all: () => readonly FilterAccount[]) {
  const accounts = (index: string, isOffered: (account: FilterAccount) => boolean, isShown = false) =>
    accountFilter({ index, isShown, offered: () => all().filter(isOffered) });
  return {
    complexFunds: complexFunds(() => all().filter(isStockAccount)),
    funds: accounts('fundIndex', () => true),
    creditFunds: accounts('creditFundIndex', isCreditAccount, true),
    stFunds: accounts('stFundIndex', isStockAccount),
    ftFunds: accounts('ftFundsIndex', isFutures),
    soFunds: accounts('soFundsIndex', isOption),
  };
}

export interface AccountSpec {
  index: string;
  isShown?: boolean;
  offered(): readonly FilterAccount[];
}

/** The records of the chosen accounts. */
export function accountFilter({ offered, ...spec }: AccountSpec): CodesFilter {
  return codesFilter({
    ...spec,
    ...{ name: '账户', all: ALL_ACCOUNTS },
    options: () => offered().map(filterAccountOption),
    // The codes are projectids as text. One whose account is no longer offered finds nothing and
    // adds nothing to the test.
    of: (codes) => isOf(offered().filter((account) => codes.has(textOf(account.projectid)))),
  });
}

export function filterAccountOption({ projectid, exfundacct, fundname, projectname }: FilterAccount) {
  return { value: textOf(projectid), label: `${textOf(exfundacct)} ${fundname}/${projectname}` };
}

/**
 * Both ids of a row have to be among those of the accounts. With no accounts the sets are empty
 * and no row passes.
 */
function isOf(accounts: readonly FilterAccount[]): RowTest {
  const [funds, projects] = (['fundid', 'projectid'] as const).map(
    (field) => new Set(accounts.map((account) => textOf(account[field]))),
  );
  return (row: TradeRow) => projects!.has(textOf(row[F.FN_PROJECTID])) && funds!.has(textOf(row[F.FN_FUNDID]));
}

const CHOICE = 'complexFundIndex';
interface ComplexChoice {
  mode: number;
  projectids: typeof ALL | readonly unknown[];
  custids: typeof ALL | readonly unknown[];
}
/**
 * Also the base from which choice fills gaps, so a kept choice that lacks a field reads as all.
 */
const everything: ComplexChoice = { mode: 0, projectids: ALL, custids: ALL };

/** By account, or by the customer who has several. */
function complexFunds(offered: () => readonly FilterAccount[]): EitherFilter {
  const choice = (search: Search): ComplexChoice => ({ ...everything, ...(search[CHOICE] as ComplexChoice) });
  const part = (
    field: 'projectids' | 'custids',
    options: CodesFilter['options'],
    keyOf: (account: FilterAccount) => unknown,
  ): CodesFilter => {
    // This filter works on a flat search with its field at the top. The wrapper below unpacks the
    // choice for it and packs its answer back under CHOICE, next to the mode and the other field.
    const own = codesFilter({
      ...{ index: field, name: '账户', all: field === 'custids' ? '全部客户' : ALL_ACCOUNTS, options },
      of: (codes) => isOf(offered().filter((account) => codes.has(textOf(keyOf(account))))),
    });
    return {
      ...own,
      chosen: (search) => own.chosen({ ...choice(search) }),
      choose: (codes, search = {}) => ({ [CHOICE]: { ...choice(search), ...own.choose(codes) } }),
      test: (search) => own.test({ ...choice(search) }),
    };
  };
  // A customer appears once however many accounts they have, and accounts with a blank custid
  // offer none.
  const customers = () => [...new Set(offered().map(({ custid }) => textOf(custid)))].filter(Boolean);
  const modes = [
    {
      label: '资产单元',
      filter: part(
        'projectids',
        () => offered().map(filterAccountOption),
        ({ projectid }) => projectid,
      ),
    },
    {
      label: '客户',
      filter: part(
        'custids',
        () => customers().map((value) => ({ value, label: value })),
        ({ custid }) => custid,
      ),
    },
  ];
  // Any nonzero number means the second mode, anything else the first, so the result is always a
  // valid index into modes.
  const modeOf = (search: Search) => (Number(choice(search).mode) ? 1 : 0);
  return {
    ...{ kind: 'either', name: '账户', modes, defaults: { [CHOICE]: everything }, mode: modeOf },
    // Changes the mode alone: what was chosen under the other mode is kept, though test asks just
    // the mode in force.
    chooseMode: (mode, search) => ({ [CHOICE]: { ...choice(search), mode } }),
    test: (search) => modes[modeOf(search)]!.filter.test(search),
  };
}
