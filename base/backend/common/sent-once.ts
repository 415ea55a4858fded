import { DONE_SINCE, repeatQuestion } from '../../core/common/doubts';
import type { KeptDoubts } from '../../core/common/kept-doubts';
import { type LbmResult, NOT_SENT, TIMED_OUT } from './calls';

type Answer = Pick<LbmResult, 'errcode'>;
/** Sends a change. `heard` is told what is answered, also when that comes late. */
type Call<T> = (heard: (answer: Answer) => void) => Promise<T>;

interface Try {
  readonly answer: Answer;
  /** The firm has made it after all, as was heard late. */
  isMade: boolean;
}

/**
 * Changes of which nobody knows whether the firm has made them. What moves money or adds a record counts twice when it is sent twice:
 * after a silence the same thing goes out again only when its user says so. When he doesn't, its fate is as unknown as before.
 * That holds for whoever logs in next at this machine, too: he may mean the same money. Who hears nothing also ends the program.
 */
export class SentOnce {
  private readonly underWay = new Map<string, Promise<Answer>>();
  /** Each try that had no answer in time, until one is taken. */
  private readonly unanswered = new Map<string, Try[]>();
  /** Changes that go out together are one question, as far as the same is known of them. */
  private asking: { readonly question: string; readonly answer: Promise<boolean> } | undefined;

  /** `kept` outlives the program. */
  constructor(
    private readonly mayRepeat: (question: string) => Promise<boolean>,
    private readonly kept?: KeptDoubts,
  ) {}

  /**
   * `unknown` is the answer to what a page before this one has sent in vain: without it that isn't known here. Whoever presses again
   * while the firm is slow means the same change, and gets its answer. `doneSince` says that one before it has been made.
   */
  send<T extends Answer>(funcid: number, params: object, call: Call<T>, unknown?: T, doneSince?: T): Promise<T> {
    const change = changeText(funcid, params);
    const before = this.underWay.get(change) as Promise<T> | undefined;
    if (before) return before;
    const answer = this.sendNext(change, call, unknown, doneSince).finally(() => this.underWay.delete(change));
    this.underWay.set(change, answer);
    return answer;
  }

  private async sendNext<T extends Answer>(change: string, call: Call<T>, unknown?: T, doneSince?: T): Promise<T> {
    const key = unknown && (await digestOf(change));
    const ofOtherPage = () => (key && this.kept?.has(key) ? [{ answer: unknown, isMade: false }] : []);
    const tries = this.unanswered.get(change) ?? ofOtherPage();
    const last = tries.at(-1);
    if (last) {
      const silent = tries.filter(({ isMade }) => !isMade);
      const isMeant = await this.ask(repeatQuestion(last.isMade));
      // a yes to what might never have been made is none to what has been: who wants that again is asked anew
      if (silent.some(({ isMade }) => isMade) || (last.isMade && !isMeant))
        return doneSince ?? { ...(last.answer as T), errcode: NOT_SENT, errmsg: DONE_SINCE };
      if (!isMeant) return last.answer as T;
    }
    // who leaves the page before the answer hears of none
    if (key) this.kept?.set(key, true);
    const settle = () => {
      if (tries.length) return void this.unanswered.set(change, tries);
      this.unanswered.delete(change);
      if (key) this.kept?.set(key, false);
    };
    let own: Try | undefined;
    const answer = await call(({ errcode }) => {
      if (!own || errcode === TIMED_OUT) return;
      if (!errcode) own.isMade = true;
      else if (tries.includes(own)) {
        // that says nothing of other tries
        tries.splice(tries.indexOf(own), 1);
        if (!this.underWay.has(change)) settle();
      }
    });
    if (answer.errcode === TIMED_OUT) {
      own = { answer, isMade: false };
      tries.push(own);
    } else if (!answer.errcode) tries.length = 0;
    settle();
    return answer;
  }

  private async ask(question: string): Promise<boolean> {
    while (this.asking && this.asking.question !== question) await this.asking.answer;
    this.asking ??= {
      question,
      answer: this.mayRepeat(question).finally(() => {
        this.asking = undefined;
      }),
    };
    return this.asking.answer;
  }
}

/** What outlives the page is on the disk: by this a change is known again, and nobody reads there what it was. */
async function digestOf(text: string): Promise<string> {
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  return btoa(String.fromCharCode(...new Uint8Array(bytes)));
}

/** By this a change is the same one. */
export const changeText = (funcid: number, params: object): string => JSON.stringify([funcid, params], withoutCiphers);

/** The same password has another cipher text each time. For how many days it is valid isn't one. */
const withoutCiphers = (name: string, value: unknown) => (/(pwd|password)$/i.test(name) ? '' : value);
