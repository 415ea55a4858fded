/*
 * Builds two lists from what the lender answers about credit clients: demands to borrow and
 * applications to extend. Both go through lenderQuery, which makes the form, reduces the chosen
 * accounts to one per client and hands these to everyAccount. For each client the list's own
 * function sends a request through askLender, which gathers the pages and gives either complete
 * rows or an error. The rows then pass to the shared looks, which each list adapts with its own
 * cells.
 */
import {
  type Account,
  accountsOf,
  allPages,
  applyDetailStatus,
  applyDetailType,
  captionText,
  columnTable,
  Dict,
  demandLook,
  demandRow,
  extensionLook,
  type ListDescription,
  marketsOfCounters,
  noAccounts,
  numberOf,
  PB_LBM,
  processLog,
  type RowHost,
  reasonIn,
  type SharedFilterKey,
  shiftDay,
  type TradeRow,
  textOf,
  writeDay,
} from '@ob/trade';
import { type Answered, everyAccount } from '../../common/every-account';
import { accountRules } from '../../common/query-checks';
import type { QueryConnectorRequest } from '../../common/query-connector';
import { askedQuery, choiceOf, datesFrom, type QueryFormHost, type QueryValues } from '../../common/query-form';

// What clients have asked the lender of securities for. He is asked about one client after the other, by way of the back end.

export interface LenderHost extends RowHost, Omit<QueryFormHost, 'assets'> {
  assets(): readonly (Account & TradeRow)[];
  stockName(market: string, stkcode: string): string;
  askSystem(request: QueryConnectorRequest): Promise<TradeRow>;
}

const SIZE = 1000;

/** All that he has of one question. Throws what he says when he refuses. */
async function askLender(host: LenderHost, interface_id: number, urlParams: TradeRow): Promise<TradeRow[]> {
  const request = { system_id: PB_LBM.SECURITIESLENDING_SYSTEM_ID, interface_id, method: 'GET' } as const;
  // Kept outside of the page function, because the end is judged by what all pages so far have
  // brought together.
  let count = 0;
  const { rows, missing } = await allPages<number>(async (page = 0) => {
    const answer = await host.askSystem({ ...request, urlParams: { ...urlParams, page, size: SIZE } });
    // A missing code becomes NaN and is refused like any code other than 0, while the text "0"
    // passes.
    if (Number(answer['code']) !== 0) throw new Error(textOf(answer['message']) || '应答内容无法识别');
    const { data } = answer;
    // The list may be the data itself or its content. Object() turns null into an empty object, so
    // that missing data ends in the error below and not in a TypeError.
    const content: unknown = Array.isArray(data) ? data : Object(data)['content'];
    if (!Array.isArray(content)) throw new Error('应答内容无法识别');
    count += content.length;
    // he may give fewer at a time than he is asked for
    const all = numberOf(Object(data)['totalElements'] ?? Number.NaN);
    // With a known total the count decides: of 2500 rows, pages of 1000, 1000 and 500 end with the
    // third. Without one, a page shorter than SIZE is the last. An empty page ends it in either
    // case, or a total that is too high would be asked after forever.
    const isLast = !content.length || (all >= 0 ? count >= all : content.length < SIZE);
    // Reached only by an empty page before the total is met, such as 2000 rows of 2500. An
    // incomplete list must not pass for a whole one.
    if (isLast && count < all) throw new Error(`共${all}条，只查询到${count}条`);
    return { rows: content as TradeRow[], next: isLast ? undefined : page + 1 };
  });
  // What allPages hands back as missing is thrown, so callers never get part of the rows.
  if (missing) throw new Error(reasonIn(missing));
  return rows;
}

const isCredit = (account: Account) => account.isCreditAsset();

/** Each client once, by its first account. */
function clientsOf({ funds }: QueryValues, host: LenderHost) {
  const accounts = host.assets().filter(isCredit);
  // The ! presumes that each id from accountsOf belongs to a credit account of the host, since
  // accountOf looks among those alone.
  return accountsOf(funds, 'custid', accounts).map((custid) => accountOf(host, custid)!);
}

