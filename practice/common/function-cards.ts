/*
 * Builds the cards once per instance from a fixed table, numbering them by their place in it, and
 * keeps each user's liked cards in memory as pairs of those numbers. Reading a user's likes and
 * changing them share one default, so a first change starts from what the user was already shown.
 * A change is checked against the cards that were built, and the answer is an empty string when it
 * was made.
 */
import { PB_MENU as M } from '../../base/core/common/vocabulary/menus';

// What the home page leads to: the terminal's functions as cards, by category, and which of them each user likes.

export interface FunctionCard {
  parentId: string;
  minorId: string;
  minorName: string;
  minorIcon: string;
  businessScenario: string[];
  functionDesc: string[];
  operationDesc: string;
  op_desc_url: string;
  menuId: string;
}

/**
 * `descriptions` is one string that is split at spaces. Without `manual`, the card links to the
 * manual under the origin.
 */
type Entry = [name: string, menuId: string | number, scenario: string, descriptions: string, manual?: 'none' | 'local'];

/**
 * The order here makes the ids, so an entry put in between renumbers those behind it. 期货指令, fourth
 * in the first category, gets parentId '1' and minorId '104'.
 */
const categories: Readonly<Record<string, readonly Entry[]>> = {
  交易下单: [
    ['单券指令', M.SINGLE_INST, '股票', '多账户 批量'],
    ['篮子指令', M.BASKET_INST, '组合', '篮子 调仓'],
    ['新股申购', M.IPO_INST, '打新', '一键 全产品'],
    ['期货指令', M.FUTURES_INST, '衍生品', '开平 锁仓'],
    ['期现对冲', M.HEDGE_INST, '衍生品', '基差 对冲'],
    ['股票期权', M.STOCKOPTION, '衍生品', '交易 行权'],
    ['债券交易', M.BOND_INST, '固收', '报价 回购'],
    ['指令导入', M.FILE_INSTR_IMPORT, '批量', '表格 导入'],
    ['条件单', M.CONDITION_ORDER, '自动', '触价 定时'],
    ['打板交易', M.LIMIT_UP_TRADE, '自动', '涨停 排队', 'none'],
  ],
  查询与设置: [
    // a place inside the menu's page
    ['优选基金', `${M.PREMIUM_SELECTION_WEB}|/premium/list`, '基金', '优选 费率'],
    ['资金流水', M.FUNDS_FLOW, '查询', '流水 导出'],
    ['交易设置', 'setting|PBTradeSettingsIcon|reminders', '设置', '确认 提醒'],
    ['回单自动发送', M.RECEIPT_SENDING_SETTING_WEB, '查询', '邮件 定时', 'local'],
    ['尚未开放', '', '', '敬请期待', 'none'],
  ],
};

export class FunctionCards {
  readonly categories: readonly { majorName: string; subCategoryList: readonly FunctionCard[] }[];
  /**
   * A user without an entry has changed nothing yet and gets the default. An empty list is
   * different: that user has taken back every like, and it stays empty.
   */
  private readonly liked = new Map<number, { parentId: string; minorId: string }[]>();

  constructor(origin: string) {
    this.categories = Object.entries(categories).map(([majorName, entries], major) => ({
      majorName,
      subCategoryList: entries.map(([minorName, menuId, scenario, descriptions, manual], minor) => ({
        ...{ parentId: String(major + 1), minorId: `${major + 1}${String(minor + 1).padStart(2, '0')}`, minorName },
        ...{ menuId: String(menuId), minorIcon: '' },
        ...{ businessScenario: scenario ? [scenario] : [], functionDesc: descriptions.split(' ') },
        // one has an address that nobody may open
        operationDesc: manual === 'none' ? '' : manual === 'local' ? 'file:///etc/hosts' : `${origin}/sites/manual`,
        op_desc_url: minor === 0 ? `${origin}/pictures/1.svg` : '',
      })),
    }));
  }

  likedBy(uid: number): readonly { parentId: string; minorId: string }[] {
    const first = this.categories[0]!.subCategoryList.slice(0, 3).map(({ parentId, minorId }) => ({
      parentId,
      minorId,
    }));
    return this.liked.get(uid) ?? first;
  }

  /** Answers what is wrong with it. */
  like(uid: number, parentId: string, minorId: string, isLiked: boolean): string {
    // Both ids must match on the same card: '2' with '104' is refused, although each exists.
    const isCard = (card: { parentId: string; minorId: string }) =>
      card.parentId === parentId && card.minorId === minorId;
    if (!this.categories.some(({ subCategoryList }) => subCategoryList.some(isCard))) return '没有该功能卡片';
    // Taking the card out first keeps it from standing there twice; liking it again moves it to
    // the end. A new user who unlikes '102' is left with '101' and '103', because the default is
    // what gets filtered.
    const others = this.likedBy(uid).filter((card) => !isCard(card));
    this.liked.set(uid, isLiked ? [...others, { parentId, minorId }] : others);
    return '';
  }
}
