import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { dictionaryRows } from '../base-info/parameters';
import { versionFault } from './versions';

// The firm's dictionaries: what codes are called. Administrators change them, and terminals get them with their next login.

/** Which group each stands in, and what it is called. All others are of the programs. */
const names: Readonly<Record<string, readonly [group: number, name: string]>> = {
  4: [1, '市场代码'],
  14000: [9, '是否'],
  20005: [3, '产品类型'],
  20006: [3, '产品状态'],
  23004: [1, '篮子权重类型'],
  25308: [2, '债券回售业务'],
  26028: [2, '债券交易平台'],
  40047: [1, '篮子共享类型'],
  50004: [1, '委托状态代码'],
  50022: [1, '买卖方向代码'],
  50028: [5, '柜台类型'],
  50034: [1, '价格类型代码'],
  50038: [1, '投机套保标志'],
  50140: [5, '客户标志'],
  70012: [9, '任务状态'],
  70017: [9, '步骤状态'],
  70021: [9, '文件类型'],
  70030: [9, '处理状态'],
  70032: [5, '业务标签'],
  80030: [3, '资金调整类型'],
  80032: [9, '调整时点'],
  81234: [5, '资金账户类型'],
  90022: [1, '成分替换类型'],
  203000: [4, '交易类别'],
  203001: [4, '买卖方向'],
  203003: [4, '报价回购业务'],
  203018: [4, '申报状态'],
  203021: [4, '流水类型'],
  203022: [4, '期权持仓类型'],
  203023: [4, '开平标志'],
  203024: [4, '备兑标志'],
  203027: [4, '基金业务类型'],
  203600: [4, 'ATP委托方向'],
  203601: [4, 'ATP委托状态'],
  203602: [4, 'ATP成交类型'],
  203650: [4, 'HTS委托方向'],
  203651: [4, 'HTS委托状态'],
  203900: [4, '资金流水业务'],
  900001: [3, 'ETF申赎方式'],
  900005: [4, '交易市场'],
  900033: [3, '币种代码'],
  910015: [9, '算法类型'],
  920097: [4, '非交易业务'],
  920114: [4, '托管市场'],
  ...{ markets: [1, '市场'], bsflags: [1, '买卖方向'], price_type: [1, '价格类型'], order_status: [1, '委托状态'] },
  ...{ match_status: [1, '成交状态'], exchange_type: [1, '交易所'], instradetype: [1, '指令交易类型'] },
  ...{
    flowtype: [1, '流程类型'],
    instropertype: [1, '指令操作'],
    opertype: [1, '操作类型'],
    stock_type: [2, '证券类型'],
  },
  ...{ bond_clear_speed: [2, '债券清算速度'], settle_type: [2, '结算方式'], settle_period: [2, '结算周期'] },
  ...{ bond_investor_type: [2, '债券投资者类型'], entrust_prop: [2, '申报类型'], entrust_bs: [2, '申报方向'] },
  ...{ 203017: [3, '基金状态'], 203012: [3, '基金收费方式'], 203020: [2, '债券评级'], 203025: [3, '币种'] },
  ...{ 920074: [3, '回执类型'], 920094: [4, '股份性质'], 920095: [4, '业务类别'], 920096: [4, '清算状态'] },
  ...{ 50078: [5, '业务权限'], 11014: [5, '角色属性'], 11011: [5, '菜单模板类型'], 12002: [5, '用户类型'] },
  ...{ 15000: [5, '用户权限状态'], 50061: [5, '业务操作权限'], 90035: [5, '投资范围'] },
};
const groups = { 1: '交易', 2: '债券', 3: '基金', 4: '查询', 5: '用户', 9: '程序' };
const GROUPS = '22';

interface Dictionary {
  readonly dictgroupid: string;
  readonly itemname: string;
  readonly version: number;
  readonly entries: Map<string, string>;
}