/**
 * Several accounts may have the same custid: the first in the host's order stands for the client.
 * Undefined if there is none.
 */
const accountOf = (host: LenderHost, clientId: string) =>
  host.assets().find((account) => isCredit(account) && textOf(account['custid']) === clientId);

/** Today is asked about by its day, whatever days the form has besides. */
function daysOf({ dates, intraday }: QueryValues, host: LenderHost) {
  // Read when a client is asked about and not when the form is built, so a form left open
  // overnight means the new day.
  const today = host.businessDate();
  return {
    createdDateBeg: intraday ? today : dates.begin,
    createdDateEnd: intraday ? today : dates.end,
  };
}

/**
 * Several states go as one text with commas. Without a security the key stock is left out, whereas
 * the request for demands sends an empty code.
 */
export const buildExtApplyRequest = (values: QueryValues, host: LenderHost, clientId: string): TradeRow => ({
  ...{ clientId, ...daysOf(values, host), status: values.kinds.join(), demandType: applyDetailType.EXTEND },
  ...(values.input_stock && { stock: values.input_stock.stkcode }),
  sort: 'orderNo,desc',
});

/**
 * In days: how far back the form's first range begins.
 */
const MONTH = 30;

/**
 * The form and the question that both lists share. rowsOf brings the rows of one client; prepare
 * runs before each step of the question, so it has to be cheap when repeated.
 */
function lenderQuery(
  host: LenderHost,
  rowsOf: (values: QueryValues, clientId: string) => Promise<TradeRow[]>,
  prepare: () => Promise<unknown> = async () => {},
) {
  const today = host.businessDate();
  // The form sees credit accounts only. Spreading copies a host's own properties, so methods that
  // it inherits from a class would be lost here.
  const credit = { ...host, assets: () => host.assets().filter(isCredit) };
  return askedQuery<never>(credit, {
    fields: [
      { name: 'funds', label: '账户', kind: 'selection', value: noAccounts, props: { onFilter: isCredit } },
      datesFrom(shiftDay(today, -MONTH), today),
      'intraday',
      choiceOf('kinds', '申请状态', Dict.applyDetailStatusCn),
      'input_stock',
    ],
    rules: ['起止日期不为空', '起始日期不大于结束日期', '日期不超过当天', ...accountRules],
    question(values, isForFile) {
      // An account stands for its client, and only its custid is used. missing stays empty because
      // rowsOf throws when the rows can't be had in full.
      const read = async (account: TradeRow): Promise<Answered> => ({
        rows: await rowsOf(values, textOf(account['custid'])),
        missing: '',
      });
      // Made once for a question: later steps go on with the same clients, even if the host's
      // accounts change.
      const ask = everyAccount<Account & TradeRow>(clientsOf(values, host), read, isForFile);
      return async (next) => {
        await prepare();
        return ask(next);
      };
    },
  });
}

const { WAITING, DISPATCHING, SUCCESS, FAIL } = applyDetailStatus;
/** Only these have a colour of their own. */
const colours = {
  ...Object.fromEntries(Object.keys(applyDetailStatus).map((status) => [status, 'gray'])),
  ...{ [WAITING]: 'yellow', [DISPATCHING]: 'white', [SUCCESS]: 'green', [FAIL]: 'red' },
};

/**
 * Appended to the shared columns; demandApplications gives the cells under the same titles.
 */
const ownColumns = columnTable([
  { title: 'demandType', label: '申请类型', width: 72 },
  { title: 'client', label: '客户', width: 200 },
  { title: 'expiredDate', label: '申请有效期', width: 90 },
]);

