import { type LbmResult, NOT_SENT, TIMED_OUT } from './calls';

type Answer = Pick<LbmResult, 'errcode'>;

/**
 * Changes of which nobody knows whether the firm has made them. What moves money or adds a record counts twice when it is sent twice:
 * after a silence the same thing goes out again only when its user says so.
 */
export class SentOnce {
  private readonly unanswered = new Set<string>();

  constructor(private readonly mayRepeat: () => Promise<boolean>) {}

  async send<T extends Answer>(funcid: number, params: object, call: () => Promise<T>): Promise<T | LbmResult> {
    const change = JSON.stringify([funcid, params]);
    if (this.unanswered.has(change) && !(await this.mayRepeat())) {
      const errmsg = '未再次提交，上一次的结果请查询核对';
      return { req: null, jdata: null, data: [], funcid, errcode: NOT_SENT, errmsg };
    }
    const answer = await call();
    if (answer.errcode === TIMED_OUT) this.unanswered.add(change);
    // a refused second try says nothing of the first
    else if (!answer.errcode) this.unanswered.delete(change);
    return answer;
  }
}
