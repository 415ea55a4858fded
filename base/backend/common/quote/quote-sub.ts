import { processLog } from '../../../core/common/process-log';
import type { TradeRow } from '../../../core/common/trade/row';
import { marketType } from '../../../core/common/vocabulary/codes';
import type { Level, OnQuote, OnStatus, QuoteEngine, SubInfo, SubResult } from './engine';

/** How one level stands to a subscription. */
interface Side {
  /** "ended": whoever asked for it has left, or (while the view is hidden) nobody looks. */
  state: 'asked' | 'running' | 'failed' | 'ended';
  subId: string;
  /** What it told last since it works, for when the other level fails. */
  last?: TradeRow;
}

interface Subscription {
  subInfo: SubInfo;
  onData: OnQuote;
  onStatus: OnStatus;
  onAside: OnQuote;
  /** What the caller knows it by. */
  id: string;
  hasLeft: boolean;
  sides: Partial<Record<Level, Side>>;
}

const bothLevels = new Set<string>([marketType.sz, marketType.sh]);

/**
 * Subscriptions to live quotes, whichever level serves them. With two levels in use an instrument is subscribed to on
 * both, and only the active level is heard, so that the other one can take over at once. A subscription lasts until its
 * caller ends it: what fails meanwhile is tried again when the level becomes active.
 */
export class QuoteSub {
  private readonly subscriptions = new Set<Subscription>();
  private isHidden = false;
  active: Level;

  /** `levels` are those in use, the preferred one first; at least one. */
  constructor(
    private readonly engines: Readonly<Record<Level, QuoteEngine>>,
    private levels: readonly Level[],
  ) {
    this.active = levels[0] ?? 'level1';
  }

  /**
   * The result is that of the active level, or else of the other one. Without `subId` nothing came of it. `onAside` gets
   * what the level says that isn't heard: its prices don't count, but it may know more of the security.
   */
  async sub(
    subInfo: SubInfo,
    onData: OnQuote,
    onStatus: OnStatus = () => {},
    onAside: OnQuote = () => {},
  ): Promise<SubResult> {
    const subscription: Subscription = { subInfo, onData, onStatus, onAside, id: '', hasLeft: false, sides: {} };
    this.subscriptions.add(subscription);
    const levels = this.levelsOf(subInfo);
    let result: SubResult = {};
    // together: a level that waits for its login keeps nobody from the other one's prices
    const begun = levels.map((level) => this.begin(subscription, level));
    for (const beginning of begun) {
      const own = await beginning;
      if (!result.subId) result = own;
      subscription.id ||= own.subId ?? '';
    }
    // the caller can't end what it has no id for
    if (!subscription.id) this.subscriptions.delete(subscription);
    processLog.info('[QuoteSub][sub]', subInfo.code, subInfo.market, result.subId ?? 'failed');
    return result;
  }

  /** Resolves with what the active level says to it. */
  async unsub(id: string): Promise<unknown> {
    const subscription = this.find(id);
    if (!subscription) {
      processLog.warn('[QuoteSub][unsub]不存在', id);
      return false;
    }
    subscription.hasLeft = true;
    const [first, ...others] = this.levelsOf(subscription.subInfo).map((level) => () => this.end(subscription, level));
    const result = await first?.();
    for (const end of others) void end();
    return result;
  }

  /** Makes a level the one that is heard, and tries again on it what had failed. */
  async changeQuote(level: Level): Promise<void> {
    processLog.info('[QuoteSub]行情切换:即将切换行情', level);
    this.active = level;
    await this.retry(level);
  }

  /** Subscribes to what should be running on a level and is not, and ends what should not be and is. */
  async retry(level: Level): Promise<void> {
    const tries = [...this.subscriptions].map((subscription) => {
      const side = subscription.sides[level];
      if (subscription.hasLeft) return side?.subId ? this.end(subscription, level) : undefined;
      const isMissing = this.levelsOf(subscription.subInfo).includes(level) && side?.state !== 'running';
      return isMissing && side?.state !== 'asked' && !this.isHidden ? this.renew(subscription, level) : undefined;
    });
    await Promise.all(tries);
  }

  /** The levels in use have changed, for instance since the user logged in to the second or out of it. */
  async setLevels(levels: readonly Level[]): Promise<void> {
    const dropped = this.levels.filter((level) => !levels.includes(level));
    this.levels = levels;
    if (!levels.includes(this.active)) this.active = levels[0] ?? 'level1';
    for (const subscription of this.subscriptions) for (const level of dropped) void this.end(subscription, level);
    await Promise.all(levels.map((level) => this.retry(level)));
  }