/** Securities that clients want to borrow. */
export function demandApplications(host: LenderHost): ListDescription<SharedFilterKey> {
  // Replaced when the names arrive. The look reads it through a function and so finds the new map,
  // not this empty one.
  let channels: ReadonlyMap<string, string> = new Map();
  const look = demandLook((code) => channels.get(code), colours);
  const query = lenderQuery(
    host,
    async (values, clientId) => {
      const { kinds, input_stock } = values;
      const rows = await askLender(host, PB_LBM.SECURITIESLENDING_DEMANDGET, {
        ...{ clientId, ...daysOf(values, host), code: input_stock ? input_stock.stkcode : '' },
        ...{ status: kinds.join(), demandType: applyDetailType.BORROW, sort: 'createdDate,id,desc' },
      });
      return rows.map((row) => {
        // An exchange type that the map doesn't know gives an empty market, and the key below is
        // then a colon and the code.
        const [market, code] = [marketsOfCounters.get(textOf(row['exchangeType'])) ?? '', textOf(row['demandCode'])];
        const names = new Map([[`${market}:${code}`, host.stockName(market, code)]]);
        // what he has said of others may change yet
        return demandRow(row, accountOf(host, textOf(row['clientId'])), names, [SUCCESS]);
      });
    },
    async () => {
      // Names that were had are kept for the life of the list. After a failure the map is still
      // empty, so the next step tries again.
      if (channels.size) return;
      // codes say enough where their names can't be had
      const rows = await askLender(host, PB_LBM.SECURITIESLENDING_DICT, {}).catch((error: unknown): TradeRow[] => {
        processLog.warn('[demandApplications] the names of channels are not there', error);
        return [];
      });
      channels = new Map(rows.map(({ dictCode, dictName }) => [textOf(dictCode), textOf(dictName)]));
    },
  );
  return {
    name: 'query.lending.demands',
    ...query,
    ...look,
    columns: [...look.columns, ...ownColumns],
    values: {
      ...look.values,
      demandType: (row) => captionText(Dict.applyDetailTypeCn, row['demandType']) || textOf(row['demandType']),
      // Empty parts fall away, so a client without a name is its id alone, with no dash behind it.
      client: (row) => [row['clientid'], row['clientname']].map(textOf).filter(Boolean).join('-'),
      expiredDate: (row) => dayText(row['expiredDate']),
    },
    cellClass: (field, row) => (field === 'demandType' ? 'red text-left' : look.cellClass(field, row)),
    filters: [],
    sort: { sortKey: 'createdDate', asc: false },
    ...{ empty: '没有找到匹配的结果', exportName: '券源申请' },
  };
}

/** Loans that clients want to end later. */
export function extensionApplications(host: LenderHost): ListDescription<SharedFilterKey> {
  const look = extensionLook((clientId) => accountOf(host, clientId));
  const query = lenderQuery(host, async (values, clientId) => {
    const rows = await askLender(
      host,
      PB_LBM.SECURITIESLENDING_EXT_APPLY,
      buildExtApplyRequest(values, host, clientId),
    );
    // With the client in front, rows of two clients that share an id still have different keys:
    // client 80 and id 12 give 80_12.
    return rows.map((row) => ({ ...row, kid: `${clientId}_${textOf(row['id'])}`, client_id: clientId }));
  });
  return {
    name: 'query.lending.extensions',
    ...query,
    ...look,
    columns: look.columns.filter(({ title }) => title !== 'action'),
    values: { ...look.values, lastModifiedDate: (row) => dayText(row['lastModifiedDate']) },
    filters: [],
    sort: { sortKey: 'orderNo', asc: false },
    ...{ empty: '没有找到匹配的结果', exportName: '展期申请' },
  };
}

/** 20261231 as 2026-12-31, with the time that may stand behind it. */
function dayText(value: unknown): string {
  // Only a first part of exactly eight digits is rewritten: 20261231 09:30:00 becomes 2026-12-31
  // 09:30:00. A day that has dashes already, or an empty text, comes back unchanged.
  const [day = '', ...time] = textOf(value).split(' ');
  return [/^\d{8}$/.test(day) ? writeDay(day) : day, ...time].join(' ');
}
