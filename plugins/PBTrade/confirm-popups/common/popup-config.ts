import type { SettingHandler, TradeRow } from '@ob/trade';
import type { RulesCache } from '../../rules/common/order-form';
import { additionalOrder } from './additional-order';
import { basketOrder } from './basket-order';
import { bondOrder } from './bond-order';
import { pledgeIn, pledgeOut } from './bond-pledge';
import { futuresCancel, futuresClose, futuresOpen, futuresOrder, hedgeOrder } from './futures-orders';
import { fundRedemption, holdingOrder } from './holding-orders';
import { issueOrders } from './issue-orders';
import { optionClosing, optionExercise, optionLock, optionOrder, optionUnlock } from './option-orders';
import { algorithmList, basketCancel, counterCancel, fundCancel, instrList } from './other-cancels';
import {
  cardOrder,
  cardRequest,
  declaredBonds,
  declaredRepos,
  describedOrder,
  fileOrder,
  subscription,
  typedOrder,
  unpricedOrder,
} from './other-orders';
import { type PopupKey, popupTexts } from './popup-keys';
import { hasSwitch } from './popup-settings';
import { repayment, securitiesReturn } from './repayments';
import { reverseRepoOrder } from './reverse-repo-order';
import { stockCancel } from './stock-cancel';
import { stockOrder } from './stock-order';

// What each confirmation is made of. A business is a description: columns, what its rows show in them, and switches. One
// component draws them all.

export interface ConfirmColumn {
  /** The field that it shows. */
  readonly title: string;
  readonly label: string;
  readonly dataType?: 'number' | 'price' | 'money' | 'qty' | 'string';
  readonly dataTypeParam?: number;
  readonly sortable?: boolean;
  /** Sorts by this field instead. */
  readonly sortMapping?: string;
  readonly width?: number;
  readonly minWidth?: number;
  readonly maxWidth?: number;
  /** Kept, and not shown. */
  readonly hide?: boolean;
  /** The column that names the groups, and whether these begin open. */
  readonly group?: boolean;
  readonly isAllExpand?: 0 | 1;
  readonly brief?: boolean;
  /** It matters: what the user must not overlook. */
  readonly upimportantrefs?: boolean;
  /** Can be changed: the row's own field that it shows. A side is one of the row's `bsflagOptions`, a contract one of its `opts`. */
  readonly edits?: 'price' | 'qty' | 'money' | 'bsflag' | 'contract';
  /** Can be changed to one of these, where there are several. */
  readonly choice?: {
    value(row: TradeRow): string;
    options(row: TradeRow): readonly RowChoice[];
  };
  /** Shows several values beside each other (`CellPart`). */
  readonly hasParts?: boolean;
  /** Added up below the rows: the row's own field that it shows. */
  readonly isSum?: 'qty' | 'money' | 'lent';
}

export interface RowChoice {
  readonly value: string;
  readonly label: string;
  /** What the row says then. */
  readonly row: TradeRow;
}

export interface CellPart {
  readonly text: string;
  readonly colour?: 'red';
}

/** How one kind of confirmation looks and what it offers. */
export interface PopupLooks {
  readonly columns: readonly ConfirmColumn[];
  /** What a row shows, as a new record of values. The row itself stays as it is. */
  dataForRow(row: TradeRow, index: number, cache: RulesCache): TradeRow;
  /** Colour and alignment of a cell. */
  cssClassForCell?(field: string, view: TradeRow): string;
  cssClassForRow?(view: TradeRow): string;
  /** What a basket shows, from what its rows do. */
  dataForGroup?(views: readonly TradeRow[]): TradeRow;
  /** The user chooses how all rows are priced. */
  readonly hasPriceParam?: boolean;
  /** Its rows have no price, and may be for an amount. */
  readonly isUnpriced?: boolean;
  /** An amount is typed, and the quantity follows from it. */
  readonly isOfMoney?: boolean;
  /** Its rows are as the firm wants them: some of its businesses have neither price nor quantity. */
  readonly isDescribed?: boolean;
  readonly hasTopInfo?: boolean;
  /** "不再提醒", where the settings have its switch. */
  readonly hasRemind?: boolean;
  readonly hasRemark?: boolean;
  /** Hands the rows to another person of the workflow. */
  readonly hasTransfer?: boolean;
  readonly disabledNext?: boolean;
  /** Its rows go out together, or not at all: there is none to leave out. */
  readonly isWhole?: boolean;
  /** Its rows stand without groups. */
  readonly flatten?: boolean;
  group?(row: TradeRow): { id: string; group: boolean };
  readonly autoCollapse?: boolean;
  /** Prepares the rows of holdings before it opens. */
  initIndexarray?(rows: readonly TradeRow[]): TradeRow[];
}

export interface PopupConfig extends Partial<PopupLooks> {
  /** Its name among the others, under which its settings are stored. */
  readonly popupKey: PopupKey;
  readonly text: string;
  readonly settingHandler: SettingHandler;
  readonly columns: readonly ConfirmColumn[];
}

