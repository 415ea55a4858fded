import { splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { daysLater } from '../agreements/interest';
import { calendarRows } from '../base-info/parameters';

// On which days each market trades. Terminals load it with their login, and the firm's own next day follows from it.

const HOME = '1';

export class MarketDays {
  /** The markets that are open, by day. */
  private readonly days: Map<number, Set<string>>;
  /** Up to here every day is set; later ones may be, too. */
  last: number;

  constructor(now: number) {
    this.days = new Map(calendarRows(now).map((row) => [Number(row['phydate']), new Set(splitList(row['markets']))]));
    this.last = Math.max(...this.days.keys());
  }

  rows(begin = 0, end = Number.POSITIVE_INFINITY): TradeRow[] {
    return [...this.days]
      .filter(([day]) => begin <= day && day <= end)
      .map(([day, markets]) => ({ phydate: String(day), markets: [...markets].join() }));
  }

  isOpen(day: number): boolean {
    return this.days.get(day)?.has(HOME) ?? false;
  }

  /** "A" sets a day for the first time, "U" opens markets on it, "D" closes them. Answers why not, or ''. */
  change({ action, markets, phydate }: TradeRow): string {
    const [day, codes] = [Number(phydate), splitList(markets)];
    const known = this.days.get(day);
    if (!/^\d{8}$/.test(textOf(phydate)) || !codes.length) return 'phydate、markets不能为空';
    if (action === 'A' ? known : !known) return `${day}${known ? '已' : '尚未'}设置，请刷新后重试`;
    if (action === 'D') for (const code of codes) known!.delete(code);
    else if (action === 'U') for (const code of codes) known!.add(code);
    else if (action === 'A') this.days.set(day, new Set(codes));
    else return `操作类型${textOf(action)}有误`;
    return '';
  }

  /** All weekdays up to the end of a year. */
  extend({ endyear, markets }: TradeRow): string {
    const until = Number(endyear) * 10_000 + 1231;
    if (!/^\d{4}$/.test(textOf(endyear)) || until <= this.last) return `endyear不正确：${textOf(endyear)}`;
    for (let day = daysLater(this.last, 1); day <= until; day = daysLater(day, 1)) {
      const date = new Date(Math.floor(day / 10_000), (Math.floor(day / 100) % 100) - 1, day % 100);
      if (!this.days.has(day)) this.days.set(day, new Set(date.getDay() % 6 ? splitList(markets) : []));
    }
    this.last = until;
    return '';
  }
}
