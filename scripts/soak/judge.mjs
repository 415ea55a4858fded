// Whether a screen has told the truth.

export const kinds = ['orders twice', 'lost', 'told wrongly', 'rows that differ from the books'];
const [TWICE, LOST, WRONGLY] = kinds;

/** What is wrong with an order that its user has pressed, or only typed: what his screen said, against what the firm has. */
export function orderFault({ said, text, business, isPressed, keptBack = 0 }, instrs) {
  const wanted = (business.members ?? 1) - keptBack;
  const parts = new Set(instrs.map(({ projectid, stkid }) => `${projectid} ${stkid}`));
  const heard = `the screen said "${said}"${text && ` (${text})`}`;
  if (instrs.length > parts.size) return { kind: TWICE, text: `the firm has it ${instrs.length} times; ${heard}` };
  if (said === 'done' && instrs.length < wanted)
    return { kind: LOST, text: `the firm has ${instrs.length} of ${wanted}; ${heard}` };
  if (said === 'silent') return { kind: WRONGLY, text: 'the screen never said what became of it' };
  const isKept = isGone(said) || !isPressed;
  // some of a basket may be refused, of a hedge all or none
  const some = business.members && !business.isWhole && said === 'refused' ? wanted - 1 : 0;
  if (isKept && instrs.length > some) return { kind: WRONGLY, text: `the firm has ${instrs.length}; ${heard}` };
  return undefined;
}

/**
 * The same of a cancel, or of another change that the firm has made or hasn't. An earlier one whose outcome was unknown may
 * have done what this one was refused for.
 */
export function changeFault({ said, text }, isThere, isFirst = true) {
  if (said === 'done' && !isThere) return `the firm hasn't done it; the screen said "${text}"`;
  if (isGone(said) && isFirst && isThere) return `the firm has done it; the screen said "${text}"`;
  return said === 'silent' ? 'the screen never said what became of it' : '';
}

/** And of what orders anew, a chase or a make-up: `before` it there were so many orders. */
export function repeatFault({ said, text, before }, after) {
  if (after > before + 1) return { kind: TWICE, text: `the firm has ordered it ${after - before} times` };
  if (said === 'done' && after === before) return { kind: LOST, text: `the firm hasn't; the screen said "${text}"` };
  if (isGone(said) && after > before)
    return { kind: WRONGLY, text: `the firm has ordered it; the screen said "${text}"` };
  return said === 'silent' ? { kind: WRONGLY, text: 'the screen never said what became of it' } : undefined;
}

/** Whether some of what a user was asked may have been answered: one message is told of all. */
export const isAnswered = ({ said, text }) => !isGone(said) || /成功|结果未知/.test(text);

/** And of an answer to what others have placed: so much of it still waits for him, so much was answered by nothing else. */
export function answerFault(answer, waiting, answered) {
  const { said, text } = answer;
  if (said === 'silent') return 'the screen never said what became of it';
  if (said === 'done' && waiting.length) return `${waiting} still wait for him; the screen said "${text}"`;
  return !isAnswered(answer) && answered.length ? `${answered} are answered; the screen said "${text}"` : '';
}

const isGone = (said) => ['refused', 'unsent'].includes(said);
