// Whether a screen has told the truth.

export const kinds = ['orders twice', 'lost', 'told wrongly', 'rows that differ from the books'];
const [TWICE, LOST, WRONGLY] = kinds;

/** What is wrong with an order that its user has pressed, or only typed: what his screen said, against what the firm has. */
export function orderFault({ said, text, business, isPressed, keptBack = 0 }, instrs) {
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

/** The same of a cancel. */
export function cancelFault({ said, text }, instr) {
  const isCancelled = instr?.instrstkstatus !== '1';
  if (said === 'done' && !isCancelled) return `the firm hasn't cancelled it; the screen said "${text}"`;
  if (said === 'unsent' && isCancelled) return `the firm has cancelled it; the screen said "${text}"`;
  return said === 'silent' ? 'the screen never said what became of it' : '';
}

/** And of a chase, which takes back what waits and orders it anew: `before` it there were so many orders. */
export function chaseFault({ said, text, before }, after) {
  if (after > before + 1) return { kind: TWICE, text: `the firm has ordered it ${after - before} times` };
  if (said === 'done' && after === before) return { kind: LOST, text: `the firm hasn't; the screen said "${text}"` };
  const isGone = ['refused', 'unsent'].includes(said) && after > before;
  if (isGone) return { kind: WRONGLY, text: `the firm has ordered it; the screen said "${text}"` };
  return said === 'silent' ? { kind: WRONGLY, text: 'the screen never said what became of it' } : undefined;
}
