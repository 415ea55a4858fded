/*
 * Keeps instructions of one kind in a map by FN_KID and lets subclasses build further lookups
 * beside it. What the filter refuses is dropped; the rest is stored first and then handed to the
 * optional hook `took`, through which FileIndex lists the same row by project and number and by
 * file name. A subclass with maps of its own has to empty them in `clear` as well.
 */
import {
  PBDicts as F,
  filterFileFunc,
  filterFtFunc,
  isRecord,
  OriParamValue,
  safeJSONParse,
  type TradeRow,
  textOf,
} from '@ob/trade';

/** Instructions of one kind, by their keys. */
export abstract class InstrIndex {
  readonly rows = new Map<string, TradeRow>();
  abstract readonly filter: (instr: TradeRow) => boolean;

  get childs(): TradeRow[] {
    return [...this.rows.values()];
  }

  get leafcount(): number {
    return this.rows.size;
  }

  take(instr: TradeRow): void {
    if (!this.filter(instr)) return;
    // A later row with the same key replaces the earlier one and keeps its place in the order.
    this.rows.set(textOf(instr[F.FN_KID]), instr);
    this.took?.(instr);
  }

  clear(): void {
    this.rows.clear();
  }

  protected took?(instr: TradeRow): void;
}

export class FuturesIndex extends InstrIndex {
  readonly filter = filterFtFunc;
}

type ByKid = Record<string, TradeRow>;

/** Instructions that came from files: found by the numbers that their file gave them, and by the file's name. */
export class FileIndex extends InstrIndex {
  readonly filter = filterFileFunc;
  readonly proIdMap: Record<string, Record<'local_report_no' | 'local_group_no', Record<string, ByKid>>> = {};
  readonly fileIdMap: Record<string, ByKid> = {};

  override clear(): void {
    super.clear();
    // Emptied in place, so whoever holds one of the two maps sees it empty, too.
    for (const map of [this.proIdMap, this.fileIdMap]) for (const key of Object.keys(map)) delete map[key];
  }

  protected override took(instr: TradeRow): void {
    const kid = textOf(instr[F.FN_KID]);
    const project = textOf(instr[F.FN_PROJECTID]);
    this.proIdMap[project] ??= { local_report_no: {}, local_group_no: {} };
    for (const name of ['local_report_no', 'local_group_no'] as const) {
      const number = textOf(instr[name]);
      // Both an empty number and 0 mean that the file gave none.
      if (!number || number === '0') continue;
      const known = this.proIdMap[project][name];
      // Several instructions may share a number: after kids 7 and 8 the entry holds both. It is a
      // new object each time, unlike the entry by file name below, which is changed in place.
      known[number] = { ...known[number], [kid]: instr };
    }
    const file = fileOf(instr).name;
    if (!file) return;
    this.fileIdMap[file] ??= {};
    this.fileIdMap[file][kid] = instr;
  }
}

/** The file that an instruction came from. The same name may come again: `startTime` tells its readings apart. */
export function fileOf(instr: TradeRow): { readonly name: string; readonly startTime: string } & TradeRow {
  const told = instr[F.FN_INSTR_FILENAME];
  // Only a text that starts with a brace is parsed. Any other text is no record, so the file is
  // then looked up in the instruction's original parameters.
  const parsed = typeof told === 'string' && told.startsWith('{') ? safeJSONParse(told) : told;
  const file = isRecord(parsed)
    ? parsed
    : OriParamValue.getVal(instr[F.FN_ORI_PARAM_VALUE_INSTR], 'FileTrade')[F.FN_INSTR_FILENAME];
  const known = isRecord(file) ? file : {};
  // The spread comes first, so that the two texts win over the raw values; both are '' when no
  // file is found.
  return { ...known, name: textOf(known['name']), startTime: textOf(known['startTime']) };
}
