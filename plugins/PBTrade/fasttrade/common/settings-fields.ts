import { CashType, Dict, PB_MENU, PriceType, quoteSource } from '@ob/trade';

// What traders can set on the fast trading screens, as tables. All values are texts: "1" and "0" for on and off, lists with
// commas.

export interface SettingOption {
  readonly label: string;
  readonly value: string;
}

export interface SettingField {
  readonly field: string;
  readonly text: string;
  /** "select" takes one option, "Select" any number of them. */
  readonly type: 'input' | 'checkbox' | 'select' | 'Select' | 'textarea' | 'shortcutKeys';
  readonly option?: readonly SettingOption[];
  readonly defaultValue: string;
  /** What holds for users without the right to the field's group. */
  readonly noAuthDefaultValue?: string;
  readonly minValue?: number;
  readonly maxValue?: number;
  /** True: the value is wrong. */
  validate?(value: string): boolean;
  readonly unit?: string;
  readonly placeholder?: string;
  readonly desc?: string;
  /** A text, not a number. */
  readonly isNumber?: false;
  readonly decimals?: number;
  readonly child?: readonly SettingField[];
}

export interface SettingGroup {
  readonly id: string;
  readonly label: string;
  /** Only users who have this menu own the group. */
  readonly menu?: number;
  readonly fields: readonly SettingField[];
}

const optionsOf = (captions: object): SettingOption[] =>
  Object.entries(captions).map(([value, label]) => ({ value, label: String(label) }));

const { LAST_PRICE, MATCH_PRICE_ONE, OWN_PRICE_ONE } = PriceType;
const priceLevels = [LAST_PRICE, MATCH_PRICE_ONE, OWN_PRICE_ONE].map((value) => ({
  value,
  label: Dict.price_type[value] ?? value,
}));

const on = '1';
const off = '0';
const number = (value: string) => value !== '' && !Number.isFinite(Number(value));

const offset = (side: 'buy' | 'sell', text: string): SettingField => ({
  ...{ field: `${side}_price_level_offset`, text, type: 'input', defaultValue: '0', unit: '元', decimals: 3 },
  ...{ minValue: -100, maxValue: 100, validate: number },
});

const prices: readonly SettingField[] = [
  {
    ...{ field: 'quote_source', text: '行情源', type: 'select', defaultValue: quoteSource.normal },
    option: optionsOf(Dict.quoteSource),
  },
  {
    ...{ field: 'buy_price_level', text: '买入价格', type: 'select', option: priceLevels },
    ...{ defaultValue: MATCH_PRICE_ONE, child: [offset('buy', '买入加价')] },
  },
  {
    ...{ field: 'sell_price_level', text: '卖出价格', type: 'select', option: priceLevels },
    ...{ defaultValue: MATCH_PRICE_ONE, child: [offset('sell', '卖出加价')] },
  },
  {
    ...{ field: 'price_digits', text: '价格保留小数', type: 'input', defaultValue: '3', unit: '位' },
    ...{ minValue: 0, maxValue: 3, desc: '不超过证券本身的小数位数' },
  },
  {
    ...{ field: 'price_region', text: '自动选中末尾', type: 'input', defaultValue: '0', unit: '位' },
    ...{ minValue: 0, maxValue: 3, desc: '进入价格框时选中末尾几位，直接改写；0为全选' },
  },
  {
    ...{ field: 'price_increment', text: '加减键步长', type: 'input', defaultValue: '0.01', unit: '元' },
    ...{ minValue: 0.001, maxValue: 100, decimals: 3 },
  },
  {
    ...{ field: 'auto_flush_price', text: '刷新价格', type: 'checkbox', defaultValue: on },
    desc: '按买入、卖出键时按最新行情重填价格',
  },
  {
    ...{ field: 'kg_backspace', text: '空格键', type: 'checkbox', defaultValue: off },
    desc: '在价格框中删除最后一位',
  },
];

const quantities: readonly SettingField[] = [
  {
    ...{ field: 'balance_default', text: '每笔买入金额', type: 'input', defaultValue: '', unit: '元' },
    ...{ minValue: 0, decimals: 2, placeholder: '不按金额', desc: '按金额折算买入数量；留空则按默认数量' },
  },
  {
    ...{ field: 'buy_amount_default', text: '默认买入数量', type: 'input', defaultValue: '', minValue: 0 },
    placeholder: '最大可买',
  },
  {
    ...{ field: 'sell_amount_default', text: '默认卖出数量', type: 'input', defaultValue: '', minValue: 0 },
    placeholder: '最大可卖',
  },
  {
    ...{ field: 'deposit_rate', text: '预留费率', type: 'input', defaultValue: '5', unit: '‱' },
    ...{ minValue: 0, maxValue: 1000 },
  },
  {
    ...{ field: 'enableBalance', text: '可用资金', type: 'select', defaultValue: on },
    option: [
      { value: on, label: '系统可用' },
      { value: off, label: '柜台可用' },
    ],
  },
];

const securities = (stockTypes: readonly SettingOption[]): readonly SettingField[] => [
  {
    ...{ field: 'tradeType', text: '可交易类型', type: 'Select', isNumber: false, option: stockTypes },
    ...{ defaultValue: stockTypes.map(({ value }) => value).join(), placeholder: '全部类型' },
  },
  {
    ...{ field: 'stock_backlist', text: '不可交易代码', type: 'textarea', isNumber: false, defaultValue: '' },
    placeholder: '如 600000.SH,000001.SZ，用英文逗号分割',
  },
  {
    ...{ field: 'fav_stock_list', text: '常用代码', type: 'textarea', isNumber: false, defaultValue: '' },
    placeholder: '如 600000,000001，用英文逗号分割',
  },
  {
    ...{ field: 'gp_flag', text: '非回转证券', type: 'checkbox', defaultValue: on },
    desc: '允许交易当日买入不能卖出的证券',
  },
];

