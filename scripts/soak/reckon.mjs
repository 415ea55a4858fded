// At the end of a day: what each user pressed, what his screen said became of it, and what the firm has.
import { booksOf, differences, openTables } from '../bench/same-records.mjs';
import { isWith } from './approver.mjs';
import { pause } from './hand.mjs';
import { cancelFault, chaseFault, kinds, orderFault } from './judge.mjs';
import { instrsOf, ordersOf } from './trader.mjs';

/** Late answers and pushes have come by then, and whatever was lost was asked for again. */
const PATIENCE = 60_000;

const [, , WRONGLY, ROWS] = kinds;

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
    for (const [at, cancel] of trader.cancels.entries()) {
      // he has tried again since
      if (trader.cancels.slice(at + 1).some(({ instrsno }) => instrsno === cancel.instrsno)) continue;
      const text = cancelFault(cancel, practice.exchange.instrOf(cancel.instrsno, cancel.stkid));
      if (text) fault(WRONGLY, cancel.at, `cancel of ${cancel.instrsno}: ${text}`);
    }
    for (const [at, chase] of trader.chases.entries()) {
      const next = trader.chases.slice(at + 1).find(({ instrsno }) => instrsno === chase.instrsno);
      const found = chaseFault(chase, next?.before ?? ordersOf(practice.exchange, chase.instrsno));
      if (found) fault(found.kind, chase.at, `chase of ${chase.instrsno}: ${found.text}`);
    }
    for (const { numbers, said, text, at } of trader.answers) {
      const left = [...practice.exchange.instrs.values()].filter(
        (instr) => numbers.includes(instr.instrsno) && isWith(instr, trader.uid),
      );
      if (said === 'done' && left.length)
        fault(WRONGLY, at, `${left.map(({ instrsno }) => instrsno)} still wait for him; the screen said "${text}"`);
      if (said === 'silent') fault(WRONGLY, at, `answer to ${numbers}: the screen never said what became of it`);
    }
    for (const text of await rowsThatDiffer(practice, trader)) fault(ROWS, Date.now() - 10_000, text);
  }
  return faults;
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
