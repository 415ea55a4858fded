/*
 * Lists the margin contracts that one account has at a counter, and words the request for their
 * export. The values of the form pass through `askedOf`, which makes one kind, one stock and a
 * span of opening days of them. From there ATP is read by the shared contract pages and HTS by
 * `htsPages`, which has to put the same things in HTS's words. Both readings end in `byPlace`
 * before the list sees a row, and the list itself is the shared contract list with a few values
 * replaced. The export starts from `askedOf` as well, but codes the kinds separately for each
 * counter.
 */
import {
  type AskPage,
  ATP_CONTRACTS,
  ATPContractType,
  answerRows,
  atpContractPages,
  bsFlagConst,
  contractCellClass,
  contractColumns,
  contractType,
  contractValues,
  counterFunction,
  counterParams,
  Dict,
  PBDicts as F,
  htsContract,
  type KeptAccount,
  type ListDescription,
  principalOf,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { askedQuery, choiceOf, datesFrom, type QueryValues } from '../../common/query-form';
import { asking } from '../../common/query-pages';
import {
  accountField,
  accountOf,
  counted,
  type OutsideCounter,
  type OutsideHost,
  onlyOne,
  type Place,
} from './outside-counters';

// Contracts of credit accounts as their counter has them now.

const PAGE = 200;
const HTS_CONTRACTS = 611001;

const { financing, securities } = contractType;
const names = Dict.compact_type_name as Readonly<Record<string, string>>;
/** HTS calls a contract by the trade that opened it. */
const openedBy: Readonly<Record<string, string>> = {
  [financing]: bsFlagConst.RZMR,
  [securities]: bsFlagConst.RQMC,
};

export interface ContractsAsked {
  readonly type: string;
  readonly stkcode: string;
  readonly opened: { readonly begin: string; readonly end: string };
}

/**
 * A kind is named only where exactly one is ticked: with both, or with neither, the question is
 * about contracts of either kind.
 */
const askedOf = ({ kinds, dates, input_stock }: QueryValues): ContractsAsked => ({
  ...{ type: onlyOne(kinds), opened: dates, stkcode: input_stock ? input_stock.stkcode : '' },
});

function htsPages(host: OutsideHost, account: KeptAccount, values: QueryValues): AskPage<Place> {
  const { type, opened } = askedOf(values);
  // Market and code go out together or not at all: without a chosen stock neither of them is part
  // of the question.
  const { market, stkcode } = values.input_stock || {};
  const question = {
    businessid: HTS_CONTRACTS,
    about: { bsflag: openedBy[type] ?? '', ...(stkcode && { market, stkcode }) },
    counters: { ksrq: opened.begin, jsrq: opened.end },
  };
  // The first page starts at 0, each further one at the `browindex` of the last row before it.
  // That index stays text all the way, as it may be too long for a number. A page of 200 rows is
  // taken to have more behind it, so a list of exactly 400 costs a third question, whose empty
  // answer ends it.
  return async (from = 0) => {
    const params = counterParams(account, { ...question, page: { position_str: String(from), request_num: PAGE } });
    const data = answerRows(await host.askOutside(counterFunction(account)!, params));
    const rows = data.map((row) => htsContract(row, account, Number(host.businessDate())));
    return { rows, next: data.length === PAGE ? textOf(data.at(-1)?.['browindex']) : undefined };
  };
}

/** Nothing can be done with them here, and no counter promises that their numbers are one of a kind. */
const byPlace =
  (ask: AskPage<Place>): AskPage<Place> =>
  async (from) => {
    // Only `kid` is taken off the rows; where the next page begins is passed on untouched.
    const page = await ask(from);
    return { ...page, rows: page.rows.map(({ kid: _, ...row }) => row) };
  };

export function outsideContracts(host: OutsideHost, counter: OutsideCounter): ListDescription<SharedFilterKey> {
  const title = `${counter}两融合约`;
  return {
    name: `query.outside.${counter}.contracts`,
    ...askedQuery<Place>(host, {
      fields: [
        accountField(counter, true),
        choiceOf('kinds', '合约类型', { [financing]: names[financing]!, [securities]: names[securities]! }),
        {
          ...{ ...datesFrom('', ''), label: '开仓日期' },
          validators: [
            ({ begin, end }: QueryValues['dates']) =>
              Boolean(begin && end) && begin > end && '起始日期大于结束日期，请检查',
          ],
        },
        'input_stock',
      ],
      rules: ['账户不为空'],
      question: (values) =>
        asking(() => {
          // Looked up with each question rather than once for the list, so that an account that
          // has gone since then throws here, before the counter is asked.
          const account = accountOf(host, values);
          const pages =
            counter === 'HTS'
              ? htsPages(host, account, values)
              : counted(atpContractPages(host.askOutside, account, { ...askedOf(values), today: host.businessDate() }));
          return byPlace(pages);
        }),
    }),
    // An open end is spelled out: a begin of 20240105 alone reads "开仓日期 20240105 - 不限". Without
    // either day there is nothing to tell.
    askedFor(values) {
      const { begin, end } = (values as QueryValues).dates;
      return begin || end ? `开仓日期 ${begin || '不限'} - ${end || '不限'}` : '';
    },
    // counters don't say what a contract has earned
    columns: contractColumns.filter(({ title: field }) => field !== F.FN_FLOATPROFIT),
    values: {
      ...contractValues(host),
      [F.FN_UNREPAID_CONTRACT_AMT]: principalOf,
      // The name that the host has for the stock comes first, and the one in the counter's row
      // stands in where the host has none.
      [F.FN_STKNAME]: (row) =>
        host.stockName(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])) || textOf(row[F.FN_STKNAME]),
    },
    cellClass: contractCellClass,
    ...{ filters: [], sort: { sortKey: F.FN_CONTRACT_SNO, asc: false }, title, empty: '没有两融合约' },
  };
}

/** What the firm's own export of them is told beside the account. */
export function contractsExport(counter: OutsideCounter, values: QueryValues): TradeRow {
  const { type, stkcode, opened } = askedOf(values);
  // Without a single kind ATP is given both of its codes, joined by a comma, whereas HTS is given
  // a blank. Another kind added here would therefore also become part of what ATP is asked for
  // when nothing is ticked.
  const atpKinds: Readonly<Record<string, string>> = {
    [financing]: ATPContractType.financing,
    [securities]: ATPContractType.securities,
  };
  const htsKinds: Readonly<Record<string, number>> = { [financing]: 61, [securities]: 64 };
  return {
    businessid: counter === 'ATP' ? ATP_CONTRACTS : HTS_CONTRACTS,
    cash_margin_set: counter === 'ATP' ? (atpKinds[type] ?? Object.values(atpKinds).join()) : (htsKinds[type] ?? ''),
    ...{ stkcode, opening_date: opened.begin, opening_date_end: opened.end },
    ...{ position_str: 0, request_num: 0, query_times: 1 },
  };
}
