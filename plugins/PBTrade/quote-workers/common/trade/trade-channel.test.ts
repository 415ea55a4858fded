/*
 * Runs a real `TradeChannel` over a real `Connect`, with only the socket and the clock replaced.
 * `open` builds the whole chain: what the channel sends is cut into blocks, decoded and noted in
 * `heard`, then answered through the same codec with whatever the test's `reply` returns. Time
 * stands still unless a test advances the clock, while answers come as microtasks. Tests therefore
 * judge a request from both ends: by what reached the site, and by how the handler's promise
 * settled and what `SessionGroup` holds afterwards.
 */
import {
  BlockReader,
  BussinessCommand,
  bodyOf,
  CMD,
  CrdtBasicQuerySubCmd,
  commandOf,
  encodeBlock,
  encodeHandshakeAnswer,
  IPOSubCmd,
  packAccessBody,
  parseAccessBody,
  QuoteCommand,
  readHeader,
  TokenSubCmd,
  VerifyCodeSubCmd,
} from '@ob/quotes';
import { Emitter, ManualClock, type OpenSocket, processLog } from '@ob/trade';
import { quoteCodec, tradeCodec } from '@ob/workers';
import { expect, test, vi } from 'vitest';
import { Connect } from '../connect';
import { QuoteSdkConfigStore } from '../settings';
import { clientSeqs } from '../topics';
import { convertToNovra2Session, windowStorage } from './session-forms';
import { SessionGroup } from './session-group';
import { TradeChannel } from './trade-channel';
import { tradeHandlers } from './trade-handlers';

/**
 * `result` goes into the block's header, `answer` into its body and `sessions` into its session
 * part. Undefined means that the site stays silent and the request remains pending.
 */
type Reply = { result?: number; answer?: object; sessions?: object[] } | undefined;

/** One trade site, which answers what a test wants; the test of its speed always goes well. */
async function open(reply: (command: number, subCommand: number, params: object) => Reply = () => ({})) {
  const clock = new ManualClock(1_700_000_000_000);
  const heard: { command: number; subCommand: number; params: object; sessions: object[]; opStation: unknown }[] = [];
  // Does nothing until a socket is opened; each new socket puts its own `end` here, so a cut hits
  // the latest line.
  let cut = () => {};
  const openSocket: OpenSocket = (url) => {
    const [opened, messages] = [new Emitter<void>(), new Emitter<Uint8Array>()];
    const closed = new Emitter<{ code: number; reason: string }>();
    const reader = new BlockReader();
    let isOpen = true;
    const end = () => {
      if (isOpen) closed.fire({ code: 1006, reason: '' });
      isOpen = false;
    };
    cut = end;
    // Not at once: the caller can add its `onOpen` listener only after `openSocket` has returned.
    queueMicrotask(() => opened.fire());
    const hear = (block: Uint8Array) => {
      // The handshake is answered here and never noted, so `heard` holds trade requests only.
      if (commandOf(block) === QuoteCommand.CMD_CTRL) return messages.fire(encodeHandshakeAnswer(0));
      const header = readHeader(block);
      if (header.command === QuoteCommand.CMD_PING) return;
      const { session, body } = parseAccessBody(bodyOf(block));
      const params = tradeCodec.decode('SomeRequest', body);
      const { sessions, opStation } = tradeCodec.decode('AccessSessionArray', session) as (typeof heard)[0];
      const { command, subCommand } = header;
      // Left out of `heard` and kept from `reply`, or a test that answers with errors or silence
      // would already spoil `init`.
      const isSpeedTest = command === CMD.GET_VERIFY_CODE && subCommand === VerifyCodeSubCmd.TestNetwork;
      if (!isSpeedTest) heard.push({ command, subCommand, params, sessions, opStation });
      const told = isSpeedTest ? {} : reply(command, subCommand, params);
      if (!told) return;
      // The spread comes last, so an `error` in the test's answer replaces the default code 0.
      const back = packAccessBody({
        session: told.sessions
          ? tradeCodec.encode('AccessSessionArray', { sessions: told.sessions })
          : new Uint8Array(),
        body: tradeCodec.encode('SomeResponse', { error: { code: 0 }, ...told.answer }),
      });
      // The request's header goes back with only `result` changed. The microtask lets `send`
      // return before its answer arrives.
      queueMicrotask(() => messages.fire(encodeBlock({ ...header, result: told.result ?? 0 }, back)));
    };
    return {
      url,
      // A getter, since a plain property would keep the `true` it was created with.
      get isOpen() {
        return isOpen;
      },
      send(data) {
        if (isOpen) for (const block of reader.read(data as Uint8Array)) hear(block);
        return isOpen;
      },
      ...{ close: end, cut: end, onOpen: opened.event, onMessage: messages.event, onClose: closed.event },
    };
  };
  const settings = new QuoteSdkConfigStore();
  settings.set({ tradeOpStation: 'desk-7' });
  // One counter for both the connection and the channel, so that their requests don't use the same
  // numbers.
  const genClientSeq = clientSeqs();
  const connect = new Connect({ clock, openSocket, settings, genClientSeq }, quoteCodec);
  const sessions = new SessionGroup(clock);
  const channel = new TradeChannel({ clock, connect, codec: tradeCodec, settings, sessions, genClientSeq });
  const site = [{ NAME: '交易', HOST: 'ws://t', PORT: 1 }];
  await channel.init(site);
  // The login response must come first: `setSessionCore` and `switchSession` silently ignore a
  // client that is not known yet. Tokens are told apart by account: "t0" for "0", "t7" for "7".
  const logIn = (...assetProps: string[]) => {
    sessions.setLoginResponse('c1', '0', {});
    for (const assetProp of assetProps) {
      sessions.setSessionCore('c1', assetProp, { clientAccount: 'c1', assetProp, token: `t${assetProp}` });
    }
    sessions.switchSession('c1', true);
  };
  // `cut` is wrapped because the variable changes with every socket.
  return { clock, heard, settings, sessions, channel, site, logIn, cut: () => cut(), handlers: tradeHandlers(channel) };
}

