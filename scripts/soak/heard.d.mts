import type { Practice } from '../../practice/node/practice';

export interface HeardOrder {
  readonly account?: readonly string[];
  readonly code?: string;
  readonly name?: string;
  readonly sides?: readonly string[];
  readonly qty?: number;
  readonly price?: number;
}
/** A call that changes something, in the order in which the firm got them. */
export interface HeardCall {
  readonly at: number;
  readonly id: number;
  readonly orders: readonly HeardOrder[];
}
export function listen(
  tools: { handlers: object; businessProps: object },
  practice: Pick<Practice, 'exchange' | 'conditions'>,
  uid: number,
  now?: () => number,
): () => HeardCall[];
