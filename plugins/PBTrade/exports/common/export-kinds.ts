import { PBDicts as F, type TradeRow, textOf } from '@ob/trade';
import type { FileKind } from './export-columns';
import type { ExportFlag, LiveExportInit } from './live-exports';

// What is written of the records that come in, and where each kind comes from.

export type LiveKind = 'asset' | 'hold' | 'order' | 'match' | 'credit.contract' | 'algo';

interface KindPlan {
  /** New states are added to the file; the others are written whole. */
  readonly isAppended: boolean;
  /** The firm's topic and the local table, of rows as files have them and of records. */
  readonly mini: Feed;
  readonly records: Feed;
  /** Records that count for the day that they name. */
  readonly day?: string;
  /** The last first, but for holdings. */
  readonly sortedBy: string;
}

interface Feed {
  readonly topic: string;
  readonly table: string;
}

const { FN_PROJECTID: projectid } = F;
export const kindPlans: Readonly<Record<LiveKind, KindPlan>> = {
  asset: {
    ...{ isAppended: false, sortedBy: projectid },
    ...{ mini: { topic: 'mini.asset', table: 'miniAsset' }, records: { topic: 'asset', table: 'asset' } },
  },
  hold: {
    ...{ isAppended: false, sortedBy: F.FN_STKCODE },
    ...{ mini: { topic: 'mini.stkhold', table: 'miniStkhold' }, records: { topic: 'stkhold', table: 'stkhold' } },
  },
  order: {
    ...{ isAppended: true, sortedBy: F.FN_ORDERTIME, day: F.FN_ORDERDATE },
    ...{ mini: { topic: 'mini.order', table: 'miniOrder' }, records: { topic: 'order', table: 'order' } },
  },
  match: {
    ...{ isAppended: true, sortedBy: F.FN_MATCHTIME, day: F.FN_TRDDATE },
    ...{ mini: { topic: 'mini.match', table: 'miniMatch' }, records: { topic: 'match', table: 'match' } },
  },
  'credit.contract': {
    ...{ isAppended: true, sortedBy: projectid },
    mini: { topic: 'mini.credit.contract', table: 'miniCreditContract' },
    records: { topic: 'credit.contract', table: 'creditContract' },
  },
  algo: {
    ...{ isAppended: true, sortedBy: projectid, day: F.FN_DIRECTDATE },
    ...{ mini: { topic: 'mini.algo', table: 'miniInstr' }, records: { topic: 'instr', table: 'instr' } },
  },
};

export const liveKinds = Object.keys(kindPlans) as LiveKind[];
/** What the thread is sent of the firm's pushes. */
export const feedTopics = (rows: LiveExportInit['rows']): string[] =>
  liveKinds.map((kind) => kindPlans[kind][rows].topic);

const flags: Readonly<Record<FileKind, ExportFlag>> = {
  ...{ asset: 'assetFlag', hold: 'holdFlag', order: 'orderFlag', match: 'matchFlag', newstk: 'newstkFlag' },
  ...{ 'credit.contract': 'credit.contractFlag', algo: 'algoFlag', credit_asset: 'assetFlag' },
  ...{ stk_position_gap: 'special.contractFlag', spec_stk: 'special.contractFlag', col_stk: 'collateralFlag' },
  ...{ task_detail: 'orderFlag' },
};

export const fileKinds = Object.keys(flags) as FileKind[];

/** The user's accounts whose products have the kind. No other has a file, or a row in one. */
export function accountsWith(
  kind: FileKind,
  { asset, exportUserConfig }: Pick<LiveExportInit, 'asset' | 'exportUserConfig'>,
): TradeRow[] {
  return asset.filter(({ fundid }) => exportUserConfig[textOf(fundid)]?.[flags[kind]] === true);
}

/** "order_1001.20270104DE.csv" */
export function fileNameOf(kind: FileKind, { unit = '', day, isTimed = false }: FileNameParts): string {
  return `${kind}${unit && `_${unit}`}.${day}${isTimed ? 'DE' : ''}.csv`;
}

export interface FileNameParts {
  /** The account, where each has a file. */
  readonly unit?: string;
  /** YYYYMMDD, by this machine's clock. */
  readonly day: string;
  /** Written at a closing time. */
  readonly isTimed?: boolean;
}
