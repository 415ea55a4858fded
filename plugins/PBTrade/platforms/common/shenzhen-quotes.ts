/*
 * Builds the lists of Shenzhen's quotes and turns a chosen row into the Quote that the user
 * confirms or refuses. The table of kinds says what an answer is called and which flag it carries,
 * and shenzhenQuote reads it for every list. Declarations are found with a form and asked for by
 * account, and their rows keep the account that may answer. Firm prices refresh by themselves and
 * are asked through one account of each counter. Both ways a failure in one place leaves the rows
 * of the others, with a note.
 */
import {
  asset_path_type,
  bsFlagConst,
  businessProps,
  cellClassOf,
  columnTable,
  concurrency,
  entrustProp,
  FixedIncomeType,
  type FormSpec,
  formatSecondToTime,
  getFixedIncomeBsflag,
  incompleteNote,
  isBlankValue,
  isBondStkType,
  marketType,
  numberOf,
  opTypeConst,
  PB_LBM,
  pagedQuery,
  queriedSource,
  type Security,
  SZFixedIncomeConfirmType,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { shenzhen } from './platform-orders';
import type { Quote } from './quote-answer';
import {
  AT_ONCE,
  answerAction,
  type QuoteAccount,
  type QuoteHost,
  type QuoteTab,
  refreshingQuotes,
  sideClass,
  told,
  withSecurity,
} from './quote-lists';

// Shenzhen's quotes: what partners have declared to the user's accounts, firm prices, and trades that they would take back.

const { XQBXSQR, XQSXSQR, XSWTJJ, XQBJYJCQR, XQSJYJCQR, XQJYJCJJ } = bsFlagConst;
const { Buy, Sale } = opTypeConst;
const { XSCJ, DJCJ, JYJC } = SZFixedIncomeConfirmType;
type ConfirmKind = keyof typeof SZFixedIncomeConfirmType;

/**
 * What sets one kind of answer apart from another. A kind without a refusal can only be confirmed,
 * so code that offers a refusal must not be given such a kind.
 */
interface Answering {
  readonly name: string;
  /** Of the answer to a purchase, and to a sale. */
  readonly flags: readonly [ofPurchase: string, ofSale: string];
  /** What says no to either. */
  readonly refusal?: { readonly name: string; readonly bsFlag: string };
}

/**
 * The flags stand in the order of the other side, purchase first. For DJCJ they are worked out
 * from the user's own side, hence Sale before Buy: a purchase is answered by a sale.
 */
const kinds: Readonly<Record<ConfirmKind, Answering>> = {
  [XSCJ]: { name: '协商成交确认', flags: [XQBXSQR, XQSXSQR], refusal: { name: '协商成交拒绝', bsFlag: XSWTJJ } },
  [DJCJ]: {
    name: '点击成交确认',
    flags: [Sale, Buy].map((own) => getFixedIncomeBsflag(own, FixedIncomeType.click)!) as [string, string],
  },
  [JYJC]: { name: '交易解除确认', flags: [XQBJYJCQR, XQSJYJCQR], refusal: { name: '交易解除拒绝', bsFlag: XQJYJCJJ } },
};

/**
 * The row's entrust_bs is the partner's direction, and the answer takes the opposite one. A
 * refusal may be asked for with XSCJ and JYJC, but not with DJCJ, which has no flag for it.
 */
export function shenzhenQuote(row: TradeRow, kind: ConfirmKind, isRefused = false): Quote {
  const { name, flags, refusal } = kinds[kind];
  const isPurchase = textOf(row['entrust_bs']) === '1';
  // A refusal has one flag for both directions. A confirmation depends on them: an XSCJ row with
  // entrust_bs 1 gives XQBXSQR and the side Sale, one with 2 gives XQSXSQR and Buy.
  const bsFlag = isRefused ? refusal!.bsFlag : flags[isPurchase ? 0 : 1];
  const text = (field: string) => () => textOf(row[field]);
  // A firm price is not whole and names no account. The other kinds are answered whole and carry
  // the row's projectid, by which an earlier answer is also told from that of another account.
  return {
    ...{ platform: shenzhen, name: isRefused ? refusal!.name : name, label: isRefused ? '拒绝' : '确认' },
    ...{ stkcode: textOf(row['stock_code']), stkname: textOf(row['stock_name_long'] || row['stock_name']) },
    ...{ isWhole: kind !== DJCJ, isRefused, ...(kind !== DJCJ && { projectid: row['projectid'] }) },
    sides: [
      {
        opType: isPurchase ? Sale : Buy,
        price: numberOf(row['entrust_price']),
        most: numberOf(row['entrust_amount']),
        terms: { bsFlag, exec_id: row['exec_id'], quote_id: row['quote_id'] },
      },
    ],
    terms: {
      ...{ cbpconfer_id: row['cbpconfer_id'], settle_type: row['settle_type'], settle_period: row['settle_period'] },
      ...{ trdrivaltrader: row['oppo_trader_id'], trdrivalinvestor: row['oppo_bond_investor_id'] },
    },
    details: [
      // of a trade that is taken back the side alone would say the opposite
      { title: '业务类别', value: () => (kind === JYJC ? textOf(businessProps[bsFlag]?.text) : '') },
      { title: '对方交易员代码', value: text('oppo_trader_id') },
      { title: '对方交易主体代码', value: text('oppo_bond_investor_id') },
      { title: '约定编号', value: text('cbpconfer_id') },
    ],
  };
}

const sortable = true;
const columns = columnTable([
  { title: 'stkcode', label: '代码', sortable, width: 68 },
  { title: 'stkname', label: '名称', sortable, width: 92 },
  { title: 'entrust_bs', label: '对方方向', width: 72 },
  { title: 'entrust_price', label: '价格', dataType: 'price', sortable, width: 84 },
  { title: 'entrust_amount', label: '数量(张)', dataType: 'number', sortable, width: 80 },
  { title: 'min_deal_amount', label: '最小成交', dataType: 'number', width: 76 },
  { title: 'entrust_time', label: '时间', sortable, width: 76 },
  { title: 'settle_type', label: '结算方式', width: 84 },
  { title: 'settle_period', label: '结算周期', width: 72 },
  { title: 'oppo_trader_id', label: '对方交易员', width: 84 },
  { title: 'oppo_bond_investor_id', label: '对方主体', width: 80 },
  { title: 'oppo_bond_investor_type', label: '对方主体类型', width: 96 },
]);
const declaredColumns = columnTable([
  ...columns,
  { title: 'cbpconfer_id', label: '约定编号', width: 84 },
  { title: 'entrust_prop', label: '申报类型', width: 96 },
  { title: 'bondtrade_trans_status', label: '状态', width: 72 },
  { title: 'fund_account', label: '资金账户', width: 96 },
]);
/**
 * Made from the longer set of columns, which contains the shorter one, so both kinds of list can
 * use it.
 */
const plain = cellClassOf(declaredColumns);

/** What the firm's dictionaries call these. */
const coded = {
  ...{ settle_type: 'settle_type', settle_period: 'settle_period', entrust_bs: 'entrust_bs' },
  ...{ entrust_prop: 'entrust_prop', bondtrade_trans_status: 'bondtrade_trans_status' },
  ...{ bond_investor_type: 'bond_investor_type', oppo_bond_investor_type: 'bond_investor_type' },
};

/**
 * Shared by the lists: codes become the words of the firm's dictionaries. The key of coded is the
 * row's field and its value the dictionary, which differ for oppo_bond_investor_type.
 */
const looksOf = (host: QuoteHost) => ({
  values: {
    ...Object.fromEntries(
      Object.entries(coded).map(([field, name]) => [field, (row: TradeRow) => host.dict(name, textOf(row[field]))]),
    ),
    entrust_time: ({ entrust_time: time }: TradeRow) => (isBlankValue(time) ? '' : formatSecondToTime(textOf(time))),
  },
  cellClass: sideClass(host, plain),
});

/**
 * What the form gives. The account counts only in a list that lets the user choose one.
 */
interface DeclaredQuery {
  projectid: string | number;
  cbpconfer_id: string;
  stock: ChosenSecurity | '' | undefined;
}

/** What was declared to accounts under a number, each row with the account that may answer it. */
async function declaredTo(
  host: Pick<QuoteHost, 'ask'>,
  accounts: readonly QuoteAccount[],
  { stock, cbpconfer_id, entrust_prop }: Omit<DeclaredQuery, 'projectid'> & { entrust_prop: string },
) {
  // Filled by the questions below as they fail, so it may be read only after all of them have
  // ended.
  const incomplete: TradeRow[] = [];
  // These are functions and not yet running promises, so that concurrency decides when each starts
  // and no more than AT_ONCE run together.
  const questions = accounts.map((account) => async () => {
    const { fundacct, projectid, pathtype } = account;
    const params = { fundacct, cbpconfer_id, stkcode: stock ? stock.stkcode : '', entrust_prop };
    try {
      const rows = await told(host, PB_LBM.QUERY_SZFIXEDINCOME_QUOTE, params);
      // The account comes after the row's own fields and so wins over them; shenzhenQuote reads it
      // from there. It is in the key as well: one exec_id told to 1001 and 1013 stays two rows,
      // each with its own account.
      return rows.map((row) => ({
        ...withSecurity(row, marketType.sz),
        projectid,
        pathtype,
        kid: `${textOf(projectid)}_${textOf(row['exec_id'])}`,
      }));
    } catch (error) {
      // With a single account there are no other rows to save, so the list fails with the firm's
      // reason instead of looking empty.
      if (accounts.length === 1) throw error;
      incomplete.push(account);
      return [];
    }
  });
  const rows = (await concurrency(questions, AT_ONCE)).flat();
  return { rows, note: incompleteNote(incomplete, '申报') };
}

/**
 * A form without a number says which case it is: with a bond chosen it asks for the number, with
 * neither it asks for both.
 */
const missing = { number: '请输入约定编号', stock: '请输入债券代码', both: '请输入对应的约定编号以及债券代码。' };

function queryForm(host: QuoteHost, hasAccount: boolean): FormSpec<DeclaredQuery> {
  // Offers the accounts that the host lets trade here. Ids are compared as text, since one may be
  // a number and the other a string.
  const onFilter = (account: { projectid?: unknown }) =>
    host.accounts().some(({ projectid }) => textOf(projectid) === textOf(account.projectid));
  return {
    fields: [
      {
        ...{ name: 'projectid', label: '产品/账户', kind: 'account', hidden: !hasAccount, required: '请选择产品账户' },
        props: { trade: true, canShowTags: false, onFilter },
      },
      {
        name: 'cbpconfer_id',
        label: '约定编号',
        kind: 'text',
        validators: [(number, form) => !number && (form.$('stock').value ? missing.number : missing.both)],
      },
      {
        ...{ name: 'stock', label: '债券', kind: 'stock', required: missing.stock },
        props: { search: (text: string) => host.search(text, isBond) },
      },
    ],
  };
}

/** Declarations that are found by their number. With an account to choose, or of all at once. */
function declaredList(host: QuoteHost, kind: ConfirmKind, entrust_prop: string, hasAccount: boolean) {
  // Both buttons are always made, so kind must be one that has a refusal, as XSCJ and JYJC are.
  const { name, refusal } = kinds[kind];
  const open = (row: TradeRow) => host.answer(shenzhenQuote(row, kind));
  return {
    ...{ name: `quotes.sz.${kind}`, columns: declaredColumns, sort: [], filters: [], open, ...looksOf(host) },
    ...pagedQuery<DeclaredQuery, string>({
      clock: host.clock,
      form: queryForm(host, hasAccount),
      question: (asked) => () => {
        // The accounts are read when the question is put, not when the list is described. Without
        // a choice in the form they are all asked.
        const accounts = host
          .accounts()
          .filter(({ projectid }) => !hasAccount || textOf(projectid) === textOf(asked.projectid));
        return declaredTo(host, accounts, { ...asked, entrust_prop });
      },
    }),
    actions: [
      answerAction(host, [`quote${kind}`, name], open),
      answerAction(host, [`refuse${kind}`, refusal!.name], (row) => host.answer(shenzhenQuote(row, kind, true))),
    ],
    empty: '没有该编号的申报',
  };
}

/** The counters that know the platform. Accounts of one are told the same. */
const counters = [asset_path_type.uf20, asset_path_type.uf20JG];

function marketList(host: QuoteHost) {
  const refreshing = refreshingQuotes(host);
  const open = (row: TradeRow) => host.answer(shenzhenQuote(row, DJCJ));
  const query = async () => {
    // The first account of a counter that has a fundacct speaks for it. A counter without one
    // drops out.
    const asked = counters.flatMap(
      (counter) => host.accounts().find(({ pathtype, fundacct }) => pathtype === counter && fundacct) ?? [],
    );
    // Waits for every counter, whether it fails or not, so that one refusal doesn't lose the rows
    // of the other.
    const answers = await Promise.allSettled(
      asked.map(({ fundacct }) => told(host, PB_LBM.QUERY_SZFIXEDINCOME_MATCH_QUOTE, { fundacct })),
    );
    const failed = answers.flatMap((answer) => (answer.status === 'rejected' ? [answer.reason] : []));
    // If no counter answered, the first reason is thrown. Where none could be asked nothing has
    // failed, and the list is just empty.
    if (asked.length && failed.length === asked.length) throw failed[0];
    const rows = answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []));
    // A quote that both counters tell is shown once, with the row of the later one.
    const found = new Map(
      rows.map((row) => {
        const kid = [row['quote_id'], row['exec_id']].map(textOf).join('_');
        return [kid, { ...withSecurity(row, marketType.sz), kid }];
      }),
    );
    // Results keep the order of asked, so the index leads from a refusal back to its account.
    const incomplete = asked.filter((_account, index) => answers[index]!.status === 'rejected');
    return { rows: [...found.values()], note: incompleteNote(incomplete, '成交行情') };
  };
  return {
    ...{ name: 'quotes.sz.market', columns, sort: [], filters: ['stock'] as const, open, refreshing, ...looksOf(host) },
    source: refreshing.source(queriedSource(query, host.clock)),
    actions: [answerAction(host, [`quote${DJCJ}`, kinds[DJCJ].name], open)],
    empty: '没有行情',
  };
}

const isBond = ({ market, stktype, stkcode }: Security) => market === marketType.sz && isBondStkType(stktype, stkcode);

/**
 * The last argument of declaredList parts its two tabs: declared quotes are sought for a chosen
 * account, releases for all accounts at once.
 */
export const shenzhenQuotes: readonly QuoteTab[] = [
  {
    ...{ id: 'declared', label: '申报行情' },
    describe: (host) => declaredList(host, XSCJ, entrustProp.ZQXQXSSB, true),
  },
  { id: 'market', label: '成交行情', describe: marketList },
  {
    ...{ id: 'release', label: '交易解除行情' },
    describe: (host) => declaredList(host, JYJC, entrustProp.GSJYJC, false),
  },
];
