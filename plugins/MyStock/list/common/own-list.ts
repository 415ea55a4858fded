import { isRecord, type QuotedStock, textOf } from '@ob/trade';

// The user's own securities in his order. Others say what is to happen to them by actions: "MyStock:ADD_STOCK" …

export interface OwnStock extends QuotedStock {
  /** At which prices the user wants to hear of it; nothing where he doesn't. */
  conds?: Readonly<Record<string, unknown>>;
}

type Fields = Readonly<Record<string, unknown>>;
type List = readonly OwnStock[];

const stockOf = ({ market, code, name }: Fields): OwnStock => {
  return { market: textOf(market), code: textOf(code), name: textOf(name) };
};
const isOf = (stock: OwnStock) => (one: OwnStock) => one.market === stock.market && one.code === stock.code;
const isSet = (conds: unknown): conds is Fields => isRecord(conds) && Object.keys(conds).length > 0;

const changes: Readonly<Record<string, (list: List, stock: OwnStock, action: Fields) => List>> = {
  ADD_STOCK: (list, stock) => (list.some(isOf(stock)) ? list : [...list, stock]),
  REMOVE_STOCK: (list, stock) => list.filter((one) => !isOf(stock)(one)),
  SET_STOCK_BELL: (list, stock, { conds }) =>
    list.map(({ conds: before, ...one }) => {
      const now = isOf(stock)(one) ? conds : before;
      return { ...one, ...(isSet(now) && { conds: now }) };
    }),
  /** `to`: its place in the list when it is there. */
  MOVE_STOCK(list, stock, { to }) {
    const moved = list.find(isOf(stock));
    return moved ? list.filter((one) => one !== moved).toSpliced(Number(to) || 0, 0, moved) : list;
  },
};

/** The list after an action; the same one when that changes nothing. */
export function changed(list: List, { type, ...action }: Fields): List {
  const [plugin, name = ''] = textOf(type).split(':');
  const change = plugin === 'MyStock' && Object.hasOwn(changes, name) ? changes[name] : undefined;
  const stock = stockOf(action);
  return change && stock.market && stock.code ? change(list, stock, action) : list;
}

/** As it was stored. */
export function ownListOf(stored: unknown): List {
  const rows = Array.isArray(stored) ? stored.filter(isRecord) : [];
  return rows
    .map((row): OwnStock => ({ ...stockOf(row), ...(isSet(row['conds']) && { conds: row['conds'] }) }))
    .filter(({ market, code }) => market && code);
}
