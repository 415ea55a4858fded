import { LoginErrno } from '../../base/backend/common/login-answer';
import type { Dataset } from '../../base/core/common/dataset';
import { isRecord, textOf } from '../../base/core/common/trade/row';
import { PB_TOPIC } from '../../base/core/common/vocabulary/function-ids';
import { cell } from '../../base/schema/common/answer';
import type { ResultSet, Row } from '../../base/schema/common/records';
import { decodeRequest, encodeAnswer } from '../../base/schema/node/firm';
import { momentAt } from '../common/moment';
import { type Answered, type Call, type Line, type Reply, refuse } from './calls';
import type { Firm } from './firm';
import { handlers, openHandlers } from './handlers';
import { menusOfFunction } from './menus-of-function';

// A call comes as a text or as a frame. Its handler does not see which, and the answer takes the same form.

export interface Received extends Omit<Call, 'line'> {
  encode(reply: Reply): string | Uint8Array;
}

/** What a call in a text asks for, or nothing when the text is none. */
export function readCall(message: unknown): Received | undefined {
  const data = isRecord(message) && message.topic === PB_TOPIC.HTTP_CALL ? message.data : undefined;
  if (!isRecord(data) || !Number(data.funcid)) return undefined;
  const gparams = isRecord(data.jgparams) ? data.jgparams : {};
  const funcid = Number(data.funcid);
  const reqmsgid = textOf(gparams.g_reqmsgid);
  return {
    funcid,
    gparams,
    params: isRecord(data.jparams) ? data.jparams : {},
    encode: (reply) =>
      isZipped(gparams, funcid, reply) ? zipped(funcid, gparams, reply) : json(funcid, reqmsgid, reply),
  };
}

export function readFrame(bytes: Uint8Array): Received {
  const { funcid, header, params } = decodeRequest(bytes);
  const request = { funcid, reqmsgid: header.msg_no };
  return {
    funcid,
    params,
    gparams: { g_userid: header.user_id, g_sessionid: header.session_id, g_reqmsgid: header.msg_no },
    encode: (reply) =>
      encodeAnswer(request, { errcode: reply.errno, errmsg: reply.errmsg, results: resultSets(reply) }),
  };
}

export function answer(call: Received, line: Line, firm: Firm): readonly Reply[] {
  try {
    return [run({ ...call, line }, firm)].flat();
  } catch (error) {
    console.error(`function ${call.funcid} failed`, error);
    return [{ errno: -1, errmsg: `功能${call.funcid}处理失败` }];
  }
}

function run(call: Call, firm: Firm): Answered {
  const { funcid, gparams, line } = call;
  const open = openHandlers[funcid];
  if (open) return open(call, firm);
  const session = firm.logins.session(gparams.g_sessionid);
  if (!session) return { errno: LoginErrno.NO_SESSION, errmsg: '会话已失效，请重新登录' };
  // a terminal that lost its site comes back on another line
  if (line.kind === 'msg') session.line = line;
  const untimely = firm.businessTimes.refusal(funcid, String(momentAt(firm.clock.now()).time).padStart(6, '0'));
  if (untimely) return refuse(-1, untimely);
  const menus = menusOfFunction(funcid, firm);
  if (menus && !menus.some((menuid) => firm.staff.may(session.user, menuid))) return refuse(-1, '您没有此功能的权限');
  const handler = handlers[funcid];
  return handler ? handler({ ...call, session }, firm) : { errno: -1, errmsg: `仿真后台未提供功能${funcid}` };
}

function json(funcid: number, reqmsgid: string, { errno = 0, errmsg = '', sets = [], body }: Reply): string {
  const data = body === undefined ? sets.map(dataset) : { data: exactly(body) };
  return exactly({ topic: PB_TOPIC.JSON_CALL, data: { data: { reqmsgid, funcid, errno, errmsg, data } } });
}

/** Numbers of 64 bits stand in the text as numbers, whatever JavaScript makes of them. */
function exactly(value: unknown): string {
  const marked = JSON.stringify(value, (_key, member) => (typeof member === 'bigint' ? `int64:${member}` : member));
  return marked.replace(/"int64:(-?\d+)"/g, '$1');
}

/** The rows of a set need not have the same fields. */
function dataset(set: readonly object[] | Dataset): Dataset {
  if (isTable(set)) return set;
  const keys = [...new Set(set.flatMap(Object.keys))];
  const rows = set.map((row) => keys.map((key) => (row as Row)[key]));
  return { keys, rows, colnum: keys.length, rownum: rows.length };
}

function isTable(set: readonly object[] | Dataset): set is Dataset {
  return !Array.isArray(set);
}

/** Binary answers hold texts only. */
function resultSets({ sets = [] }: Reply): ResultSet[] {
  return sets.map((set) => {
    const { keys, rows } = dataset(set);
    return { columns: keys, rows: (rows as unknown[][]).map((row) => ({ items: row.map(cell) })) };
  });
}

/** The terminal may hold the answer already: then its digest is all that has to travel. */
function isZipped(gparams: Row, funcid: number, reply: Reply): boolean {
  return gparams.g_zipflag === '1' && funcid <= 0xffff && !reply.errno && reply.body === undefined;
}

function zipped(funcid: number, gparams: Row, reply: Reply): Uint8Array {
  const zip = { g_zipkey: textOf(gparams.g_zipkey), g_zipmd5: textOf(gparams.g_zipmd5) };
  return encodeAnswer({ funcid, reqmsgid: textOf(gparams.g_reqmsgid) }, { results: resultSets(reply), zip });
}
