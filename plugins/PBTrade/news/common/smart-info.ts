import { type Ask, numberOf, PB_LBM, processLog, type Told, type TradeRow, textOf } from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';

/** What the user thinks of an item. He says it once. */
export type Evaluation = 'T' | 'F' | 'mismsg' | 'misobject';

export interface SmartInfo extends TradeRow {
  readonly infoid: string;
  /** The securities that it moves, and others that have to do with it. */
  readonly stkids: readonly TradeRow[];
  readonly relationStk: readonly TradeRow[];
}

/** The firm's three tables: items, what they move, what has to do with them. The first column always names the item. */
export function convertToSmartObjByRow([
  items,
  effects = [],
  relations = [],
]: readonly (readonly TradeRow[])[]): SmartInfo[] {
  const [stkids, relationStk] = [byItem(effects), byItem(relations)];
  return (items ?? [])
    .map((item) => {
      const infoid = idOf(item);
      return { ...item, infoid, stkids: stkids.get(infoid) ?? [], relationStk: relationStk.get(infoid) ?? [] };
    })
    .sort((a, b) => momentOf(b).localeCompare(momentOf(a)));
}

function byItem(rows: readonly TradeRow[]): ReadonlyMap<string, TradeRow[]> {
  const groups = new Map<string, TradeRow[]>();
  for (const row of rows) groups.set(idOf(row), [...(groups.get(idOf(row)) ?? []), row]);
  return groups;
}

const idOf = (row: TradeRow) => textOf(Object.values(row)[0]);

/** Times are numbers to the firm: half past nine comes as 93000, or as 93000123. */
function momentOf({ sync_date, sync_time }: TradeRow): string {
  const time = textOf(sync_time);
  return textOf(sync_date) + time.padStart(time.length > 6 ? 9 : 6, '0').padEnd(9, '0');
}

/** '' while he has said nothing. */
export function ratingOf({ evaluate }: TradeRow): string {
  const rating = textOf(evaluate);
  return rating === 'notSelected' ? '' : rating;
}

export const isPositive = ({ sentiment_score }: TradeRow): boolean => numberOf(sentiment_score) > 0;

export interface SmartInfoHost {
  readonly ask: Ask;
  send(funcid: number, params: object): Promise<Pick<Told, 'errcode' | 'errmsg'>>;
  /** The newest of those that he hasn't seen, and how many there are. */
  announce(info: SmartInfo, count: number): void;
  tellFault(text: string): void;
}

/** News of the firm's research on companies, as the firm told it last. */
export class SmartInfoStore {
  SmartInfoList: readonly SmartInfo[] | undefined = undefined;
  activeInfoId = '';
  /** Why the last question has no answer. */
  fault = '';
  /** So many have come since the user was on their page. */
  unread = 0;
  private isOpen = false;
  private readonly rated = new Set<string>();
  private asked = 0;

  constructor(private readonly host: SmartInfoHost) {
    makeObservable(this, {
      ...{ SmartInfoList: observableRef, activeInfoId: observableRef, fault: observableRef },
      ...{ unread: observableRef, toggleAppBarShowSmartInfoNum: action, active: computed, selectedInfo: action },
    });
  }

  get active(): SmartInfo | undefined {
    return this.SmartInfoList?.find(({ infoid }) => infoid === this.activeInfoId) ?? this.SmartInfoList?.[0];
  }

  /** The latest question counts. What has come since the one before is announced, or the newest one when the firm says so. */
  async load(isTold = false): Promise<void> {
    const asked = ++this.asked;
    const { errcode, errmsg, data, more } = await this.host.ask(PB_LBM.QUERY_Smart_Info);
    if (asked !== this.asked) return;
    if (errcode) {
      processLog.error('[SmartInfo]', errcode, errmsg);
      runInAction(() => (this.fault = `资讯加载失败：${errmsg}`));
      return;
    }
    const known = this.SmartInfoList && new Set(this.SmartInfoList.map(({ infoid }) => infoid));
    const list = convertToSmartObjByRow([data, ...more]);
    runInAction(() => Object.assign(this, { SmartInfoList: list, fault: '' }));
    const fresh = known ? list.filter(({ infoid }) => !known.has(infoid)) : list.slice(0, Number(isTold));
    if (!fresh[0] || this.isOpen) return;
    runInAction(() => (this.unread += fresh.length));
    this.host.announce(fresh[0], this.unread);
  }

  /** Whether the user is on the page: what he sees there needs no number beside its name. */
  toggleAppBarShowSmartInfoNum(isOpen: boolean): void {
    this.isOpen = isOpen;
    if (isOpen) this.unread = 0;
  }

  selectedInfo({ infoid }: Pick<SmartInfo, 'infoid'>): void {
    this.activeInfoId = infoid;
  }

  /** What became of it says the firm's own list: an answer may be lost, or older than the rating. */
  async onEvaluate(evaluate: Evaluation, infoid: string, text: string): Promise<void> {
    if (this.rated.has(infoid)) return;
    this.rated.add(infoid);
    const { errcode, errmsg } = await this.host.send(PB_LBM.SEND_SMART_Evaluate, { infoid, evaluate });
    await this.load();
    this.rated.delete(infoid);
    const info = this.SmartInfoList?.find((one) => one.infoid === infoid);
    if (errcode && !(info && ratingOf(info))) this.host.tellFault(`评价“${text}”未提交：${errmsg}`);
  }

  /** They are no one else's. */
  clear(): void {
    this.asked++;
    runInAction(() => Object.assign(this, { SmartInfoList: undefined, activeInfoId: '', fault: '', unread: 0 }));
  }
}
