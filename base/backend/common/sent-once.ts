import { type LbmResult, TIMED_OUT } from './calls';

type Answer = Pick<LbmResult, 'errcode'>;

/**
 * Changes of which nobody knows whether the firm has made them. What moves money or adds a record counts twice when it is sent twice:
 * after a silence the same thing goes out again only when its user says so. When he doesn't, its fate is as unknown as before.
 * That holds for whoever logs in next at this window, too: he may mean the same money.
 */
export class SentOnce {
  private readonly unanswered = new Map<string, Answer>();
  /** Changes that go out together are one question. */
  private asking: Promise<boolean> | undefined;

  constructor(private readonly mayRepeat: () => Promise<boolean>) {}

  async send<T extends Answer>(funcid: number, params: object, call: () => Promise<T>): Promise<T> {
    const change = JSON.stringify([funcid, params], withoutCiphers);
    const silence = this.unanswered.get(change) as T | undefined;
    if (silence && !(await this.ask())) return silence;
    const answer = await call();
    if (answer.errcode === TIMED_OUT) this.unanswered.set(change, answer);
    // a refused second try says nothing of the first
    else if (!answer.errcode) this.unanswered.delete(change);
    return answer;
  }

  private ask(): Promise<boolean> {
    this.asking ??= this.mayRepeat().finally(() => {
      this.asking = undefined;
    });
    return this.asking;
  }
}

/** The same password has another cipher text each time. */
const withoutCiphers = (name: string, value: unknown) => (/pwd|password/i.test(name) ? '' : value);
