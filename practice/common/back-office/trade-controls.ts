/*
 * Keeps monitoring indicators in memory, lists them by organisation and changes several in one
 * call. The change method brings all elements into the stored form, then checks them all, and only
 * then writes, so a fault in one leaves the whole list as it was. Checks and writes both find an
 * indicator through the same four-part key.
 */
import { numberOf, recordsIn, type TradeRow, textOf } from '../../../base/core/common/trade/row';

// By what the firm watches the trades of its organisations: one indicator of each kind.

const amounts = ['ratebasevalue', 'monitvalue', 'value', 'begintime', 'endtime', 'limitduration'];
/**
 * Both belong to the key of a row, so they must be turned into letters before find compares them.
 */
const codes = ['instrtype', 'stktype'];

/** Messages carry codes as numbers. */
const letter = (code: unknown) => (typeof code === 'number' && code ? String.fromCharCode(code) : textOf(code));

const seeds: readonly TradeRow[] = [
  { orgid: '1001', controltype: 'A', market: '1,0', ratebasevalue: 50, monitvalue: 0.5, value: 0.8 },
  { orgid: '1001', controltype: 'B', market: '1', ratebasevalue: 0, monitvalue: 3_000_000, value: 0 },
  { orgid: '1001', controltype: 'J', market: '1,0', ratebasevalue: 0, monitvalue: 200, value: 300 },
  { orgid: '1001', controltype: 'K', market: '1,0', ratebasevalue: 0, monitvalue: 15_000, value: 20_000 },
];

export class TradeControls {
  /**
   * The seed row is spread last, so what it states wins over these defaults.
   */
  readonly rows: TradeRow[] = seeds.map((row) => ({
    ...{ instrtype: '0', stktype: '0', enableflag: '1', productid: '', warningtype: '1', userway: '', ordersource: '' },
    ...{ remark: '', begintime: 93000, endtime: 150000, limitduration: 0 },
    ...row,
  }));

  constructor(private readonly organisations: () => readonly TradeRow[]) {}

  of(orgid: string): TradeRow[] {
    return this.rows
      .filter((row) => !orgid || row['orgid'] === orgid)
      .map((row) => ({ ...row, orgname: this.organisation(row['orgid'])?.['orgname'] }));
  }

  /** Answers why nothing was changed, or ''. */
  change(action: string, elements: unknown): string {
    const given = recordsIn(elements);
    if (!given.length) return 'trade_spec_control不能为空';
    // Renames markets to market and settles the types. All six amounts are written, as 0 where
    // numberOf yields 0 or NaN, so an update replaces every one of them. A code of 48 becomes "0".
    const changes = given.map((element) => {
      const { markets: market, ...others } = element;
      const read = Object.fromEntries([
        ...amounts.map((name) => [name, numberOf(others[name]) || 0]),
        ...codes.map((name) => [name, letter(others[name])]),
      ]);
      return { ...others, ...read, market } as TradeRow;
    });
    const fault = changes.map((change) => this.fault(action, change)).find(Boolean);
    if (fault) return fault;
    for (const change of changes) {
      // Looked up anew for each change, because an earlier removal shifts the rows behind it.
      const at = this.find(change);
      if (action === 'A') this.rows.push(change);
      else if (action === 'U') this.rows[at] = { ...this.rows[at], ...change };
      else this.rows.splice(at, 1);
    }
    return '';
  }

  private fault(action: string, change: TradeRow): string {
    const isThere = this.find(change) >= 0;
    if (!['A', 'U', 'D'].includes(action)) return `action有误：${action}`;
    if (action === 'A' && isThere) return '该机构已有此监控指标，请在列表中编辑';
    if (action !== 'A' && !isThere) return '监控指标不存在';
    // A removal needs only the key; the checks below concern values that would be stored.
    if (action === 'D') return '';
    if (!this.organisation(change['orgid'])) return `机构不存在：${textOf(change['orgid'])}`;
    if (!textOf(change['market'])) return 'markets不能为空';
    if (!/^[A-Z]$/.test(textOf(change['controltype']))) return `controltype有误：${textOf(change['controltype'])}`;
    // One of the two may be 0, as in the seed of kind B with 3,000,000 and 0.
    if (!numberOf(change['monitvalue']) && !numberOf(change['value'])) return '预警阀值和禁止阀值不能都为空';
    return '';
  }

  private find(asked: TradeRow): number {
    const isSame = (row: TradeRow) =>
      ['orgid', 'controltype', ...codes].every((name) => textOf(row[name]) === textOf(asked[name]));
    return this.rows.findIndex(isSame);
  }

  private organisation(orgid: unknown): TradeRow | undefined {
    return this.organisations().find((one) => textOf(one['orgid']) === textOf(orgid));
  }
}
