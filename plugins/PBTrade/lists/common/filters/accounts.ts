import {
  ALL,
  accountBusiFlag,
  BusinessType,
  type CodesFilter,
  codesFilter,
  type EitherFilter,
  PBDicts as F,
  type ListFilter,
  type RowTest,
  type Search,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { FilterAccount, FilterHost } from './host';

const isFutures = ({ busiflag }: FilterAccount) => busiflag === accountBusiFlag.futures;
const isOption = ({ busiflag }: FilterAccount) => busiflag === accountBusiFlag.derivative;
const isStock = (account: FilterAccount) => !isFutures(account) && !isOption(account);
const isCredit = (account: FilterAccount) => account.isCreditAsset();

const ALL_ACCOUNTS = '全部账户';

export function accountFilters(host: FilterHost, businessType: string) {
  const accounts = (index: string, isOffered: (account: FilterAccount) => boolean, isShown = false) =>
    accountFilter({ index, isShown, offered: () => host.accounts().filter(isOffered) });
  return {
    complexFunds: complexFunds(() => host.accounts().filter(isStock)),
    funds: accounts('fundIndex', () => true),
    creditFunds: accounts('creditFundIndex', isCredit, true),
    multiHolderCardFunds: accountFilter({
      ...{ index: 'multiHolderCardFundIndex', isShown: true },
      offered: () => multiHolderAccounts(host.ownAccounts(businessType), businessType),
    }),
    stFunds: accounts('stFundIndex', isStock),
    stFundsOnWay: accounts('stFundOnWayIndex', isStock),
    stFundsReservation: accounts('stFundReservationIndex', isStock),
    ftFunds: accounts('ftFundsIndex', isFutures),
    soFunds: accounts('soFundsIndex', isOption),
    monitorFunds: hedgedAccounts(() => host.accounts()),
    applyDetailAccount: accounts('applyDetailStFundIndex', isCredit, true),
  } satisfies Record<string, ListFilter>;
}

/** Of a hedge either leg's account may be meant. */
function hedgedAccounts(offered: () => readonly FilterAccount[]): CodesFilter {
  return codesFilter({
    ...{ index: 'monitorFundIndex', name: '账户', all: ALL_ACCOUNTS, isShown: true },
    options: () => offered().map(optionOf),
    of: (codes) => (row) =>
      [F.FN_EX_HEDGE_STOCK_PROJECTID, F.FN_EX_HEDGE_FT_PROJECTID].some((field) => codes.has(textOf(row[field]))),
  });
}

/** Of these counters one account may have several shareholder cards. The newest comes first. */
function multiHolderAccounts(own: readonly FilterAccount[], businessType: string): readonly FilterAccount[] {
  const isRedemption = businessType === BusinessType.multi_fund_redemption;
  return own
    .filter((account) => account.isUF20Asset() && !(isRedemption && account.isCreditAsset()))
    .sort((a, b) => Number(b.projectid) - Number(a.projectid));
}

interface AccountSpec {
  index: string;
  isShown?: boolean;
  offered(): readonly FilterAccount[];
}

function accountFilter({ offered, ...spec }: AccountSpec): CodesFilter {
  return codesFilter({
    ...spec,
    ...{ name: '账户', all: ALL_ACCOUNTS },
    options: () => offered().map(optionOf),
    of: (codes) => isOf(offered().filter((account) => codes.has(textOf(account.projectid)))),
  });
}

function optionOf({ projectid, exfundacct, fundname, projectname }: FilterAccount) {
  return { value: textOf(projectid), label: `${exfundacct} ${fundname}/${projectname}` };
}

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
const everything: ComplexChoice = { mode: 0, projectids: ALL, custids: ALL };

/** By account, or by the customer who has several. */
function complexFunds(offered: () => readonly FilterAccount[]): EitherFilter {
  const choice = (search: Search): ComplexChoice => ({ ...everything, ...(search[CHOICE] as ComplexChoice) });
  const part = (
    field: 'projectids' | 'custids',
    options: CodesFilter['options'],
    keyOf: (account: FilterAccount) => unknown,
  ): CodesFilter => {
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
  const customers = () => [...new Set(offered().map(({ custid }) => custid))].filter(Boolean);
  const modes = [
    {
      label: '资产单元',
      filter: part(
        'projectids',
        () => offered().map(optionOf),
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
  const modeOf = (search: Search) => (Number(choice(search).mode) ? 1 : 0);
  return {
    ...{ kind: 'either', name: '账户', modes, defaults: { [CHOICE]: everything }, mode: modeOf },
    chooseMode: (mode, search) => ({ [CHOICE]: { ...choice(search), mode } }),
    test: (search) => modes[modeOf(search)]!.filter.test(search),
  };
}
