import type { Clock } from './clock';

type Clocks = Pick<Clock, 'now' | 'counted'>;

/** When something left. */
export interface Departure {
  /** Who has sent it: a page that was loaded anew counts from another moment. */
  readonly from: number;
  /** By the bare stopwatch of the sender, which means something only beside other readings of it. */
  readonly at: number;
  /** By the sender's time of day. */
  readonly time: number;
}

/** For one sender, as long as it lives. */
export function departures(clock: Clocks): () => Departure {
  const from = Math.random();
  return () => ({ from, at: clock.counted(), time: clock.now() });
}

/**
 * How long messages were on their way from other processes of this computer, which may have been busy. The time of day
 * tells only at first: users set it, and on some systems each process hears of that up to a minute later than another. From
 * then on both ends count by themselves, from where their clocks have once agreed, or from the fastest way.
 */
export class Transit {
  private readonly senders = new Map<number, { fastest: number; agreed: number }>();

  constructor(private readonly clock: Clocks) {}

  late({ from, at, time }: Departure): number {
    const way = this.clock.counted() - at;
    const { fastest, agreed } = this.senders.get(from) ?? { fastest: Infinity, agreed: -Infinity };
    const known = {
      fastest: Math.min(fastest, way),
      agreed: Math.max(agreed, way - Math.max(0, this.clock.now() - time)),
    };
    this.senders.set(from, known);
    return way - Math.min(known.fastest, known.agreed);
  }
}
