/*
 * Holds one map of entries per user, in memory and keyed by `partnerid`. Listing and editing both
 * go through `book`, which fills a user's map on first access, so either may come first.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { marketType } from '../../../base/core/common/vocabulary/codes';
import { outsiders } from './participants';

// Each user's address book: with whom he agrees on trades. It begins with one partner of each manner.

const FIRST = 3;
const fields = [
  'partyName',
  'market',
  'targetseat',
  'trader_id',
  'investor_id',
  'agency_no',
  'contactor',
  'contactinfo',
];

export class Partners {
  private readonly books = new Map<number, Map<string, TradeRow>>();
  /**
   * Shared by all users and raised before use: the first new entry gets '4', clear of the starters
   * '1' to '3'.
   */
  private last = FIRST;

  of(uid: number): TradeRow[] {
    return [...this.book(uid).values()];
  }

  /** `action_type` as for settings: 1 writes an entry, 3 removes the one with that `partnerid`. Gives why not, or ''. */
  edit(uid: number, params: TradeRow): string {
    const book = this.book(uid);
    const [action, id] = [textOf(params['action_type']), textOf(params['partnerid'])];
    if (id && !book.has(id)) return `交易对手不存在：${id}`;
    if (action === '3') return book.delete(id) ? '' : '请选择交易对手';
    if (action !== '1') return `不支持的操作：${action}`;
    // Each listed field is rewritten as text, so an edit has to send the whole entry, not just
    // what changed.
    const entry = Object.fromEntries(fields.map((field) => [field, textOf(params[field])]));
    if (!entry['partyName']) return '请输入交易对手名称';
    // Only a match in every field counts as a duplicate. The entry being edited is skipped, so
    // saving it unchanged succeeds.
    const isKnown = ([known, row]: [string, TradeRow]) =>
      known !== id && fields.every((name) => row[name] === entry[name]);
    if ([...book].some(isKnown)) return '已存在通讯录';
    const partnerid = id || String(++this.last);
    book.set(partnerid, { partnerid, ...entry });
    return '';
  }

  private book(uid: number): Map<string, TradeRow> {
    const known = this.books.get(uid);
    if (known) return known;
    // The first three seats end in 1, 2 and 3, which `mannerOf` reads as takes, refuses and waits.
    const partners = outsiders.filter(({ market }) => market === marketType.sh).slice(0, FIRST);
    const book = new Map(
      partners.map((one, index) => {
        const partnerid = String(index + 1);
        const codes = { trader_id: one.trader, investor_id: one.investor, agency_no: one.company };
        return [
          partnerid,
          {
            ...{ partnerid, partyName: one.companyname, market: '', targetseat: one.seat, ...codes },
            ...{ contactor: one.tradername, contactinfo: `021-5000000${index + 1}` },
          },
        ] as const;
      }),
    );
    // Stored at once, so that later edits work on this same map and the starters are not made
    // again.
    this.books.set(uid, book);
    return book;
  }
}