test('numbers are known by their names, names by their numbers, and gaps stay gaps', () => {
  expect([IPOSubCmd[9], IPOSubCmd.IPOOrdiEntrust]).toEqual(['IPOOrdiEntrust', 9]);
  expect([CrdtBasicQuerySubCmd[4], CrdtBasicQuerySubCmd[10]]).toEqual([undefined, undefined]);
  expect([CMD.FIN_PROD_TRADE, CMD.TRADE_STOCK_OPT_HISTORY]).toEqual([0x4300, 0x4300]);
  // Compared by value: a command may go by another name in the other list.
  const known = new Set(Object.values(BussinessCommand));
  expect(Object.values(CMD).every((value) => known.has(value))).toBe(true);
});

test('a request carries the sessions of its accounts, and no others', async () => {
  const { handlers, heard, logIn, channel } = await open();
  logIn('0', '7');
  // Has to change along with any handler that is added or removed.
  expect(Object.keys(handlers)).toHaveLength(55);
  await handlers['IPOEntrustHisQry']!({ from: 1 });
  await handlers['IPOEntrustHisQryCrd']!({ from: 1 });
  // Without the last argument the sessions of both accounts go along; with one that returns ""
  // none do.
  await channel.buildHandler(CMD.SELFOPT, 1, 'AllRequest', 'AllResponse')({});
  await channel.buildHandler(CMD.SELFOPT, 1, 'NoneRequest', 'NoneResponse', () => '')({});
  const told = heard.map(({ sessions }) => sessions.map((one) => (one as { token: string }).token));
  expect(told).toEqual([['t0'], ['t7'], ['t0', 't7'], []]);
  // The ordinary and the credit query differ in nothing but their sessions.
  expect(heard[0]).toEqual({ ...heard[1], sessions: heard[0]!.sessions });
  expect(heard[3]?.opStation).toBe('desk-7');
});

test('while a token is checked, or the session is locked, nothing goes out but what needs none', async () => {
  const { handlers, heard, logIn, channel, clock, sessions } = await open();
  const check = channel.buildHandler(
    CMD.TRADE_TOKEN,
    TokenSubCmd.CheckToken,
    'CheckTokenRequest',
    'CheckTokenResponse',
  );
  logIn('0');
  sessions.setCheckTime(true);
  // The stopwatch stood still since the check, so 1499 ms have passed here and the request is
  // refused; at 1500 it goes out.
  clock.advance(1499);
  await expect(handlers['QuerySoptCode']!({})).rejects.toThrow('session locked');
  clock.advance(1);
  await handlers['QuerySoptCode']!({});
  sessions.timeoutSession();
  await expect(handlers['QuerySoptCode']!({})).rejects.toThrow('session locked');
  await check({});
  // Two entries for four requests: the refused ones never reached the site.
  expect(heard.map(({ command }) => command)).toEqual([CMD.SELFOPT, CMD.TRADE_TOKEN]);
});

test.each([
  { result: 9, isOver: true, text: '登录异常' },
  { result: 1, isOver: false, text: '超时' },
])('result $result is told, and ends the session: $isOver', async ({ result, isOver, text }) => {
  const { handlers, logIn, sessions } = await open(() => ({ result }));
  logIn('0');
  await expect(handlers['SoptEntrust']!({})).rejects.toThrow(text);
  // A result of 9 leaves nobody logged in and the group locked, [false, true]; a timeout changes
  // neither, [true, false].
  expect([sessions.isLogin('0'), sessions.isLocked()]).toEqual([!isOver, isOver]);
});

