// At the end of a day: what each user pressed, what his screen said became of it, and what the firm has.
import { booksOf, differences, openTables } from '../bench/same-records.mjs';
import { pause } from './hand.mjs';
import { instrsOf } from './trader.mjs';

/** Late answers and pushes have come by then, and whatever was lost was asked for again. */
const PATIENCE = 60_000;

export const kinds = ['orders twice', 'lost', 'told wrongly', 'rows that differ from the books'];
const [TWICE, LOST, WRONGLY, ROWS] = kinds;

/** Each fault: { kind, who, at, text }. */
export async function reckon(practice, traders) {
  const faults = [];
  for (const trader of traders) {
    const fault = (kind, at, text) => faults.push({ kind, who: String(trader.uid), at, text });
    for (const order of trader.orders) {
      const found = orderFault(order, instrsOf(practice.exchange, trader.uid, order));
      if (found)
        fault(
          found.kind,
          order.at,
          `${order.business.name} ${order.code} × ${order.units} for ${order.projectid}: ${found.text}`,
        );
    }
    for (const cancel of trader.cancels) {
      const text = cancelFault(cancel, practice.exchange.instrOf(cancel.instrsno, cancel.stkid));
      if (text) fault(WRONGLY, cancel.at, `cancel of ${cancel.instrsno}: ${text}`);
    }
    for (const text of await rowsThatDiffer(practice, trader)) fault(ROWS, Date.now() - 10_000, text);
  }
  return faults;
}

function orderFault({ said, text, business, isPressed, keptBack = 0 }, instrs) {
  const wanted = (business.members ?? 1) - keptBack;
  const securities = new Set(instrs.map(({ stkid }) => stkid));
  const heard = `the screen said "${said}"${text && ` (${text})`}`;
  if (instrs.length > securities.size) return { kind: TWICE, text: `the firm has it ${instrs.length} times; ${heard}` };
  if (said === 'done' && instrs.length < wanted)
    return { kind: LOST, text: `the firm has ${instrs.length} of ${wanted}; ${heard}` };
  if (said === 'silent') return { kind: WRONGLY, text: 'the screen never said what became of it' };
  const isGone = ['refused', 'unsent'].includes(said) || !isPressed;
  const some = business.members && said === 'refused' ? wanted - 1 : 0;
  if (isGone && instrs.length > some) return { kind: WRONGLY, text: `the firm has ${instrs.length}; ${heard}` };
  return undefined;
}

function cancelFault({ said, text }, instr) {
  const isCancelled = instr?.instrstkstatus !== '1';
  if (said === 'done' && !isCancelled) return `the firm hasn't cancelled it; the screen said "${text}"`;
  if (said === 'unsent' && isCancelled) return `the firm has cancelled it; the screen said "${text}"`;
  return said === 'silent' ? 'the screen never said what became of it' : '';
}

/** The window's records and the local tables against the books. These move on meanwhile, so they are given time to agree. */
async function rowsThatDiffer(practice, { uid, seen, main, userData }) {
  const own = new Set(seen.map(({ projectid }) => projectid));
  let found = [];
  for (const end = Date.now() + PATIENCE; Date.now() < end; await pause(1000)) {
    const tables = openTables(userData);
    if (!tables) continue;
    try {
      found = await differences(main, tables, booksOf(practice.exchange, own));
    } catch (error) {
      found = [String(error?.message ?? error)];
    } finally {
      tables.close();
    }
    if (!found.length) return [];
  }
  return found.slice(0, 20).map((text) => `${uid}: ${text}`);
}
