import { createHash } from 'node:crypto';
import { gzipSync } from 'node:zlib';
import { PB_LBM, PB_TOPIC } from '../../core/common/vocabulary/function-ids';
import { resultSet } from '../common/answer';
import { topicLists } from '../common/push';
import type { PushedMessage, ResultSet, Row } from '../common/records';
import { codecOfCall, inboundCodec } from './codecs';
import { decodeFrame, encodeFrame, type Header } from './frame';

// The firm's side of the wire, for servers that a terminal talks to: requests in, answers, pushes and notices out.

export interface ReceivedRequest {
  funcid: number;
  header: Header;
  params: Row;
}

export function decodeRequest(bytes: Uint8Array): ReceivedRequest {
  const { header, body } = decodeFrame(bytes);
  return { funcid: header.msg_type, header, params: codecOfCall(header.msg_type).decode(body) };
}

export interface Answer {
  errcode?: number;
  errmsg?: string;
  /** One entry a result set: records, or a set with its columns where it may have no rows. */
  results?: readonly (readonly Row[] | ResultSet)[];
  /** The common parameters of a request that takes part in the terminal's zip cache. */
  zip?: { g_zipkey: string; g_zipmd5?: string };
}

/** The answer to the request with this function and message id. */
export function encodeAnswer(request: { funcid: number; reqmsgid: string }, answer: Answer): Uint8Array {
  const results = (answer.results ?? []).map((set) => ('columns' in set ? set : resultSet(set)));
  const record = {
    topic: 'proto_ans_topic',
    totalpkg: 1,
    currpkg: 1,
    errcode: answer.errcode ?? 0,
    errmsg: answer.errmsg ?? '',
    ...(answer.zip && !answer.errcode ? zipped(results, answer.zip) : { results }),
  };
  return send(request.funcid, inboundCodec('AnswerPackage').encode(record), request.reqmsgid);
}

/** The result sets as a zipped text, or nothing but its digest when the terminal has that text already. */
function zipped(data: ResultSet[], { g_zipkey, g_zipmd5 }: NonNullable<Answer['zip']>): Row {
  const text = JSON.stringify({ data });
  const zip_md5 = createHash('md5').update(text).digest('hex');
  return { zip_flag: '1', zip_key: g_zipkey, zip_md5, zipdata: zip_md5 === g_zipmd5 ? undefined : gzipSync(text) };
}

/** What a push or notice is made of: a topic, its rows, and what else the message tells. */
export type Outgoing = Pick<PushedMessage, 'topic' | 'data'> & Partial<PushedMessage>;

/** A push of data. The topic decides which kind of rows it carries. */
export function encodePush(messages: readonly Outgoing[]): Uint8Array {
  const msg_push_list = messages.map(({ data, ...message }) => {
    const list = topicLists[message.topic];
    if (!list) throw new Error(`no rows are pushed under the topic ${message.topic}`);
    return { ...message, [list]: data };
  });
  const envelope = { topic: 'proto_mix_topic', msg_push_list, msgcnt: messages.length, string_mode: true };
  return send(PB_LBM.MSG_PUSH, inboundCodec('PushEnvelope').encode(envelope));
}

/** Notices for the message centre, or, when the rows name an event, changes of data. */
export function encodeNotice(messages: readonly Outgoing[]): Uint8Array {
  const notice_push_list = messages.map(({ data, ...message }) => ({
    ...message,
    [data[0] && 'event_name' in data[0] ? 'data_change_event_list' : 'notice_push_list']: data,
  }));
  const envelope = { topic: 'proto_notice_topic', notice_push_list, msgcnt: messages.length };
  return send(PB_LBM.NOTICE_PUSH, inboundCodec('NoticeEnvelope').encode(envelope));
}

function send(funcid: number, body: Uint8Array, msgNo = ''): Uint8Array {
  return encodeFrame(PB_TOPIC.MSG_PUB, { msg_type: funcid, msg_no: msgNo }, body);
}
