export interface ListSwitch {
  /** Where it is stored. */
  readonly group: string;
  readonly name: string;
  readonly caption: string;
}

/** What a double click on a row does besides showing it. */
export const listSwitches: readonly ListSwitch[] = [
  { group: 'holdConfig', name: 'isAutoBroughtInSale', caption: '双击持仓代入卖出' },
  { group: 'instrConfig', name: 'isCancelInstrWithDbclick', caption: '双击指令撤单' },
];

/** How exact the times in exported files are. */
export const EXPORTED_TIMES = 'timeExport';
