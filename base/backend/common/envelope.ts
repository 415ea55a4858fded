import type { Departure } from '../../core/common/transit';
import { PB_TOPIC } from '../../core/common/vocabulary/function-ids';
import { names } from '../../core/common/vocabulary/names';
import type { BinaryRequest } from '../../schema/common/records';
import { NOT_SENT } from './calls';
import type { PushSide } from './push-sides';

// What pages, worker threads and the receive process tell each other.
//
// A page starts a worker and posts READY, then REQUESTs, on the worker's port. The worker answers on that same port, and
// on the ports that ADD_CHANNEL brings. Task workers talk in envelopes; the side that holds the connection to the firm
// (the "push side": the back-end worker, or the receive process in process mode) takes control messages.

/** Direction and kind of an envelope. */
export const WK_TOPIC = {
  Req: { main_to_wk: 'Req.main_to_wk', wk_to_main: 'Req.wk_to_main', wk_to_wk: 'Req.wk_to_wk' },
  Ans: { main_to_wk: 'Ans.main_to_wk', wk_to_main: 'Ans.wk_to_main', wk_to_wk: 'Ans.wk_to_wk' },
  Push: {
    all: 'push.all',
    main_to_wk: 'Push.main_to_wk',
    wk_to_main: 'Push.wk_to_main',
    wks_to_main: 'Push.wks_to_main',
    wk_to_wk: 'Push.wk_to_wk',
  },
} as const;

/** What an envelope is about. The trade cache's names (`storeEvent`) are used too. */
export const WK_SUBTOPIC = {
  ...names(
    'WKInit',
    'WKLogInit',
    'WKLog',
    'WKFoLogInit',
    'WKFoLog',
    'WKNetLog',
    'WKCheckLog',
    'WKDeleteLog',
    'WKCompressLog',
    'sendLastloginfoMsg',
    'PBMsgManagerSave',
    'PBAssetAvlCalcValidInterval',
    'HedgeBatchOrder',
    'strategyModify',
    'writeOBLog',
    'writeOBLogBatch',
    'writeErrorLogToDB',
    'finishWriteToFileMonitor',
    'initFileMonitorWorker',
    'finishWriteToConditionMonitor',
    'initConditionMonitorWorker',
  ),
  WKBaseInfo: group('WKBaseInfo', 'TimeDiff'),
  WKPBMsg: group(
    'WKPBMsg',
    'TradeLoginChange',
    'MsgPub',
    'PBCacheStoreReady',
    'ClearMsgs',
    'ClearAllMsgs',
    'AddTopicData',
    'SetMsgLastSno',
    'SystemParams',
  ),
  WKBasisMonitor: group('WKBasisMonitor', 'AddBasisMonitorInstr', 'ClearBasisMonitorInstr'),
  WKHedgeManager: group('WKHedgeManager', 'AddHedgeManagerInstr', 'ClearHedgeManagerInstr'),
  WKNodeCtp: names('GetSystemInfo', 'CloseAddon'),
  WKExportCommon: { ExportApiQuery: 'Export.ApiQuery', WorkerExportAfter: 'Worker.Export.After' },
  WKExportCVS: {
    ...group('WKExportCVS', 'Init', 'DataInfoMsg', 'ExportDatas', 'GetPBCacheStore', 'ErrorMsg'),
    StartUpOrStopConfirm: 'WKExport.StartUpOrStopConfirm',
  },
  WKFastExport: {
    ...group('WKFastExport', 'Init', 'DataInfoMsg', 'ExportDatas', 'GetPBCacheStore', 'ErrorMsg', 'ClearFastFileData'),
    StartUpOrStopConfirm: 'WKExport.StartUpOrStopConfirm',
  },
  WKConditionExport: group('WKConditionExport', 'Init'),
  WKFileOrder: {
    ...orderFiles('WKFileOrder'),
    ...group('WKFileOrder', 'switchFileOrderProcessLog', 'EndLineBreak'),
  },
  WKConditionOrder: {
    ...orderFiles('WKConditionOrder'),
    ...group('WKConditionOrder', 'switchConditionOrderProcessLog'),
  },
} as const;

