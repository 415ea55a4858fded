import {
  Constants,
  errorOf,
  PBDicts as F,
  flowType_const,
  isRecord,
  type LbmAnswer,
  processLog,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { PublicCache } from '../../data/common/public-cache';
import type { Callback, TradeRequestService } from '../../data/common/request-service';
import { type RowOutcome, sendEach } from '../../rules/common/answers';
import type { FunctionType } from './function-types';
import type { OrderAdapter } from './order-adapter';

// Hedges: long orders that go out in parts, and instructions whose two legs are approved together.

const { publicCacheName } = Constants;
const TAG = '[HedgeOrder]';

export interface HedgeHost {
  readonly publicCache: Pick<PublicCache, 'getCache' | 'setCache'>;
  readonly requests: Pick<TradeRequestService, 'batchOrder' | 'batchInstrApprove'>;
  readonly adapter: Pick<OrderAdapter, 'orderAdapter'>;
  isAssessor(): boolean;
}

/** Parts that wait: by hedge, then by leg. */
type SplitOrders = Record<string, Record<string, TradeRow[][]> | undefined>;

export interface SplitRequest {
  readonly hedgeuuid?: string;
  readonly firstKeyId?: string;
  readonly num?: number;
}

/** Sends the next parts of a leg. None goes out twice: it is taken from the waiting ones before it is sent. */
export function HedgeBatchOrder(host: HedgeHost, request: SplitRequest, callback?: Callback): void {
  processLog.info(TAG, 'HedgeBatchOrder', request);
  const waiting = host.publicCache.getCache<SplitOrders>(publicCacheName.hedgeSplitOrder);
  const { hedgeuuid, firstKeyId, num } = request;
  if (!waiting || !hedgeuuid || !firstKeyId || !num) return;
  const legs = waiting[hedgeuuid];
  const parts = legs?.[firstKeyId]?.splice(0, num) ?? [];
  if (legs && Object.values(legs).every((left) => !left.length)) delete waiting[hedgeuuid];
  for (const [index, part] of parts.entries()) {
    processLog.info(TAG, '[keyID]', firstKeyId, '[orderCount]', parts.length, '[i]', index, 'splitOrderDatas', part);
    host.requests.batchOrder(part, (error, result) => {
      processLog.info(TAG, '[HedgeBatchOrderErr]', error, result);
      callback?.(error, result);
    });
  }
}

const executed: readonly FunctionType[] = [
  ...(['instrDispatch', 'order', 'additionalOrder', 'discardOrder', 'stopAutoAddOrder'] as const),
];

/** Who only approves approves; an assessor carries out what needs nobody after him. */
export async function HedgeInstrApproveExec(host: HedgeHost, instrs: readonly TradeRow[]): Promise<RowOutcome[]> {
  const isApproved = (instr: TradeRow) =>
    !host.isAssessor() || textOf(instr[F.FN_FLOWTYPE]) === flowType_const.FLOWTYPE_INSTRUCTOR_APPROVER;
  const outcomes = [
    approve(host, instrs.filter(isApproved)),
    host.adapter.orderAdapter(
      instrs.filter((instr) => !isApproved(instr)),
      executed,
    ),
  ];
  return (await Promise.all(outcomes)).flat();
}

/** While it is under way the hedge is known as one whose orders are to come. */
async function approve({ publicCache, requests }: HedgeHost, instrs: readonly TradeRow[]): Promise<RowOutcome[]> {
  const [first] = instrs;
  if (!first) return [];
  const name = publicCacheName.hedgeAddOrder;
  const hedgeuuid = textOf(first[F.FN_HEDGEUUID]);
  const known = publicCache.getCache(name);
  const registered = isRecord(known) ? known : {};
  registered[hedgeuuid] = { hedgeuuid };
  publicCache.setCache(name, registered);
  let fault: LbmAnswer | undefined;
  const outcomes = await sendEach(instrs, (rows, callback) =>
    requests.batchInstrApprove(rows, (error, answer) => {
      if (error && errorOf(error)) fault = error;
      callback(error, answer);
    }),
  );
  if (fault) {
    processLog.error('[OrderUtil] [HedgeInstrApproveExec] found err: ', fault);
    delete registered[hedgeuuid];
  }
  return outcomes;
}
