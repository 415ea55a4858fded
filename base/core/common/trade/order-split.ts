/*
 * Merges the built-in splitting limits with the rows that the back end returns, giving one rule
 * for each kind of security. SplitOrderStore.initFormData queries the rows, builds the rules
 * through ruleOf and keeps them in the store. isOpen reads those kept rules, so it is false for
 * every kind until the query has answered. The form handed out is the very array that the store
 * keeps, so a change made to its rules shows in isOpen.
 */
import { PB_LBM } from '../vocabulary/function-ids';
import { type TradeRow, textOf } from './row';

// How large orders are split, for each kind of security: into equal parts, or into random ones between two limits. The
// back end keeps what a user set; what isn't set stands here.

export const SplitMode = { fixed: '1', random: '2' } as const;

/**
 * Rows, error maps and isOpen all go by subfuncname, so each must be unique and spelled as the
 * back end spells it.
 */
const defaults = [
  {
    title: '股票主板',
    subfuncname: 'StockZB',
    baseqty: '1000000',
    fixqty: '1000000',
    minqty: '200',
    maxqty: '1000000',
  },
  {
    title: '股票科创板',
    subfuncname: 'StockKCB',
    baseqty: '100000',
    fixqty: '100000',
    minqty: '200',
    maxqty: '100000',
  },
  {
    title: '股票创业板',
    subfuncname: 'StockCYB',
    baseqty: '300000',
    fixqty: '300000',
    minqty: '200',
    maxqty: '300000',
  },
  { title: '基金', subfuncname: 'Fund', baseqty: '1000000', fixqty: '1000000', minqty: '200', maxqty: '1000000' },
  { title: '债券', subfuncname: 'Bond', baseqty: '1000000', fixqty: '1000000', minqty: '200', maxqty: '1000000' },
  { title: '质押回购', subfuncname: 'Repo', baseqty: '1000000', fixqty: '1000000', minqty: '200', maxqty: '1000000' },
  {
    title: '债券出入质',
    subfuncname: 'BondImpawn',
    baseqty: '100000',
    fixqty: '100000',
    minqty: '200',
    maxqty: '100000',
  },
];

export interface SplitRule {
  title: string;
  subfuncname: string;
  sno: unknown;
  isopen: boolean;
  splitmode: string;
  baseqty: string;
  fixqty: string;
  minqty: string;
  maxqty: string;
  /**
   * The built-in limits, which stay as they are whatever the stored rows say.
   */
  default: { fixqty: string; minqty: string; maxqty: string };
}

export interface SplitErrors {
  baseqty: string;
  splitmode: string;
  fixqty: string;
  minqty: string;
  maxqty: string;
}

export interface SplitForm {
  form: SplitRule[];
  errorMap: Record<string, SplitErrors>;
  errorMapOrigin: Record<string, SplitErrors>;
}

/** Asks the back end and gives its rows. */
export type QueryRows = (funcid: number, params: TradeRow) => Promise<TradeRow[]>;

export class SplitOrderStore {
  private rules: SplitRule[] = [];

  constructor(private readonly query: QueryRows) {}

  async initFormData(): Promise<SplitForm> {
    const params = { groupname: 'VeltaTrade', funcname: 'OrderSplit' };
    const rows = await this.query(PB_LBM.ORDER_SPLIT_PARAMS_QUERY, params);
    // Runs only once the query has resolved; if it rejects, the earlier rules stay in place.
    this.rules = defaults.map((entry) => ruleOf(entry, rows));
    // Two separate maps, so that filling in one leaves the other blank.
    return { form: this.rules, errorMap: noErrors(), errorMapOrigin: noErrors() };
  }

  /** Orders of this kind are split. */
  isOpen(subfuncname: string): boolean {
    return !!this.rules.find((rule) => rule.subfuncname === subfuncname)?.isopen;
  }
}

function ruleOf(entry: (typeof defaults)[number], rows: readonly TradeRow[]): SplitRule {
  const own = rows.filter((row) => row['subfuncname'] === entry.subfuncname);
  // A stored "1000000.0000" becomes "1000000". Where a paramname comes twice, the later row wins.
  const params = new Map(own.map((row) => [row['paramname'], textOf(row['paramvalue']).replace('.0000', '')]));
  const { baseqty, fixqty, minqty, maxqty } = entry;
  // An empty text falls back to the default just as a missing row does, while "0" is kept.
  return {
    title: entry.title,
    subfuncname: entry.subfuncname,
    sno: own[0]?.['sno'],
    isopen: params.get('isopen') === '1',
    splitmode: params.get('splitmode') || SplitMode.fixed,
    baseqty: params.get('baseqty') || baseqty,
    fixqty: params.get('fixqty') || fixqty,
    minqty: params.get('minqty') || minqty,
    maxqty: params.get('maxqty') || maxqty,
    default: { fixqty, minqty, maxqty },
  };
}

function noErrors(): Record<string, SplitErrors> {
  // A new object for each kind, or an error set on one would show on all.
  const none = () => ({ baseqty: '', splitmode: '', fixqty: '', minqty: '', maxqty: '' });
  return Object.fromEntries(defaults.map(({ subfuncname }) => [subfuncname, none()]));
}
