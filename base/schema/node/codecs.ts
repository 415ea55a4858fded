import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { isBinaryCall, requestMessage } from '../common/requests';
import { inboundSchemas, type RequestMessage, requestSchemas } from './catalogue';
import { type Codec, compileMessage } from './codec';

// Definitions are compiled when they are first needed: a session uses a few dozen of the 150.

const compiled = new Map<string, Codec>();

export function requestCodec(message: RequestMessage): Codec {
  return once(message, requestSchemas[message]);
}

/** What the firm sends, told apart by the header's function: pushed data, notices, and answers to everything else. */
export function inboundCodec(message: keyof typeof inboundSchemas): Codec {
  return once(message, inboundSchemas[message]);
}

/** The codec of a function's request. Ask `isBinaryCall` first: a function without a message is an error here. */
export function codecOfCall(funcid: number): Codec {
  const wanted = isBinaryCall(funcid) ? requestMessage(funcid) : undefined;
  const message = wanted && byCapitals.get(wanted);
  if (!message) throw new Error(`function ${funcid} has no request message`);
  return requestCodec(message);
}

/** For whoever is going to send orders: the day's first, and the first that is cancelled, need not wait for it then. */
export function compileOrders(): void {
  const { INSTR_ORDER_MULTI, BATCH_ORDER, BATCH_INSTR_CANCEL, ORDER_CANCEL } = PB_LBM;
  for (const funcid of [INSTR_ORDER_MULTI, BATCH_ORDER, BATCH_INSTR_CANCEL, ORDER_CANCEL]) codecOfCall(funcid);
}

const byCapitals = new Map(Object.keys(requestSchemas).map((name) => [name.toUpperCase(), name as RequestMessage]));

function once(message: string, schema: string): Codec {
  const codec = compiled.get(message) ?? compileMessage(schema, message);
  compiled.set(message, codec);
  return codec;
}
