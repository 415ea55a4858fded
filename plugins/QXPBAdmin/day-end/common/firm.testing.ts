import { type LbmOptions, type LbmResult, type ManualClock, TIMED_OUT, type TradeRow } from '@ob/trade';
import type { DayEndHost, Ticks } from './steps';

// A firm for tests of what the pages make of its answers.

export interface Sent {
  readonly funcid: number;
  readonly params: TradeRow;
  readonly options: LbmOptions;
}

export const result = (told: Partial<LbmResult>): LbmResult => ({
  ...{ req: null, jdata: null, data: [], funcid: 0, errcode: 0, errmsg: '' },
  ...told,
});

export function newTicks(): Ticks {
  const keys = new Set<string>();
  return {
    get keys() {
      return [...keys];
    },
    setAll(changed, state) {
      for (const key of changed) {
        if (state) keys.add(key);
        else keys.delete(key);
      }
    },
  };
}

export interface TestFirm {
  readonly host: DayEndHost;
  readonly sent: Sent[];
  readonly notices: string[];
  /** How it answers; nothing leaves the call open. */
  answers(funcid: number, params: TradeRow): Partial<LbmResult> | undefined;
  isOver: boolean;
}

export function testFirm(clock: ManualClock): TestFirm {
  const kept = new Map<string, unknown>();
  const firm: TestFirm = {
    ...{ sent: [], notices: [], answers: () => undefined, isOver: false },
    host: {
      clock,
      isOver: () => firm.isOver,
      call(funcid, params, options) {
        firm.sent.push({ funcid, params, options });
        const told = firm.answers(funcid, params);
        if (!told) return new Promise(() => {});
        const answer = result(told);
        if (answer.errcode !== TIMED_OUT) options.callback?.(answer);
        return Promise.resolve(answer);
      },
      ...{ today: () => '20260612', nextDay: () => '20260615', newTicks },
      notice: (text) => void firm.notices.push(text),
      kept: { getItem: (key) => kept.get(key) ?? null, setItem: (key, value) => void kept.set(key, value) },
    },
  };
  return firm;
}
