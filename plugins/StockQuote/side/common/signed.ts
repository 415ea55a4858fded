import type { QuoteValue } from '@ob/trade';

/** A change says which way it went. */
export const signed = ({ display, value }: QuoteValue) => (value > 0 ? `+${display}` : display);
