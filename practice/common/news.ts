/*
 * Makes up news items about the given shares, keeps them, and passes each new one to its
 * listeners. The constructor fills in the past hours and then starts a timer that calls tell(),
 * which can also be called directly. Ratings are kept apart from the items, by user, and sets()
 * joins the two for the user who asks.
 */
import type { Clock } from '../../base/core/common/clock';
import { formatDate } from '../../base/core/common/date';
import { type Disposable, Emitter } from '../../base/core/common/lifecycle';
import type { TradeRow } from '../../base/core/common/trade/row';
import type { Security } from './securities';

// What the firm's research has to say of companies. An item comes every ten minutes, and at any time when it is told to.

export interface NewsItem {
  infoid: string;
  title: string;
  roundup: string;
  sentiment_score: number;
  at: number;
  about: Security;
}

const EVERY = 600_000;
const FIRST = 8;
const RATINGS = new Set(['T', 'F', 'mismsg', 'misobject']);
const texts = [
  ['上调全年业绩指引', '公司预计全年净利润同比增长三成，高于此前预期。', 0.62],
  ['签订重大销售合同', '合同金额约占上年营业收入的一成二，将于年内开始履行。', 0.48],
  ['控股股东拟减持股份', '减持比例不超过总股本的百分之二，期限为六个月。', -0.55],
  ['主要产线停产检修', '检修预计持续三周，对当季产量有一定影响。', -0.31],
] as const;

export class News implements Disposable {
  private readonly items: NewsItem[] = [];
  private readonly ratings = new Map<string, string>();
  private readonly told = new Emitter<NewsItem>();
  private readonly timer: Disposable;

  constructor(
    private readonly clock: Clock,
    private readonly shares: readonly Security[],
    private readonly origin: string,
  ) {
    const last = Math.floor(clock.now() / EVERY) * EVERY;
    // Eight items an hour apart, the oldest first, from seven hours before the last full ten
    // minutes up to that moment. Counting down keeps the list in the order of time.
    for (let at = FIRST; at > 0; at--) this.add(last - (at - 1) * EVERY * 6);
    this.timer = clock.every(EVERY, () => this.tell());
  }

  /** Those that are there, and each that comes. */
  onItem(listener: (item: NewsItem) => void): Disposable {
    // The listener is called for the items at hand before onItem returns, so it has to be ready by
    // then.
    for (const item of this.items) listener(item);
    return this.told.event(listener);
  }

  tell(): NewsItem {
    // The item is stored before listeners hear of it, so one that calls sets() finds it there.
    const item = this.add(this.clock.now());
    this.told.fire(item);
    return item;
  }

  /** Items, the securities that they move, and others of the same trade. */
  sets(uid: number): [TradeRow[], TradeRow[], TradeRow[]] {
    const items = this.items.map(({ infoid, title, roundup, sentiment_score, at, about }) => {
      const day = new Date(at);
      // numbers, as the firm has them: nine in the morning begins with no zero
      const time = Number(formatDate('hhmmss', day));
      return {
        ...{ infoid, title, roundup, sentiment_score, publish_time: time, effectStks: `${about.name}(${about.code})` },
        ...{ sync_date: formatDate('yyyyMMdd', day), sync_time: time, url: `${this.origin}/sites/news/${infoid}` },
        evaluate: this.ratings.get(`${uid} ${infoid}`) ?? 'notSelected',
      };
    });
    const effects = this.items.map(({ infoid, about }) => ({ infoid, market: about.market, stkcode: about.code }));
    return [items, effects, []];
  }

  /** Why it isn't taken, or ''. */
  rate(uid: number, infoid: string, evaluate: string): string {
    if (!this.items.some((item) => item.infoid === infoid)) return `资讯不存在 infoid=${infoid}`;
    if (!RATINGS.has(evaluate)) return `评价不正确 evaluate=${evaluate}`;
    // A rating is final: a second one by the same user for the same item is turned down.
    if (this.ratings.has(`${uid} ${infoid}`)) return '该资讯已评价';
    this.ratings.set(`${uid} ${infoid}`, evaluate);
    return '';
  }

  dispose(): void {
    this.timer.dispose();
  }

  private add(at: number): NewsItem {
    const count = this.items.length;
    // Steps through the shares by 37: with 100 of them the items are about 0, 37, 74, 11 and so
    // on. There has to be at least one share.
    const about = this.shares[(count * 37) % this.shares.length]!;
    const [title, roundup, sentiment_score] = texts[count % texts.length]!;
    // The number comes from the length of the list, so it stays unique only as long as no item is
    // removed.
    const item = { infoid: `N${count + 1}`, title: `${about.name}${title}`, roundup, sentiment_score, at, about };
    this.items.push(item);
    return item;
  }
}