/** Those whose business is there. The others say so when they are opened. */
const looks: Readonly<Partial<Record<PopupKey, PopupLooks>>> = {
  stockDoOrder: stockOrder,
  stockCancelInstr: stockCancel,
  ...{ stockAdditionOrder: additionalOrder, stockMinstrAdditionOrder: additionalOrder },
  ...{ fundAdditionOrder: additionalOrder, multiFundStockAdditionOrder: additionalOrder },
  ...{ bondAdditionOrder: additionalOrder, instrImportAdditionOrder: additionalOrder },
  stockOptionAdditionOrder: additionalOrder,
  ...{ instrIssueOrder: issueOrders, closePositions: issueOrders },
  ...{ stockDoMinstrOrder: basketOrder, etfDoStock: stockOrder, etfStockDoMinstrOrder: basketOrder },
  ...{ fundDoOrder: typedOrder, bondDoOrder: bondOrder, simpleDoOrder: typedOrder, intentionDoOrder: typedOrder },
  ...{ multiFundDoOrder: cardOrder, multiFundLOF: cardRequest, fileTradeDoOrder: fileOrder, ipoAddOrder: subscription },
  ...{ fundETF: unpricedOrder, etfArbitrageFund: unpricedOrder },
  ...{ universalCommon: describedOrder, universalVote: describedOrder },
  ...{ fileFixedIncome: declaredBonds, repurchaseImport: declaredRepos },
  ...{ FuturesDoOrder: futuresOrder, futureHoldSale: futuresClose, futureHoldOpen: futuresOpen, hedgeOrder },
  ...{ stockCancelFutures: futuresCancel, hedgeFuturesCancelInstr: futuresCancel },
  ...{ bondCancel: stockCancel, conditionOrderCancel: stockCancel, hedgeStockCancelInstr: stockCancel },
  ...{ stockOptionCancelOrder: stockCancel, intentionCancelOrder: stockCancel, fileTradeCancelInstr: instrList },
  ...{ stockMinstrCancelInstr: basketCancel, stockStopAddition: basketCancel, stockMinstrStopAddition: basketCancel },
  ...{ fundCancel, multiFundCancel: fundCancel, otcfundCancelOrder: fundCancel },
  ...{ singleInstrQXAlgoBatchStop: algorithmList, singleInstrQXAlgoBatchRestart: algorithmList },
  ...{ minstrQXAlgoBatchStop: algorithmList, minstrQXAlgoBatchRestart: algorithmList },
  ...{ fileQXAlgoBatchStop: algorithmList, fileQXAlgoBatchRestart: algorithmList },
  ...{ bondQXAlgoBatchStop: algorithmList, bondQXAlgoBatchRestart: algorithmList },
  ...{ fundQXAlgoBatchStop: algorithmList, fundQXAlgoBatchRestart: algorithmList },
  ...{ multi_fund_tradeQXAlgoBatchStop: algorithmList, multi_fund_tradeQXAlgoBatchRestart: algorithmList },
  ...{ intentionQXAlgoBatchStop: algorithmList, intentionQXAlgoBatchRestart: algorithmList },
  ...{ stockOptionQXAlgoBatchStop: algorithmList, stockOptionQXAlgoBatchRestart: algorithmList },
  ...{ instr_approv: instrList, instr_reject: instrList, ipoCancelInstr: instrList, etfCancelInstr: instrList },
  ...{ bondTradeCancel: instrList, simpleDoCancel: counterCancel, simpleCombineDoCancel: counterCancel },
  ...{ marginTradeReFundAtp: repayment, marginTradeReFundHts: repayment },
  ...{ marginTradeReStockAtp: securitiesReturn, marginTradeReStockHts: securitiesReturn },
  ...{ pledgeDoOrder: pledgeIn, PledgeOut: pledgeOut, reverseRepoOrder },
  ...{ stockOptionDoOrder: optionOrder, stockOptionCloseHold: optionClosing, stockOptionBatchExecute: optionExercise },
  stockOptionExecute: { ...optionExercise, hasRemind: true, hasRemark: true },
  ...{ stockOptionLockHold: optionLock, stockOptionUnLockHold: optionUnlock },
  ...{ stockHoldSale: holdingOrder, stockHoldToTarget: holdingOrder },
  ...{ stockMinstrHoldSale: holdingOrder, stockMinstrHoldToTarget: holdingOrder },
  ...{ bondHoldSale: holdingOrder, bondHoldToTarget: holdingOrder, fundHoldToTarget: holdingOrder },
  ...{ instrImportHoldSale: holdingOrder, instrImportHoldToTarget: holdingOrder },
  ...{ fundHoldSale: fundRedemption, multiFundHoldSale: fundRedemption },
};

export interface ConfirmConfig {
  readonly pageConf: Readonly<Record<PopupKey, PopupConfig>>;
  readonly PageKeysConf: Readonly<{ [Key in PopupKey]: Key }>;
}

/** Entries are shared by all who open them: who wants other columns for one call derives them (`withColumns`). */
export function createConfig(settingHandler: SettingHandler): ConfirmConfig {
  const keys = Object.keys(popupTexts) as PopupKey[];
  const entry = (popupKey: PopupKey): PopupConfig => {
    const hasRemind = hasSwitch(popupKey) && looks[popupKey]?.hasRemind === true;
    const text = popupTexts[popupKey];
    return Object.freeze({ columns: [], ...looks[popupKey], hasRemind, popupKey, text, settingHandler });
  };
  return {
    pageConf: Object.fromEntries(keys.map((key) => [key, entry(key)])) as ConfirmConfig['pageConf'],
    PageKeysConf: Object.fromEntries(keys.map((key) => [key, key])) as ConfirmConfig['PageKeysConf'],
  };
}

/** The entry with other columns, for one call. */
export function withColumns(
  config: PopupConfig,
  change: (columns: readonly ConfirmColumn[]) => readonly ConfirmColumn[],
): PopupConfig {
  return { ...config, columns: change(config.columns) };
}
