import { type Ask, PB_LBM, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { makeAutoObservable, observable, runInAction } from 'mobx';

// Each user's address book of those with whom he agrees on trades. The firm keeps it.

export const partnerFields = [
  ['partyName', '对手名称'],
  ['targetseat', '席号'],
  ['trader_id', '交易员代码'],
  ['investor_id', '交易主体代码'],
  ['agency_no', '交易商代码'],
  ['contactor', '联系人'],
  ['contactinfo', '联系方式'],
] as const;
export type PartnerField = (typeof partnerFields)[number][0];

/** What the book says against a trader of this entity, or ''. */
export function counterpartyDoubt(book: readonly TradeRow[], trader: string, investor: string): string {
  const known = book.filter((one) => textOf(one['trader_id']) === trader).map((one) => textOf(one['investor_id']));
  const others = known.filter(Boolean);
  if (!others.length || others.includes(investor)) return '';
  return `通讯录中对方交易员 ${trader} 的交易主体为 ${others.join('、')}，与填写的 ${investor} 不同`;
}

interface Entry {
  /** Undefined for a new one. */
  readonly id: string | undefined;
  readonly values: Record<PartnerField, string>;
  /** As the firm has them. */
  saved: string;
  isRemoved: boolean;
  fault: string;
}

const [WRITE, REMOVE] = [1, 3];

const entryOf = (row: TradeRow): Entry => {
  const values = Object.fromEntries(partnerFields.map(([name]) => [name, textOf(row[name])])) as Entry['values'];
  const id = textOf(row['partnerid']) || undefined;
  return { id, values, saved: id ? JSON.stringify(values) : '', isRemoved: false, fault: '' };
};

/** The book while it is edited. */
export class AddressBook {
  entries: Entry[] = [];
  state: 'loading' | 'ready' | 'saving' = 'loading';
  /** Why it couldn't be read. */
  fault = '';

  /** `change` sends once, whatever becomes of the line. */
  constructor(
    private readonly ask: Ask,
    private readonly change: Ask,
  ) {
    makeAutoObservable<this, 'ask' | 'change'>(this, { ask: false, change: false, entries: observable });
  }

  async load(): Promise<void> {
    const { errcode, errmsg, data } = await this.ask(PB_LBM.QUERY_TRADE_PARTNER);
    runInAction(() => {
      this.fault = errcode ? `通讯录读取失败：${errmsg}` : '';
      this.entries = data.map(entryOf);
      this.state = 'ready';
    });
  }

  add(): void {
    this.entries.push(entryOf({}));
  }

  /** One that the firm doesn't have yet is gone at once. */
  remove(entry: Entry): void {
    if (entry.id) entry.isRemoved = true;
    else this.entries = this.entries.filter((one) => one !== entry);
  }

  /** Writes what was changed, one after the other. False when some of it wasn't saved: each says why. */
  async saveAddressList(): Promise<boolean> {
    if (this.state !== 'ready' || this.fault) return !this.fault;
    this.state = 'saving';
    for (const entry of [...this.entries]) {
      const values = JSON.stringify(entry.values);
      const isBlank = !entry.id && Object.values(entry.values).every((text) => !text);
      if (isBlank || (!entry.isRemoved && values === entry.saved)) continue;
      const action_type = entry.isRemoved ? REMOVE : WRITE;
      const known = entry.id ? { partnerid: entry.id } : {};
      const { errcode, errmsg } = await this.change(PB_LBM.EDIT_TRADE_PARTNER, {
        action_type,
        ...known,
        ...entry.values,
      });
      runInAction(() => {
        // whoever takes this for a failure writes it twice
        const isUnknown = errcode === TIMED_OUT;
        entry.fault = isUnknown ? '没有应答，结果未知，请重新打开通讯录核对' : errcode ? `未保存：${errmsg}` : '';
        if (!errcode) entry.saved = values;
        if (!errcode && entry.isRemoved) this.entries = this.entries.filter((one) => one !== entry);
      });
    }
    runInAction(() => (this.state = 'ready'));
    return this.entries.every(({ fault }) => !fault);
  }
}
