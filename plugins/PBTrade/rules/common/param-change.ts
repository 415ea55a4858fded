import {
  instr_sub_type_const,
  isRecord,
  newMessageId,
  numberOf,
  OriParamValue,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { autoAddOrderCache } from '../../data/common/public-cache';

// Changes how an instruction is carried out: by an algorithm, as one side of a hedge, or with an automatic chase.

export interface ChangedValue {
  readonly name: string;
  /** Of one security of the instruction. */
  value(row: TradeRow): unknown;
}

export interface ParamChange {
  /** Of the instruction as a whole. */
  header: TradeRow;
  keysVal: ChangedValue[];
}

/** How an instruction is chased. */
export interface ChaseParams {
  readonly interval?: unknown;
  readonly num?: unknown;
  readonly priceMode?: unknown;
  readonly priceType?: unknown;
  readonly priceTypeSZ?: unknown;
  readonly priceTypeSH?: unknown;
  readonly priceTypeNT?: unknown;
}

export interface ChangedInstr extends TradeRow {
  readonly $autoAddOrder?: ChaseParams;
}

const algorithmFields = ['pricemode', 'realpricetype', 'price', 'strategy_id', 'paramvalue'];

/** What is said later counts: a chase takes the place of an algorithm. */
export function changeData(instr: ChangedInstr): ParamChange {
  const chase = instr.$autoAddOrder;
  const parts: ParamChange[] = [];
  if (instr['paramvalue']) {
    // the parameters go with each security
    const told = { ...instr, ...algorithmOf(instr['paramvalue']) };
    const keysVal = algorithmFields.map((name) => ({ name, value: (row: TradeRow) => row[name] ?? told[name] }));
    parts.push({ header: { instrsubtype: instr_sub_type_const.algo, paramvalue: '' }, keysVal });
  }
  if (numberOf(instr['ishedgestategy']) === 1) {
    const { ishedgestategy, hedgeuuid, hedgeparams } = instr;
    parts.push({ header: { ishedgestategy, hedgeuuid, hedgeparams }, keysVal: [] });
  }
  if (chase && Object.keys(chase).length) {
    const keysVal = [{ name: 'algoparam', value: () => autoAlgoParam(chase) }];
    parts.push({ header: { instrsubtype: instr_sub_type_const.autoAddOrder }, keysVal });
  }
  const values = new Map(parts.flatMap(({ keysVal }) => keysVal).map((entry) => [entry.name, entry]));
  return { header: Object.assign({}, ...parts.map(({ header }) => header)), keysVal: [...values.values()] };
}

/** What a form chose comes as a record that names its algorithm. */
function algorithmOf(params: unknown): TradeRow {
  if (!isRecord(params)) return {};
  const paramvalue = JSON.stringify({ [OriParamValue.Module.StkAlgoParam]: params });
  return { strategy_id: numberOf(params['strategy_id']), paramvalue };
}

/** Each chase has an id of its own, under which the service of automatic chases finds it. */
export function autoAlgoParam({ interval, num, ...prices }: ChaseParams): string {
  const { priceMode: pricemode, priceType: pricetype } = prices;
  const { priceTypeSZ: sz_pricetype, priceTypeSH: sh_pricetype, priceTypeNT: bj_pricetype } = prices;
  const uuid = textOf(newMessageId());
  const params = { pricemode, sz_pricetype, sh_pricetype, bj_pricetype, pricetype };
  const chase = { uuid, interval, left: num, num, params };
  const chases = autoAddOrderCache.getAutoAddrOrderCache();
  if (chases) chases[uuid] = chase;
  return JSON.stringify(chase);
}
