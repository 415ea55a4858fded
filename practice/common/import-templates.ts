// The sheets that users fill in: their names, and the captions of their columns.

export interface ImportTemplate {
  /**
   * Templates with one sheet use this name for the sheet as well; those for repos name their
   * sheets differently.
   */
  readonly name: string;
  /**
   * Both lists are ordered: sheets as they follow each other, captions from the first column to
   * the last.
   */
  readonly sheets: readonly { readonly name: string; readonly headers: readonly string[] }[];
}

/**
 * Captions are cut at every single space, so a caption can't contain one, and two spaces in a row
 * would make an empty column. '交易市场 证券代码 数量 权重 金额' gives five columns.
 */
const one = (name: string, headers: string): ImportTemplate => ({
  name,
  sheets: [{ name, headers: headers.split(' ') }],
});

/**
 * Both repo templates are made from these 18 captions: one takes them all, the other leaves out
 * 约定号 and has 17. A caption that is changed here changes in both.
 */
const repo =
  '外部序号 资金账号 申报类型 回购方向 回购利率 指令金额 回购期限 对方交易员 对方交易商名称 对方交易商 对方交易主体 合约编号 续做类型 变更类型 质押券处置 宽限期 约定号 备注'.split(
    ' ',
  );
/**
 * 外部序号 is the one caption that this sheet shares with the sheet of instructions. The units are
 * part of the captions, in full-width brackets and without spaces, or the split would tear them
 * off.
 */
const pledges = '外部序号 质押券代码 交易市场 质押方向 质押数量（张） 成交金额（元） 质押券性质（深市）'.split(' ');
/**
 * The instructions come first and the pledges second. Just the captions of the first sheet differ
 * between callers; the second is the same array each time.
 */
const repos = (name: string, headers: readonly string[]): ImportTemplate => ({
  name,
  sheets: [
    { name: '协议回购指令', headers },
    { name: '质押库', headers: pledges },
  ],
});

/**
 * The filter compares whole captions, so if 约定号 is renamed in `repo` without being renamed here,
 * the second template silently gets the column too. The sheet for conditional orders has field
 * names for captions: the 13 of `taskColumns` with `project_id` in front, but in another order, so
 * cells can't be carried over by position.
 */
export const importTemplates: readonly ImportTemplate[] = [
  repos('新沪深协议回购指令导入模板', repo),
  repos(
    '沪深协议回购指令导入模板',
    repo.filter((header) => header !== '约定号'),
  ),
  one('指令导入模板', '资金账号 交易市场 证券代码 业务类型 价格模式 价格类型 指令价格 指令数量 篮子编号 篮子名称'),
  one(
    '固收指令导入模板',
    '外部序号 资金账号 交易市场 债券代码 买卖方向 交易类型 是否合并申报 委托价格 委托金额 结算方式 对方交易员 对方交易主体 对方交易商 约定编号 申报备注',
  ),
  one(
    '条件单导入模板',
    'project_id instr_type stk_id bs_flag price_mode price_type offset_type offset_vol price qty effect_time condition valid_period amt',
  ),
  one('篮子导入模板', '交易市场 证券代码 数量 权重 金额'),
  one(
    'Stavel批量券源申请模板',
    '客户编号 证券代码 借入数量 借入期限 可接受最高费率 专项融券日 最迟专项融券日 可接受最小数量',
  ),
];

/** Lists of what a class of securities holds. */
export const listTemplates: Readonly<Record<string, string>> = {
  导入格式文件模板: 'market,stkcode',
  企业信用代码导入模板: 'compcode',
  ETF费率列表文件模板: 'market,stkcode,min,rate',
};

/** Order files have no captions: programs write them. */
export const orderFileTemplates: Readonly<Record<string, string>> = {
  'instr_模板.csv':
    'projectid,local_report_no,local_group_no,local_group_name,market,stkcode,bsflag,price_mode,price_type,price,qty,hedgeflag,credit_flag,algo_type,algo_price,start_time,end_time,limit_action,after_action,algo_style,softlimit_base,softlimit_type,softlimit_offset,max_amt,min_amt,part_rate,reach_limit_continue,splitAmount,enableOpenAuction,povOpen,maxPovOpen,sell_type,buy_type,remark',
  'cancel_模板.csv': 'local_cancel_no,group_flag,local_no,projectid',
};
/**
 * One name for the order files together; the keys of `orderFileTemplates` are the names of the
 * single files.
 */
export const ORDER_FILES = '文件单导入模板';

