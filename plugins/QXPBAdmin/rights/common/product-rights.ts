import { splitList, type TradeRow, textOf } from '@ob/trade';

// A user's rights on products, their asset units and combinations. What is allowed below is allowed above it, too, and what is
// taken away above is taken away below.

export interface ProductRight {
  readonly key: string;
  readonly userid: string;
  /** "0" product, "1" asset unit, "2" combination. */
  readonly layer: string;
  readonly fundid: string;
  readonly projectid: string;
  readonly combid: string;
  readonly pervfundid: string;
  readonly fundname: string;
  readonly qryflag: string;
  readonly operflag: string;
  /** Codes with commas; "@" for all. */
  readonly traderight: string;
  readonly pt_investkind: string;
  readonly confirmflag: string;
  readonly pt_stktypes: string;
  readonly pt_businclasss: string;
  readonly hasSetOriginalRight: boolean;
}

const idOf = ({ fundid, projectid, combid }: TradeRow | ProductRight): string =>
  [fundid, projectid, combid].map(textOf).join('-');

const kept = ['traderight', 'pt_investkind', 'confirmflag', 'pt_stktypes', 'pt_businclasss'] as const;
type Kept = Record<(typeof kept)[number], string>;

export interface RightNames {
  /** Of a product, an asset unit or a combination, by its layer. */
  nameOf(layer: string, id: string): string;
}

/** One line for each row, in the order of the tree; keys say where they stand: "0-2-1". */
export function productRightsOf(
  rows: readonly TradeRow[],
  existing: readonly TradeRow[],
  userid: string,
  { nameOf }: RightNames,
): ProductRight[] {
  const byId = new Map(existing.map((row) => [idOf(row), row]));
  const order = ['fundid', 'layer', 'projectid', 'combid'];
  const sorted = rows.toSorted((one, other) => {
    const field = order.find((name) => Number(one[name]) !== Number(other[name]));
    return field ? Number(one[field]) - Number(other[field]) : 0;
  });
  const lineOf = (row: TradeRow, key: string): ProductRight => {
    const right = byId.get(idOf(row));
    const [layer, fundid, projectid, combid] = ['layer', 'fundid', 'projectid', 'combid'].map((name) =>
      textOf(row[name]),
    ) as [string, string, string, string];
    return {
      ...{ key, userid, layer, fundid, projectid, combid, pervfundid: textOf(row['pervfundid']) },
      fundname: nameOf(layer, [fundid, projectid, combid][Number(layer)] ?? ''),
      ...{ qryflag: textOf(right?.['queryright']) || '0', operflag: textOf(right?.['operright']) || '0' },
      ...(Object.fromEntries(kept.map((name) => [name, textOf(right?.[name])])) as Kept),
      hasSetOriginalRight: right !== undefined,
    };
  };
  const lines: ProductRight[] = [];
  let products = 0;
  for (let at = 0; at < sorted.length; ) {
    const [top, ...others] = sorted.slice(at).filter((row, _, all) => row['fundid'] === all[0]!['fundid']);
    at += others.length + 1;
    const key = String(products++);
    lines.push(lineOf(top!, key));
    const units = others.filter(({ layer }) => textOf(layer) === '1');
    for (const [place, unit] of units.entries()) {
      lines.push(lineOf(unit, `${key}-${place}`));
      const below = others.filter((row) => textOf(row['layer']) !== '1' && row['projectid'] === unit['projectid']);
      lines.push(...below.map((row, index) => lineOf(row, `${key}-${place}-${index}`)));
    }
  }
  return lines;
}

const isBelow = (line: ProductRight, key: string) => line.key.startsWith(`${key}-`);
const isAbove = (line: ProductRight, key: string) => key.startsWith(`${line.key}-`);

/** Turns a right on or off. A product takes what is below along when it is given only where `withChildren` says so. */
export function setFlag(
  lines: readonly ProductRight[],
  key: string,
  flag: 'qryflag' | 'operflag',
  value: '0' | '1',
  withChildren = false,
): ProductRight[] {
  const isProduct = !key.includes('-');
  return lines.map((line) => {
    const isOwn = line.key === key || (isBelow(line, key) && (value === '0' || !isProduct || withChildren));
    const isNeeded = value === '1' && isAbove(line, key);
    if (!isOwn && !isNeeded) return line;
    const next = { ...line, [flag]: value };
    // who acts on something sees it
    if (flag === 'operflag' && value === '1') next.qryflag = '1';
    if (flag === 'qryflag' && value === '0') next.operflag = '0';
    return next;
  });
}

const joined = (one: string, other: string) =>
  one === '@' || other === '@' ? '@' : [...new Set([...splitList(one), ...splitList(other)])].sort().join();

/** What may be dealt in. It holds below as well, and whatever is allowed here is allowed above. */
export function setChoice(
  lines: readonly ProductRight[],
  key: string,
  name: 'traderight' | 'pt_investkind',
  value: string,
): ProductRight[] {
  return lines.map((line) => {
    if (line.key === key || (isBelow(line, key) && line.operflag === '1')) return { ...line, [name]: value };
    return isAbove(line, key) ? { ...line, [name]: joined(line[name], value) } : line;
  });
}

/** Every option is "@", also for those that are still to come. What was allowed `before` and isn't offered here stays. */
export function choiceText(chosen: readonly string[], options: readonly { value: string }[], before = ''): string {
  if (options.length > 0 && chosen.length === options.length) return '@';
  const others = splitList(before).filter((code) => code !== '@' && !options.some(({ value }) => value === code));
  return [...chosen, ...others].join();
}

export const RIGHT_KEYS = [
  ...['userid', 'layer', 'fundid', 'projectid', 'combid', 'qryflag', 'operflag', 'confirmflag', 'pt_stktypes'],
  ...['pt_businclasss', 'traderight', 'pt_investkind', 'action'],
] as const;

const isSameRight = (one: ProductRight, other: ProductRight): boolean =>
  (['qryflag', 'operflag', 'traderight', 'pt_investkind', 'hasSetOriginalRight'] as const).every(
    (name) => one[name] === other[name],
  );

/** Of the same lines. */
export const isSameRights = (lines: readonly ProductRight[], others: readonly ProductRight[]): boolean =>
  lines.length === others.length && lines.every((line, at) => isSameRight(line, others[at]!));

/** What the firm is told: lines that changed, and whether that adds a right, changes one or takes it away. */
export function fundRightData(lines: readonly ProductRight[], loaded: readonly ProductRight[]) {
  const before = new Map(loaded.map((line) => [line.key, line]));
  const rows = lines.flatMap((line) => {
    const old = before.get(line.key);
    if (old && isSameRight(old, line)) return [];
    const hasRight = line.qryflag === '1' || line.operflag === '1';
    if (!hasRight && !line.hasSetOriginalRight) return [];
    const action = hasRight ? (line.hasSetOriginalRight ? 'U' : 'A') : 'D';
    const said: TradeRow = { ...line, action };
    return [RIGHT_KEYS.map((name) => said[name])];
  });
  return { keys: [...RIGHT_KEYS], rows };
}

/** A line that may be acted on, with nothing that may be done. */
export const emptyRight = (lines: readonly ProductRight[], loaded: readonly ProductRight[]): ProductRight | undefined =>
  lines.find((line, at) => line !== loaded[at] && line.operflag === '1' && !line.traderight);
