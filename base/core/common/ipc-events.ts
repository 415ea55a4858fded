// Names of the channels between pages, processes and the main process. Both sides take them from here. Those that do
// not read like their key are known to programs outside this one.

export const IPC_EVENTS = {
  sys: {
    reload: 'sys.reload',
    loginWinMin: 'sys.loginWinMin',
    closeSystem: 'sys.closeSystem',
    maximize: 'sys.maximize',
  },
  pb: {
    restartApp: 'pb.restartApp',
    closeFileOrderWrite: 'pb.closeFileOrderWrite',
    closeAddon: 'pb.closeAddon',
    closeUtilityProcess: 'pb.closeUtilityProcess',
    closeMultiHideWin: 'pb.closeMultiHideWin',
    createMsgChannelPort: 'create-message-channel-between-pb-rp',
    sendWsConnectionStatus: 'pb.sendWsConnectionStatus',
    sendGatewayWinReload: 'pb-request-send-gatewayWin-reload',
    AutoAddOrderQueue: 'pb.AutoAddOrderQueue',
    ReqAutoAddOrderRmi: 'pb.ReqAutoAddOrderRmi',
    ResAutoAddOrderData: 'pb.ResAutoAddOrderData',
    ReqAutoAddOrderData: 'pb.ReqAutoAddOrderData',
    unLoadApp: 'pb.unLoadApp',
  },
  invoke: {
    dialog: 'invoke.dialog',
    getTradeWinId: 'trade.win.id',
    getReceiveWinId: 'invoke.getReceiveWinId',
    getGatewayWinId: 'gateway.win.id',
    bwInfo: 'invoke.bwInfo',
    getPrimaryDisplay: 'invoke.getPrimaryDisplay',
    getFocusDisplay: 'invoke.getFocusDisplay',
    getWindowContentSized: 'invoke.getWindowContentSized',
    getWindowIsMaximized: 'invoke.getWindowIsMaximized',
    /** Whether another terminal of this user runs: { isMultiOpen }. */
    isMultiOpen: 'invoke.isMultiOpen',
  },
  window: {
    viewShow: 'window.viewShow',
    viewHide: 'window.viewHide',
    viewReady: 'window.viewReady',
    viewMsgRequest: 'window.viewMsgRequest',
    viewRestore: 'window.viewRestore',
    viewTransfer: 'window.viewTransfer',
  },
  request: {
    port: 'request.port',
    /** As above, to the process that keeps the local tables. */
    tables: 'request.tables',
    bwAction: 'request.bwAction',
    openFileFolder: 'request.openFileFolder',
    updateMsg: 'request.updateMsg',
    modalSysSettings: 'request.modalSysSettings',
  },
  broadcast: {
    utilityProcessExit: 'broadcast.utilityProcessExit',
    utilityProcessRestart: 'broadcast.utilityProcessRestart',
  },
  /**
   * prepare: has a plugin's package checked and unpacked; answers why it can't be used, or ''. supplied: what this
   * machine's own settings put in the place of a menu's plugin. metaInfo: what the plugin of an address says of itself.
   * check: what is here of them, and whether more could be put there.
   */
  plugins: {
    prepare: 'plugins.prepare',
    supplied: 'plugins.supplied',
    metaInfo: 'plugins.metaInfo',
    check: 'plugins.check',
  },
  /** cameUp: the login window works, and has heard from the main window. fitLogin: how large the login window is to be. */
  update: { cameUp: 'update.cameUp', fitLogin: 'update.fitLogin' },
  /** How the terminal is used, for the firm's statistics. */
  usage: { track: 'usage.track' },
  edPlugins: {
    onAppQuit: 'edPlugins.onAppQuit',
  },
  winIpc: {
    tradeSendToGatewayMsg: 'winIpc.tradeSendToGatewayMsg',
  },
  storage: {
    private: 'storage.private',
  },
  message: 'message',
} as const;

/** What the local gateway says of its service, to the trading window. */
export const GATEWAY_STATUS = 'winIpc.gatewaySendToTradeMsg';

/** The trading window and the receive window talk directly on these. */
export const RECEIVE_EVENTS = {
  toReceive: 'trade-sendTo-receive-msg',
  toTrade: 'receive-sendTo-trade-msg',
  notifyPushStream: 'notify-receive-push-incr-steam',
  pushStreamData: 'receive-send-incr-steam-data',
  cacheData: 'trade-send-cache-data-to-receive',
} as const;

/** What went wrong in a page, to the main process. A note is kept on this machine as well. */
export const CRASH_EVENTS = {
  exception: 'crash.exception',
  message: 'crash.message',
  note: 'crash.note',
} as const;

/** From a window to its page, when an embedded view was created. */
export const VIEW_CREATED = 'ob:win-view-created';

/** On these a window's page drives the embedded views of that window. */
export function viewChannels(windowId: number) {
  return {
    create: `ob:view-create-${windowId}`,
    mutiCreate: `ob:views-create-${windowId}`,
    select: `ob:view-select-${windowId}`,
    doAction: `ob:view-doAction-${windowId}`,
    hide: `ob:view-hide-${windowId}`,
    remove: `ob:view-remove-${windowId}`,
    clear: `ob:view-clear-${windowId}`,
    zoom: `ob:view-zoom-${windowId}`,
    sendReadyEvent: `ob:view-send-ready-event-${windowId}`,
  };
}