export interface WorkerEnvelope {
  /** One of WK_TOPIC. */
  topic: string;
  /** One of WK_SUBTOPIC, or another event's name. */
  subTopic: string;
  data: unknown;
  /** An answer repeats that of its request. */
  msgID: string;
  /** The worker that sends it. */
  caller: string;
  /** The worker that it is for, when one worker writes to another. */
  toWk: string;
  /** Only with `Push.wks_to_main`. */
  wkRespCount?: number;
}

export function makeWorkerEnvelope(...parts: (Partial<WorkerEnvelope> | undefined)[]): WorkerEnvelope {
  const empty = { topic: '', subTopic: '', data: null, msgID: newMessageId(), caller: '', toWk: '' };
  return Object.assign(empty, ...parts);
}

/** What every worker is told at its start. It also gets the terminal's own environment variables, by their names. */
export interface WorkerStart {
  codeListUpdatePath: string;
  /** All workers of a page write to one file. */
  logPath: string;
  logLevel: string;
  userDataPath: string;
  /** 0 before the login. */
  uid: number | string;
  [more: string]: unknown;
}

/** From a page to a worker. READY comes first. */
export type ToWorker =
  | { type: 'READY'; payload: WorkerStart }
  | { type: 'REQUEST'; payload: unknown }
  /** With the port attached, and from which side it comes. */
  | { type: 'ADD_CHANNEL'; payload?: PushSide }
  /** Each member becomes a global of the worker. */
  | { type: 'GLOBAL_ARG'; payload: Record<string, unknown> };

/** To the push side: the payload of a REQUEST to the back-end worker, or by itself to the receive process. */
export type ToPushSide =
  | { type: 'SET_CONNECTION'; payload: { server: string; isRestartForReceive?: boolean } }
  | { type: 'CLOSE_CONNECTION' }
  /** Answered with PONG by a side that isn't stuck. */
  | { type: 'PING' }
  /** With the port of a worker that is sent new records of these topics, and nothing else. */
  | { type: 'ADD_CHANNEL'; topics: readonly string[] }
  | ApiMessage;

/** A call of the back end on its way to the socket. */
export interface ApiMessage {
  type: 'API';
  /** When the page handed it over, in milliseconds since 1970. */
  t: number;
  /**
   * So many milliseconds later it must not be sent any more, whatever it waited for: it may be an order, and its caller
   * is told then that it was not sent.
   */
  left?: number;
  /** Goes with it: the way takes some of that time. */
  sent?: Departure;
  /** Sent as JSON text, or as the frame that `encodeRequest` makes of it. */
  payload: JsonCall | BinaryRequest;
}

export interface JsonCall {
  topic: string;
  data: unknown;
}

export function isJsonCall(payload: ApiMessage['payload']): payload is JsonCall {
  return 'topic' in payload;
}

/** The state of the push side's own connection. The misspelt name is what every reader expects. */
export interface TransportState {
  url: string;
  /** How often it has opened. */
  conectTime: number;
  missedHeartbeats: number;
}

/**
 * From the push side, on each change of its connection. READY is the first opening, RECONNECTED each later one. On an open
 * one the site may say nothing (SILENT), and speak again (HEARD). PONG answers a PING, and says nothing of the connection.
 */
export interface TransportReport {
  type: 'READY' | 'RECONNECTED' | 'ERROR' | 'CLOSED' | 'SILENT' | 'HEARD' | 'PONG';
  payload: TransportState;
}

/** From the push side: answers (PB_TOPIC.JSON_CALL), pushes (MSG_PUB), notices of the session and saved rows (FINAL). */
export interface FromPushSide {
  type: string;
  payload: unknown;
}

/** The function and the message id of a call. */
export function callOf({ payload }: Pick<ApiMessage, 'payload'>): { funcid: unknown; reqmsgid: string } {
  if (!isJsonCall(payload)) return { funcid: payload.funcid, reqmsgid: String(payload.gparams.g_reqmsgid) };
  const { funcid, jgparams } = Object(payload.data) as { funcid?: unknown; jgparams?: { g_reqmsgid?: unknown } };
  return { funcid, reqmsgid: String(jgparams?.g_reqmsgid) };
}

