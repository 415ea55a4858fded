// What trade requests and their answers carry behind the access header: the sessions that they are for, and the message.

export interface AccessBody {
  /** An encoded `AccessSessionArray`; empty for none. */
  readonly session: Uint8Array;
  readonly body: Uint8Array;
}

const [SESSION_LENGTH, BODY_LENGTH] = [2, 4];

export function packAccessBody({ session, body }: AccessBody): Uint8Array {
  if (session.length > 0xffff) throw new RangeError(`a session list of ${session.length} bytes`);
  const bytes = new Uint8Array(SESSION_LENGTH + session.length + BODY_LENGTH + body.length);
  const view = new DataView(bytes.buffer);
  view.setUint16(0, session.length);
  bytes.set(session, SESSION_LENGTH);
  view.setUint32(SESSION_LENGTH + session.length, body.length);
  bytes.set(body, SESSION_LENGTH + session.length + BODY_LENGTH);
  return bytes;
}

/** Throws when the bytes end too early. */
export function parseAccessBody(bytes: Uint8Array): AccessBody {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const sessionEnd = SESSION_LENGTH + view.getUint16(0);
  const start = sessionEnd + BODY_LENGTH;
  const end = start + view.getUint32(sessionEnd);
  if (end > bytes.length) throw new RangeError(`a message of ${end - start} bytes in ${bytes.length}`);
  return { session: bytes.subarray(SESSION_LENGTH, sessionEnd), body: bytes.subarray(start, end) };
}
