/*
 * Describes the batch change of asset accounts, joins the firm's tables into the options to choose
 * from, and keeps the parameters of the search. assetOptionsOf goes from asset unit over its link
 * to the fund account, so that an option also says which fund, organisation and client it belongs
 * to. AssetQueryStore fills a search left open with all units and clients known at that moment.
 */
import { PB_LBM, splitList, type TradeRow, textOf } from '@ob/trade';
import type { SelectOption } from '../../forms/common/definitions';
import { fieldOf, orNothing } from '../../forms/common/written-field';
import type { Batch } from './batch';

// Accounts of clients: asset units with the fund accounts that their money is on.

const yesNo = { dictitem: '0|否;1|是', ...orNothing('不修改') };

/**
 * The key names the field that identifies a record, and the limit concerns another one, fundacct.
 * Both template fields are yes or no, with a further choice that leaves the account unchanged.
 */
export const assetBatch: Batch = {
  ...{ keyId: 'AssetBatchManager', subject: '资产账户', key: 'projectid', templateTitle: '资产账户模板' },
  logTag: '[资产账户批量管理查询]:',
  queryInterface: PB_LBM.QUERY_ASSET_LIST_INTERFACE,
  modifyInterface: PB_LBM.ASSET_MODIFY_BATCH_FORM_INTERFACE,
  limit: { field: 'fundacct', most: 100, refusal: '资金账号选择总数不能超过一百个' },
  template: [fieldOf('isFreeze', '冻结账户', yesNo), fieldOf('prof_flag', '专业投资者', yesNo)],
};

export const assetColumns = [
  { title: 'orgid', label: '所属机构', width: 160 },
  { title: 'fundid', label: '产品', width: 200 },
  { title: 'projectid', label: '资产单元', width: 180 },
  { title: 'exfundacct', label: '外部资金账号', width: 200 },
  { title: 'custid', label: '客户号', width: 100 },
];
export const assetStates = [
  { title: 'isFreeze', label: '冻结', width: 60 },
  { title: 'prof_flag', label: '专业投资者', width: 90 },
];

type Tables = Readonly<Record<string, readonly TradeRow[] | undefined>>;

/** An option that says besides to what it belongs. */
export interface AssetOption extends SelectOption {
  readonly orgid: string;
  readonly fundid?: string;
  readonly projectid?: string;
  readonly exfundacct?: string;
  readonly custid?: string;
  readonly fundacctname?: string;
}

/**
 * The lists keep their order and may repeat a value; the maps give one label or name for each
 * value.
 */
export interface AssetOptions {
  readonly fundOptions: readonly AssetOption[];
  readonly fundMapFromCache: Readonly<Record<string, string>>;
  readonly assetOptions: readonly AssetOption[];
  readonly assetMapFromCache: Readonly<Record<string, string>>;
  /** Those that accounts are linked to, by their numbers outside. */
  readonly exfundacctOptions: readonly AssetOption[];
  readonly exfundacctMap: Readonly<Record<string, string>>;
  /** One for each client, from his first account. */
  readonly custidOptions: readonly AssetOption[];
  readonly custidMap: Readonly<Record<string, string>>;
}

/**
 * If a value occurs twice, the later label wins.
 */
const optionMap = (options: readonly SelectOption[]) =>
  Object.fromEntries(options.map(({ value, label }) => [value, label]));

