/*
 * Narrows product rows to those a search asks for, and arranges products and their asset units as
 * a tree. The search is a row of text fields, which productsFound applies to the funds it is
 * given. productLevels groups funds by kind and assets by product, then nests the groups below a
 * single root. Ids are compared as text on both sides, so a product numbered 501 finds assets that
 * name '501'.
 */
import { type TradeRow, textOf } from '@ob/trade';
import type { LbminField } from '../../forms/common/definitions';
import type { TreeEntry } from '../../forms/common/tree-entries';

// The search over the product tree, and the tree: kinds of products, products, asset units.

const all = '*';

const fields: readonly LbminField[] = [
  {
    ...{ paramname: 'operation_tags', caption: '运营标识', ctrltype: '5', dictitem: '70032', paramtype: 'S' },
    // The '!' stands for products without a single tag; productsFound treats it apart from real
    // tags.
    getSelectOptions: (options) => [{ value: '!', label: '空' }, ...options],
  },
  {
    ...{ paramname: 'fundstatus', caption: '状态', ctrltype: '3', dictitem: '20006', paramtype: 'S' },
    // Chosen as '*', a field puts no condition on the products, just as when it is blank.
    getSelectOptions: (options) => [{ value: all, label: '* - 全部' }, ...options],
  },
  {
    ...{ paramname: 'orgid', caption: '机构', ctrltype: '3', dictitem: '@org', paramtype: 'S' },
    getSelectOptions: (options) => [{ value: all, label: '* - 全部' }, ...options],
  },
  { paramname: 'fundid', caption: '产品', ctrltype: 'p', dictitem: '@fund', paramtype: 'S' },
];
/** One below the other. */
export const searchFields = fields.map((field, beginrow) => ({ ...field, beginrow, begincol: 0 }));

/** What the search begins with: products that live, of the user's own organisation. */
export const firstSearch = (orgid: unknown): TradeRow => ({
  ...{ fundstatus: '1', orgid: textOf(orgid) || all, fundid: '', operation_tags: '' },
});

/**
 * Takes a list or text with commas and drops blank pieces, so '' gives no codes at all instead of
 * one empty code.
 */
const codesOf = (value: unknown) =>
  (Array.isArray(value) ? value.map(textOf) : textOf(value).split(',')).map((code) => code.trim()).filter(Boolean);

export function productsFound(funds: readonly TradeRow[], search: TradeRow): TradeRow[] {
  const wanted = codesOf(search['operation_tags']);
  const isAsked = (name: string) => ![all, ''].includes(textOf(search[name]));
  return funds.filter((fund) => {
    const tags = codesOf(fund['operation_tags']);
    // One wanted tag is enough: '8,!' finds a product tagged '1,8' and also one without tags. The
    // other fields must all hold together.
    const isTagged = wanted.some((tag) => (tag === '!' ? !tags.length : tags.includes(tag)));
    return (
      (!wanted.length || isTagged) &&
      (!isAsked('fundstatus') || textOf(fund['status']) === textOf(search['fundstatus'])) &&
      (!isAsked('orgid') || textOf(fund['orgid']) === textOf(search['orgid'])) &&
      (!isAsked('fundid') || textOf(fund['fundid']) === textOf(search['fundid']))
    );
  });
}

export interface ProductTreeSource {
  readonly funds: readonly TradeRow[];
  readonly assets: readonly TradeRow[];
  nameOfType(fundtype: unknown): string;
}

/** The keys say what each is about, as those of the trees beside relations do. */
export function productLevels({ funds, assets, nameOfType }: ProductTreeSource): TreeEntry[] {
  const types = groupsBy(funds, 'fundtype');
  const units = groupsBy(assets, 'fundid');
  // Kinds stand in the order in which the funds first name them. A product without assets gets an
  // empty list, and an asset whose product isn't among the funds doesn't show.
  const children = [...types].map(([type, products]) => ({
    ...{ key: `kind-${type}`, title: nameOfType(type) || '未分类' },
    children: products.map(({ fundid, fundname }) => ({
      ...{ key: `fund-${textOf(fundid)}`, title: `(${textOf(fundid)}) ${textOf(fundname).trim()}`, beginsFolded: true },
      children: (units.get(textOf(fundid)) ?? []).map(({ projectid, projectname }) => ({
        ...{ key: `asset-${textOf(projectid)}`, title: `(${textOf(projectid)}) ${textOf(projectname).trim()}` },
      })),
    })),
  }));
  // The root's key is blank, which isBelow reads as a branch that holds every row.
  return [{ key: '', title: '全部产品', children }];
}

function groupsBy(rows: readonly TradeRow[], field: string): Map<string, TradeRow[]> {
  const groups = new Map<string, TradeRow[]>();
  for (const row of rows) {
    const key = textOf(row[field]);
    const group = groups.get(key);
    if (group) group.push(row);
    else groups.set(key, [row]);
  }
  return groups;
}
