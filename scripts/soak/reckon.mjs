// At the end of a day: what each user pressed, what his screen said became of it, and what the firm has.
import { booksOf, differences, openTables } from '../bench/same-records.mjs';
import { isAnsweredBy, isWith } from './approver.mjs';
import { pause } from './hand.mjs';
import { unfinishedHedges } from './hedges.mjs';
import { answerFault, changeFault, isAnswered, kinds, orderFault, repeatFault } from './judge.mjs';

/** Late answers and pushes have come by then, and whatever was lost was asked for again. A busy machine takes longer, and that is told. */
const [PATIENCE, LONGEST] = [60_000, 300_000];

const [, , WRONGLY, ROWS] = kinds;

/** Each fault: { kind, who, at, text }. */
export async function reckon(practice, traders) {
  const faults = [];
  for (const trader of traders) {
    const fault = (kind, at, text) => faults.push({ kind, who: String(trader.uid), at, text });
    for (const order of trader.orders) {
      const found = orderFault(order, trader.found(order));
      if (found)
        fault(
          found.kind,
          order.at,
          `${order.business.name} ${order.code} × ${order.units} for ${order.projectid}: ${found.text}`,
        );
    }
    for (const [at, change] of trader.changes.entries()) {
      const isSame = ({ key }) => key === change.key;
      // he has tried again since
      if (trader.changes.slice(at + 1).some(isSame)) continue;
      const isKnown = ({ said }) => ['done', 'refused', 'unsent'].includes(said);
      const isFirst = trader.changes.slice(0, at).every((one) => !isSame(one) || isKnown(one));
      // what was refused for one order he has done since for all of its account, or the other way round
      const isElse = trader.changes.slice(at + 1).some(({ isOfAll, projects = [] }) => {
        return isOfAll !== change.isOfAll && projects.some((one) => change.projects?.includes(one));
      });
      const text = changeFault(change, change.isThere(), isFirst && !isElse);
      if (text) fault(WRONGLY, change.at, `${change.key}: ${text}`);
    }
    for (const [at, repeat] of trader.repeats.entries()) {
      const next = trader.repeats.slice(at + 1).find(({ key }) => key === repeat.key);
      const found = repeatFault(repeat, next?.before ?? repeat.count());
      if (found) fault(found.kind, repeat.at, `${repeat.key}: ${found.text}`);
    }
    for (const answer of trader.answers) {
      const { numbers, at } = answer;
      const instrs = [...practice.exchange.instrs.values()].filter(({ instrsno }) => numbers.includes(instrsno));
      // he may have tried it again
      const others = trader.answers.filter((one) => one !== answer && isAnswered(one)).flatMap((one) => one.numbers);
      const waiting = instrs.filter((instr) => isWith(instr, trader.uid));
      const answered = instrs.filter((instr) => isAnsweredBy(instr, trader.uid) && !others.includes(instr.instrsno));
      const [left, gone] = [waiting, answered].map((some) => [...new Set(some.map(({ instrsno }) => instrsno))]);
      const text = answerFault(answer, left, gone);
      if (text) fault(WRONGLY, at, `answer to ${numbers}: ${text}`);
    }
    const unfinished = () => unfinishedHedges(practice, trader.uid);
    for (const end = Date.now() + PATIENCE; unfinished().length && Date.now() < end; ) await pause(1000);
    for (const uuid of unfinished()) fault(WRONGLY, Date.now() - PATIENCE, `the hedge ${uuid} is left half ordered`);
    if (!trader.hasRecords) continue;
    for (const text of await rowsThatDiffer(practice, trader)) fault(ROWS, Date.now() - 10_000, text);
  }
  return faults;
}

/** The window's records and the local tables against the books. These move on meanwhile, so they are given time to agree. */
async function rowsThatDiffer(practice, { uid, seen, main, userData }) {
  const own = new Set(seen.map(({ projectid }) => projectid));
  let found = ['there are no local tables'];
  const begin = Date.now();
  for (; Date.now() < begin + LONGEST; await pause(1000)) {
    const tables = openTables(userData);
    if (!tables) continue;
    try {
      found = await differences(main, tables, booksOf(practice.exchange, own));
    } catch (error) {
      found = [String(error?.message ?? error)];
    } finally {
      tables.close();
    }
    const took = Date.now() - begin;
    if (!found.length && took > PATIENCE)
      console.log(`  ${uid}: rows agree with the books after ${Math.round(took / 1000)} s only`);
    if (!found.length) return [];
  }
  return found.slice(0, 20).map((text) => `${uid}: ${text}`);
}
