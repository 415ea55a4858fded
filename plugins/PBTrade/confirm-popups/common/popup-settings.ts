import { type PopupSwitches, pbtradepopupConfig, type SwitchGroup, switchesOf } from '@ob/trade';

// Which of the trade's questions the user wants.

/** Where the switch of a confirmation stands, by the confirmation's key; and the switches by business. */
export const { places: switchPlaces, groups: switchGroups } = switchesOf(pbtradepopupConfig);

/** What is asked somewhere, in the order of the groups. Others are added with the screens that ask: nobody else reads them. */
export const askedPopups = [
  ...['stockDoOrder', 'stockCancelInstr', 'singleInstrQXAlgoBatchStop', 'singleInstrQXAlgoBatchRestart'],
  ...['stockDoMinstrOrder', 'stockMinstrCancelInstr', 'minstrQXAlgoBatchStop', 'minstrQXAlgoBatchRestart'],
  ...['FuturesDoOrder', 'stockCancelFutures', 'futureHoldSale'],
  ...['hedgeOrder', 'hedgeStockCancelInstr', 'hedgeFuturesCancelInstr'],
  ...['ipoAddOrder', 'ipoCancelInstr'],
  ...['universalVote', 'universalCommon'],
  ...['fundDoOrder', 'fundCancel', 'fundQXAlgoBatchStop', 'fundQXAlgoBatchRestart', 'otcfundCancelOrder'],
  ...['bondDoOrder', 'bondCancel', 'putBack', 'convertible', 'bondQXAlgoBatchStop', 'bondQXAlgoBatchRestart'],
  ...['copyRepurchaseData', 'stockMinstrAutoAddition'],
  ...['conditionOrder', 'conditionOrderCancel'],
  ...['stockOptionDoOrder', 'stockOptionCancelOrder', 'stockOptionExecute'],
  ...['stockOptionQXAlgoBatchStop', 'stockOptionQXAlgoBatchRestart'],
  ...['intentionDoOrder', 'intentionCancelOrder', 'intentionQXAlgoBatchStop', 'intentionQXAlgoBatchRestart'],
  ...['fileTradeDoOrder', 'fileTradeCancelInstr', 'fileQXAlgoBatchStop', 'fileQXAlgoBatchRestart'],
  ...['fileFixedIncome', 'repurchaseImport'],
  ...['instr_approv', 'instr_reject'],
  ...['divergenceConfirmTip', 'transferFlowTip', 'offlineTip'],
  ...['simpleDoOrder', 'simpleDoCancel'],
  ...['multiFundDoOrder', 'multiFundCancel', 'multi_fund_tradeQXAlgoBatchStop', 'multi_fund_tradeQXAlgoBatchRestart'],
] as const;
const asked = new Set<string>(askedPopups);
/** Without a switch in the settings nobody could turn a question on again. */
export const hasSwitch = (popupKey: string): boolean => asked.has(popupKey);

/** What the settings offer. */
export const offeredGroups: readonly SwitchGroup[] = switchGroups
  .map((group) => ({ ...group, popupKeys: group.popupKeys.filter(hasSwitch) }))
  .filter(({ popupKeys }) => popupKeys.length > 0);

/** Tips that are no confirmations: who shows them looks at their switch alone. */
const tips = new Set([
  'divergenceConfirmTip',
  'transferFlowTip',
  'offlineTip',
  'putBack',
  'convertible',
  'copyRepurchaseData',
]);

/** Confirmations of a whole trade that earlier versions could turn off at once. */
const wholes: Readonly<Record<string, string>> = {
  ...{ stockDoOrder: 'instr', fundDoOrder: 'instr', bondDoOrder: 'instr', simpleDoOrder: 'instr' },
  ...{ stockDoMinstrOrder: 'minstr', ipoAddOrder: 'ipoinstr' },
  ...{ FuturesDoOrder: 'Futures', hedgeOrder: 'hedge', intentionDoOrder: 'intention' },
};

export const popupSwitches: PopupSwitches = {
  ...{ stored: 'pbtradepopupConfig', places: switchPlaces, groups: switchGroups, tips, wholes },
  isPrivate: (popupKey) => popupKey === 'conditionOrder',
};
