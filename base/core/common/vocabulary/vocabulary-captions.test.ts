/*
 * Pins the shared tables by their number of entries and by single values that other code depends
 * on, then checks the caption lookup and the plugin bar. The expectations are literals, so a
 * deliberate change to a table has to be made here as well.
 */
import { describe, expect, it } from 'vitest';
import { AppConstants, Events } from './app-constants';
import { businessProps } from './business-props';
import { captionOf, Dict } from './captions';
import { Constants, tradingRiskOperation } from './constants';
import { ADMIN_MENU, ADMIN_SYS_MENU, MENU_MODULE_ID, PB_MENU, pluginBar, SYS_MENU } from './menus';
import { pbtradepopupConfig } from './popup-config';
import { PreferenceSetting } from './preference-setting';
import { SYS_PARAMS } from './sys-params';
import { TradeBSFlag } from './trade-types';

describe('the tables', () => {
  // Only the top-level keys are counted: a code added inside one of the caption tables of `Dict`
  // doesn't change its 129.
  it.each([
    ['menus', PB_MENU, 276],
    ['back-office menus', ADMIN_MENU, 33],
    ['caption tables', Dict, 129],
    ['business flags', businessProps, 235],
    ['system parameters', SYS_PARAMS, 141],
    ['application events', Events, 67],
    ['groups of popups', pbtradepopupConfig, 24],
  ])('hold every entry: %s', (_name, table, count) => {
    expect(Object.keys(table)).toHaveLength(count);
  });

  it('caption every business flag of one or two characters', () => {
    // A new flag without an entry of its own in `businessProps` lengthens this list and fails the
    // test. The two names expected below are the ones that have none.
    const silent = Object.entries(TradeBSFlag).filter(([, flag]) => !Object.hasOwn(businessProps, flag));
    expect(silent.map(([name]) => name)).toEqual(['MRLZ', 'MCLZ']);
  });

  // Rows that compare two table entries make sure that both names keep one value, whatever it is.
  // The other rows fix the value itself, including its unusual spelling.
  it.each([
    ['another menu than its neighbours', PB_MENU.OTC, 990416051],
    ['one menu counts for two rights', PB_MENU.T0_TRADE, PB_MENU.T0_TRADE_STANDARD],
    ['a module by its menu', MENU_MODULE_ID.JCYD, '99002700-L'],
    ['an event that is spelled wrong', Events.SetLang, 'CONFIG.SETlANG'],
    ['another one', Events.SetExport, 'CONFIG.SETEXPROT'],
    ['credit accounts', AppConstants.AccountTypes.CREDIT, 7],
    ['one channel under two names', AppConstants.tradeRecordDB.channelName, AppConstants.SqliteDataWriteFinish],
    ['a stored shortcut', PreferenceSetting.pbtradeshortcuts.cancell_order, 'F5'],
    ['two names of one parameter', SYS_PARAMS.WEB_HOST, SYS_PARAMS.FUND_PRODUCTS_IFRAME_SRC],
    ['a number among texts', Constants.marketCodeCn.GG, 8],
    ['the later name of a number', Constants.opTypeToopType[1], 'MarginTransfer'],
    ['a notice without a type', Constants.notice_sub_type_to_type['zz'], undefined],
  ])('keep what others rely on: %s', (_name, value, expected) => {
    expect(value).toBe(expected);
  });
});

describe('captions', () => {
  // Codes are matched as exact text: `0k` and `0K` are different businesses, and `08` is found
  // where `8` is not. The number 0 and `true` must still find their captions. Each expected string
  // is the text, a space and the colour, so a caption without a colour ends in a space.
  // `constructor` must give nothing, although every plain object inherits a property of that name.
  it.each([
    ['lower case', Dict.TradeBSFlag, '0k', '转换 red'],
    ['upper case is another business', Dict.TradeBSFlag, '0K', '网下现金认购 red'],
    ['one code in one field', Dict.price_type, 'a', '对手方最优价格 '],
    ['and in the next', Dict.stockoption_price_type, 'a', '对手方最优 '],
    ['a code with a leading zero', Dict.instr_status, '08', '已委托 '],
    ['without it', Dict.instr_status, '8', undefined],
    ['a number', Dict.notice_level, 0, '紧急 red'],
    ['a truth value', Dict.stop_status, true, '停牌 '],
    ['a side first, then the code', Dict.numTypeOpt.Sale, '5', '可用持仓比例 '],
    ['colours from a table of their own', Dict.bprConstractStatusCn, '4', '续作申报 light-gray'],
    ['no risk control', Constants.riskOperation, '-1', '无风控 gray'],
    ['no risk control in the trading plugin', tradingRiskOperation, '-1', '通过 green'],
    ['a code that every object has', Dict.order_status, 'constructor', undefined],
    ['no code', Dict.order_status, undefined, undefined],
  ])('%s', (_name, table, code, expected) => {
    const caption = captionOf(table, code);
    // A missing caption passes through as `undefined`, so a miss can be told from a caption with
    // empty text.
    expect(caption && `${caption.text} ${caption.color}`).toBe(expected);
  });
});

describe('the plugin bar', () => {
  it('sorts by order, without one first, and keeps the places of equals', () => {
    // The string lists the ids in their final order, so a new menu entry has to be inserted at the
    // place where sorting puts it.
    expect(SYS_MENU.map((entry) => entry.id).join(' ')).toBe(
      'StockQuote InforManagement HOME DEFAULT LEVEL2 FundResearch searchReport PBTrade T0Trade FundStore Strategy ' +
        'QXQUANT Query BONDMANAGE 99002700-L POSTINVEST Operation TRADINGBOX',
    );
  });

  it('reads the menu of a back-office entry from its id, and drops what is hidden', () => {
    expect(ADMIN_SYS_MENU.slice(0, 3).map((entry) => entry.menuId)).toEqual([12000000, 20000000, 68030000]);
    const entry = { id: '7-A', pluginId: 'PBTrade', title: '' } as const;
    // Both inputs differ only in `hide`, so a single result proves that the hidden one was
    // dropped. The other gains a preview and the order 0, neither of which it named.
    expect(pluginBar([{ ...entry, hide: true }, entry])).toEqual([{ ...entry, preview: 'money', order: 0 }]);
  });
});
