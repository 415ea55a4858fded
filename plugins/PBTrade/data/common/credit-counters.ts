import {
  type Account,
  type Ask,
  accountNameOf,
  add,
  allPages,
  answerRows,
  asset_path_type,
  atpContracts,
  atpMarkets,
  bsFlagConst,
  CashType,
  type CounterQuestion,
  counterFunction,
  counterParams,
  countersMarkets,
  htsContract,
  marketsOfCounters,
  marketType,
  numberOf,
  processLog,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';

// What credit accounts owe where nobody pushes it. Each counter is asked in its own words, and answers in those of the
// terminal.

export type CreditAccount = Account & TradeRow;

export interface CreditCounter {
  /**
   * Both kinds of contract, or one; of one security, or all. It throws when the counter doesn't say. `today`: the firm's day,
   * by which some are overdue.
   */
  contracts(
    ask: Ask,
    account: CreditAccount,
    wish: { type?: string; stkcode?: string; today: string },
  ): Promise<TradeRow[]>;
  /** The whole debt, and the money for it. */
  debt(ask: Ask, account: CreditAccount): Promise<{ owed: number; available: number }>;
  /** Borrowed securities that have to come back. */
  owed(ask: Ask, account: CreditAccount): Promise<{ market: string; stkcode: string; qty: number }[]>;
}

const PAGE = 200;
const { ATP, hts } = asset_path_type;
const of = (row: TradeRow | undefined, field: string) => numberOf(row?.[field]) || 0;

async function question(ask: Ask, account: CreditAccount, asked: CounterQuestion): Promise<TradeRow[]> {
  return answerRows(await ask(counterFunction(account)!, counterParams(account, asked)));
}

const atp: CreditCounter = {
  contracts: (ask, account, wish) => atpContracts(ask, account, wish),
  async debt(ask, account) {
    const fields = ['crd_buy_amt', 'crd_buy_interest', 'directrepay_fund_available'];
    const [row] = await question(ask, account, { businessid: 400626, fields });
    const owed = add(of(row, 'crd_buy_amt'), of(row, 'crd_buy_interest'));
    processLog.info('[OPERATION][ATP两融合约-现金还款]', account.projectid, '最大可还金额', owed, row);
    return { owed, available: of(row, 'directrepay_fund_available') };
  },
  async owed(ask, account) {
    const fields = ['security_symbol', 'security_id', 'real_time_qty', 'market_id', 'last_index', 'total_num'];
    let count = 0;
    const readPage = async (position?: number) => {
      const page = { request_num: PAGE, position_str: String(position) };
      const found = await question(ask, account, { businessid: 400657, fields, page });
      count += found.length;
      const last = found.at(-1);
      return { rows: found, next: last && of(last, 'total_num') > count ? of(last, 'last_index') + 1 : undefined };
    };
    const { rows, missing } = await allPages(readPage, { from: 0 });
    if (missing) throw new Error(missing);
    const markets = new Map(Object.entries(atpMarkets).map(([market, name]) => [name, market]));
    return rows.map((row) => ({
      ...{ market: markets.get(textOf(row['market_id'])) ?? '', stkcode: textOf(row['security_id']) },
      qty: of(row, 'real_time_qty'),
    }));
  },
};

/** What an account owes at this counter: money, and securities. */
export const HTS_DEBT = 611021;
export const HTS_OWED = 611022;

const htsCounter: CreditCounter = {
  async contracts(ask, account, { type, stkcode, today }) {
    const rows = await question(ask, account, { businessid: 611020 });
    const contracts = rows.map((row) => htsContract(row, account, Number(today)));
    return contracts.filter(
      (row) => (!type || row['contract_type'] === type) && (!stkcode || row['stkcode'] === stkcode),
    );
  },
  async debt(ask, account) {
    const [row] = await question(ask, account, { businessid: HTS_DEBT });
    if (!row) throw new Error('查询数据返回为空');
    return { owed: add(of(row, 'rzfz'), of(row, 'rzlx')), available: of(row, 'kydbzj') };
  },
  async owed(ask, account) {
    const rows = await question(ask, account, { businessid: HTS_OWED });
    return rows.map((row) => ({
      ...{ market: marketsOfCounters.get(textOf(row['jys'])) ?? '', stkcode: textOf(row['zqdm']) },
      qty: Math.max(0, sub(add(of(row, 'fzsl'), of(row, 'drrqcjsl')), of(row, 'hqcjsl'))),
    }));
  },
};

const counters: Readonly<Record<string, CreditCounter>> = { [ATP]: atp, [hts]: htsCounter };

/** Only where the account's contracts have to be asked for. */
export const creditCounterOf = (account: CreditAccount | undefined): CreditCounter | undefined =>
  account?.isCreditAsset() ? counters[account.pathtype ?? ''] : undefined;

const { XJHK, XQHQ } = bsFlagConst;
const NONE = { due_amount: 0, slo_enable_quota: 0, short_amount: 0 };
/** These counters know no other. */
const cashType = CashType.PRIVATE_CASH;

export interface Loan {
  readonly owed: number;
  readonly available: number;
  readonly cashType: string;
}

/** Pays off a loan. What is typed there is an amount, and messages call it by its account. */
export function repaymentRow(account: CreditAccount, loan: Loan): TradeRow {
  const { projectid, fundid } = account;
  const { owed, available, cashType } = loan;
  return {
    ...{
      kid: `${textOf(projectid)}-${cashType}`,
      projectid,
      fundid,
      stkcode: '000000',
      stkname: accountNameOf(account),
      market: marketType.sh,
      bsflag: XJHK,
    },
    ...{ amt: owed, fin_enrepaid_balance: available, max_repay_amount: Math.max(0, Math.min(owed, available)) },
    ...{ cash_type: cashType, qty: 0, price: 0 },
  };
}

export interface BorrowedSecurity {
  readonly market: string;
  readonly stkcode: string;
  /** How much has to come back. */
  readonly qty: number;
  readonly cashType: string;
  /** How much is there to be given back, or '' while nobody knows. */
  readonly available: number | '';
}

/** Gives back a borrowed security. Nothing is returned of it yet. */
export function returnRow({ projectid, fundid }: CreditAccount, borrowed: BorrowedSecurity): TradeRow {
  const { market, stkcode, qty, cashType, available } = borrowed;
  return {
    ...{ kid: [projectid, stkcode, market, cashType].map(textOf).join('-'), projectid, fundid, market, stkcode },
    ...{ bsflag: XQHQ, cash_type: cashType, unrepaid_contract_qty: qty, stkholdqty: available },
    ...{ ...NONE, qty: 0, price: 0 },
  };
}

/** What falls due of a security that is kept for the account alone, as a row tells it. */
export function dueOf({ market, stkcode }: TradeRow, gaps: readonly TradeRow[]): TradeRow {
  const gap = gaps.find(
    (row) =>
      textOf(row['stock_code']) === stkcode && textOf(row['exchange_type']) === countersMarkets.get(textOf(market)),
  );
  return Object.fromEntries(Object.keys(NONE).map((name) => [name, Math.max(0, Math.trunc(of(gap, name)))]));
}

/** The one row that a loan is repaid with. */
export async function getReFundData(ask: Ask, account: CreditAccount | undefined): Promise<TradeRow[]> {
  const counter = creditCounterOf(account);
  return account && counter ? [repaymentRow(account, { ...(await counter.debt(ask, account)), cashType })] : [];
}

export interface ReturnHost {
  readonly ask: Ask;
  /** What falls due of securities that are kept for the account alone. */
  gaps(account: CreditAccount): Promise<{ rows: readonly TradeRow[] }>;
  /** How many are there to be given back. */
  held(account: CreditAccount, market: string, stkcode: string): number;
}

/** A row for each borrowed security. */
export async function getReStockData(host: ReturnHost, account: CreditAccount | undefined): Promise<TradeRow[]> {
  const counter = creditCounterOf(account);
  if (!account || !counter) return [];
  const [owed, { rows: gaps }] = await Promise.all([counter.owed(host.ask, account), host.gaps(account)]);
  return owed.map(({ market, stkcode, qty }) => {
    const available = host.held(account, market, stkcode);
    const row = returnRow(account, { market, stkcode, qty, cashType, available });
    return { ...row, ...dueOf(row, gaps) };
  });
}
