/*
 * Ends the hedges that still have an entry in the cache of split orders, when their user leaves.
 * Each id found there is looked up among the host's hedges, a change of its status goes to the
 * firm, and the answer decides what is logged and whether the id is given back. The requests run
 * side by side, and an empty cache ends it before anything is logged.
 */
import { Constants, PBDicts as F, isRecord, type LbmAnswer, processLog, type TradeRow, toDataset } from '@ob/trade';
import type { HedgeNode } from '../../data/common/hedge-index';
import { publicCache } from '../../data/common/public-cache';
import type { Callback } from '../../data/common/request-service';
import { answerTo } from '../../rules/common/answers';
import type { Leaving } from './leaving';

const { hedgeStrategyStatus, hedgeStrategyStatusStep, publicCacheName } = Constants;
const steps = hedgeStrategyStatusStep as Readonly<Record<string | number, string>>;
const TAG = '[StopStrategyWhenLogout.hedgeClose]';

export interface HedgeCloseHost {
  readonly hedges: Readonly<Record<string, HedgeNode>>;
  strategyModify(params: TradeRow, callback: Callback): void;
  /** Rows for the firm's log of hedges. */
  writeLog(rows: readonly { id: string; projectid: unknown; info: string; diy2: string; diy3: string }[]): void;
}

/** Ends the hedges whose parts still wait to be ordered. Gives those that could not be ended, or whose end is unknown. */
export async function hedgeClose(host: HedgeCloseHost, { closeSystem }: Leaving): Promise<string[]> {
  const waiting = Object.keys(publicCache.getCache<object>(publicCacheName.hedgeSplitOrder) ?? {});
  if (!waiting.length) return [];
  processLog.error(TAG, 'begin', waiting);
  const ended = waiting.map(async (uuid) => {
    const node = host.hedges[uuid];
    const legs = Object.values(node?.match ?? {});
    // Without a node or its legs there is nothing to put into the request, so none is sent and the
    // id counts as not ended.
    if (!node || !legs.length) {
      processLog.error(`${TAG} UUID缓存无UUID=${uuid}的数据`);
      return false;
    }
    const { hedgeParams } = node;
    // A status that is missing or has no step gives '', so the log row is written all the same.
    const step = steps[Number(hedgeParams['status'])] ?? '';
    const monitor = isRecord(hedgeParams['monitor']) ? hedgeParams['monitor'] : {};
    const projectid = isRecord(monitor['stock']) ? monitor['stock'][F.FN_PROJECTID] : '';
    const reason = closeSystem ? '【用户关闭系统, 已强制终止】' : '【用户退出登录, 已强制终止】';
    const answer: LbmAnswer = await answerTo((callback) =>
      host.strategyModify(
        {
          hedgeparams: JSON.stringify({ ...hedgeParams, status: hedgeStrategyStatus.end }),
          instr: toDataset(
            ['instrsno'],
            legs.map(({ FN_INSTRSNO }) => [FN_INSTRSNO]),
          ),
        },
        callback,
      ),
    );
    // An answer without either code counts as success, and so does the string '0'. A code that is
    // no number becomes NaN and counts as a failure.
    const isEnded = Number(answer.errcode || answer.errno || 0) === 0;
    if (!isEnded) processLog.error('[StopStrategyWhenLogout.hedgeClose.strategyModif] found err:', answer);
    const common = { id: uuid, projectid };
    // The first row is written whatever the answer was, the second for a hedge that has ended.
    host.writeLog([
      { ...common, info: `期现策略${uuid}${reason}`, diy2: step, diy3: 'user_logout' },
      ...(isEnded ? [{ ...common, info: `期现策略${uuid}【已结束】`, diy2: 'end', diy3: '' }] : []),
    ]);
    return isEnded;
  });
  // The outcomes keep the order of the ids, so the index below finds the id that belongs to each.
  const outcomes = await Promise.all(ended);
  return waiting.filter((_uuid, index) => !outcomes[index]);
}
