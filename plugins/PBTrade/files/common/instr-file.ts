import { isFtMarket, PriceMode, type TradeRow, textOf } from '@ob/trade';
import type { InstrData, InstrRow, RowNo } from './file-orders';
import { checkInstrRow, toInstrRowArray } from './instr-rows';
import type { RowContext } from './row-context';

/** A row that isn't sent, and why. */
export interface RowFault {
  readonly line: number;
  readonly row: TradeRow;
  /** Its name for the result file. One whose number another row has already used gets a name of its own. */
  readonly no: RowNo;
  readonly message: string;
}

/** For a row whose number another one may have. No file can write this as a number. */
export const nameByLine = (number: string, line: number): RowNo => `${number}\n${line}`;

interface Group {
  readonly group_no: string;
  readonly projectid: string;
  readonly rows: (InstrRow & { readonly row: TradeRow })[];
  readonly mode: string;
  /** The price type that its market orders have on each market, and that of all others. */
  readonly types: Map<string, string>;
  isBroken?: true;
}

/**
 * The rows of one instruction file, as they come. Rows with one group number are one instruction for each account: where
 * they differ in how they are priced, none of them goes out.
 */
export class InstrFile {
  private readonly instr: InstrRow[] = [];
  private readonly ft: InstrRow[] = [];
  private readonly groups = new Map<string, Group>();
  private readonly linesByNo = new Map<RowNo, number>();
  effective = 0;
  invalid = 0;

  constructor(private readonly context: RowContext) {}

  get data(): InstrData {
    const combine = new Map<string, InstrData['combine'][string]>();
    for (const { group_no, projectid, rows, isBroken } of this.groups.values()) {
      if (isBroken) continue;
      const group = combine.get(group_no) ?? {
        name: textOf(rows[0]?.row['local_group_name']),
        projectids: {},
        dataLines: {},
      };
      group.projectids[projectid] = rows.map(({ data }) => data);
      group.dataLines[projectid] = rows.map(({ dataLine }) => dataLine);
      combine.set(group_no, group);
    }
    return { instr: this.instr, ft: this.ft, combine: Object.fromEntries(combine) };
  }

  /** What is wrong since this row: with itself, and with earlier ones of its group. */
  take(row: TradeRow, line: number): readonly RowFault[] {
    const number = textOf(row['local_report_no']);
    const first = this.linesByNo.get(number);
    if (number && !first) this.linesByNo.set(number, line);
    const repeated = first && `第${line}行：本地报单编号“${number}”与第${first}行重复`;
    const message = checkInstrRow(row, line, this.context) || repeated;
    const faults = message
      ? [{ line, row, no: number && !first ? number : nameByLine(number, line), message }]
      : this.add(row, line);
    this.invalid += faults.length;
    return faults;
  }

  private add(row: TradeRow, dataLine: number): readonly RowFault[] {
    const data = toInstrRowArray(row, this.context);
    const market = textOf(row['market']);
    const [group_no, projectid] = [textOf(row['local_group_no']), textOf(row['projectid'])];
    this.effective++;
    if (!group_no) {
      this[isFtMarket(market) ? 'ft' : 'instr'].push({ data, dataLine });
      return [];
    }
    const [, , mode, type] = data.map(textOf) as [string, string, string, string];
    const key = JSON.stringify([projectid, group_no]);
    const group: Group = this.groups.get(key) ?? { group_no, projectid, rows: [], mode, types: new Map() };
    this.groups.set(key, group);
    group.rows.push({ data, dataLine, row });
    const unlike = group.isBroken ? '价格模式或价格类型' : unlikeIn(group, mode, market, type);
    if (!unlike) return [];
    const faulty = group.isBroken ? group.rows.slice(-1) : group.rows;
    group.isBroken = true;
    this.effective -= faulty.length;
    return faulty.map((one) => ({
      ...{ line: one.dataLine, row: one.row, no: textOf(one.row['local_report_no']) },
      message: `第${one.dataLine}行：本地报单组“${group_no}”的${unlike}不一致，整组不下达`,
    }));
  }
}

/** In what a row differs from those before it, or ''. Exchanges name their market orders differently. */
function unlikeIn(group: Group, mode: string, market: string, type: string): string {
  if (mode !== group.mode) return '价格模式';
  const key = mode === PriceMode.MARKET_PRICE ? market : '';
  const known = group.types.get(key);
  if (known === undefined) group.types.set(key, type);
  return known === undefined || known === type ? '' : '价格类型';
}
