// How a table of procedures is written down once, so that the callers' side and the answering side both follow it.

/** An answer for an input, changing nothing. */
export interface Query<Input, Output> {
  kind: 'query';
  input: Input;
  output: Output;
}

export interface Mutation<Input, Output = void> {
  kind: 'mutation';
  input: Input;
  output: Output;
}

/** One value after the other, until the caller has enough. */
export interface Subscription<Input, Output> {
  kind: 'subscription';
  input: Input;
  output: Output;
}

export type Kind = 'query' | 'mutation' | 'subscription';

/** On the port: JSON, one request or a list of them. */
export type Request =
  { id: number; method: Kind; params: { path: string; input?: unknown } } | { id: number; method: 'subscription.stop' };

export type Reply =
  | { id: number | null; result: { type: 'data' | 'started' | 'stopped'; data?: unknown } }
  | { id: number | null; error: ReplyError }
  /** The answering side asks to be called anew. */
  | { method: 'reconnect' };

export interface ReplyError {
  message: string;
  code: number;
  /** The code's name and the procedure. */
  data: { code: string; path?: string };
}
