import { isRecord, type QuotedStock, textOf } from '@ob/trade';

// The user's own securities in his order. Others say what is to happen to them by actions: "MyStock:ADD_STOCK" …

export interface OwnStock extends QuotedStock {
  /** Those with less stand above it. */
  at: number;
  /** At which prices the user wants to hear of it; nothing where he doesn't. */
  conds?: Readonly<Record<string, unknown>>;
}

type Fields = Readonly<Record<string, unknown>>;
type List = readonly OwnStock[];

const stockOf = ({ market, code, name }: Fields): QuotedStock => {
  return { market: textOf(market), code: textOf(code), name: textOf(name) };
};
const isOf = (stock: QuotedStock) => (one: QuotedStock) => one.market === stock.market && one.code === stock.code;
const isSet = (conds: unknown): conds is Fields => isRecord(conds) && Object.keys(conds).length > 0;
const alert = (conds: unknown) => isSet(conds) && { conds };

const changes: Readonly<Record<string, (list: List, stock: QuotedStock, action: Fields) => List>> = {
  ADD_STOCK: (list, stock) => (list.some(isOf(stock)) ? list : [...list, { ...stock, at: between(list.at(-1)) }]),
  REMOVE_STOCK: (list, stock) => list.filter((one) => !isOf(stock)(one)),
  SET_STOCK_BELL: (list, stock, { conds }) =>
    list.map((one) => {
      if (!isOf(stock)(one)) return one;
      const { conds: _before, ...rest } = one;
      return { ...rest, ...alert(conds) };
    }),
  /** `to`: its place in the list when it is there. */
  MOVE_STOCK(list, stock, { to }) {
    const moved = list.find(isOf(stock));
    if (!moved) return list;
    const others = list.filter((one) => one !== moved);
    const place = Math.min(Math.max(0, Number(to) || 0), others.length);
    const [above, below] = [others[place - 1], others[place]];
    const at = between(above, below);
    const next = others.toSpliced(place, 0, { ...moved, at });
    // nothing is between two that two terminals have added at once, nor after many moves to one place
    return at === above?.at || at === below?.at ? next.map((one, index) => ({ ...one, at: index })) : next;
  },
};

/** The others keep their places, and needn't be stored anew. */
function between(above?: OwnStock, below?: OwnStock): number {
  if (!above) return below ? below.at - 1 : 0;
  return below ? (above.at + below.at) / 2 : above.at + 1;
}

/** The list after an action. */
export function changed(list: List, { type, ...action }: Fields): List {
  const [plugin, name = ''] = textOf(type).split(':');
  const change = plugin === 'MyStock' && Object.hasOwn(changes, name) ? changes[name] : undefined;
  const stock = stockOf(action);
  return change && stock.market && stock.code ? change(list, stock, action) : list;
}

// Each security is a setting of its own: of two terminals, in which the user changes his list, none undoes what the other
// has saved.

const STORED = 'MyStock:stock:';

export interface OwnSettings {
  keys(): readonly string[];
  getItem(key: string): unknown;
  setItem(key: string, value: unknown): void;
  removeItem(key: string): void;
}

export const isOfOwn = (key: string): boolean => key.startsWith(STORED);
const settingOf = ({ market, code }: QuotedStock) => `${STORED}${market}:${code}`;

export function readOwn(settings: OwnSettings): List {
  const stored = settings.keys().filter(isOfOwn);
  return stored
    .map((key) => settings.getItem(key))
    .filter(isRecord)
    .map((row): OwnStock => ({ ...stockOf(row), at: Number(row['at']) || 0, ...alert(row['conds']) }))
    .filter(({ market, code }) => market && code)
    .toSorted((one, other) => one.at - other.at);
}

/** Stores what an action changes. */
export function changeOwn(settings: OwnSettings, action: Fields): void {
  const before = readOwn(settings);
  const after = changed(before, action);
  const [old, kept] = [new Set(before), new Set(after.map(settingOf))];
  for (const one of before) if (!kept.has(settingOf(one))) settings.removeItem(settingOf(one));
  for (const one of after) if (!old.has(one)) settings.setItem(settingOf(one), one);
}
