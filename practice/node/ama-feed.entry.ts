/*
 * Connects to the practice server over a socket, logs in and passes ticks and order books on to a
 * listener. What is followed is kept outside the connection, so after a lost line or a missed
 * message it can be asked for again. Each connection runs from connect to its close, which starts
 * the next after a pause until stop is called.
 */
import { type Clock, systemClock } from '../../base/core/common/clock';
import { type Disposable, DisposableStore } from '../../base/core/common/lifecycle';
import type { Socket } from '../../base/core/common/socket';
import { openSocket } from '../../base/core/node/socket';
import { AmaEventCode, type AmaFeed, type AmaListener, type AmaServer } from '../../base/schema/common/level2/ama-feed';
import type { AmaRequest, AmaSaid } from './ama-server';

// The practice firm's add-on for the exchanges' second-level data: the terminal loads it by its path.

interface Followed {
  kind: 'tick' | 'order';
  exchId: number;
  code: string;
}

/**
 * The server sends a beat each 1000 ms, so this allows for three missing ones. Any message
 * restarts the wait.
 */
const SILENCE = 3500;
const RETRY = 1000;

export function openAmaFeed(clock: Clock = systemClock): AmaFeed {
  const followed = new Map<string, Followed>();
  const line = new DisposableStore();
  let socket: Socket | undefined;
  let silence: Disposable | undefined;
  let retry: Disposable | undefined;
  let last = 0;
  let hasBeenIn = false;
  let isOver = false;

  const ask = (request: AmaRequest) => socket?.send(JSON.stringify(request));
  const askAll = () => {
    for (const one of followed.values()) ask({ ask: 'subscribe', ...one });
  };

  function connect(server: AmaServer, listener: AmaListener): void {
    const { ServerIp, ServerPort, UserName = '', Password = '' } = server;
    const opened = openSocket(`ws://${ServerIp}:${ServerPort}/ws`);
    socket = opened;
    // The server numbers its messages from 1 on each connection, so the count has to start afresh.
    last = 0;
    const listen = () => {
      silence?.dispose();
      silence = clock.after(SILENCE, () => {
        listener.onEvent(AmaEventCode.kChannelTCPHeartbeatTimeout);
        opened.cut();
      });
    };
    listen();
    line.add(opened.onOpen(() => ask({ ask: 'login', user: UserName, password: Password })));
    line.add(
      opened.onMessage((data) => {
        listen();
        const message = JSON.parse(String(data)) as AmaSaid;
        if (message.said === 'login') {
          if (!message.isIn) return listener.onEvent(AmaEventCode.kUMSLogonFailed, '账号或密码错误');
          listener.onEvent(hasBeenIn ? AmaEventCode.kChannelTCPLogonSuccess : AmaEventCode.kUMSLogonSuccess);
          hasBeenIn = true;
          // A new connection follows nothing yet, so the whole list is asked for after each login.
          return askAll();
        }
        if (message.no <= last) return;
        // After 4, a 6 is still passed on, but then the gap is reported and everything is asked
        // for again. A number already passed is dropped above.
        const isWhole = message.no === last + 1;
        last = message.no;
        if (message.said === 'tick') listener.onTick(JSON.stringify(message.record));
        else if (message.said === 'order') listener.onOrder(message.record, message.stream);
        if (isWhole) return;
        listener.onEvent(AmaEventCode.kIncompleteData);
        askAll();
      }),
    );
    line.add(
      opened.onClose(() => {
        silence?.dispose();
        // Cleared and not disposed, because the next connect puts its handlers in the same store.
        line.clear();
        if (hasBeenIn) listener.onEvent(AmaEventCode.kChannelTCPSessionClosed);
        else listener.onEvent(AmaEventCode.kUMSConnectFailed, '连接不上极速行情');
        if (!isOver) retry = clock.after(RETRY, () => connect(server, listener));
      }),
    );
  }

  return {
    start({ UMSInfo: [server] }, listener) {
      if (server) connect(server, listener);
      else listener.onEvent(AmaEventCode.kUMSConnectFailed, '没有极速行情服务器');
    },
    subscribe(kind, exchId, code) {
      const one = { kind, exchId, code };
      followed.set(`${kind}${exchId}${code}`, one);
      ask({ ask: 'subscribe', ...one });
    },
    unsubscribe(kind, exchId, code) {
      followed.delete(`${kind}${exchId}${code}`);
      ask({ ask: 'unsubscribe', kind, exchId, code });
    },
    stop() {
      // Set first, and the handlers go before the socket is cut, so stopping neither reports a
      // lost session nor starts another attempt.
      isOver = true;
      retry?.dispose();
      silence?.dispose();
      line.dispose();
      socket?.cut();
    },
  };
}
