/*
 * Answers questions about an account's debts, contracts, money and orderable quantities by reading
 * the firm's books and renaming the values to each counter's columns. Several function ids share
 * one dispatcher, `counter`, which picks the question by `businessid` and reads its arguments from
 * lists of name and value pairs. `ofAccount` checks the user's right to the project before the
 * dispatcher runs, so the code behind it looks the account up without testing again. Handlers that
 * are asked by fund account instead search the user's own projects themselves. Lists are numbered
 * or indexed over the whole result first and cut to a page afterwards, which lets a caller go on
 * from the last row.
 */
import { mul, sub } from '../../../base/core/common/decimal';
import { countersMarkets, marketsOfCounters } from '../../../base/core/common/trade/markets';
import { numberOf, recordsIn, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import {
  ATPContractType,
  accountBusiFlag,
  asset_path_type,
  CashType,
  contractType,
  marketType,
  stkType_const,
} from '../../../base/core/common/vocabulary/codes';
import { PB_LBM, SECURITIES_LENDING_SALE_MONEY_STOCK } from '../../../base/core/common/vocabulary/function-ids';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { lendableOf } from '../../common/base-info/account-data';
import { fundAccountOf } from '../../common/base-info/accounts';
import { keptKey } from '../../common/exchange/credit';
import { creditMoneyRow } from '../../common/exchange/credit-money';
import { dealOf, isOfIssuer } from '../../common/exchange/deals';
import { heldFor } from '../../common/exchange/standard-bonds';
import { quoteRepoQuestions } from '../../common/quote-repos';
import type { Security } from '../../common/securities';
import { hasProject, projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { atpDay } from './atp-day';
import { bondQuestions, type CounterAnswer } from './bonds';
import { basketQuestions } from './etf-arbitrage';
import { htsDay } from './hts-day';

// Questions to the counters that keep the accounts. They answer from the same books as everything else, in columns and
// codes of their own.

type UserCall = Call & { session: Session };

/**
 * These flags are tested by name in `mostOf`, ahead of the general rule that goes through
 * `dealOf`.
 */
const { XQHQ, ZXXQHQ, RQMC, ZXRQMC } = bsFlagConst;
/**
 * Orders that give back borrowed securities out of stock. Their limit is what is owed, not what
 * the account's money could pay for.
 */
const stockReturns: readonly string[] = [XQHQ, ZXXQHQ];
/**
 * A market outside this table has no code here, so its rows carry an undefined `market_id`, and a
 * filter on `market_id` leaves them out.
 */
const markets: Readonly<Record<string, string>> = { [marketType.sh]: '101', [marketType.sz]: '102' };

/** Of businesses that answer how much can be ordered, the columns that say it. */
const quantities: Readonly<Record<number, readonly string[]>> = {
  335001: ['enable_buy_amount'],
  400610: ['theoretical_order_qty', 'max_order_qty'],
  400616: ['theoretical_order_qty', 'max_order_qty'],
  611004: ['max_order_qty'],
};
/** And those that tell the account's money. */
const balances: Readonly<Record<number, readonly string[]>> = {
  332254: ['enable_balance', 'frozen_balance', 'market_value', 'asset_balance'],
  400611: ['available_t1', 'frozen_t1', 'market_value', 'total_asset'],
};

/**
 * These businesses are dispatched by name and not through the tables, because they need the whole
 * `params` for paging and may refuse.
 */
const HTS_CONTRACTS = 611001;
const SPECIAL_GAPS = 525594;
const SPECIAL_CONTRACTS = 336109;
/** How much of a borrowed security can go back. */
const RETURNABLE = 335512;

/** What a credit account owes, in the words of its counter. */
const debtQuestions: Readonly<Record<number, CounterAnswer>> = {
  // One row for the account as a whole: the debt is summed over its contracts by `owed`, and
  // interest is told as zero.
  400626: (projectid, { exchange }) => [
    {
      crd_buy_amt: exchange.credit.owed(projectid),
      crd_buy_interest: 0,
      directrepay_fund_available: exchange.accounts.get(projectid)!.available,
    },
  ],
  // `last_index` and `total_num` are set over the whole list before `counter` cuts a page from it.
  // A page that begins at position 2 therefore starts with `last_index` 2 and still tells the full
  // total.
  400657(projectid, { exchange, securities }) {
    const owed = owedSecurities(projectid, exchange);
    return owed.map(({ market, stkcode, qty }, index) => ({
      ...{ security_id: stkcode, security_symbol: securities.get(market, stkcode)?.name, real_time_qty: qty },
      ...{ market_id: markets[market], last_index: index, total_num: owed.length },
    }));
  },
  // Goes through all of the account's contracts and not just the open ones, so those fully repaid
  // are told too, with `zt` '3'. `htsContracts` filters these same rows, so a changed column here
  // changes that answer as well.
  611020: (projectid, { exchange, prices, securities }) =>
    [...exchange.credit.contracts.values()]
      .filter((contract) => contract.projectid === projectid)
      .map((contract) => htsContract(contract, prices.quote(securities.get(contract.market, contract.stkcode)!).last)),
  611021: (projectid, { exchange }) => [
    { projectid, rzfz: exchange.credit.owed(projectid), rzlx: 0, kydbzj: exchange.accounts.get(projectid)!.available },
  ],
  // One row for each security, not for each contract, because `owedSecurities` has already added
  // the contracts up.
  611022: (projectid, { exchange }) =>
    owedSecurities(projectid, exchange).map(({ market, stkcode, qty }) => ({
      ...{ projectid, zqdm: stkcode, jys: countersMarkets.get(market), fzsl: qty, drrqcjsl: 0, hqcjsl: 0 },
    })),
};

/**
 * Adds up open contracts by security, in the order in which each security first appears. Two
 * contracts of 300 and 200 in the same security become one row of 500. The key holds the market as
 * well as the code, so equal codes on two markets stay apart.
 */
function owedSecurities(projectid: number, { credit }: Firm['exchange']) {
  const owed = new Map<string, { market: string; stkcode: string; qty: number }>();
  for (const { market, stkcode, unrepaid_contract_qty } of credit.open(projectid, contractType.securities)) {
    const known = owed.get(`${market}:${stkcode}`) ?? { market, stkcode, qty: 0 };
    // A new object replaces the known one, so the entry read above is not changed in place.
    owed.set(`${market}:${stkcode}`, { ...known, qty: known.qty + unrepaid_contract_qty });
  }
  return [...owed.values()];
}

/**
 * Puts both kinds of contract in one shape: a loan fills the columns for amounts and leaves those
 * for quantities at 0, and a securities contract does the reverse. A loan with `matchamt` 10000,
 * `fee` 5 and 4005 left gives `ychje` 6000 and `sshyje` 4005, while `ychsl` and `sssl` are 0.
 */
function htsContract(contract: TradeRow, lastprice: number): TradeRow {
  // A field that is missing or no number counts as 0, so that the sums and differences below don't
  // turn into NaN.
  const of = (field: string) => numberOf(contract[field]) || 0;
  const isLoan = contract['contract_type'] === contractType.financing;
  // What is left also decides `zt`: '0' while something is owed, '3' once nothing is.
  const left = isLoan ? of('total_unrepaid_contract_amt') : of('unrepaid_contract_qty');
  return {
    ...{ projectid: contract['projectid'], jyrq: contract['orderdate'], hybh: contract['contract_sno'] },
    ...{ hylb: isLoan ? '0' : '1', hylx: contract['cash_type'], zqdm: contract['stkcode'] },
    ...{ zqmc: contract['stkname'], jys: countersMarkets.get(textOf(contract['market'])), cjjg: of('matchprice') },
    ...{ cjsl: of('matchqty'), dqrq: contract['end_date'] ?? 0, zt: left ? '0' : '3', sxf: of('fee') },
    ...{ ychje: isLoan ? of('matchamt') + of('fee') - left : 0, ychsl: isLoan ? 0 : of('matchqty') - left },
    ...{ sshyje: isLoan ? left : 0, sslx: 0, sssl: isLoan ? 0 : left, bzjbl: of('marginrate'), lastprice },
  };
}

/** Contracts of both kinds, or of one, that were opened on these days. */
function htsContracts(params: TradeRow, asked: TradeRow, projectid: number, firm: Firm): Reply {
  // Each of these filters is optional, and an empty text lets every row through.
  const { bsflag, ksrq, jsrq, stkcode } = texts(asked, 'bsflag', 'ksrq', 'jsrq', 'stkcode');
  // The flag of an order serves as the name of a kind here: RZMR stands for loans and RQMC for
  // securities. Another flag is refused, since the comparison below would take it for RQMC.
  if (bsflag && bsflag !== bsFlagConst.RZMR && bsflag !== bsFlagConst.RQMC)
    return refuse(-1, `合约类型(bsflag)不存在：${bsflag}`);
  // Comparing the two tests with each other covers both kinds at once: with RZMR the rows with
  // `hylb` '0' stay, with RQMC the rest. `browindex` is given after this filter and before paging,
  // so it runs on from page to page.
  const rows = debtQuestions[611020]!(projectid, firm, {}).filter(
    ({ hylb, jyrq, zqdm }) =>
      (!bsflag || (bsflag === bsFlagConst.RZMR) === (hylb === '0')) &&
      (!ksrq || Number(jyrq) >= Number(ksrq)) &&
      (!jsrq || Number(jyrq) <= Number(jsrq)) &&
      (!stkcode || zqdm === stkcode),
  );
  return {
    sets: [
      pageOf(
        params,
        rows.map((row, index) => ({ ...row, browindex: index + 1 })),
      ),
    ],
  };
}

/**
 * Cuts one page: `position_str` is the number of rows to skip and `request_num` the most to
 * return. With 20 and 10 the rows at indexes 20 to 29 come back. Without a `request_num`, or with
 * 0, everything after the position is returned, and a position past the end gives an empty page.
 */
function pageOf<Row>(params: TradeRow, rows: readonly Row[]): Row[] {
  const from = numberOf(params['position_str']) || 0;
  return rows.slice(from, from + (numberOf(params['request_num']) || rows.length));
}

/**
 * Tries the kinds of question one after another, and the first that knows the `businessid`
 * answers. The order matters where an id could be known in more than one place, so a new question
 * must not reuse an id that is tested earlier.
 */
const counter = ofAccount((params, projectid, firm) => {
  const businessid = numberOf(params['businessid']);
  // These two read their own filters out of `gw_param_list`, and they are settled before `htsDay`
  // is asked.
  if (businessid === SPECIAL_GAPS) return specialGaps(params, projectid, firm);
  if (businessid === SPECIAL_CONTRACTS) return specialContracts(params, projectid, firm);
  // The second list is spread last, so where both hold the same name the value from
  // `obl_param_list` wins.
  const asked = { ...pairs(params['gw_param_list']), ...pairs(params['obl_param_list']) };
  // `htsDay` has the first word on everything that is left. Only when it gives nothing does the
  // search go on below.
  const day = htsDay(params, asked, firm.exchange.accounts.get(projectid)!.project, firm);
  if (day) return day;
  if (businessid === HTS_CONTRACTS) return htsContracts(params, asked, projectid, firm);
  // Questions of these two tables return plain rows, which are paged here. They are given
  // `gw_param_list` alone, unlike the questions further down, which see both lists merged.
  const rows = debtQuestions[businessid] ?? bondQuestions[businessid];
  if (rows) return { sets: [pageOf(params, rows(projectid, firm, pairs(params['gw_param_list'])))] };
  const basket = basketQuestions[businessid];
  // A basket question returns a whole reply, because it may refuse. It is passed on unpaged.
  if (basket) return basket(projectid, firm, asked);
  const account = firm.exchange.accounts.get(projectid)!;
  const repos = quoteRepoQuestions[businessid];
  if (repos) {
    const today = firm.exchange.moment().date;
    // Quote repos are asked by project and date, so the exchange's current day is read first.
    return { sets: [pageOf(params, repos(account.project, today, pairs(params['gw_param_list'])))] };
  }
  const columns = balances[businessid];
  if (columns) {
    const { t1insassetavl, ext_frozen_balance, stkasset, netasset } = account.assetRow();
    // Values and column names are matched by place alone. The lists in `balances` must therefore
    // keep this order: available, frozen, market value, total. For 332254 the first value goes out
    // as `enable_balance`, for 400611 as `available_t1`.
    const values = [t1insassetavl, ext_frozen_balance, stkasset, netasset];
    return { sets: [[Object.fromEntries(columns.map((name, at) => [name, textOf(values[at])]))]] };
  }
  // RETURNABLE has no columns in `quantities`. The empty list only carries it past the refusal on
  // the next line, so that it can share the lookup of the security and be answered below.
  const named = businessid === RETURNABLE ? [] : quantities[businessid];
  if (!named) return refuse(-1, `柜台未提供功能${businessid}`);
  // The market may come in the terminal's own code or in the counter's, which is translated. The
  // security's code likewise has two possible names.
  const market = textOf(asked['market'] ?? marketsOfCounters.get(textOf(asked['exchange_type'])));
  const security = firm.securities.get(market, textOf(asked['stkcode'] ?? asked['stock_code']));
  if (!security) return refuse(-1, '证券代码不存在');
  if (businessid === RETURNABLE) {
    const cashType = textOf(asked['cashgroup_prop']);
    // An unknown kind of cash is refused. Otherwise it would match no contract and look like a
    // debt of nothing.
    if (!Object.values<string>(CashType).includes(cashType)) return refuse(-1, `头寸性质不存在：${cashType}`);
    const owed = firm.exchange.credit.owed(projectid, security, cashType);
    // No more can go back than is owed, nor more than the account can sell. With 500 owed and 300
    // sellable the answer is '300'.
    return { sets: [[{ enable_amount: String(Math.min(owed, account.sellable(security, 'B'))) }]] };
  }
  // A price that is missing or 0 is replaced by the last quote, since the cost of an order can't
  // be worked out without one.
  const price = numberOf(asked['price'] ?? asked['orderprice']) || firm.prices.quote(security).last;
  // Without a `bsflag` the question is taken to be about returning securities out of stock, which
  // depends on the debt and not on the price.
  const most = mostOf(firm, projectid, security, textOf(asked['bsflag']) || XQHQ, price);
  // The same number is told under each column that the business has, so `theoretical_order_qty`
  // and `max_order_qty` are equal here.
  return { sets: [[Object.fromEntries(named.map((name) => [name, String(most)]))]] };
});

export const counterHandlers: Handlers = {
  [PB_LBM.QUERY_AMOUNT_FROM_UF20]: counter,
  [PB_LBM.QUERY_AMOUNT_FROM_UFT]: counter,
  [PB_LBM.QUERY_AMOUNT_FROM_UF20JG]: counter,
  [PB_LBM.QUERY_AMOUNT_FROM_ATP]: counter,
  [PB_LBM.QUERY_AMOUNT_FROM_CREDIT_ATP]: counter,
  [PB_LBM.QUERY_AMOUNT_FROM_HTS]: counter,

  [PB_LBM.QUERY_ATP_CREDIT_SHARE_LIABILITY]: ofAccount((params, projectid, { exchange }) => {
    const { market_id, security_id } = texts(params, 'market_id', 'security_id');
    // Both filters are optional. With neither, the sum covers all securities that the account
    // owes.
    const owed = exchange.credit.open(projectid, contractType.securities).filter(({ market, stkcode }) => {
      return (!market_id || markets[market] === market_id) && (!security_id || stkcode === security_id);
    });
    // The sum starts from 0, so an account without a matching contract gets a row with '0' and not
    // an empty set.
    const real_time_qty = owed.reduce((sum, { unrepaid_contract_qty }) => sum + unrepaid_contract_qty, 0);
    return { sets: [[{ market_id, security_id, real_time_qty: String(real_time_qty) }]] };
  }),

  [PB_LBM.QUERY_ATP_CREDIT_FINANCIAL_LIABILITIES]: ofAccount((_params, projectid, { exchange }) => {
    const loans = exchange.credit.open(projectid, contractType.financing);
    // Adds what is still unpaid on the open loans. Interest and penalty are told as '0' beside it.
    const debt = loans.reduce((sum, { total_unrepaid_contract_amt }) => sum + total_unrepaid_contract_amt, 0);
    return { sets: [[{ real_time_balance: debt.toFixed(2), unpay_interest: '0', unpay_penalty: '0' }]] };
  }),

  [PB_LBM.DATAQUERY_CONTRACT_SPECIALFLOW_ATP](call, firm) {
    const { params, session } = call;
    const own = new Set(projectIds(session.user.projects));
    const fundacct = textOf(params['fundacct']);
    // Searches the user's own projects only, so an account of somebody else gets the same refusal
    // as one that doesn't exist.
    const project = firm.projects.find((one) => own.has(one.projectid) && fundAccountOf(one) === fundacct);
    if (!project) return refuse(-1, '资金账户不存在');
    // it goes on by itself, as often as it is told
    const request_num = (numberOf(params['request_num']) || 1) * (numberOf(params['query_times']) || 1);
    // The product replaces the caller's `request_num`, and `specialGaps` pages by it: 50 rows
    // asked 3 times become one page of up to 150. `atpDay` is tried first and gets the call as it
    // came.
    return atpDay(call, project, firm) ?? specialGaps({ ...params, request_num }, project.projectid, firm);
  },

  /** Of several accounts at once, by commas. */
  [PB_LBM.MARGIN_ACCOUNT_QUERY]({ params, session }, { exchange, prices, projects, securities }) {
    const own = new Set(projectIds(session.user.projects));
    const credit = projects.filter(
      ({ busiflag, projectid }) => busiflag === accountBusiFlag.credit && own.has(projectid),
    );
    // Only the user's own credit accounts are in this map, so a normal account or somebody else's
    // counts as unknown below.
    const known = new Map(credit.map((project) => [fundAccountOf(project), project]));
    const asked = textOf(params['accounts']).split(',');
    // One account that is unknown or not active refuses the whole request, so a caller never gets
    // a list with gaps.
    const unknown = asked.find((fundacct) => !known.get(fundacct)?.isActive);
    // The test is against undefined because the account found may be an empty text. An empty
    // `accounts` splits into one empty entry, which is reported as unknown and not passed over.
    if (unknown !== undefined) return refuse(-1, `两融资金账户不存在或未激活：${unknown}`);
    const last = ({ market, stkcode }: { market: string; stkcode: string }) =>
      prices.quote(securities.get(market, stkcode)!).last;
    // Rows follow the order in which accounts were asked, and an account named twice is told
    // twice. The lookups can't fail on `known`, as each name was checked above.
    const rows = asked.map((fundacct) => {
      const account = exchange.accounts.get(known.get(fundacct)!.projectid)!;
      return { fundacct, ...creditMoneyRow(account, exchange.credit, last) };
    });
    return { sets: [rows] };
  },

  /** Funds that are as good as money. */
  [SECURITIES_LENDING_SALE_MONEY_STOCK]: (_call, { securities }) => ({
    sets: [
      securities
        .of(({ stktype }) => stktype === stkType_const.etf)
        .map(({ market, code: stkcode, name: stkname, stktype }) => ({ market, stkcode, stkname, stktype })),
    ],
  }),

  /** Contracts of both kinds, or of one, from a position on. */
  [PB_LBM.ATP_TRADE_MARGIN_CONTRACT]({ params, session }, { exchange, projects, prices, securities }) {
    const { fundacct, cash_margin_set, stkcode, opening_date, opening_date_end } = texts(
      params,
      ...(['fundacct', 'cash_margin_set', 'stkcode', 'opening_date', 'opening_date_end'] as const),
    );
    const own = new Set(projectIds(session.user.projects));
    // The fund account is rebuilt from the project's number: project 12 has 88120001. Ownership is
    // tested in the same search.
    const project = projects.find(({ projectid }) => fundacct === `88${projectid}0001` && own.has(projectid));
    // A missing project has no `pathtype` either, so this one test refuses both an unknown account
    // and one at another counter.
    if (project?.pathtype !== asset_path_type.ATP) return refuse(-1, '资金账户不存在');
    // Several kinds can be asked at once, by commas. They are compared with
    // `credit_identification`, which exists only after `atpContract` has made the row, so this
    // filter has to follow the mapping.
    const kinds = new Set(cash_margin_set.split(','));
    const rows = [...exchange.credit.contracts.values()]
      .filter((contract) => contract.projectid === project.projectid && (!stkcode || contract.stkcode === stkcode))
      .map((contract) => {
        const security = securities.get(contract.market, contract.stkcode)!;
        return atpContract(contract, fundacct, prices.quote(security).last);
      })
      .filter(({ credit_identification }) => kinds.has(credit_identification))
      .filter(({ opening_date: day }) => !opening_date || Number(day) >= Number(opening_date))
      .filter(({ opening_date: day }) => !opening_date_end || Number(day) <= Number(opening_date_end));
    const from = numberOf(params['position_str']) || 0;
    const page = rows.slice(from, from + (numberOf(params['request_num']) || rows.length));
    // `last_index` counts from 0 over all filtered rows, so the next page starts at the last one
    // plus 1. This differs from answers that number their rows from 1.
    return { sets: [page.map((row, at) => ({ ...row, last_index: from + at }))] };
  },
};

/**
 * Tells a contract in ATP's columns. The opening amount includes the fee and the trading amount
 * doesn't: with `matchamt` 10000 and `fee` 5 they are 10005 and 10000. A repaid quantity is worked
 * out for securities only, as the difference between what was matched and what is still owed.
 */
function atpContract(contract: TradeRow, fund_account_id: string, last_price: number) {
  const isLoan = contract['contract_type'] === contractType.financing;
  const of = (field: string) => numberOf(contract[field]) || 0;
  return {
    ...{ contract_serial_num: contract['contract_sno'], opening_serial_num: contract['contract_sno'], fund_account_id },
    credit_identification: isLoan ? ATPContractType.financing : ATPContractType.securities,
    ...{
      opening_date: contract['orderdate'],
      expiration_date: contract['end_date'],
      security_id: contract['stkcode'],
      last_price,
    },
    ...{ market_id: markets[textOf(contract['market'])], opening_price: of('matchprice'), opening_qty: of('matchqty') },
    ...{ opening_amt: of('matchamt') + of('fee'), trading_amt: of('matchamt') },
    repayment_qty: isLoan ? 0 : of('matchqty') - of('unrepaid_contract_qty'),
    ...{ repayment_interest: 0, deposit_ration: of('marginrate'), margin_required: of('premargin') },
    ...{ total_liability_amt: of('total_unrepaid_contract_amt'), total_interest_liability: 0 },
    close_out_flag: contract['contract_status'],
  };
}

/**
 * Of which kind the contracts are, their own words tell: all are listed. What was sold short of a loan is told with the
 * loan. `position_str` says where to go on.
 */
function specialContracts(params: TradeRow, projectid: number, { exchange }: Firm): Reply {
  // The filter comes from the pairs, while paging is read from `params` itself in `pageOf`.
  const { ref_type } = pairs(params['gw_param_list']);
  if (textOf(ref_type) !== '1') return refuse(-1, `参考类型不存在：${textOf(ref_type)}`);
  const project = exchange.accounts.get(projectid)!.project;
  const today = exchange.moment().date;
  // Loans are renamed to the fields that `others` uses below, so that one mapping can tell both. A
  // field added to one side must be added to the other.
  const lent = exchange.credit.loans.of(projectid, today).map((loan) => ({
    ...{ ...loan, stkcode: loan.code, stkname: loan.name, cash: CashType.PRIVATE_CASH, id: loan.compactId },
    back: exchange.credit.returnedOf(loan),
  }));
  // A contract that has a `loan` is left out, because that loan is already in `lent` and the same
  // debt would be listed twice.
  const sold = [...exchange.credit.contracts.values()].filter(
    (one) => one.projectid === projectid && one.contract_type === contractType.securities && !one.loan,
  );
  // For these the returned part isn't recorded as such: it is the matched quantity less what is
  // still unrepaid.
  const others = sold.map((contract) => ({
    ...{ market: contract.market, stkcode: contract.stkcode, stkname: contract['stkname'], days: 182, rate: 0.085 },
    ...{ cash: contract['cash_type'], id: contract['contract_sno'], price: numberOf(contract['matchprice']) || 0 },
    ...{ begin: contract['orderdate'], end: contract['end_date'] ?? 0, qty: numberOf(contract['matchqty']) || 0 },
    back: sub(numberOf(contract['matchqty']) || 0, contract.unrepaid_contract_qty),
  }));
  // Numbers start from 1 and are given before paging. The number of the last row received is thus
  // exactly the count of rows to skip next time.
  const all = [...lent, ...others].map((one, index) => ({ ...one, position_str: String(index + 1) }));
  // Works out both balances at the contract's own price. With `qty` 1000, `price` 10 and 400 back,
  // `compact_balance` is 10000.00, `return_balance` 4000.00 and `pre_occuped_interest` 2.00. The
  // status is '1' for a part returned, '2' when all is back and '0' when nothing is.
  const rows = pageOf(params, all).map(({ qty, price, back, position_str, ...loan }) => ({
    ...{ stock_code: loan.stkcode, stock_name: loan.stkname, cashgroup_prop: loan.cash },
    ...{ exchange_type: countersMarkets.get(loan.market), create_date: loan.begin },
    ...{ valid_date: loan.end, ref_term: loan.days, refoccuped_rate: String(loan.rate) },
    ...{ compact_amount: qty.toFixed(2), return_amount: back.toFixed(2), compact_balance: mul(qty, price).toFixed(2) },
    ...{ return_balance: mul(back, price).toFixed(2), refcompact_status: back === qty ? '2' : back ? '1' : '0' },
    ...{ pre_occuped_interest: mul(qty, price, 0.0002).toFixed(2), occuped_interest_back: '0' },
    ...{ cashcompact_id: loan.id, fund_account: fundAccountOf(project) },
    position_str,
  }));
  return { sets: [rows] };
}

/** What has to be back today of securities that are kept for one account alone. `position_str` says where to go on. */
function specialGaps(params: TradeRow, projectid: number, { exchange, securities }: Firm): Reply {
  const { stock_code } = pairs(params['gw_param_list']);
  // The filter runs before rows are numbered, so a position only holds good for the same
  // `stock_code` in the next request.
  const gaps = exchange.gapsOf(projectid).filter(({ stkcode }) => !stock_code || stkcode === stock_code);
  const rows = gaps.map(({ market, stkcode, due, left }, index) => ({
    ...{ stock_code: stkcode, stock_name: securities.get(market, stkcode)?.name },
    ...{ exchange_type: countersMarkets.get(market), due_amount: due, short_amount: due, slo_enable_quota: 0 },
    ...{ sipf_current_amount: left, position_str: String(index + 1) },
  }));
  return { sets: [pageOf(params, rows)] };
}

/** How much of a security an account can order in this way. */
export function mostOf(
  { exchange }: Firm,
  projectid: number,
  security: Security,
  bsflag: string,
  price: number,
): number {
  // The cases below run from special to general, and each returns at once. Returns and short sales
  // must be settled before `dealOf`, since their limits come from debts, lendable stock or
  // reservations and not from money or holdings.
  const account = exchange.accounts.get(projectid)!;
  if (stockReturns.includes(bsflag)) {
    const owed = exchange.credit.open(projectid, contractType.securities, security);
    const left = owed.reduce((sum, { unrepaid_contract_qty }) => sum + unrepaid_contract_qty, 0);
    // Limited twice over, as for RETURNABLE: by the open debt in this security and by what the
    // account could sell of it.
    return Math.min(left, account.sellable(security, 'B'));
  }
  if (bsflag === RQMC) return lendableOf(security);
  // Counts only what is reserved for this project and security under `keptKey`. Without a
  // reservation nothing can be ordered.
  if (bsflag === ZXRQMC) return exchange.credit.reserved.get(keptKey(projectid, security))?.enable_qty ?? 0;
  const deal = dealOf(bsflag);
  // A flag that stands for no known deal gives 0 and no error, so callers see it as nothing to
  // order.
  if (!deal) return 0;
  // Has to come before the next line, which would measure every closing deal by `sellable` and
  // never reach `deliverable`.
  if (!deal.opens && isOfIssuer(deal, security)) return account.deliverable(security);
  // `heldFor` says which security's holding is to be counted, which need not be the one ordered.
  if (!deal.opens) return account.sellable(heldFor(deal, security), deal.direction);
  // Prices one trading unit and counts how many whole units the available money pays for. With
  // 10500 available and a unit of 100 costing 1005, 10 units fit and the answer is 1000. A cost
  // that isn't above 0 gives 0 and avoids the division.
  const unit = account.costOf(deal, security, security.unit, price);
  return unit > 0 ? mul(Math.floor(account.available / unit), security.unit) : 0;
}

/**
 * Turns rows of `paramname` and `paramvalue` into one record. Where a name is repeated, the last
 * value stays.
 */
function pairs(list: unknown): TradeRow {
  const rows = recordsIn(list);
  return Object.fromEntries(rows.map(({ paramname, paramvalue }) => [textOf(paramname), paramvalue]));
}

/**
 * Wraps a question so that it runs only for a project the user holds, and hands it the project's
 * number already parsed. Anything else is refused before the books are touched.
 */
function ofAccount(answer: (params: TradeRow, projectid: number, firm: Firm) => Reply) {
  return ({ params, session }: UserCall, firm: Firm): Reply => {
    const projectid = numberOf(params['projectid']);
    const isOwn = hasProject(session.user.projects, projectid);
    return isOwn ? answer(params, projectid, firm) : refuse(-1, '没有该资产单元的权限');
  };
}
