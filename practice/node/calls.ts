import type { Dataset } from '../../base/core/common/dataset';
import type { TradeRow } from '../../base/core/common/trade/row';
import { textOf } from '../../base/core/common/trade/row';
import type { CenterName } from '../../base/core/common/vocabulary/enums';
import type { Firm } from './firm';
import type { Session } from './logins';

// What a handler of a function gets and gives, whichever way the call came.

/** A terminal's connection to a trade site. */
export interface Line {
  /** Pushes go to "msg" lines only. */
  readonly kind: 'req' | 'msg';
  readonly site: string;
  readonly centre: CenterName;
  readonly address: string;
  readonly isOpen: boolean;
  send(data: string | Uint8Array): void;
  drop(): void;
}

export interface Call {
  readonly funcid: number;
  /** The caller's own parameters. Binary calls have those of their message, letters as character codes. */
  readonly params: TradeRow;
  readonly gparams: TradeRow;
  readonly line: Line;
}

export interface Reply {
  errno?: number;
  errmsg?: string;
  /** One entry a result set: records, or a table with its columns where there may be no rows. */
  sets?: readonly (readonly object[] | Dataset)[];
  /** Instead of sets: what another system of the firm answers. */
  body?: unknown;
  /** Milliseconds until it is sent. */
  late?: number;
  /** What follows the answer, pushes for instance. */
  afterwards?: () => void;
}

/** Some functions answer in several parts. */
export type Answered = Reply | readonly Reply[];

/** Functions that only a logged-in user may call. */
export type Handlers = Readonly<Record<number, (call: Call & { session: Session }, firm: Firm) => Answered>>;
/** Functions of the login itself. */
export type OpenHandlers = Readonly<Record<number, (call: Call, firm: Firm) => Answered>>;

export function refuse(errno: number, errmsg: string): Reply {
  return { errno, errmsg };
}

/** Done, or why not. */
export const doneOr = (refusal: string): Reply => (refusal ? refuse(-1, refusal) : {});

/** As other systems of the firm answer, by way of the connector. */
export function fromPlatform(errorMsg: string, data: unknown = [], fault = '-1'): Reply {
  return { body: { errorCode: errorMsg ? fault : '0', errorMsg, data } };
}

/** Parameters as texts, '' for missing ones. */
export function texts<const K extends string>(params: unknown, ...names: K[]): Record<K, string> {
  const given = (params ?? {}) as TradeRow;
  return Object.fromEntries(names.map((name) => [name, textOf(given[name])])) as Record<K, string>;
}
