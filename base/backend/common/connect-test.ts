import type { Port } from '../../../shell/common/types';
import type { Clock } from '../../core/common/clock';
import { type Disposable, DisposableStore } from '../../core/common/lifecycle';

// Proves that both ends of a message port listen: four steps, of which one and two are repeated until the other end
// answers. All other messages go to the end's own handler, before and after.

const step = (number: number) => `CONNECT_TEST_STEP${number}`;
const REPEAT = 200;

export interface ConnectTest {
  readonly port: Port;
  readonly clock: Clock;
  onOther(message: unknown, ports: Port[]): void;
  /** Called once. */
  onConnected(): void;
}

/** The end that begins. */
export function initConnect1(test: ConnectTest): Disposable {
  return run(test, [2, 4], (heard, isFirst, { say, finish }) => {
    if (heard === 2) say(3);
    else if (isFirst) finish();
  }).begin(1);
}

/** The end that answers. */
export function initConnect2(test: ConnectTest): Disposable {
  return run(test, [1, 3], (heard, isFirst, { say, repeat, finish }) => {
    if (heard === 1 && isFirst) return repeat(2);
    if (heard === 1) return say(2);
    if (isFirst) finish();
    say(4);
  });
}

interface Voice {
  /** Once, which ends what was repeated. */
  say(number: number): void;
  repeat(number: number): void;
  finish(): void;
}

function run(
  { port, clock, onOther, onConnected }: ConnectTest,
  steps: number[],
  hear: (heard: number, isFirst: boolean, voice: Voice) => void,
) {
  const owned = new DisposableStore();
  const seen = new Set<number>();
  let repeating: Disposable | undefined;
  const voice: Voice = {
    say(number) {
      repeating?.dispose();
      port.postMessage(step(number));
    },
    repeat(number) {
      repeating?.dispose();
      repeating = owned.add(clock.every(REPEAT, () => port.postMessage(step(number))));
    },
    finish() {
      repeating?.dispose();
      onConnected();
    },
  };
  owned.add(
    port.onMessage((message, ports) => {
      const heard = steps.find((number) => message === step(number));
      if (!heard) return onOther(message, ports);
      const isFirst = !seen.has(heard);
      seen.add(heard);
      hear(heard, isFirst, voice);
    }),
  );
  return {
    dispose: () => owned.dispose(),
    begin(number: number): Disposable {
      voice.repeat(number);
      return this;
    },
  };
}