/** The dictionary's own row is no entry. */
const OWN_ROW = ' ';

export class FirmDictionaries {
  private readonly all = new Map<string, Dictionary>();

  constructor(
    more: Readonly<
      Record<string, readonly [group: number, name: string, entries: Readonly<Record<string, string>>]>
    > = {},
  ) {
    for (const { dictitem, subitem, subitemname } of dictionaryRows) {
      const id = textOf(dictitem);
      const [group, itemname] = names[id] ?? [9, id];
      const known = this.all.get(id) ?? { dictgroupid: String(group), itemname, version: 1, entries: new Map() };
      known.entries.set(textOf(subitem), textOf(subitemname));
      this.all.set(id, known);
    }
    for (const [id, [group, itemname, entries]] of Object.entries({
      [GROUPS]: [9, '字典分组', groups] as const,
      ...more,
    })) {
      this.all.set(id, { dictgroupid: String(group), itemname, version: 1, entries: new Map(Object.entries(entries)) });
    }
  }

  /** As terminals load them. */
  rows(): TradeRow[] {
    return [...this.all].flatMap(([dictitem, { entries }]) =>
      [...entries].map(([subitem, subitemname]) => ({ dictitem, subitem, subitemname })),
    );
  }

  codesOf(dictitem: string): string[] {
    return [...(this.all.get(dictitem)?.entries.keys() ?? [])];
  }

  /** As administrators see them: each with a row of its own before its entries. */
  describe(): TradeRow[] {
    return [...this.all].flatMap(([dictitem, { entries, ...own }]) =>
      [[OWN_ROW, ''] as const, ...entries].map(([subitem, subitemname]) => ({
        dictitem,
        ...own,
        subitem,
        subitemname,
      })),
    );
  }

  /** Changes a dictionary, or one of its entries when `subitem` names it. Answers why not, or ''. */
  change(params: TradeRow): string {
    const [dictitem, subitem, action] = ['dictitem', 'subitem', 'action'].map((name) => textOf(params[name])) as [
      string,
      string,
      string,
    ];
    const known = this.all.get(dictitem);
    if (!known) return `没有此字典：${dictitem}`;
    const stale = versionFault(known, params, `字典${known.itemname}(${dictitem})`);
    if (stale) return stale;
    const isOwn = !subitem.trim();
    const fault = isOwn ? this.changeOwn(dictitem, known, action, params) : changeEntry(known, subitem, action, params);
    const now = this.all.get(dictitem);
    if (!fault && now) this.all.set(dictitem, { ...now, version: known.version + 1 });
    return fault;
  }

  private changeOwn(dictitem: string, known: Dictionary, action: string, params: TradeRow): string {
    if (action === 'D') {
      if (dictitem === GROUPS) return '字典分组不能删除';
      this.all.delete(dictitem);
      return '';
    }
    if (action !== 'U') return `操作类型${action}有误`;
    const [itemname, dictgroupid] = [textOf(params['itemname']).trim(), textOf(params['dictgroupid'])];
    if (!itemname) return '字典名称不能为空';
    if (!this.codesOf(GROUPS).includes(dictgroupid)) return `没有此字典分组：${dictgroupid}`;
    this.all.set(dictitem, { ...known, itemname, dictgroupid });
    return '';
  }
}

function changeEntry({ entries }: Dictionary, subitem: string, action: string, params: TradeRow): string {
  const isThere = entries.has(subitem);
  if (action === 'A' && isThere) return `字典子项${subitem}已存在`;
  if (action !== 'A' && !isThere) return `字典子项${subitem}不存在，可能已被删除`;
  if (action === 'D') {
    entries.delete(subitem);
    return '';
  }
  if (action !== 'A' && action !== 'U') return `操作类型${action}有误`;
  const subitemname = textOf(params['subitemname']).trim();
  if (!subitemname) return '字典条目名称不能为空';
  entries.set(subitem, subitemname);
  return '';
}