const orders: readonly SettingField[] = [
  {
    ...{ field: 'cancle_order_time', text: '撤单后再下单', type: 'input', defaultValue: '3000', unit: '毫秒' },
    ...{ minValue: 0, maxValue: 60_000, desc: '撤单后在此时间内按回车，撤单成功即再次下单；0为关闭' },
  },
  {
    ...{ field: 'cancleByWthOrPch', text: '单笔撤单', type: 'select', defaultValue: '0' },
    option: [
      { value: '0', label: '按委托' },
      { value: '1', label: '按批次' },
    ],
  },
  {
    ...{ field: 'show_scrap_order', text: '废单', type: 'checkbox', defaultValue: on },
    desc: '在今日成交中显示被拒绝的委托',
  },
  {
    ...{ field: 'renderInterval', text: '列表刷新间隔', type: 'input', defaultValue: '100', unit: '毫秒' },
    ...{ minValue: 0, maxValue: 5000 },
  },
];

/** The trader has saved his settings: what he left empty there is meant. */
export const SAVED = 'isSaved';

/** Kept with the settings, and chosen on the screen itself. */
const hidden: readonly SettingField[] = [
  { field: SAVED, text: '已设置', type: 'checkbox', defaultValue: off },
  { field: 'hidden_other_menu', text: '隐藏非T0菜单', type: 'checkbox', defaultValue: off },
  { field: 'bsflagBuy', text: '买入方向', type: 'input', isNumber: false, defaultValue: '' },
  { field: 'bsflagSale', text: '卖出方向', type: 'input', isNumber: false, defaultValue: '' },
];

const cash = Object.entries(Dict.cashType).map(([value, label]) => ({ value, label }));
const lending: readonly SettingField[] = [
  {
    ...{ field: 'cash_type', text: '融券头寸', type: 'select', option: cash },
    ...{ defaultValue: CashType.NORMAL_CASH, noAuthDefaultValue: CashType.NORMAL_CASH },
  },
];
const allIn: readonly SettingField[] = [
  {
    ...{ field: 'backstageAllInOrder', text: '全仓下单', type: 'checkbox', defaultValue: off, noAuthDefaultValue: off },
    desc: '提供撤单再下单和全仓选项，数量由后台计算',
  },
];

export type KeyAction =
  | 'buy'
  | 'sale'
  | 'cancle'
  | 'allCancle'
  | 'configpanel'
  | 'enter'
  | 'refresh'
  | 'esc'
  | 'fund'
  | 'order'
  | 'tilde'
  | 'bsflag'
  | 'lock';
export type ActionKeys = Readonly<Partial<Record<KeyAction, string>>>;

export const fastKeys: ActionKeys = {
  ...{ buy: 'F1', sale: 'F2', cancle: 'F3', allCancle: 'F4', refresh: 'F5', esc: 'F6', fund: 'F7', order: 'F8' },
  ...{ bsflag: 'F9', configpanel: 'F10', enter: 'enter', tilde: 'tilde' },
};

/** Those that day traders begin with. */
export const dayTraderKeys: ActionKeys = { ...fastKeys, esc: 'esc', lock: 'F6' };

const keyCaptions: Readonly<Partial<Record<KeyAction, string>>> = {
  ...{
    buy: '买入',
    sale: '卖出',
    cancle: '撤单',
    allCancle: '全撤',
    refresh: '撤单再下单',
    lock: '锁定全部',
  },
  ...{ fund: '资金股份', order: '今日委托', bsflag: '两融方向', esc: '回到可撤单' },
};
const keys = [
  ...Array.from({ length: 9 }, (_, index) => ({ value: `F${index + 1}`, label: `F${index + 1}` })),
  { value: 'esc', label: 'ESC' },
];
/** The others are the same for everybody. */
const fixedKeys: readonly SettingField[] = (['configpanel', 'enter', 'tilde'] as const).map((field) => ({
  ...{ field, text: field, type: 'input', isNumber: false, defaultValue: dayTraderKeys[field]! },
}));

export const SHORTCUTS = 'shortcutKeys';

export function fastGroups(stockTypes: readonly SettingOption[]): readonly SettingGroup[] {
  return [
    { id: 'price', label: '价格', fields: prices },
    { id: 'quantity', label: '数量', fields: [...quantities, ...lending] },
    { id: 'stock', label: '证券', fields: securities(stockTypes) },
    { id: 'order', label: '委托', fields: orders },
    { id: '', label: '', fields: hidden },
  ];
}

export function dayTraderGroups(stockTypes: readonly SettingOption[]): readonly SettingGroup[] {
  const [price, quantity, stock, order, none] = fastGroups(stockTypes) as [
    SettingGroup,
    SettingGroup,
    SettingGroup,
    SettingGroup,
    SettingGroup,
  ];
  return [
    price,
    { ...quantity, fields: quantities },
    stock,
    order,
    { id: 'lending', label: '融券', menu: PB_MENU.T0_TRADE_STANDARD_LENDING, fields: lending },
    { id: 'allIn', label: '全仓', menu: PB_MENU.T0_TRADE_STANDARD_ALLIN, fields: allIn },
    {
      ...{ id: SHORTCUTS, label: '快捷键' },
      fields: Object.entries(keyCaptions).map(([field, text]) => ({
        ...{ field, text, type: 'shortcutKeys', isNumber: false, option: keys },
        defaultValue: dayTraderKeys[field as KeyAction]!,
      })),
    },
    { ...none, fields: [...none.fields, ...fixedKeys] },
  ];
}
