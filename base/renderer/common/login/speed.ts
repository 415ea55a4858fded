/*
 * Measures how fast a site answers and sorts the result into levels. A measurement opens a socket,
 * sends a ping once it is open and waits for the heartbeat; a timeout or a closed socket gives
 * `unreachable` instead.
 */
import { newMessageId } from '../../../backend/common/envelope';
import type { Clock } from '../../../core/common/clock';
import { DisposableStore } from '../../../core/common/lifecycle';
import type { OpenSocket } from '../../../core/common/socket';
import { unreachable } from './login-services';

export const speedLevels = {
  overTime: '超时',
  great: '优秀',
  good: '良好',
  normal: '一般',
  bad: '较差',
  worse: '很慢',
} as const;
export type SpeedLevel = keyof typeof speedLevels;

/** How long a site has to answer. */
export const speedTestSeconds = 5;

const limits: readonly [number, SpeedLevel][] = [
  [50, 'great'],
  [100, 'good'],
  [200, 'normal'],
  [500, 'bad'],
  [unreachable - 1, 'worse'],
];

export function levelOf(speed: number): SpeedLevel {
  // The limits ascend and include their own value, so the first match is the tightest: 80 is over
  // 50 and within 100, hence "good". `unreachable` is beyond them all.
  return limits.find(([limit]) => speed <= limit)?.[1] ?? 'overTime';
}

export function speedText(speed: number | null): string {
  if (speed === null) return '';
  return speed >= unreachable ? '-' : `${speed}ms`;
}

/** The time from a question to its answer, on a connection that stands: what a call will feel. */
export function measureSite(address: string, openSocket: OpenSocket, clock: Clock): Promise<number> {
  return new Promise((resolve) => {
    const owned = new DisposableStore();
    const socket = openSocket(`${address}/req`, 'msg-novra');
    let asked = 0;
    const finish = (speed: number) => {
      // Listeners go first, so closing the socket can't call `finish` again.
      owned.dispose();
      socket.close();
      resolve(speed);
    };
    owned.add(clock.after(speedTestSeconds * 1000, () => finish(unreachable)));
    owned.add(socket.onClose(() => finish(unreachable)));
    owned.add(
      socket.onOpen(() => {
        asked = clock.passed();
        socket.send(JSON.stringify({ topic: 'qxpb.heartbeat.req', msgid: newMessageId(), data: { method: 'ping' } }));
      }),
    );
    owned.add(
      socket.onMessage((message) => {
        // Other messages are passed over and the wait goes on.
        if (typeof message === 'string' && message.includes('"server.heartbeat"')) finish(clock.passed() - asked);
      }),
    );
  });
}
