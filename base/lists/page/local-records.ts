import type { BridgeGlobals } from '../../../shared/page/bridge';
import { type RecordTopic, TradeRecordUpdateHub } from '../../backend/common/trade-record-updates';
import type { Disposable } from '../../core/common/lifecycle';
import type { RecordTables } from '../common/record-loader';

// The day's records on this machine, for pages that have none of their own.

const { client, OB } = globalThis as unknown as Partial<BridgeGlobals>;
let hub: TradeRecordUpdateHub | undefined;
const updates = () => (hub ??= new TradeRecordUpdateHub(OB!.ipc));

export const localRecords = {
  tables: (): RecordTables => client!.db.tradeRecord,
  /** Records of the kind have been written. */
  onWritten(kind: string, listener: () => void): Disposable {
    return updates().on(kind as RecordTopic, listener);
  },
  /** The disk takes no records, or takes them again. */
  onRefusal: (listener: (isRefused: boolean) => void): Disposable => updates().onRefusal(listener),
};
