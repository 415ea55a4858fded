import {
  Constants,
  createHedgeLogScheme,
  PBDicts as F,
  flowType_const,
  isRecord,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { checkFtAndStockIntegrity, type HedgeNode } from '../../data/common/hedge-index';
import { isAwaited, isGone, type LegName, legNames, legsOf, rowsOf } from './hedge-legs';
import { hedgeParamsOf } from './hedge-types';

// What becomes of a hedge from its sending until its pieces go out.

const { hedgeStrategyStatus: status } = Constants;

/** What the firm's records say of both legs, and what this window has to do with them. */
export interface KnownLegs {
  /** How far the hedge has come (`hedgeStrategyStatus`). */
  readonly status: number;
  /** All rows of both legs have come back. */
  readonly isWhole: boolean;
  /** Legs of which every row was taken back or refused. */
  readonly lost: readonly LegName[];
  /** Legs in which a row waits for somebody's yes. */
  readonly awaited: readonly LegName[];
  /** Rows that were taken back or refused. */
  readonly gone: number;
  /** This window's user has sent it where nobody else has to say yes, or has said yes to it. */
  readonly isToOrder: boolean;
  /** The firm takes him for the one who did that last. Another window finds the same in its records. */
  readonly isOwn: boolean;
}

/** `declare`: tell the firm that it is effective. `order`: cut it into pieces, which go out as they are due. */
export type HedgeStep = 'wait' | 'forget' | 'declare' | 'order' | 'end';

export interface HedgeState {
  readonly known: string;
  readonly fits: (legs: KnownLegs) => boolean;
  readonly step: HedgeStep;
  /** What the user reads. Of a hedge that waits he reads it when that lasts. */
  readonly says?: (legs: KnownLegs) => string;
}

const named = (legs: readonly LegName[]) => legs.map((leg) => legNames[leg]).join('和');

export const lostText = (legs: readonly LegName[]): string =>
  `${named(legs)}已全部撤销或被拒绝，不再下单，正在通知后台终止`;

/** The first that fits holds. */
export const hedgeStates: readonly HedgeState[] = [
  { known: 'it has ended', fits: (legs) => legs.status === status.end, step: 'forget' },
  { known: 'it runs already', fits: (legs) => legs.status > status.valid, step: 'forget' },
  { known: 'rows of it are missing', fits: (legs) => !legs.isWhole, step: 'wait' },
  {
    known: 'nothing is left of a leg',
    fits: (legs) => legs.lost.length > 0,
    step: 'end',
    says: ({ lost }) => lostText(lost),
  },
  { known: 'it is not effective', fits: (legs) => legs.status === status.invalid, step: 'declare' },
  { known: 'it is effective, and others order it', fits: (legs) => !legs.isToOrder, step: 'forget' },
  { known: 'both legs wait for a yes', fits: (legs) => legs.awaited.length === 2, step: 'wait' },
  {
    known: 'one leg waits for a yes',
    fits: (legs) => legs.awaited.length === 1,
    step: 'wait',
    says: ({ awaited }) => `${named(awaited)}尚未全部通过审批，两腿都通过后才会下单`,
  },
  {
    known: 'both have passed, the shares by somebody else',
    fits: (legs) => !legs.isOwn,
    step: 'forget',
    says: () => '现货由其他用户通过，将由其终端下单，请核对',
  },
  {
    known: 'both have passed, without some rows',
    fits: (legs) => legs.gone > 0,
    step: 'order',
    says: ({ gone }) => `有${gone}只证券已撤销或被拒绝，其余照常下单，期货按现货比例下单`,
  },
  { known: 'both have passed', fits: () => true, step: 'order' },
];

/** Whose window has to order it: who sent it, or where others have to say yes whoever said the last to its shares. */
export function isOrderedBy({ match }: Pick<HedgeNode, 'match'>, userId: unknown): boolean {
  const shares = rowsOf(legsOf(match).stock).sort((a, b) => (textOf(a[F.FN_KID]) < textOf(b[F.FN_KID]) ? -1 : 1));
  const first = shares.find((row) => !isGone(row)) ?? shares[0];
  if (!first) return false;
  const isDirect = textOf(first[F.FN_FLOWTYPE]) === flowType_const.FLOWTYPE_DIRECTOR;
  // who takes them back, or refuses them, is named in the place of who has passed them
  if (!isDirect && isGone(first)) return false;
  return textOf(first[isDirect ? F.FN_DIRECTOPERID : F.FN_PREOPER_ID]) === textOf(userId);
}

export function knownLegs(node: HedgeNode, userId: unknown, isToOrder: boolean): KnownLegs {
  const legs = legsOf(node.match);
  const rows = { stock: rowsOf(legs.stock), futures: rowsOf(legs.futures) };
  const params = hedgeParamsOf(node.hedgeParams);
  const those = (test: (rows: readonly TradeRow[]) => boolean) =>
    (['stock', 'futures'] as const).filter((name) => test(rows[name]));
  return {
    status: node.told,
    isWhole:
      checkFtAndStockIntegrity(node.match) &&
      params !== undefined &&
      rows.stock.length >= Number(params.basketDetailQty) &&
      rows.futures.length >= Number(params.ftDetailQty),
    lost: those((leg) => leg.every(isGone)),
    awaited: those((leg) => leg.some(isAwaited)),
    gone: [...rows.stock, ...rows.futures].filter(isGone).length,
    ...{ isToOrder, isOwn: isOrderedBy(node, userId) },
  };
}

/** What users know a hedge by. Several may be in the same schemes: the time is that of the lists. */
export function hedgeNameOf({ hedgeParams }: Pick<HedgeNode, 'hedgeParams'>): string {
  const { monitor } = hedgeParams;
  const time = isRecord(monitor) ? textOf(monitor[F.FN_EX_HEDGE_MONITOR_TIME]) : '';
  return (createHedgeLogScheme(hedgeParams) || '期现单') + (time && `（${time}）`);
}
