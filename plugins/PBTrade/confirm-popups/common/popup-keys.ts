import type { pbtradepopupConfig } from '@ob/trade';
import { switchGroups, switchPlaces } from './popup-settings';

// The names under which confirmations are known: to the panels that open them, to the settings that turn them off, and in
// the settings that users have stored. So no name may change.

/** Those that the user can't turn off in the settings. */
const withoutSwitch = {
  ...{ etfDoStock: 'ETF成份股下单', etfStockDoMinstrOrder: 'ETF篮子下单', etfCancelInstr: 'ETF撤单' },
  ...{ fundETF: 'ETF申赎', etfArbitrageFund: 'ETF套利申赎', multiFundLOF: '多股卡LOF下单' },
  ...{ stockAdditionOrder: '单券追单', stockMinstrAdditionOrder: '篮子追单', fundAdditionOrder: '基金追单' },
  ...{ bondAdditionOrder: '债券追单', multiFundStockAdditionOrder: '多股卡基金追单' },
  ...{ instrImportAdditionOrder: '导入指令追单', stockOptionAdditionOrder: '期权追单' },
  ...{ stockStopAddition: '单券停止追单', stockMinstrStopAddition: '篮子停止追单', instrIssueOrder: '今日指令补单' },
  ...{ stockHoldSale: '单券减仓', stockHoldToTarget: '单券补足目标', stockMinstrHoldSale: '篮子减仓' },
  ...{ stockMinstrHoldToTarget: '篮子补足目标', fundHoldSale: '基金减仓', fundHoldToTarget: '基金补足目标' },
  ...{ bondHoldSale: '债券减仓', bondHoldToTarget: '债券补足目标', multiFundHoldSale: '多股卡基金减仓' },
  ...{ instrImportHoldSale: '导入指令减仓', instrImportHoldToTarget: '导入指令补足目标' },
  ...{ bondTradeCancel: '债券交易撤单', pledgeDoOrder: '质押入库', PledgeOut: '质押出库' },
  ...{ marginTradeReStockAtp: '还券', marginTradeReStockHts: '还券', marginTradeReFundAtp: '还款' },
  ...{ marginTradeReFundHts: '还款', simpleCombineDoCancel: '简易交易组合撤单' },
  ...{ stockOptionCloseHold: '期权平仓', stockOptionLockHold: '期权锁仓', stockOptionUnLockHold: '期权解锁' },
  closePositions: '空头仓平仓',
  reverseRepoOrder: '盘后逆回购',
  futureHoldOpen: '期货加仓',
  stockOptionBatchExecute: '期权批量行权',
} as const;

type Groups = typeof pbtradepopupConfig;
type Names<Group extends keyof Groups> = Exclude<keyof Groups[Group], 'mainSwitch'> & string;
/** Two groups have switches of these names: theirs go by the group as well. */
type Shared = Names<'multiT0'> & Names<'multiInstr'>;
type WithSwitch = {
  [Group in keyof Groups]: Exclude<Names<Group>, Shared> | `${Group}.${Names<Group> & Shared}`;
}[keyof Groups];
export type PopupKey = keyof typeof withoutSwitch | WithSwitch;

/** What each is about. */
export const popupTexts = { ...switchTexts(), ...withoutSwitch } as Readonly<Record<PopupKey, string>>;

function switchTexts(): Record<string, string> {
  return Object.fromEntries(
    switchGroups.flatMap(({ caption, popupKeys }) =>
      popupKeys.map((key) => [key, `${caption}${switchPlaces.get(key)!.caption}`]),
    ),
  );
}
