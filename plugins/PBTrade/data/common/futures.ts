import type { FuturesQuote, Quote } from '@ob/trade';

/** A futures contract whose limits of the day are those of its quote, 0 while there is none. */
export interface Futures extends FuturesQuote {
  readonly maxdownvalue: number;
}

const known = new WeakMap<FuturesQuote, Futures>();

export function futuresWithLimits(contract: FuturesQuote, quote: () => Quote | undefined): Futures {
  const made =
    known.get(contract) ??
    (Object.create(contract, {
      maxrisevalue: { get: () => quote()?.maxrisevalue ?? 0 },
      maxdownvalue: { get: () => quote()?.maxdownvalue ?? 0 },
    }) as Futures);
  known.set(contract, made);
  return made;
}
