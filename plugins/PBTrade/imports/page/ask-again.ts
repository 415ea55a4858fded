import { systemClock, type TradeRow } from '@ob/trade';
import { confirm } from '@ob/ui';
import { recordsNote } from '../../data/page/records-note';
import { tradeCacheStore } from '../../data/page/trade-data';
import { heldAsPlaced as held, type Placed, type PlacedHost } from '../common/placed-before';

const host: PlacedHost = {
  ...{ clock: systemClock, instrs: () => tradeCacheStore.placedInstrs(), note: recordsNote },
  confirm: (message) => confirm({ title: '重复提示', message }),
};

export const heldAsPlaced = (rows: readonly TradeRow[]): Promise<Placed> => held(host, rows);