/** What the search and the batches let choose from, as the tables of the firm say it. */
export function assetOptionsOf(tables: Tables): AssetOptions {
  // A table that hasn't come counts as empty, so the options shrink instead of the call failing.
  const rowsOf = (name: string) => tables[name] ?? [];
  const funds = new Map(rowsOf('@fund').map((row) => [textOf(row['fundid']), row]));
  // Holds one account for each unit: if a unit has several links, the last row counts.
  const links = new Map(rowsOf('@fundacctlink').map((row) => [textOf(row['projectid']), textOf(row['fundacct'])]));
  const accounts = new Map(rowsOf('@fundacct').map((row) => [textOf(row['fundacct']), row]));
  const units = rowsOf('@asset').map((row) => {
    const [projectid, fundid, name] = ['projectid', 'fundid', 'projectname'].map((field) => textOf(row[field])) as [
      string,
      string,
      string,
    ];
    // Undefined if the unit has no link or the linked account is not in its table. The unit is
    // kept all the same, with empty account fields, and isLinked records the difference.
    const account = accounts.get(links.get(projectid) ?? '');
    const textIn = (field: string) => textOf(account?.[field]);
    return {
      ...{ value: projectid, label: `${projectid} - ${name}`, name, projectid, fundid },
      ...{ orgid: textOf(funds.get(fundid)?.['orgid']), isLinked: account !== undefined },
      ...{ exfundacct: textIn('exfundacct'), custid: textIn('custid'), fundacctname: textIn('fundacctname') },
    };
  });
  // Units without an account are left out, as their option would be just '-'. Two units on one
  // account give two options with the same value, each with its own projectid.
  const exfundacctOptions = units
    .filter(({ isLinked }) => isLinked)
    .map(({ exfundacct, fundacctname, orgid, fundid, projectid }) => ({
      ...{ label: `${exfundacct}-${fundacctname}`, value: exfundacct, orgid, fundid, projectid },
    }));
  const clients = new Map<string, AssetOption>();
  // The first unit of a client decides. If units 11 and 12 both have custid 'C1', the one option
  // for 'C1' carries projectid 11, and 12 is skipped. Units without a client number give none.
  for (const { custid, orgid, fundid, projectid } of units) {
    if (custid && !clients.has(custid)) clients.set(custid, { label: custid, value: custid, orgid, fundid, projectid });
  }
  const custidOptions = [...clients.values()];
  return {
    fundOptions: [...funds].map(([value, row]) => ({
      ...{ value, label: `${value} - ${textOf(row['fundname'])}`, orgid: textOf(row['orgid']) },
    })),
    fundMapFromCache: Object.fromEntries([...funds].map(([fundid, row]) => [fundid, textOf(row['fundname'])])),
    assetOptions: units.map(({ name: _, isLinked: __, ...option }) => option),
    assetMapFromCache: Object.fromEntries(units.map(({ projectid, name }) => [projectid, name])),
    ...{ exfundacctOptions, exfundacctMap: optionMap(exfundacctOptions) },
    ...{ custidOptions, custidMap: optionMap(custidOptions) },
  };
}

export interface AssetQueryParams {
  readonly projectids: readonly string[];
  readonly custids: readonly string[];
  readonly flowtypes: readonly string[];
  readonly usertype: string;
  readonly userinfo: unknown;
  readonly cascaderMode: number;
}

/** What is asked for: what the user has chosen, or all that there is by now, also accounts that were opened since. */
export class AssetQueryStore {
  queryParams: AssetQueryParams;
  data: readonly TradeRow[] = [];

  /**
   * The assets come as a function, not a list, so that each search reads them anew and finds
   * accounts opened after the store was made.
   */
  constructor(
    private readonly assets: () => readonly TradeRow[],
    { flowtypes, usertype }: Pick<AssetQueryParams, 'flowtypes' | 'usertype'>,
  ) {
    this.queryParams = { projectids: [], custids: [], flowtypes, usertype, userinfo: undefined, cascaderMode: 0 };
  }

  /** By what stands in the search form. */
  paramsFor({ projectids, custids, fundacct }: TradeRow): TradeRow {
    // Chosen values and the filled-in full list are both stored, so queryParams doesn't tell which
    // it was. The form is therefore read anew on each search, and the last result is not reused as
    // a choice.
    this.updateQueryParams('projectids', chosenOr(projectids, this.allProjIds));
    this.updateQueryParams('custids', chosenOr(custids, this.allCustids));
    // The fundacct goes along with this one search and is not kept in queryParams.
    return { ...this.queryParams, fundacct };
  }

  get allProjIds(): string[] {
    return this.all('projectid');
  }
  get allCustids(): string[] {
    return this.all('custid');
  }
  private all(field: string): string[] {
    // Several accounts may share a client, so repeats are dropped, and so are empty values: 'C1',
    // '', 'C1' gives just 'C1'.
    return [...new Set(this.assets().map((row) => textOf(row[field])))].filter(Boolean);
  }

  updateQueryParams<K extends keyof AssetQueryParams>(key: K, value: AssetQueryParams[K]): void {
    // Makes a new object instead of changing the old one, so parameters read earlier stay as they
    // were.
    this.queryParams = { ...this.queryParams, [key]: value };
  }

  updateData(data: readonly TradeRow[]): void {
    this.data = data;
  }
}

function chosenOr(chosen: unknown, all: readonly string[]): readonly string[] {
  // An empty list means no restriction, not no result.
  const list = splitList(chosen);
  return list.length ? list : all;
}
