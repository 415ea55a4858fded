import { add, Constants, div, PBDicts as F, numberOf, type TradeRow } from '@ob/trade';
import type { HedgeNode } from '../../data/common/hedge-index';
import { attainablePart, isOver, type LegName, legNames, legsOf, openText, rowsOf } from './hedge-legs';
import { ALL, type Due } from './hedge-pieces';
import type { HedgeParams } from './hedge-types';

const { hedgeRulesPriority: priorities, hedgeRulesStkUnit: units, hedgeStrategyStatus: status } = Constants;

/** A hedge as the window hands it to the workers that watch over it. */
export interface WatchedHedge {
  readonly hedgeuuid: string;
  readonly hedgeparams: HedgeParams;
  /** `keyId` names the leg's instruction. */
  readonly stock: { readonly keyId: string };
  readonly futures: { readonly keyId: string; readonly market: string; readonly stkcode: string };
  /** The contract's last quote with a basis. */
  readonly quote?: TradeRow;
}

export interface LegProgress {
  /** The matched part of the whole leg, up to 1, and how much of it was matched or still can be. */
  readonly part: number;
  readonly most: number;
  readonly qty: number;
  readonly amount: number;
  /** Nothing of it is in the market, or due there: it goes on only if its other leg does, or somebody orders it by hand. */
  readonly isResting: boolean;
  /** Nothing more of it can be matched. */
  readonly isOver: boolean;
}

/** How far the firm's records say that a hedge has come. */
export interface HedgeProgress {
  readonly hedgeuuid: string;
  readonly status: number;
  readonly stock: LegProgress;
  readonly futures: LegProgress;
  /** All was ordered that was to be. */
  readonly isOut: boolean;
}

export function progressOf(
  { uuid, told, match }: HedgeNode,
  rests: (leg: LegName) => boolean,
  isOut: boolean,
): HedgeProgress | undefined {
  const { stock, futures } = legsOf(match);
  if (!stock || !futures) return undefined;
  const leg = (name: LegName, { FN_MATCHQTY_INSTRQTY: part = 0, ...known }: typeof stock): LegProgress => {
    const rows = rowsOf(known);
    const sum = (field: string) => add(0, ...rows.map((row) => numberOf(row[field]) || 0));
    return {
      ...{ part, most: attainablePart(rows), qty: sum(F.FN_MATCHQTY), amount: sum(F.FN_MATCHAMT) },
      ...{ isResting: rests(name), isOver: rows.every(isOver) },
    };
  };
  const legs = { stock: leg('stock', stock), futures: leg('futures', futures) };
  return { hedgeuuid: uuid, status: told, ...legs, isOut };
}

/** Nothing is left that its terminal would do for it. */
export function isDone({ stock, futures, isOut }: HedgeProgress): boolean {
  const stands = [stock, futures].every((leg) => leg.isOver || leg.isResting);
  return stands && (isOut || stock.isOver || futures.isOver);
}

const MONEY_UNIT = 10_000;

/**
 * How much of each leg should have gone out by now, once the hedge has started. The leg that goes second follows step by
 * step, and where the first one rests, it follows what was matched of that.
 */
export function piecesDue(params: HedgeParams, progress: Pick<HedgeProgress, LegName>): Readonly<Record<LegName, Due>> {
  const { stock, futures } = progress;
  const { priority, stkUnit, stkQty } = params;
  const follow = (leader: LegProgress, steps: number, part = leader.part): Due =>
    leader.part >= 1 ? ALL : { pieces: Math.floor(steps), part: leader.isResting || leader.isOver ? part : 0 };
  if (priority === priorities.Stock) {
    const done = stkUnit === units.money ? div(stock.amount, MONEY_UNIT) : stock.part;
    return { stock: ALL, futures: follow(stock, div(done, stkQty)) };
  }
  // futures that go out before the shares, or with them, are for those shares that can still be had
  const covering = { pieces: 0, part: stock.most };
  if (priority !== priorities.Futures) return { stock: ALL, futures: covering };
  const part = stock.most ? Math.min(1, div(futures.part, stock.most)) : 0;
  return { stock: follow(futures, div(futures.qty, numberOf(params.ftQty)), part), futures: covering };
}

/** What stands still of a leg that waits for no other one, or has nothing left to follow it, in words. */
export function standingText({ priority }: HedgeParams, { match, told }: HedgeNode, progress: HedgeProgress): string {
  const followers: Readonly<Record<string, LegName>> = { [priorities.Stock]: 'futures', [priorities.Futures]: 'stock' };
  const follower = followers[priority];
  const standing = (['stock', 'futures'] as const).filter(
    (leg) => leg !== follower && progress[leg].isResting && progress[leg].part < 1,
  );
  const open = openText(match, standing);
  const isUnfollowed = follower !== undefined && progress[follower].isOver;
  if (open) return `${open}，已无挂单${follower && !isUnfollowed ? `，${legNames[follower]}按已成交部分下单` : ''}`;
  const leader = follower === 'futures' ? 'stock' : 'futures';
  if (!isUnfollowed || progress[follower].part >= 1 || progress[leader].isOver || told === status.end) return '';
  return `${openText(match, [follower])}，已撤销或被拒绝，不再下单。${legNames[leader]}仍在执行，如需停止请在对冲监控中终止`;
}
