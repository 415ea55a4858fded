import { Emitter, type Event } from '../../base/core/common/lifecycle';

/** One entry of a dictionary that the firm's servers send after the login. */
export interface DictRow {
  dictitem: string | number;
  subitem: string;
  subitemname: string;
}

/** The name for each code, "" for a code that was never sent. */
export type DictNames = { raws: DictRow[] } & { [code: string]: string };

/** The dictionaries that have a name, spelled as the firm's systems spell them. */
const dictNames = [
  'instr_QXAlgo_status',
  'QXAlgo_type',
  'markets',
  'bsflags',
  'universal_markets',
  'price_type',
  'special_authority',
  'risk_bsflag',
  'risk_calc_type',
  'account_apply_busitye',
  'risk_hold_direction',
  'risk_price_type',
  'risk_factor_bwlist',
  'stk_transfer_status',
  'risk_oper_range',
  'strategy_file_oper_status',
  'strategy_file_oper_type',
  'strategy_instance_status',
  'strategy_instance_oper_type',
  'strategy_instance_run_model',
  'strategy_instance_oper_status',
  'strategy_instance_log_level',
  'syscall_deny_list_options',
  'stock_type',
  'special_contract_business_type',
  'reservation_status',
  'match_status',
  'match_complete_status',
  'order_status',
  'exchange_type',
  'entrust_bs',
  'entrust_prop',
  'bond_investor_type',
  'bondtrade_trans_status',
  'settle_type',
  'settle_period',
  'entrust_hq_type',
  'investment_calendar_event_type',
  'investment_calendar_busi_type',
  'investment_calendar_sub_busi_type',
  'investment_calendar_sub_event_type',
  'investment_calendar_category',
  'charge_type',
  'chaneltype',
  'ofcode_status',
  'dynamic_class_type',
  'dynamic_class_grade_type',
  'bond_clear_speed',
  'bond_settle_type',
  'grouptype',
  'work_flow_user_type',
  'opertype',
  'instradetype',
  'flowtype',
  'instropertype',
  'multiT0_hold_type',
  'tradernolog',
  'approvernolog',
  'floworder',
  'algoPerformancetype',
  'hs_scu_stktype',
  'algo_service_providers',
] as const;

type DictName = (typeof dictNames)[number];

/** The firm's dictionaries: what its codes are called. */
export type SystemDict = Record<DictName, DictNames> & {
  /** As they were last sent. */
  serverRawList: readonly DictRow[];
  /** The entries of each dictionary by its item, sorted by their code. */
  dictMap: Record<string, DictRow[]>;
  /** What a code is called in any dictionary, those too that have a number for a name. "" when it was never sent. */
  nameOf(item: string, code: string): string;
  /** Takes the place of what was there. */
  init(rows: readonly DictRow[]): void;
  readonly onInit: Event<void>;
};

/** `itemNames` tells which named dictionary an item fills, where it isn't the one of the same name. */
export function createSystemDict(itemNames: Readonly<Record<string, DictName>> = {}): SystemDict {
  const filled = new Emitter<void>();
  const dict: SystemDict = { ...emptyDicts(), serverRawList: [], dictMap: {}, nameOf, init, onInit: filled.event };
  return dict;

  function nameOf(item: string, code: string): string {
    if (isDictName(item)) return dict[item][code] ?? '';
    return dict.dictMap[item]?.find(({ subitem }) => subitem === code)?.subitemname ?? '';
  }

  function init(rows: readonly DictRow[]): void {
    Object.assign(dict, emptyDicts(), { serverRawList: rows, dictMap: Object.create(null) });
    for (const row of rows) {
      const item = String(row.dictitem);
      dict.dictMap[item] ??= [];
      dict.dictMap[item].push(row);
      const name = itemNames[item] ?? item;
      if (!isDictName(name)) continue;
      dict[name].raws.push(row);
      dict[name][row.subitem] = row.subitemname;
    }
    for (const list of Object.values(dict.dictMap)) list.sort(bySubitem);
    filled.fire();
  }
}

function isDictName(name: string): name is DictName {
  return (dictNames as readonly string[]).includes(name);
}

function emptyDicts(): Record<DictName, DictNames> {
  return Object.fromEntries(dictNames.map((name) => [name, emptyNames()])) as Record<DictName, DictNames>;
}

function emptyNames(): DictNames {
  const names = Object.assign(Object.create(null), { raws: [] }) as DictNames;
  return new Proxy(names, {
    get: (known, code) => (typeof code === 'string' ? (known[code] ?? '') : undefined),
  });
}

function bySubitem(one: DictRow, other: DictRow): number {
  return one.subitem < other.subitem ? -1 : Number(one.subitem > other.subitem);
}
