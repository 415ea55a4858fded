// Which confirmation popups a user gets, one group a business. `mainSwitch` turns all of a group on or off, the others
// one action each. Stored preferences have this form, so no key may change.

export interface PopupSwitch {
  /**
   * Whether the popup is shown. It is read-only to the type checker, so changing a preference
   * means building a new switch, not writing to the default.
   */
  readonly value: boolean;
  /**
   * The caption of the switch. Captions repeat, as 撤单 does in many groups, so a switch can't be
   * found by its text.
   */
  readonly text: string;
}

/**
 * The defaults, in which each switch is on. A switch is known by its group and key together, since
 * keys recur: `cancelOrder` is in both `multiT0` and `multiInstr`, and `mainSwitch` is in each
 * group. There is no type annotation on purpose of inference: a wide one such as a record of
 * strings would lose the exact group names that `PopupGroup` is taken from.
 */
export const pbtradepopupConfig = {
  instr: {
    mainSwitch: on('单券指令'),
    stockDoOrder: on('下单'),
    stockCancelInstr: on('撤单'),
    singleInstrQXAlgoBatchStop: on('暂停算法'),
    singleInstrQXAlgoBatchRestart: on('重启算法'),
  },
  minstr: {
    mainSwitch: on('篮子指令'),
    stockDoMinstrOrder: on('下单'),
    stockMinstrCancelInstr: on('撤单'),
    minstrQXAlgoBatchStop: on('暂停算法'),
    minstrQXAlgoBatchRestart: on('重启算法'),
  },
  ipo: {
    mainSwitch: on('新股申购'),
    ipoAddOrder: on('下单'),
    ipoCancelInstr: on('撤单'),
  },
  futures: {
    mainSwitch: on('期货指令'),
    FuturesDoOrder: on('下单'),
    stockCancelFutures: on('撤单'),
    futureHoldSale: on('平仓'),
  },
  fileTrade: {
    mainSwitch: on('文件交易'),
    fileTradeCancelInstr: on('撤单'),
    fileTradeDoOrder: on('下单'),
    fileQXAlgoBatchStop: on('暂停算法'),
    fileQXAlgoBatchRestart: on('重启算法'),
    fileFixedIncome: on('固收指令导入'),
    repurchaseImport: on('协议回购指令导入'),
  },
  hedge: {
    mainSwitch: on('期现对冲'),
    hedgeOrder: on('下单'),
    hedgeStockCancelInstr: on('现货撤单'),
    hedgeFuturesCancelInstr: on('期货撤单'),
  },
  fund: {
    mainSwitch: on('基金交易'),
    fundDoOrder: on('下单'),
    fundCancel: on('撤单'),
    fundQXAlgoBatchStop: on('暂停算法'),
    fundQXAlgoBatchRestart: on('重启算法'),
  },
  bond: {
    mainSwitch: on('债券交易'),
    bondDoOrder: on('下单'),
    bondCancel: on('撤单'),
    putBack: on('回售提醒'),
    convertible: on('转股提醒'),
    bondQXAlgoBatchStop: on('暂停算法'),
    bondQXAlgoBatchRestart: on('重启算法'),
  },
  QXAlgo: {
    mainSwitch: on('参数设置'),
    QXAlgo: on('算法交易'),
    stockMinstrAutoAddition: on('自动追单'),
  },
  conditionOrder: {
    mainSwitch: on('条件单'),
    conditionOrder: on('风险提示'),
    conditionOrderCancel: on('撤单'),
  },
  repurchase: {
    mainSwitch: on('债券协议回购'),
    copyRepurchaseData: on('代入数据'),
    bondPutOption: on('回售提醒'),
  },
  stockOption: {
    mainSwitch: on('期权交易'),
    stockOptionDoOrder: on('下单'),
    stockOptionCancelOrder: on('撤单'),
    stockOptionExecute: on('行权'),
    stockOptionQXAlgoBatchStop: on('暂停算法'),
    stockOptionQXAlgoBatchRestart: on('重启算法'),
  },
  instrBatchApprove: {
    mainSwitch: on('指令审批'),
    instr_approv: on('审批通过'),
    instr_reject: on('审批拒绝'),
  },
  intentionTrade: {
    mainSwitch: on('代理交易'),
    intentionDoOrder: on('下单'),
    intentionCancelOrder: on('撤单'),
    intentionQXAlgoBatchStop: on('暂停算法'),
    intentionQXAlgoBatchRestart: on('重启算法'),
  },
  otcFund: {
    mainSwitch: on('基金理财交易'),
    otcfundCancelOrder: on('撤单'),
  },
  strategyProxy: {
    mainSwitch: on('策略管家'),
    strategyAdd: on('新增策略'),
    strategyRun: on('运行策略'),
  },
  workflow: {
    mainSwitch: on('多节点'),
    divergenceConfirmTip: on('分发用户确认'),
    transferFlowTip: on('分发提醒'),
    offlineTip: on('离线提醒'),
  },
  multiT0: {
    mainSwitch: on('多券T0'),
    cancelOrder: on('撤单'),
    saleOrder: on('卖出弹窗'),
    buyOrder: on('买入弹窗'),
  },
  multiInstr: {
    mainSwitch: on('多券交易'),
    cancelOrder: on('撤单'),
    saleOrder: on('卖出弹窗'),
    buyOrder: on('买入弹窗'),
    quantityOrder: on('点击挂单数量弹窗'),
  },
  universal: {
    mainSwitch: on('综合交易'),
    universalVote: on('议案投票'),
    universalCommon: on('通用交易'),
  },
  gridTrading: {
    mainSwitch: on('网格交易'),
    orderRisk: on('风险提示'),
  },
  t0BusTrade: {
    mainSwitch: on('OrviaT0'),
    stopAlgoTaskRisk: on('策略停止提醒'),
    creditRisk: on('信用交易风险揭示'),
  },
  multi_share_holder_fund: {
    mainSwitch: on('多股卡基金交易'),
    multiFundDoOrder: on('下单'),
    multiFundCancel: on('撤单'),
    multi_fund_tradeQXAlgoBatchStop: on('暂停算法'),
    multi_fund_tradeQXAlgoBatchRestart: on('重启算法'),
  },
  simpleTrade: {
    mainSwitch: on('简易交易'),
    simpleDoOrder: on('下单'),
    simpleDoCancel: on('撤单'),
  },
};
/**
 * Follows the keys of the table, so a new group is accepted wherever this type is used without a
 * second edit. The back-office table is not covered: its `risk` is no `PopupGroup`.
 */
export type PopupGroup = keyof typeof pbtradepopupConfig;

/** The same for the back-office terminal. */
export const pbTradeAdminPopupConfig = {
  risk: { mainSwitch: on('风控'), newAddRisk: on('新增风控') },
};

/**
 * Has to stay a function declaration. The tables above call it while the module loads, which works
 * because declarations are hoisted; as a `const` arrow function down here it would throw a
 * ReferenceError on import.
 */
function on(text: string): PopupSwitch {
  // Builds a new object on each call, so switches with the same caption are still separate, and
  // replacing or changing one leaves the others alone.
  return { value: true, text };
}
