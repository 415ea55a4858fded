/** Names of what the message manager tells the window's parts. */
export const MSG_EVENTS = {
  loginMenuInited: 'login.init.menu',
  loginAdminInitFinish: 'login.admin.init.finish',
  login: 'login',
  loginCallback: 'loginCallback',
  loginSuccess: 'loginSuccess',
  loginFinish: 'loginFinish',
  baseInfoLoaded: 'proto_base_info',
  managerInfoNotice: 'manager.info.notice',
  loadBaseCache: 'loadBaseCache',
  loadLoginData: 'loadLoginData',
  adminCacheLoadProcessNotify: 'admin.cache.load.process.tip.notify',
  preLoginCheckCallback: 'preLoginCheck.callback',
  openSqlite: 'openSqlite',
  enableFileInterfaceExport: 'enableFileInterface.export',
  receiveProcessMode: 'receiveProcessMode',
  basePbtrade: 'base.pbtrade',
  loadingFinished: 'loading.finished',
  /** Rows { event_name, funcid, projectid }: data of the firm that the terminal has loaded is another now. */
  dataChange: 'data_change_event',
  /**
   * There is a line again, or there may have been none for a moment. What the firm has said meanwhile, as that somebody has changed
   * something, it doesn't repeat: who hears of it in no other way asks now.
   */
  lineBack: 'line.back',
  sysParamsLoaded: 'sys.params.loaded',
  noticeFull: 'notice.FULL',
  noticeIncr: 'notice.INCR',
  msgNotice: 'msg.notice',
  /** The investment calendar: rows { eventid, stat } of what has changed, or nothing when it is much. */
  calendarEvent: 'customer.calendar.event',
  /** There is a new message of it. */
  calendarMsg: 'customer.calendar.msg',
  /** A strategy of the user is in another state: rows that begin with its instance's number. */
  instanceChange: 'kelvo.instance.change.event',
  /** What strategies say while they run. */
  instanceLog: 'kelvo.instance.log',
  fastfileIncr: 'fastfile.INCR',
  assetFull: 'asset.FULL',
  assetIncr: 'asset.INCR',
  assetPushSync: 'asset.push.sync',
  multit0userinfo: 'multit0userinfo',
  /** The exchanges or the firm keep an eye on other securities now. */
  monitorStockUpdate: 'monitorStockUpdate',
  /** Another day has begun, and what is known of securities is as it holds there. */
  securitiesRenewed: 'securities.renewed',
  /** Names of codes, hours of trade and parameters are as administrators have set them by this morning. */
  settingsRenewed: 'settings.renewed',
  cacheAssetsUpdate: 'cacheAssetsUpdate',
  stkholdINCR: 'stkhold.INCR',
} as const;
