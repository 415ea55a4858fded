import { type TradeRow, textOf } from '@ob/trade';
import type { TreeEntry } from '../../forms/common/tree-entries';

// Which accounts products use: as trees, and as groups of rows.

export interface RelationCaches {
  readonly funds: readonly TradeRow[];
  readonly assets: readonly TradeRow[];
  readonly fundAccounts: readonly TradeRow[];
  readonly brokers: readonly TradeRow[];
  /** Kinds of accounts. */
  readonly accountTypes: readonly { readonly subitem: string; readonly subitemname: string }[];
}

const titled = (id: unknown, name: unknown) => `(${textOf(id)}) ${textOf(name).trim()}`;
const isSame = (one: unknown, other: unknown) => Number(one) === Number(other);

/** Products with their asset units, and below those products that belong to them. */
export function productTree({ funds, assets }: RelationCaches): TreeEntry {
  const known = new Set<number>();
  const entryOf = (fund: TradeRow): TreeEntry => {
    const { fundid } = fund;
    known.add(Number(fundid));
    const units = assets.filter((asset) => isSame(asset['fundid'], fundid));
    // a product that names itself, or one above it, as its own would never end
    const below = funds.filter((one) => isSame(one['pervfundid'] || 0, fundid) && !known.has(Number(one['fundid'])));
    return {
      ...{ key: `fund-${textOf(fundid)}`, title: titled(fundid, fund['fundname']), beginsFolded: true },
      children: [
        ...units.map((asset) => ({
          ...{ key: `asset-${textOf(asset['projectid'])}`, title: titled(asset['projectid'], asset['projectname']) },
        })),
        ...below.map(entryOf),
      ],
    };
  };
  const tops = funds.filter(({ pervfundid }) => !Number(pervfundid));
  return { key: '', title: '全部产品', children: tops.map(entryOf) };
}

/** Brokers, the kinds of accounts there are, and below them those of the broker. */
export function fundAccountTree({ brokers, accountTypes, fundAccounts }: RelationCaches): TreeEntry {
  const accountsOf = (brokerid: unknown, type: string): TreeEntry[] =>
    fundAccounts
      .filter((one) => isSame(one['brokerid'], brokerid) && textOf(one['fundaccttype']) === type)
      .map(({ fundacct, fundacctname }) => ({
        ...{ key: `account-${textOf(fundacct)}`, title: titled(fundacct, fundacctname) },
      }));
  return {
    ...{ key: '', title: '全部资金账号' },
    children: brokers.map(({ brokerid, brokername }) => ({
      ...{ key: `broker-${textOf(brokerid)}`, title: textOf(brokername), beginsFolded: true },
      children: accountTypes.map(({ subitem, subitemname }) => ({
        ...{ key: `type-${textOf(brokerid)}#${subitem}`, title: subitemname, beginsFolded: true },
        children: accountsOf(brokerid, subitem),
      })),
    })),
  };
}

/** The rows that a branch of either tree is about. */
export function isBelow(row: TradeRow, key: string): boolean {
  const [kind = '', id = ''] = key.split(/-(.*)/s);
  if (kind === 'fund') return textOf(row['fundid']) === id;
  if (kind === 'asset') return textOf(row['projectid']) === id;
  if (kind === 'account') return textOf(row['fundacct']) === id;
  if (kind === 'broker') return textOf(row['brokerid']) === id;
  if (kind === 'type') return `${textOf(row['brokerid'])}#${textOf(row['fundaccttype'])}` === id;
  return true;
}

const compare = (one: TradeRow, other: TradeRow, name: string) => Number(one[name] || 0) - Number(other[name] || 0);

/** Names of columns may come with blanks around them. */
export const trimmed = (row: TradeRow): TradeRow =>
  Object.fromEntries(Object.entries(row).map(([name, value]) => [name.trim(), value]));

/** What uses what, each in a group, with the record that the group is about as `head`. */
export function relationRows(answer: readonly TradeRow[]): TradeRow[] {
  const nodes = answer
    .map(trimmed)
    .toSorted((one, other) => compare(one, other, 'fundid') || compare(one, other, 'projectid'));
  const byId = new Map(nodes.map((node) => [textOf(node['nodeid']), node]));
  const heads = new Map<string, TradeRow>();
  return nodes
    .filter(({ parenid }) => parenid !== '#')
    .map((node) => {
      const [group = ''] = textOf(node['nodeid']).split('#');
      const head = heads.get(group) ?? byId.get(textOf(node['parenid'])) ?? {};
      heads.set(group, head);
      return { ...node, kid: textOf(node['nodeid']), group, head };
    });
}