  /** Nobody looks at a hidden view: its subscriptions rest, and run again when it is shown. */
  async setHidden(isHidden: boolean): Promise<void> {
    if (this.isHidden === isHidden) return;
    this.isHidden = isHidden;
    processLog.info(isHidden ? '[QuoteSub][viewHide][窗口隐藏取消订阅]' : '[QuoteSub][viewShow][窗口出现重新订阅]');
    if (!isHidden) return void (await Promise.all(this.levels.map((level) => this.retry(level))));
    const running = [...this.subscriptions].flatMap((one) => this.levels.map((level) => this.end(one, level)));
    // who is shown again has the prices from before until the next ones come
    for (const one of this.subscriptions) if (!one.hasLeft) one.onStatus({ errno: -1, errmsg: '等待行情' });
    await Promise.all(running);
  }

  /** The active level first. A market that only has ordinary quotes has no second one. */
  private levelsOf({ market }: SubInfo): Level[] {
    if (!bothLevels.has(market)) return ['level1'];
    return [this.active, ...this.levels].filter(
      (level, at, all) => this.levels.includes(level) && all.indexOf(level) === at,
    );
  }

  private find(id: string): Subscription | undefined {
    if (!id) return undefined;
    return [...this.subscriptions].find(
      (one) => !one.hasLeft && (one.id === id || Object.values(one.sides).some((side) => side.subId === id)),
    );
  }

  /** One that failed after it had begun may still be known to its engine. */
  private async renew(subscription: Subscription, level: Level): Promise<void> {
    if (subscription.sides[level]?.subId) await this.end(subscription, level);
    const { subId } = await this.begin(subscription, level);
    // its caller has the price from before
    const isOld = Object.values(subscription.sides).every(({ state }) => state === 'failed' || state === 'ended');
    if (!subId && isOld && !subscription.hasLeft && !this.isHidden)
      subscription.onStatus({ errno: -1, errmsg: '行情订阅失败' });
  }

  private async begin(subscription: Subscription, level: Level): Promise<SubResult> {
    const side: Side = { state: 'asked', subId: '' };
    subscription.sides[level] = side;
    const onData: OnQuote = (quote) => {
      side.last = quote;
      if (side.state === 'ended') return;
      if (this.isHeard(subscription, level)) subscription.onData(quote);
      else subscription.onAside(quote);
    };
    const onStatus: OnStatus = (status) => {
      const errno = Number(status['errno']);
      const wasHeard = this.isHeard(subscription, level);
      // what it has told is old from now on
      if (errno) side.last = undefined;
      if (errno && side.state !== 'ended') side.state = 'failed';
      // prices come again by themselves
      else if (errno === 0 && side.state === 'failed') side.state = 'running';
      const other = this.otherRunning(subscription, level);
      if (!errno || !other || (wasHeard && !other.last)) subscription.onStatus(status);
      // it has said nothing while nobody heard it
      else if (wasHeard && other.last) subscription.onData(other.last);
    };
    let result: SubResult = {};
    try {
      result = await this.engines[level].sub(subscription.subInfo, onData, onStatus);
    } catch (error) {
      processLog.error('[QuoteSub][sub]行情订阅失败', level, subscription.subInfo, error);
    }
    side.subId = result.subId ?? '';
    const isWanted = !subscription.hasLeft && !this.isHidden && side.state !== ('ended' as Side['state']);
    if (!side.subId) side.state = 'failed';
    else if (side.state === 'asked') side.state = 'running';
    // its caller left, or its view was hidden, while it was on its way
    if (side.subId && !isWanted) await this.end(subscription, level, side);
    return result;
  }

  private async end(subscription: Subscription, level: Level, side = subscription.sides[level]): Promise<unknown> {
    if (!side) return false;
    side.state = 'ended';
    if (!side.subId) return false;
    let result: unknown = -1;
    try {
      result = await this.engines[level].unsub(side.subId);
    } catch (error) {
      processLog.error('[QuoteSub][unsub]', level, side.subId, error);
    }
    if (Number(result) >= 0 || result === undefined) side.subId = '';
    const isOver = subscription.hasLeft && Object.values(subscription.sides).every(({ subId }) => !subId);
    if (isOver) this.subscriptions.delete(subscription);
    return result;
  }

  /** Whoever has prices from there needs none from this level. */
  private otherRunning({ sides }: Subscription, level: Level): Side | undefined {
    const other = sides[level === 'level1' ? 'level2' : 'level1'];
    return other?.state === 'running' ? other : undefined;
  }

  /** A level that has nothing to say must not silence the other. */
  private isHeard({ sides }: Subscription, level: Level): boolean {
    const active = sides[this.active];
    return level === this.active || active?.state !== 'running' || !active.last;
  }
}
