import {
  add,
  Constants,
  div,
  PBDicts as F,
  filterHedgeFunc,
  getInstrKeyID,
  isFtMarket,
  isRecord,
  numberOf,
  OriParamValue,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { InstrIndex } from './instr-index';

const { hedgeStrategyStatus: status } = Constants;

/** One side of a hedge: the records of one instruction. */
export interface HedgeLeg {
  readonly isFtMarket: boolean;
  readonly FN_KID: string;
  readonly FN_INSTRSNO: unknown;
  readonly FN_INSTRSNOMODI: unknown;
  readonly data: Record<string, TradeRow>;
  FN_INSTRQTY?: number;
  FN_MATCHQTY?: number;
  /** The matched part, up to 1. */
  FN_MATCHQTY_INSTRQTY?: number;
}

export interface HedgeNode {
  readonly uuid: string;
  readonly match: Record<string, HedgeLeg>;
  /** How far the firm has been told that it has come: the furthest that any of its instructions says. */
  told: number;
  /** Its terms, as it was sent. */
  readonly hedgeParams: TradeRow;
  algoparam?: unknown;
  startTime?: string;
  isAsking?: boolean;
}

/** Both sides of a hedge are there. */
export function checkFtAndStockIntegrity(match: Readonly<Record<string, Pick<HedgeLeg, 'isFtMarket'>>>): boolean {
  const legs = Object.values(match);
  return legs.length === 2 && legs[0]!.isFtMarket !== legs[1]!.isFtMarket;
}

/** Hedges: instructions in shares and in futures that belong together, by the hedge's id. */
export class HedgeIndex extends InstrIndex {
  readonly filter = filterHedgeFunc;
  readonly UUIDMap: Record<string, HedgeNode> = {};

  /** `findStart` looks in the firm's log for when a hedge was started: "hhmmss", or '' while nobody knows. */
  constructor(private readonly findStart: (node: HedgeNode) => Promise<string>) {
    super();
  }

  get futures(): TradeRow[] {
    return this.childs.filter((instr) => isFtMarket(textOf(instr[F.FN_MARKET])));
  }

  get spot(): TradeRow[] {
    return this.childs.filter((instr) => !isFtMarket(textOf(instr[F.FN_MARKET])));
  }

  override clear(): void {
    super.clear();
    for (const uuid of Object.keys(this.UUIDMap)) delete this.UUIDMap[uuid];
  }

  protected override took(instr: TradeRow): void {
    const [uuid, key] = [textOf(instr[F.FN_HEDGEUUID]), getInstrKeyID(instr)];
    if (!uuid || !key) return;
    const params = paramsOf(instr);
    this.UUIDMap[uuid] ??= {
      ...{ uuid, match: {}, told: status.invalid },
      hedgeParams: { ...structuredClone(params), status: status.invalid },
    };
    const node = this.UUIDMap[uuid];
    node.told = Math.max(node.told, Number(params['status']) || status.invalid);
    const isFutures = isFtMarket(textOf(instr[F.FN_MARKET]));
    const [FN_INSTRSNO, FN_INSTRSNOMODI] = [instr[F.FN_INSTRSNO], instr[F.FN_INSTRSNOMODI]];
    node.match[key] ??= { isFtMarket: isFutures, FN_KID: key, FN_INSTRSNO, FN_INSTRSNOMODI, data: {} };
    node.match[key].data[textOf(instr[F.FN_KID])] = instr;
    noteAccount(node, instr, isFutures);
    if (!isFutures) node.algoparam = instr[F.FN_ALGOPARAM];
    if (!checkFtAndStockIntegrity(node.match)) return;
    for (const leg of Object.values(node.match)) addUp(leg);
    void this.askStart(node);
  }

  private async askStart(node: HedgeNode): Promise<void> {
    if (node.startTime || node.isAsking || node.told < status.start) return;
    node.isAsking = true;
    try {
      const time = await this.findStart(node);
      if (time) node.startTime = time;
    } finally {
      node.isAsking = false;
    }
  }
}

function paramsOf(instr: TradeRow): TradeRow {
  const params = instr[F.FN_HEDGEPARAMS];
  return isRecord(params) ? params : OriParamValue.getVal(params);
}

/** Where each side is watched. */
function noteAccount({ hedgeParams }: HedgeNode, instr: TradeRow, isFutures: boolean): void {
  const { monitor } = hedgeParams;
  if (!isRecord(monitor)) return;
  const scheme = isFutures ? F.FN_EX_HEDGE_FT_MONITOR_SCHEMEID : F.FN_EX_HEDGE_STOCK_MONITOR_SCHEMEID;
  const side = isFutures ? 'futures' : 'stock';
  const known = monitor[side];
  monitor[side] = {
    ...(isRecord(known) && known),
    [scheme]: instr[F.FN_SCHEMEID],
    [F.FN_FUNDID]: instr[F.FN_FUNDID],
    [F.FN_PROJECTID]: instr[F.FN_PROJECTID],
  };
}

function addUp(leg: HedgeLeg): void {
  const rows = Object.values(leg.data);
  const sum = (field: string) => rows.reduce((total, row) => add(total, numberOf(row[field])), 0);
  leg.FN_INSTRQTY = sum(F.FN_INSTRQTY);
  leg.FN_MATCHQTY = sum(F.FN_MATCHQTY);
  leg.FN_MATCHQTY_INSTRQTY = leg.FN_INSTRQTY ? Math.min(1, div(leg.FN_MATCHQTY, leg.FN_INSTRQTY)) : 1;
}
