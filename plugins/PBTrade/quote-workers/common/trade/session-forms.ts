import { safeJSONParse, type TradeRow, textOf } from '@ob/trade';
import type { QuoteSdkConfigStore } from '../settings';

// Older parts of the trade servers know sessions in another form; and where a window keeps what it has to.

type Related = Readonly<Partial<Record<'stkAccountData' | 'bankAccountData', readonly TradeRow[]>>>;

/** By exchange, and by account and currency. */
function accountsOf({ stkAccountData = [], bankAccountData = [] }: Related): [TradeRow, TradeRow] {
  const shares: TradeRow = {};
  for (const { exchangeType, stockAccount, seatNo } of stkAccountData) {
    shares[textOf(exchangeType)] = { stock_account: stockAccount, seat_no: seatNo };
  }
  const banks: Record<string, TradeRow> = {};
  for (const { fundAccount, moneyType, bankNo, bankAccount } of bankAccountData) {
    const account = textOf(fundAccount);
    banks[account] = { ...banks[account], [textOf(moneyType)]: { bank_no: bankNo, bank_account: bankAccount } };
  }
  return [shares, banks];
}

/** `randomkey` is the setting `tradeRandomKey`: no key is built in. */
export function convertToNovra2Session(related: ReadonlyMap<string, Related>, settings: QuoteSdkConfigStore) {
  const [ordinary, credit] = [related.get('0'), related.get('7')];
  return {
    ordi: ordinary ? accountsOf(ordinary) : [],
    fin: accountsOf(credit ?? {}),
    randomkey: textOf(settings.get('tradeRandomKey')),
  };
}

type Storages = Readonly<
  Record<'localStorage' | 'sessionStorage', Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>>
>;
interface Storage {
  getItem(key: string): string | null;
  setItem(key: string, value: string): void;
  removeItem(key: string): void;
}

/** Workers have no window: they keep nothing. */
export function windowStorage(settings: QuoteSdkConfigStore, page?: Storages) {
  const storage = (): Storage | undefined => {
    const name = settings.get('storage') ?? 'sessionStorage';
    if (page && name !== 'localStorage' && name !== 'sessionStorage') throw new Error('Storage not supported');
    return page?.[name as keyof Storages];
  };
  return {
    dump(key: string, value?: unknown): void {
      if (value) storage()?.setItem(key, JSON.stringify(value));
      else storage()?.removeItem(key);
    },
    /** Null when it isn't there. */
    load(key: string): unknown {
      const kept = storage();
      if (!kept) return {};
      const text = kept.getItem(key);
      return text === null ? null : (safeJSONParse(text) ?? {});
    },
  };
}