test('an order that no line could carry fails at once, and never goes out later', async () => {
  const { handlers, heard, logIn, cut, clock } = await open(() => undefined);
  logIn('0');
  // Not awaited, as the site never answers: the line has to be cut while the order is under way.
  const lost = handlers['SoptEntrust']!({ amount: 1 });
  cut();
  await expect(lost).rejects.toThrow('网络错误');
  await expect(handlers['SoptEntrust']!({ amount: 2 })).rejects.toThrow('网络错误');
  // Runs off ten seconds of timers, so an order held back for a later line would show up in
  // `heard`.
  await clock.advanceAsync(10_000);
  expect(heard.map(({ params }) => params)).toEqual([{ amount: 1 }]);
});

test('a refusal brings its answer along; passwords and tokens never reach the log', async () => {
  const logged = vi.spyOn(processLog, 'debug').mockImplementation(() => {});
  // The header's result stays 0 here; the refusal is only in the answer's own `error`.
  const { handlers, logIn } = await open(() => ({
    answer: { error: { code: 15, msg: '余额不足' }, token: 'secret-2' },
  }));
  logIn('0');
  const refused = handlers['SoptEntrust']!({ password: 'secret-1' });
  await expect(refused).rejects.toMatchObject({ message: '余额不足', answer: { error: { code: 15 } } });
  // Covers the password sent, the token answered and the session's token "t0". The next check
  // proves that something was logged at all, as an empty log would pass this one.
  expect(JSON.stringify(logged.mock.calls)).not.toMatch(/secret|t0/);
  expect(JSON.stringify(logged.mock.calls)).toContain('SoptEntrustRequest');
  logged.mockRestore();
});

test.each([
  [1, 'dealer'],
  [2, 'manager'],
  [3, undefined],
])('who logs in to the bond platform with role %s is a %s, with his accounts', async (role, name) => {
  // Logging in takes two requests: the first tells role and client, the second brings the accounts
  // and the session for that same client "d1".
  const { handlers, sessions, heard } = await open((command) =>
    command === CMD.BONDPRO
      ? { answer: { role, resp: { clientId: 'd1' } } }
      : { answer: { stkAccountData: [{ exchangeType: '1' }] }, sessions: [{ clientAccount: 'd1', assetProp: '0' }] },
  );
  await handlers['login']!({ req: { assetProp: '0' } });
  const session = sessions.getSession('d1');
  expect(session?.getExtra('role')).toBe(name);
  expect(session?.getRelated('0')).toMatchObject({ stkAccountData: [{ exchangeType: '1' }] });
  // `isLogin` looks at the current client only, so "d1" was also switched to. The first request
  // carries no sessions, as there were none yet.
  expect([sessions.isLogin('0'), heard[0]?.sessions]).toEqual([true, []]);
});

test('who is refused by the bond platform opens no session that has timed out', async () => {
  // The error sits inside `resp` while the outer one stays 0, so the login call itself resolves.
  const { handlers, sessions } = await open((command) =>
    command === CMD.BONDPRO ? { answer: { resp: { clientId: 'd1', error: { code: 5 } } } } : {},
  );
  sessions.timeoutSession();
  await handlers['login']!({ req: { assetProp: '0' } });
  expect([sessions.isLocked(), sessions.isLogin('0')]).toEqual([true, false]);
});

test('a channel is started once', async () => {
  const { channel, site } = await open();
  // `open` has started it already. The second call throws directly instead of returning a rejected
  // promise.
  expect(() => channel.init(site)).toThrow('trade already inited!');
});

test('sessions in the older form, and what a window keeps', () => {
  const settings = new QuoteSdkConfigStore();
  settings.set({ tradeRandomKey: 'of-the-firm' });
  // The two accounts differ when missing: an empty list for the ordinary one, two empty records
  // for credit.
  expect(convertToNovra2Session(new Map(), settings)).toEqual({ ordi: [], fin: [{}, {}], randomkey: 'of-the-firm' });
  const stkAccountData = [{ exchangeType: '1', stockAccount: 'A1', seatNo: '9' }];
  // Two currencies of one fund account, which must end up side by side under "f" without the
  // second replacing the first.
  const bankAccountData = ['0', '1'].map((moneyType) => ({
    fundAccount: 'f',
    moneyType,
    bankNo: 'b',
    bankAccount: 'x',
  }));
  const { ordi } = convertToNovra2Session(new Map([['0', { stkAccountData, bankAccountData }]]), settings);
  const bank = { bank_no: 'b', bank_account: 'x' };
  expect(ordi).toEqual([{ 1: { stock_account: 'A1', seat_no: '9' } }, { f: { 0: bank, 1: bank } }]);

  const kept = new Map<string, string>();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  };
  const page = windowStorage(settings, { localStorage: storage, sessionStorage: storage });
  page.dump('one', { a: 1 });
  expect([page.load('one'), page.load('two')]).toEqual([{ a: 1 }, null]);
  // Any falsy value removes the entry.
  page.dump('one', 0);
  expect(kept.size).toBe(0);
  expect(windowStorage(settings).load('one')).toEqual({});
  // The page made earlier fails too, because the setting is read at each use.
  settings.set({ storage: 'disk' });
  expect(() => page.load('one')).toThrow('Storage not supported');
});
