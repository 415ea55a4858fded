/*
 * Joins the real `Api` and `MsgManager` to a test terminal's line, already logged in. Requests
 * leave through `road`, as JSON or in binary form; whatever comes back is sorted by the one
 * message listener into answers, which go to `messages`, and pushes, which go to the listeners in
 * `hearing`.
 */
import { Api } from '../../base/backend/common/api';
import { isJsonCall } from '../../base/backend/common/envelope';
import { readLoginAnswer } from '../../base/backend/common/login-answer';
import { MsgManager } from '../../base/backend/common/msg-manager';
import { SessionRecord } from '../../base/backend/common/session-record';
import { encryptLoginSecret } from '../../base/backend/node/login-cipher';
import { type Clock, systemClock } from '../../base/core/common/clock';
import { toDisposable } from '../../base/core/common/lifecycle';
import { isRecord, type TradeRow } from '../../base/core/common/trade/row';
import { StrategyInfo } from '../../base/core/common/vocabulary/codes';
import { convertAnswer } from '../../base/schema/common/answer';
import { rowsToObjects } from '../../base/schema/common/convert';
import { pushedMessages } from '../../base/schema/common/push';
import type { PushedMessage } from '../../base/schema/common/records';
import { encodeRequest } from '../../base/schema/node/terminal';
import { PRACTICE_PASSWORD } from '../common/seed-users';
import type { Practice } from './practice';
import { connect } from './test-terminal';

/**
 * A logged-in window's `api` on one line to the firm, for tests of what stands on it: requests are converted, encoded and
 * awaited as in the terminal. With a clock of its own, a test need not wait until its patience ends.
 */
export async function connectApi({ sites, loginKey }: Practice, ucode = '100001', clock: Clock = systemClock) {
  const secret = (text: string) => encryptLoginSecret(text, loginKey);
  const line = await connect(`ws://127.0.0.1:${sites.northCentre[0]!.PORT}/msg`);
  const secrets = { pwd: secret(PRACTICE_PASSWORD), mac: secret('02'), hdd: secret('disk') };
  // another session of the user ends
  const login = await line.login({ ucode, checkflags: '0', ...secrets });

  const user = new SessionRecord();
  // For events that don't occur on this line: the caller gets something to dispose of, and its
  // listener is never called.
  const never = () => toDisposable(() => {});
  const road = {
    // Calls that go as JSON are sent as text; the rest are encoded to bytes.
    send: (payload: Parameters<typeof isJsonCall>[0]) =>
      line.send(isJsonCall(payload) ? JSON.stringify(payload) : encodeRequest(payload, systemClock)),
    ...{ withdraw: () => false, onUnsent: never, onReadyChange: never },
  };
  const messages = new MsgManager(user, { clock, env: {}, road });
  // Done before the api is handed out, so the first call of a test already has the session.
  messages.bindPBGParams(readLoginAnswer(login).session);
  const hearing = new Set<(push: PushedMessage) => void>();
  // The order of the branches matters: a strategy table comes as JSON like a plain answer, so its
  // topic is checked before the last branch would take it for one. Binary messages that are
  // neither push nor answer are passed over.
  line.onMessage(({ data, inbound }) => {
    if (inbound?.kind === 'push')
      for (const push of pushedMessages(inbound.record)) for (const hear of hearing) hear(push);
    else if (inbound?.kind === 'answer') messages.receiveAnswer(convertAnswer(inbound.record));
    else if (isRecord(data) && data['topic'] === StrategyInfo) hearTable(data);
    else if (!inbound) messages.receiveAnswer(data);
  });
  /** Some pushes are tables in JSON. */
  function hearTable(push: TradeRow): void {
    const rows = rowsToObjects(push['data']);
    // An empty table isn't told to anybody. Otherwise the listeners get the push with its table
    // replaced by one object per row.
    if (rows.length) for (const hear of hearing) hear({ ...push, data: rows } as unknown as PushedMessage);
  }
  // `serverTime` is the real time even when the test brings a clock of its own.
  const host = { clock, env: {}, messages, isWindows: false, serverTime: Date.now, showMessage() {} };
  return {
    ...{ api: new Api(host), messages, user },
    // Pushes that came before a listener was added aren't repeated to it, and it stays until the
    // end.
    onPush: (hear: (push: PushedMessage) => void) => void hearing.add(hear),
    close: line.close,
  };
}