/** What the push side answers in the back end's place for a call that it could not or must not send. */
export function notSent(message: ApiMessage, errmsg: string): FromPushSide {
  const data = { ...callOf(message), errcode: NOT_SENT, errmsg, isUnsent: true };
  return { type: PB_TOPIC.JSON_CALL, payload: { topic: PB_TOPIC.JSON_CALL, data } };
}

/** Broadcast channels between the trading window and the push sides. */
export const PUSH_CHANNELS = {
  /** Both ways; see `AgentMessage`. */
  agent: 'sw-messages:agent',
  /** Frames and texts that came to the trading window's own sockets but are the push side's to read. */
  forwarded: 'PBResponseSendToPushProccess',
} as const;

export interface AgentMessage {
  type:
    | 'READY'
    | 'SYNC:MSG_SNO'
    | 'SYNC:M_MSG_LASTSNO'
    | 'RESET:MSG_LASTSNO'
    | 'SEND_NOTICE'
    /** Something that was sent is in no record yet: pushes may be missing, whatever the numbers say. */
    | 'CHECK_NUMBERS'
    | 'PBMSG_FIXED'
    | 'VALID_PBASSET'
    | 'REPORT_STAT'
    /** The day's records are needed once more: a push side was made again before it had stored them. */
    | 'LOAD_AGAIN'
    | (string & {});
  payload?: unknown;
}

/** The `mpoint` of records that were asked for, rather than pushed because they changed. */
export const OF_LOAD = '1';

/** From the push side, among the saved rows: all records of a load have been handed over. Its rows are the accounts that it was of. */
export const RECORDS_COMPLETE = 'records.complete';

/** Among them, too: since the numbers were last told, the firm has sent something of the account in its row, new or once more. */
export const ACCOUNT_HEARD = 'account.heard';

/**
 * From the push side behind what it has handed over, and from the trading window on `agent`: all pushes up to these numbers
 * are in the local tables and in the window. A push side that is made again goes on from there.
 */
export const RECORDS_STORED = 'PUSH_SIDE:STORED';

/** From the push side to task workers that read records: all are sent anew. */
export const RECORDS_LOADING = 'PUSH_SIDE:LOADING';

/** From a task worker to its page: the side that sent it records is gone, and it needs another line to it. */
export const FEED_LOST = 'PUSH_SIDE:LOST';

/** On `forwarded`: channels carry JSON, so bytes travel as base64. */
export type Forwarded = string | { base64: string };

export function toForwarded(data: string | Uint8Array): Forwarded {
  if (typeof data === 'string') return data;
  return { base64: btoa(Array.from(data, (byte) => String.fromCharCode(byte)).join('')) };
}

export function fromForwarded(message: unknown): string | Uint8Array | undefined {
  if (typeof message === 'string') return message;
  const { base64 } = Object(message) as { base64?: unknown };
  return typeof base64 === 'string' ? Uint8Array.from(atob(base64), (char) => char.charCodeAt(0)) : undefined;
}

/** 32 hexadecimal digits, which is what the header of a binary request has room for. The first 20 name this program. */
export function newMessageId(): string {
  return program + (++lastId).toString(16).padStart(12, '0');
}

const program = Array.from({ length: 20 }, () => Math.floor(Math.random() * 16).toString(16)).join('');
let lastId = 0;

function group<const G extends string, const K extends string>(
  of: G,
  ...keys: K[]
): { readonly [P in K]: `${G}.${P}` } {
  return Object.fromEntries(keys.map((key) => [key, `${of}.${key}`])) as { [P in K]: `${G}.${P}` };
}

function orderFiles<const G extends string>(of: G) {
  return group(
    of,
    'InitData',
    'ReadFilesStart',
    'sendMonitorMsg',
    'ReadFilesStop',
    'ManualStart',
    'ReadFiles',
    'WriteResultStart',
    'WriteResult',
    'WriteLogInit',
    'WriteLog',
    'AutoScanConfrim',
    'FileScanError',
  );
}
