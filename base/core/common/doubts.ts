import type { Clock } from './clock';
import { askReader } from './presses';

// "This may be there already: do you mean it once more?" is asked in one way, whatever it is about.

/**
 * That rows may be there already, as nobody knows what became of them. Whoever asks gets it right before his question: what is
 * heard from then on isn't what its user has agreed to.
 */
export interface Doubt<T> {
  /** As its user reads it; '' when nothing speaks against sending them. */
  readonly text: string;
  readonly cameSince: CameSince<T>;
  /** What its user hears of a form when they have come, where somebody else may have sent them. */
  readonly doneSince?: () => string;
}

/**
 * The last look before rows go out: those that have turned out to be there since. They stay, their user is told, and they are in
 * doubt until he has sent them all the same: whoever presses once more is asked once more.
 */
export type CameSince<T> = (rows: readonly T[]) => readonly T[];

type Ask = (text: string) => Promise<unknown>;

/** Its user has agreed to a repetition of what might never have arrived, and it has. */
export const DONE_SINCE = '上一次相同的提交已成功，未再次提交';
const UNWANTED = '已取消';
/** `isDone`: that is known by now. */
export const repeatQuestion = (isDone: boolean): string =>
  `上一次相同的提交${isDone ? '已成功' : '没有收到应答，可能已经生效'}。请先核对，确定再次提交？`;

/** Its user has agreed to something beside a try of which nobody knew, and that has been made. */
export const MADE_BEFORE = '此前有一次提交已成功，本次未提交，请先在列表中核对';

/**
 * About what is sent after a try that nobody has answered, and isn't the same any more: it may come to stand beside that. Who sends the
 * very same is asked by the way out. `isMade`: the firm has taken the try, as was heard late.
 */
export function besideUntold(last: { readonly isMade: boolean }): Doubt<unknown> {
  const { isMade } = last;
  return {
    text: `此前有一次提交${isMade ? '已成功' : '没有收到答复，可能已经生效'}。请先在列表中核对，确定再次提交？`,
    cameSince: (rows) => (last.isMade && !isMade ? rows : []),
  };
}

/** That rows may be there already in either of two ways. */
export const eitherDoubt = <T>(one: Doubt<T>, other: Doubt<T>): Doubt<T> => ({
  text: [one.text, other.text].filter(Boolean).join('；'),
  cameSince(rows) {
    const came = new Set([one, other].flatMap(({ cameSince }) => cameSince(rows)));
    return rows.filter((row) => came.has(row));
  },
});

/** Asks where there is doubt about `rows`. Only who means them gets the last look, without which nothing may go out. */
export async function askAgain<T>(
  { text, cameSince }: Doubt<T>,
  rows: readonly T[],
  ask: Ask,
  clock: Pick<Clock, 'passed'>,
): Promise<CameSince<T> | undefined> {
  if (!text || (await askReader(() => ask(text), clock))) return cameSince;
  // who says no doesn't know what has come while he read: he is asked before he sends the same
  cameSince(rows);
  return undefined;
}

/**
 * The same for a form about `row` that is filled in after the question, and stays open when nothing goes out. What it gives says with
 * each press why that is so, or '': after "it has come since" the next one is asked about.
 */
export async function askBeforeForm<T>(
  row: T,
  doubtAbout: () => Doubt<T>,
  ask: Ask,
  clock: Pick<Clock, 'passed'>,
): Promise<(() => Promise<string>) | undefined> {
  let doubt: Doubt<T>;
  const begin = () => {
    doubt = doubtAbout();
    return askAgain(doubt, [row], ask, clock);
  };
  let cameSince = await begin();
  if (!cameSince) return undefined;
  return async () => {
    cameSince ??= await begin();
    if (!cameSince) return UNWANTED;
    if (!cameSince([row]).length) return '';
    cameSince = undefined;
    return doubt.doneSince?.() ?? DONE_SINCE;
  };
}
