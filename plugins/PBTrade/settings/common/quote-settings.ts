/** The keys of the quote screens, by the names under which these read them. */
export const quoteKeys = {
  back: '关闭',
  sh_stock: '上证指数',
  sz_stock: '深证成指',
  zoom_cell: '缩放右侧单元',
  index_switch1: '分时、K线切换',
  kline_switch_span: '变换K线分析周期',
  stock_info: '个股基本资料',
  add_mystock: '加自选',
  delete_mystock: '删自选',
} as const;

/** The charts' own, whatever is stored. */
export const chartKeys = {
  stock_time_span: '变换分时时段',
  index_up: '放大K线或减少连续多日分时',
  index_down: '缩小K线或增加连续多日分时',
  index_left: '向左移(分时、K线光标)',
  index_right: '向右移(分时、K线光标)',
  index_switch2: '分时、K线切换',
} as const;

/** What a security is first shown as. */
export const quoteChoices = {
  trade_time_index: '交易时段默认看',
  closed_time_index: '非交易时段默认看',
} as const;
