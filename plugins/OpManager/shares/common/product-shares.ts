/*
 * Describes the list of product shares, its filters and the form that edits one product. Rows come
 * from one query and are narrowed by the filters of the catalog; a row that may be edited can be
 * opened from the list, and its form sends both amounts back with the ids of the row it was made
 * from. The list and the catalog share the filter names organisation and product, so these have to
 * agree.
 */
import {
  columnTable,
  FilterCatalog,
  formatQty,
  type ListDescription,
  numberOf,
  oneFilter,
  PB_LBM,
  pagedSource,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type Choice, organisationChoices, type RecordRowHost } from '../../common/record-rows';
import { RecordEdit, type ScreenHost, wholeAnswer } from '../../common/screen-store';

// What products consist of that no counter tells: their shares, and what they own elsewhere.

export interface SharesHost extends ScreenHost, RecordRowHost {
  products(): readonly (Choice & { readonly orgid: string })[];
}

const OPERATION = 'operaAction';
/** So many organisations are known apart by their products. */
const FEW = 2;
const columns = columnTable([
  { title: 'orgname', label: '所属机构', width: 220 },
  { title: 'fundid', label: '产品编号', sortable: true, width: 100 },
  { title: 'fundname', label: '产品名称', width: 240 },
  { title: 'fundshare', label: '总份额', dataType: 'string', sortable: true, width: 180 },
  { title: 'extfundvalue', label: '系统外净资产', dataType: 'string', sortable: true, width: 180 },
  { title: OPERATION, label: '操作', width: 90, isDrawn: true },
]);

/**
 * Either sign is enough: some text in right09, or operflag as a boolean or as the text 'true'.
 */
export const mayEdit = (row: TradeRow): boolean =>
  Boolean(textOf(row['right09'])) || row['operflag'] === true || textOf(row['operflag']) === 'true';

/**
 * Whatever numberOf makes 0 or no number of is drawn as '-', not as a formatted zero.
 */
const amount = (field: string) => (row: TradeRow) => (numberOf(row[field]) ? formatQty(row[field]) : '-');

interface SharesActions {
  edit(row: TradeRow): void;
  operation(row: TradeRow): object;
}

export function sharesList(host: SharesHost, { edit, operation }: SharesActions): ListDescription<SharesFilter> {
  const question = () => wholeAnswer(host, PB_LBM.PRODUCT_ASSETINFO_QUERY, { orgid: '', fundid: '' }, 'fundid');
  return {
    ...{ name: 'ProduceManagement_Grid', source: pagedSource({ question, clock: host.clock }), columns },
    values: {
      ...{ fundshare: amount('fundshare'), extfundvalue: amount('extfundvalue') },
      // The value of this column is the whole row, because its drawing gets just the view and has
      // to hand the row on to operation.
      [OPERATION]: (row) => row,
    },
    drawings: { [OPERATION]: (view) => operation(view[OPERATION] as TradeRow) },
    open: (row) => mayEdit(row) && edit(row),
    cellClass: (field) => (field === 'fundshare' || field === 'extfundvalue' ? 'white data' : 'white text-left'),
    filters: host.organisations().length > FEW ? ['organisation', 'product'] : ['product'],
    sort: { sortKey: 'fundid', asc: false },
    empty: '没有找到匹配的结果',
  };
}

/**
 * orgid comes as a function, so that the products offered follow the organisation chosen at the
 * time they are listed.
 */
const sharesFilters = (host: SharesHost, orgid: () => string) => ({
  organisation: oneFilter({
    ...{ index: 'sharesOrganisation', value: 'sharesOrgid', name: '所属机构', isShown: true },
    options: () => [{ label: '全部机构' }, ...organisationChoices(host)],
    // Both sides are made texts first, so an id that came as a number still matches the chosen
    // text.
    passes: (row, orgid) => textOf(row['orgid']) === textOf(orgid),
  }),
  product: oneFilter({
    ...{ index: 'sharesFundid', value: '', name: '产品', isShown: true, keepsValue: true },
    // While no organisation is chosen, the products of all of them are offered.
    options: () => [{ label: '全部产品' }, ...host.products().filter((one) => !orgid() || one.orgid === orgid())],
    passes: (row, fundid) => textOf(row['fundid']) === textOf(fundid),
  }),
});
export type SharesFilter = keyof ReturnType<typeof sharesFilters>;
export function sharesCatalog(host: SharesHost): FilterCatalog<SharesFilter> {
  // Names catalog before it has a value, which works as long as nobody calls it while the
  // constructor runs: that would throw. The key has to stay the same as the value of the
  // organisation filter.
  const orgid = () => textOf(catalog.search['sharesOrgid']);
  const catalog: FilterCatalog<SharesFilter> = new FilterCatalog<SharesFilter>(sharesFilters(host, orgid));
  return catalog;
}

interface SharesForm {
  orgname: string;
  fundname: string;
  fundshare: string;
  extfundvalue: string;
}

/**
 * Turns a stored amount into the form's text and back into a number. One that is missing or
 * unreadable begins as '0', which the validator of fundshare refuses but extfundvalue takes.
 */
const stored = { read: (value: unknown) => textOf(numberOf(value) || 0), write: numberOf };

export const sharesEdit = (host: SharesHost, raw: TradeRow): RecordEdit<SharesForm> =>
  new RecordEdit<SharesForm>({
    raw,
    fields: [
      { name: 'orgname', label: '所属机构', disabled: true },
      { name: 'fundname', label: '产品', disabled: true },
      {
        ...{ name: 'fundshare', label: '总份额', kind: 'number', required: '请输入产品总份额' },
        validators: [(value: string) => numberOf(value) === 0 && '请输入产品总份额'],
        props: { decimals: 4, unit: '份' },
      },
      {
        ...{ name: 'extfundvalue', label: '系统外净资产', kind: 'number', required: '请输入系统外资产' },
        props: { decimals: 4, minus: true, unit: '元' },
      },
    ],
    record: { orgname: {}, fundname: {}, fundshare: stored, extfundvalue: stored },
    // The ids are taken from the raw row, since the form holds just the names of the organisation
    // and the product.
    save({ fundshare, extfundvalue }) {
      const { orgid, fundid } = raw;
      return host.ask(PB_LBM.PRODUCT_ASSETINFO_SET, { orgid, fundid, fundshare, extfundvalue }, false);
    },
  });