/**
 * New and changed tasks share these 13 columns and put their own numbers in front: two make 15
 * columns for a new task, three make 16 for a change. The text has no comma at either end because
 * the templates below add the one between. A column that is added or moved here moves in both
 * files; cancelling doesn't use them.
 */
const taskColumns =
  'stk_id,bs_flag,instr_type,price_mode,price_type,offset_type,offset_vol,price,qty,amt,effect_time,valid_period,condition';
/** Files that create, change and stop orders that wait for a price. */
export const taskFileTemplates: Readonly<Record<string, string>> = {
  'task_new.模板.csv': `projectid,local_task_no,${taskColumns}`,
  'task_modify.模板.csv': `projectid,local_modify_no,local_task_no,${taskColumns}`,
  'task_cancel.模板.csv': 'projectid,local_cancel_no,local_task_no',
};
/**
 * The single task files have a dot before 模板 where the order files have an underscore, so the
 * names of one group can't be built by the pattern of the other.
 */
export const TASK_FILES = '策略单导入模板';

/** What terminals write for other programs. */
export const exportFileTemplates: Readonly<Record<string, string>> = {
  'asset.csv': 'projectid,instravl,hkinstravl,netasset,stkasset,ftmargin,creditmargin,assurebalance,allasset',
  'hold.csv': 'projectid,market,stkcode,direction,schemeid,hedgeflag,stkholdqty,stkavl,costprice,ftmargin',
  'newstk.csv': 'projectid,market,stkcode,price,maxamt',
  'credit.contract.csv':
    'projectid,contract_type,cash_type,market,stkcode,contract_price,unrepaid_contract_qty,td_unrepaid_contract_qty,unrepaid_contract_amt,td_unrepaid_contract_amt,contract_status,contract_debt,contract_qty,contract_amt,contract_interest,open_date,remark,contract_sno',
  'algo.csv':
    'local_report_no,instr_no,instrstk_no,projectid,market,stkcode,hedgeflag,bsflag,instruqty,instruprice,instrustatus,algotype,algostatus,orderqty,matchqty,matchamt,matchavgprice,remark,algo_starttime,algo_endtime,completion_ratio,buymatchqty,sellmatchqty,exposure,buyavgprice,sellavgprice',
  'order.csv':
    'filename,local_group_no,local_group_name,local_report_no,instr_no,instrstk_no,projectid,market,stkcode,hedgeflag,bsflag,orderqty,orderprice,orderstatus,matchqty,matchamt,cancelqty,fees,accrued_interest,clearamt,ordertime,direct_operid,order_operid,remark,ordersno,orderextno',
  'match.csv':
    'filename,local_group_no,local_group_name,local_report_no,instr_no,instrstk_no,match_no,projectid,market,stkcode,hedgeflag,bsflag,matchtime,matchtype,matchprice,matchqty,matchamt,direct_operid,order_operid,remark,matchsno,orderextno',
  'credit_asset.csv':
    'projectid,netasset,allasset,cashasset,stkasset,creditmargin,usedcreditmargin,assurebalance,enablebalance,outbalance,frozenbalance,assureasset,finenbuybalance,sloenrepaidbalance,finenrepaidbalance,slosellbalance,slousedbalance,shortsurplusbalance,totaldebit,stibclientconcratio,reggemconcratio,registrationconcratio,perassurescalevalue,assuresecudisbalance,finenablequota,finusedquota,finmaxquota,finyearrate,finusedbail,fincompactbalance,fincompactfare,fincompactinterest,findebit,finmarketvalue,finincome,shortenablequota,slousedquota,slomaxquota,sloyearrate,slousedbail,slocompactbalance,slocompactfare,slocompactinterest,slodebit,shortmarketvalue,sloincome,othercompactbalance,othercompactinterest,otherfare,updatetime',
  'spec_stk.csv':
    'projectid,stkcode,market,createdate,compactid,compactamt,surplusamt,compactbalance,surplusbalance,refoccupedrate,refterm,validdate,refcompactstatus,interest,preoccupedinterest,occupedinterest,updatetime',
  'stk_position_gap.csv': 'projectid,stkcode,market,sloenablequota,due_amt,short_amt,stk_hold_amt,updatetime',
  'col_stk.csv': 'projectid,stkcode,market,convrate,datadate',
};
/**
 * Differs from `ORDER_FILES` in a single character, 出 for 入, so the two are easily mixed up.
 */
export const EXPORT_FILES = '文件单导出模板';
