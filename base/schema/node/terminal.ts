import type { Clock } from '../../core/common/clock';
import { processLog } from '../../core/common/process-log';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { env, isDevTest } from '../../core/node/env';
import { commonColumns } from '../common/convert';
import type { AnswerPackage, BinaryRequest, NoticeEnvelope, PushEnvelope } from '../common/records';
import type { Codec } from './codec';
import { codecOfCall, inboundCodec } from './codecs';
import { decodeFrame, encodeFrame } from './frame';

// The terminal's side of the wire: requests out, answers, pushes and notices in.

export const REQUEST_TOPIC = 'qxpb.velta.req';
/** A column with a wrong name is an error for those who can mend it. A user's order goes out without it. */
const isStrict = isDevTest || 'VITEST' in env;

/**
 * The frame of a binary call. Throws with the field's name when a parameter does not fit its message; nothing has been
 * sent then. `codec` is for a caller that brings a message of its own.
 */
export function encodeRequest(request: BinaryRequest, clock: Clock, codec: Codec = codecOfCall(request.funcid)) {
  const { funcid, gparams, params, serverGroup } = request;
  const unknown = codec.unknownMembers(params).filter((path) => !commonColumns.has(path.split('.')[1]!));
  if (unknown.length) {
    const text = `function ${funcid} has no field for ${unknown.join(', ')}`;
    if (isStrict) throw new TypeError(text);
    processLog.error('[encodeRequest]', text);
  }
  const header = {
    msg_type: funcid,
    server_group: serverGroup,
    user_id: Number(gparams.g_userid) || 0,
    client_time: timeOfDay(new Date(clock.now())),
    session_id: gparams.g_sessionid,
    station_addr: gparams.g_stationaddr,
    msg_no: String(gparams.g_reqmsgid ?? ''),
    echo: gparams.serverTs,
  };
  return encodeFrame(REQUEST_TOPIC, header, codec.encode(params));
}

/** The digits of hours, minutes, seconds and milliseconds, as one number. */
function timeOfDay(date: Date): number {
  return ((date.getHours() * 100 + date.getMinutes()) * 100 + date.getSeconds()) * 1000 + date.getMilliseconds();
}

interface Carrier {
  /** "qxpb.pub" or "qxpb.json": how the record goes on. The record has a topic of its own. */
  frameTopic: string;
  clientTime: number;
  /** Why the body could not be read. The record then has what the header told, and an answer the error code -1. */
  error?: unknown;
}

export type Inbound = Carrier &
  (
    | { kind: 'answer'; record: AnswerPackage }
    | { kind: 'push'; record: PushEnvelope }
    | { kind: 'notice'; record: NoticeEnvelope }
  );

const kinds = {
  answer: {
    codec: () => inboundCodec('AnswerPackage'),
    broken: { topic: 'proto_ans_topic', errcode: -1, errmsg: '应答解析失败', results: [] },
  },
  push: { codec: () => inboundCodec('PushEnvelope'), broken: { topic: '', msg_push_list: [] } },
  notice: { codec: () => inboundCodec('NoticeEnvelope'), broken: { topic: '', notice_push_list: [] } },
};

/** Reads a binary frame of the firm. Throws when it is none; a broken body is told in `error`. */
export function decodeInbound(bytes: Uint8Array): Inbound {
  const { topic, header, body } = decodeFrame(bytes);
  const kind = kindOf(header.msg_type);
  const told = { funcid: header.msg_type, reqmsgid: header.msg_no, byteLen: bytes.byteLength };
  const inbound: Omit<Inbound, 'record'> = { frameTopic: topic, clientTime: header.client_time, kind };
  try {
    const record: object = Object.assign(kinds[kind].codec().decode(body), told);
    return { ...inbound, record } as Inbound;
  } catch (error) {
    const record: object = { ...kinds[kind].broken, ...told };
    return { ...inbound, error, record } as Inbound;
  }
}

function kindOf(funcid: number): Inbound['kind'] {
  if (funcid === PB_LBM.MSG_PUSH) return 'push';
  return funcid === PB_LBM.NOTICE_PUSH ? 'notice' : 'answer';
}
