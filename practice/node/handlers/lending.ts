/*
 * Plays the securities lender's interfaces on top of the exchange's lender. In lendingHandlers
 * each entry of interfaces is wrapped in checks of system, function number and method; askedOf
 * then builds the Asked that its answer function works on. Answers go back through done, refused
 * or outcome, and lists through pageOf. A second way in, the main query system, reaches the
 * extension rates in packed and the calculation of held securities, whose answers carry their data
 * as JSON text.
 */
import { isRecord, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { HELD_CALCULATION, heldLines } from '../../common/back-office/held-securities';
import { clientOf } from '../../common/base-info/accounts';
import { type Day, LONGEST } from '../../common/lending/offers';
import { trades } from '../../common/names';
import { projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// The lender's platform, as the back end passes calls on to it: a method, parameters of the address, a body. It knows
// accounts by their clients, and answers in JSON.

type UserCall = Call & { session: Session };
interface Asked {
  readonly params: TradeRow;
  readonly body: unknown;
  readonly firm: Firm;
  /** Whether the user has this client. */
  isOwn(clientId: string): boolean;
}

/**
 * The most rows that one page may ask for; a larger size is refused and not cut down.
 */
const MOST_ROWS = 1000;
const done = (data: unknown = ''): Reply => ({ body: { code: 0, message: '', data } });
/** What the platform refuses comes back as an error of the call, with its words inside. */
const refused = (message: string): Reply => ({ errno: 400, errmsg: JSON.stringify({ code: 400, message }) });
/**
 * The lender answers a change with the new number or with a text that says what was wrong, and the
 * type alone tells which.
 */
const outcome = (told: number | string): Reply => (typeof told === 'string' ? refused(told) : done({ id: told }));

/**
 * Pages count from 0 here. Of 45 rows with a size of 20, page 2 holds the last 5 and totalPages is
 * 3; a page beyond that has no content but the same totals.
 */
function pageOf(rows: readonly TradeRow[], { page = 0, size = 20, sort }: TradeRow): Reply {
  const [at, count] = [Number(page), Number(size)];
  if (!(Number.isInteger(at) && at >= 0)) return refused(`page有误：${textOf(page)}`);
  if (!(count > 0 && count <= MOST_ROWS)) return refused(`size应为1至${MOST_ROWS}：${textOf(size)}`);
  // The sort text lists fields and may end in a direction, as in 'createdDate,desc'. That last
  // word holds for all the fields, and rising order applies without it.
  const fields = splitList(sort);
  const isFalling = fields.at(-1) === 'desc';
  const by = fields.filter((field) => field !== 'desc' && field !== 'asc');
  const sorted = rows.toSorted((a, b) => {
    for (const field of by) {
      const [left, right] = [a[field], b[field]] as [number, number];
      // Reads as (left < right) === isFalling. For 3 and 5 in falling order both sides are true,
      // which gives 1 and puts 5 first. The cast to numbers is for the type checker alone: texts
      // are compared as texts.
      if (left !== right) return left < right === isFalling ? 1 : -1;
    }
    return 0;
  });
  return done({
    content: sorted.slice(at * count, (at + 1) * count),
    ...{ totalPages: Math.ceil(rows.length / count), totalElements: rows.length, size: count, number: at },
  });
}

/** Of clients that are asked for together, so many at most. */
function clientsIn(text: unknown, most: number, isOwn: Asked['isOwn']): string[] | string {
  // The result is either the clients or the words of the refusal, so callers test for a string
  // before they go on. One client that isn't the user's refuses them all.
  const clients = splitList(text);
  if (!clients.length) return 'clientId不能为空';
  if (clients.length > most) return `一次最多查询${most}个客户`;
  const stranger = clients.find((one) => !isOwn(one));
  return stranger === undefined ? clients : `没有客户${stranger}的权限`;
}

/**
 * Cuts a time down to its day: '2025-03-10 09:30:00' gives '20250310'. Months and days need their
 * leading zero, and an empty text stays empty, which the filters take as no limit.
 */
const digits = (text: unknown) => textOf(text).replace(/\D/g, '').slice(0, 8);

function supply(day: Day, isSummary: boolean) {
  return ({ params, firm }: Asked) => pageOf(firm.exchange.lender.supply(day, isSummary), params);
}

/**
 * The client is named in the address and in the body, and the two must agree before the right to
 * it is checked. A new demand must not carry an id, while a change passes its id on to the lender.
 */
function demand(isChange: boolean) {
  return ({ params, body, firm, isOwn }: Asked): Reply => {
    const asked: TradeRow = isRecord(body) ? body : {};
    if (params['clientId'] !== asked['clientId']) return refused('clientId与申请不一致');
    if (!isOwn(textOf(asked['clientId']))) return refused(`没有客户${textOf(asked['clientId'])}的权限`);
    if (!isChange && asked['id']) return refused('新申请不能带id');
    return outcome(firm.exchange.lender.demand(asked, isChange ? Number(asked['id']) : undefined));
  };
}

const rates = ({ params, firm }: Asked): Reply => {
  const durations = textOf(params['duration']).split(',').map(Number);
  // A part that isn't a number becomes NaN, and an empty text becomes 0; both fail the range, so
  // one bad entry in '7,x' refuses the whole list.
  if (!durations.every((days) => days >= 1 && days <= LONGEST))
    return refused(`duration有误：${textOf(params['duration'])}`);
  const told = firm.exchange.lender.rates(textOf(params['stockCode']), durations);
  return told ? done(told) : refused('该证券暂无费率');
};

const channels = Object.entries({ STV: 'Stavel', QYWX: '企业微信', CPS: '操盘手', OBL: 'Ombrel' });

/**
 * What the query for extension applications accepts in its address: filters together with the
 * fields for paging. It alone refuses unknown names.
 */
const extensionFields = new Set([
  ...[
    'clientId',
    'stock',
    'createdDateBeg',
    'createdDateEnd',
    'status',
    'demandType',
    'page',
    'size',
    'number',
    'sort',
  ],
]);

/**
 * Each entry pairs the method that callers must state with the function that answers. The method
 * is compared in lendingHandlers, so the functions here needn't look at it.
 */
const interfaces: Readonly<Record<number, readonly [method: string, (asked: Asked) => Reply]>> = {
  [PB_LBM.SECURITIESLENDING_T0_QUOTE_SUMMARY]: ['GET', supply('T0', true)],
  [PB_LBM.SECURITIESLENDING_T0_QUOTE_DETAIL]: ['GET', supply('T0', false)],
  [PB_LBM.SECURITIESLENDING_T1_QUOTE_SUMMARY]: ['GET', supply('T1', true)],
  [PB_LBM.SECURITIESLENDING_T1_QUOTE_DETAIL]: ['GET', supply('T1', false)],
  [PB_LBM.SECURITIESLENDING_DEMANDPOST]: ['POST', demand(false)],
  [PB_LBM.SECURITIESLENDING_DEMANDPUT]: ['PUT', demand(true)],
  [PB_LBM.SECURITIESLENDING_RATE]: ['GET', rates],
  [PB_LBM.SECURITIESLENDING_INDT]: [
    'GET',
    ({ params }) =>
      pageOf(
        trades.map(({ name, spell }, id) => ({ id, indtCode: spell, indtChName: name })),
        params,
      ),
  ],
  [PB_LBM.SECURITIESLENDING_DICT]: [
    'GET',
    () => done(channels.map(([dictCode, dictName]) => ({ dictCode, dictName }))),
  ],
  [PB_LBM.SECURITIESLENDING_LEAST_NUM_RANGE]: ['GET', () => done({ min: 100, max: 1_000_000 })],

  [PB_LBM.SECURITIESLENDING_DEMANDDELETE_SINGLE]: [
    'PUT',
    ({ params, firm, isOwn }) => {
      const clientId = textOf(params['clientId']);
      // A client that isn't the user's gets the same words as a missing application. Otherwise
      // withdraw returns its fault, and an empty result means that it worked.
      const fault = isOwn(clientId) ? firm.exchange.lender.withdraw(clientId, Number(params['id'])) : '申请单不存在';
      return fault ? refused(fault) : done();
    },
  ],
  [PB_LBM.SECURITIESLENDING_BORROWERQUERY]: [
    'GET',
    ({ params, firm, isOwn }) => {
      // The parameter is called client here, not clientId as in the others. Clients that the
      // lender doesn't serve are left out below without an error.
      const clients = clientsIn(params['client'], 50, isOwn);
      if (typeof clients === 'string') return refused(clients);
      const { lender } = firm.exchange;
      return done(
        clients
          .filter((one) => lender.serves(one))
          .map((clientId) => ({ clientId, clientName: lender.projectOf(clientId)?.fundname })),
      );
    },
  ],
  [PB_LBM.SECURITIESLENDING_DEMANDGET]: [
    'GET',
    ({ params, firm, isOwn }) => {
      const clients = clientsIn(params['clientId'], 50, isOwn);
      if (typeof clients === 'string') return refused(clients);
      const { code, status, createdDateBeg, createdDateEnd } = params;
      const [from, to] = [digits(createdDateBeg), digits(createdDateEnd)];
      // Several states can be asked for at once, and an empty set lets all of them through.
      const wanted = new Set(splitList(status));
      const rows = firm.exchange.lender.demandsOf(new Set(clients)).filter((row) => {
        const day = digits(row['createdDate']);
        const isMeant =
          (!code || row['demandCode'] === code) && (!wanted.size || wanted.has(textOf(row['orderStatus'])));
        // Both ends are included. As times were cut to days, an end of 20250310 takes in all of
        // that day.
        return isMeant && (!from || day >= from) && (!to || day <= to);
      });
      return pageOf(rows, params);
    },
  ],
  [PB_LBM.SECURITIESLENDING_CONTRACT_EXTEND]: [
    'POST',
    ({ params, body, firm, isOwn }) => {
      const asked: TradeRow = isRecord(body) ? body : {};
      if (params['clientId'] !== asked['clientId'] || !isOwn(textOf(asked['clientId']))) return refused('clientId有误');
      return outcome(firm.exchange.lender.extend(asked));
    },
  ],
  [PB_LBM.SECURITIESLENDING_EXT_APPLY]: [
    'GET',
    ({ params, firm, isOwn }) => {
      const clients = clientsIn(params['clientId'], 1, isOwn);
      if (typeof clients === 'string') return refused(clients);
      const unknown = Object.keys(params).find((field) => !extensionFields.has(field));
      if (unknown) return refused(`参数不存在：${unknown}`);
      const { stock, status, demandType, createdDateBeg, createdDateEnd } = params;
      const [from, to] = [digits(createdDateBeg), digits(createdDateEnd)];
      const isAmong = (list: unknown, value: unknown) => !list || textOf(list).split(',').includes(textOf(value));
      // The first client is there for certain: clientsIn refuses an empty list, and with a limit
      // of 1 there is no second.
      const rows = firm.exchange.lender.extensionsOf(clients[0]!).filter((row) => {
        const day = digits(row['createdDate']);
        const isOfKind = isAmong(status, row['orderStatus']) && isAmong(demandType, row['demandType']);
        return isOfKind && isAmong(stock, row['demandCode']) && (!from || day >= from) && (!to || day <= to);
      });
      return pageOf(rows, params);
    },
  ],
  [PB_LBM.REFCASHCOMPACT_EXTEND_QUERY_GET]: [
    'GET',
    ({ params, firm, isOwn }) => {
      const clients = clientsIn(params['clientId'], 10, isOwn);
      if (typeof clients === 'string') return refused(clients);
      return pageOf(
        clients.flatMap((one) => firm.exchange.lender.extensionStates(one)),
        params,
      );
    },
  ],
};

/** The main query system packs question and answer once more. */
const packed: Readonly<Record<number, (asked: Asked) => Reply>> = {
  [PB_LBM.REFCASHCOMPACT_EXTEND_RATE]({ body, firm, isOwn }) {
    // The question is itself JSON text inside the body, holding a list of contracts with the
    // duration wanted for each.
    const asked = JSON.parse(textOf(body)) as TradeRow[];
    const data = asked.flatMap(({ clientId, compactId, duration }) => {
      const [client, contract, days] = [textOf(clientId), textOf(compactId), Number(duration)];
      // Contracts of other clients, durations below one day and contracts without a rate all end
      // as a false value and are left out, so the answer can be shorter than the question.
      const rate = isOwn(client) && days >= 1 && firm.exchange.lender.extensionRate(client, contract, days);
      return rate ? [{ compactId: contract, duration: days, rate }] : [];
    });
    // The inner answer is turned into text once more, so a caller has to parse data separately to
    // reach the rates.
    return { body: { errorCode: '0', errorMsg: '', data: JSON.stringify({ code: 0, message: '', data }) } };
  },
};

function askedOf({ session }: UserCall, firm: Firm, params: unknown, body: unknown): Asked {
  const own = new Set(projectIds(session.user.projects));
  // Accounts are turned into clients once for each call, and the set then answers every isOwn
  // without a new search.
  const clients = new Set(firm.projects.filter(({ projectid }) => own.has(projectid)).map(clientOf));
  return {
    ...{ firm, body, params: isRecord(params) ? params : {} },
    // The lender has to know the client too; having the account alone isn't enough.
    isOwn: (clientId) => clients.has(clientId) && firm.exchange.lender.projectOf(clientId) !== undefined,
  };
}

export const lendingHandlers: Handlers = {
  ...Object.fromEntries(
    Object.entries(interfaces).map(([id, [method, answer]]) => [
      Number(id),
      (call: UserCall, firm: Firm): Reply => {
        const { params } = call;
        if (Number(params['system_id']) !== PB_LBM.SECURITIESLENDING_SYSTEM_ID) return refused('system_id有误');
        // The function number is sent twice, as the call's own and inside the parameters, and a
        // mismatch is refused before the method is looked at.
        if (Number(params['interface_id']) !== call.funcid) return refused('interface_id与功能号不一致');
        if (params['method'] !== method) return refused(`请求方式应为${method}`);
        return answer(askedOf(call, firm, params['url_params'], params['body']));
      },
    ]),
  ),
  [PB_LBM.MAIN_QUERY_SYSTEM_INTERFACE](call: UserCall, firm) {
    // Object turns a missing body into an empty object, so the fields are undefined and the call
    // ends in the refusal for unknown interfaces instead of an exception.
    const { systemId, interfaceId, body, method }: TradeRow = Object(call.params['body']);
    // Branches off before the checks of system and method below, which belong to the packed
    // interfaces.
    if (Number(interfaceId) === HELD_CALCULATION) return calculated(call, firm, body);
    const answer = packed[Number(interfaceId)];
    const isKnown = Number(systemId) === PB_LBM.SECURITIESLENDING_SYSTEM_ID && method === 'POST' && answer;
    if (!isKnown) return { body: { errorCode: '280800101', errorMsg: `接口不存在：${textOf(interfaceId)}`, data: '' } };
    return answer(askedOf(call, firm, {}, body));
  },
};

/** Of all accounts: for administrators. */
function calculated({ session }: UserCall, { exchange }: Firm, body: unknown): Reply {
  // An empty body is read as an empty object, which leaves both code and market undefined.
  const { stkcode, market }: TradeRow = Object(JSON.parse(textOf(body) || '{}'));
  if (!session.user.isAdmin) return refuse(-1, '您没有此功能的权限');
  const data = JSON.stringify({ data: heldLines(exchange, textOf(stkcode), textOf(market)) });
  return { body: { errorCode: '0', data } };
}
