// What travels between the terminal and the firm, as plain records. Names are the wire's own.

export type Row = Record<string, unknown>;

/** The common parameters of a call that a binary request carries in its header. */
export interface RequestSession {
  g_userid?: number | string;
  g_sessionid?: string;
  g_stationaddr?: string;
  g_reqmsgid?: number | string;
  /** The server's time stamp, at most 64 bytes. */
  serverTs?: string;
}

/** What a page hands to Node for a binary call: see `convertRequest` for `params` and `serverGroup`. */
export interface BinaryRequest {
  funcid: number;
  gparams: RequestSession;
  params: Row;
  serverGroup: number;
}

export interface ResultSet {
  columns: string[];
  rows: { items: string[] }[];
}

/** What the reader of a frame adds to the record that the body held. */
export interface Received {
  topic: string;
  funcid: number;
  reqmsgid: string;
  /** Bytes of the whole frame. */
  byteLen: number;
}

export interface AnswerPackage extends Received {
  totalpkg: number;
  currpkg: number;
  errcode: number;
  errmsg: string;
  results: ResultSet[];
  zip_md5: string;
  zip_flag: string;
  zip_key: string;
  /** Missing differs from empty: it means that the copy on disk is still right. */
  zipdata?: Uint8Array;
}

export interface PushEnvelope extends Received {
  msg_push_list: Row[];
  msgcnt: number;
  string_mode: boolean;
}

export interface NoticeEnvelope extends Received {
  notice_push_list: Row[];
  msgcnt: number;
}

/** One pushed message or notice with its rows. */
export interface PushedMessage {
  topic: string;
  /** A number for data, a text for notices. */
  mid: number | string;
  mtime: string;
  mtype: string;
  subid: number;
  msgcnt: number;
  /** "1" for data of the login load. */
  mpoint: string;
  /** The numbered stream of an account, and the place in it. Notices have none. */
  recvid?: string;
  sno?: number;
  msubtype?: string;
  data: Row[];
  [field: string]: unknown;
}
