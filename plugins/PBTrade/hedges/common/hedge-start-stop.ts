/*
 * Turns hedges into paired rows for a confirmation, and forces hedges to start or end. The two
 * functions don't call each other, but both take hedge rows keyed by `FN_KID`. The leg rows built
 * for display carry another key there, so they can't be passed on to `saveHedgeStartStop`. That
 * one looks each hedge up in `known`, judges it by its current `told`, and sends those that pass
 * through `setStatus`.
 */
import { Constants, PBDicts as F, type RowOutcome, type TradeRow, textOf } from '@ob/trade';
import type { HedgeNode } from '../../data/common/hedge-index';
import type { HedgeStrategies } from './hedge-strategy';

const { hedgeStrategyStatus: status } = Constants;

export type ForcedStatus = typeof status.start | typeof status.end;

/** Two rows a hedge, the shares first, as the user is asked about them. */
export function createMonitorData(hedges: readonly TradeRow[]): TradeRow[] {
  return hedges.flatMap((hedge, index) => {
    const leg = (name: 'stock' | 'ft', scheme: readonly [string, string], own: TradeRow): TradeRow => {
      const [sno, modification] = [hedge[`${name}InstrSno`], hedge[`${name}InstrSnoModi`]];
      const [schemeid, schemename] = scheme.map((field) => hedge[field]);
      // Later keys win: `own` may override the shared fields, and an empty code or name then falls
      // back to the scheme's. The first hedge, with `stockInstrSno` 12 and modification 1, gets
      // number 1 and the key `12_1`; its own key moves to `FN_HEDGEUUID`.
      return {
        ...{ [F.FN_EX_HEDGE_SNO]: index + 1, [F.FN_KID]: `${sno}_${modification}`, [F.FN_HEDGEUUID]: hedge[F.FN_KID] },
        ...{ [F.FN_INSTRSNO]: sno, [F.FN_INSTRSNOMODI]: modification },
        ...{ [F.FN_BSFLAG_S]: hedge[`${name}BsFlagCn`], [F.FN_BSFLAG]: hedge[`${name}BsFlag`] },
        ...{ [F.FN_SCHEMEID]: schemeid, [F.FN_SCHEMENAME]: schemename, ...own },
        [F.FN_EX_HEDGE_SPOT_CODE]: own[F.FN_EX_HEDGE_SPOT_CODE] || schemeid,
        [F.FN_EX_HEDGE_SPOT_NAME]: own[F.FN_EX_HEDGE_SPOT_NAME] || schemename,
      };
    };
    const contract = hedge[F.FN_EX_CONTRACT_NAME];
    return [
      leg('stock', [F.FN_EX_STOCK_SCHEME_ID, F.FN_EX_STOCK_SCHEME_NAME], {
        [F.FN_FUNDNAME_PROJECTNAME]: hedge[F.FN_EX_STOCK_ACCOUNT],
        ...{ [F.FN_EX_HEDGE_SPOT_CODE]: hedge[F.FN_BASTKETID], [F.FN_EX_HEDGE_SPOT_NAME]: hedge[F.FN_BASTKETNAME] },
        ...{ [F.FN_EX_HEDGE_QTY_RATE_AMT_S]: hedge['stockQtyStr'], [F.FN_EX_INSTRPRICE_S]: hedge['stockPriceStr'] },
      }),
      leg('ft', [F.FN_EX_FT_SCHEME_ID, F.FN_EX_FT_SCHEME_NAME], {
        [F.FN_FUNDNAME_PROJECTNAME]: hedge[F.FN_EX_FT_ACCOUNT],
        ...{ [F.FN_EX_HEDGE_SPOT_CODE]: contract, [F.FN_EX_HEDGE_SPOT_NAME]: contract },
        ...{
          [F.FN_EX_HEDGE_QTY_RATE_AMT_S]: `${hedge[F.FN_EX_FT_QTY]}手`,
          [F.FN_EX_INSTRPRICE_S]: hedge['ftPriceStr'],
        },
      }),
    ];
  });
}

/**
 * Starts hedges before their basis is there, or ends them with what is not matched. Each gets its outcome. `isGivenUp`: it was to
 * end here, which the firm hasn't taken, and nobody would order it.
 */
export async function saveHedgeStartStop(
  strategies: Pick<HedgeStrategies, 'setStatus'>,
  known: Readonly<Record<string, HedgeNode>>,
  hedges: readonly TradeRow[],
  wanted: ForcedStatus,
  isGivenUp: (uuid: string) => boolean = () => false,
): Promise<RowOutcome[]> {
  const isEnd = wanted === status.end;
  const trace = isEnd
    ? { info: '【已强制终止】', diy2: 'executing', diy3: 'force_end' }
    : { info: '【已强制启动】', diy2: 'monitor', diy3: 'force_start' };
  // All hedges are asked at once, and a refusal here sends no request. The outcomes keep the order
  // of `hedges`.
  const asked = hedges.map(async (row): Promise<RowOutcome> => {
    const node = known[textOf(row[F.FN_KID])];
    const refused = (reason: string): RowOutcome => ({ row, state: 'refused', reason });
    if (!node) return refused('期现单不存在');
    // the firm may have changed it since the user was asked
    if (node.told === status.end) return refused('期现单已结束');
    // A start is taken only from exactly `monitor`: a higher status has started already, a lower
    // one isn't there yet. An end passes from any status but `end`.
    if (!isEnd && node.told !== status.monitor)
      return refused(node.told > status.monitor ? '期现单已启动' : '期现单尚未进入监控');
    if (!isEnd && isGivenUp(node.uuid)) return refused('期现单已停止执行，请终止后重新下单');
    // For an end, the last argument makes the request also cancel what is unmatched.
    return { row, ...(await strategies.setStatus(node, wanted, [trace], isEnd)) };
  });
  return Promise.all(asked);
}
