/*
 * Names the codes that an instruction carries from its creation through approval, distribution and
 * execution to matching. Each of these stages has a status table of its own, so the state of one
 * instruction is read from several fields, not one. Flow types say which posts take part, and two
 * lists sort them by the post that begins. Further tables tell where instructions and orders come
 * from and how an amount is meant. Several names are aliases of one object, and a few tables are
 * the reverse of another, so related tables have to change together.
 */
import { byCode } from '../by-code';
import { names } from '../names';

// Instructions and the workflow that they pass.

/** The parts of the trade that have a screen, settings and algorithms of their own. */
export const BusinessCatalog = names(
  'instr',
  'minstr',
  'fund',
  'multi_share_holder_fund',
  'fundManagement',
  'bond',
  'bond_manage',
  'futures',
  'hedgefutures',
  'stockOption',
  'universal',
  'filetrade',
  'condition_order',
  'intentionTrade',
  'simpleTrade',
  'neeq',
  'systemSetting',
);

/** Of an intention: what a manager wants done, and leaves to a trader. */
export const adviceStatus = { normal: '1', revoked: '3', stoped: '8', expired: '9' } as const;

/**
 * The preliminary number cannot be had by a fixed step: it is one below for Direct, 40102 against
 * 40103, and one above for Modi, 40202 against 40201.
 */
export const PB_CIF = { Intst_Direct: 40103, PreIntst_Direct: 40102, Intst_Modi: 40201, PreIntst_Modi: 40202 } as const;
export const PB_GSDT_InstrType = { Single: '1', Combine: '2', Index: '3' } as const;
export const PB_GSDT_InstrTypeCn = byCode({ 1: '个股指令', 2: '组合指令', 3: '指数指令' });

/**
 * Digits and capital letters are mixed and have gaps, so a new class needs a code that is not used
 * yet, not the next one in line.
 */
export const PB_GSDT_BUSIN_CLASS = {
  MKT: '1',
  IBI_OLS: '2',
  QDII: '3',
  FUTURE: '4',
  ETF: '6',
  OF: 'A',
  DEP: 'B',
  PREINSTR: 'C',
  FIXEDINCOME: 'D',
  BLOCK: 'E',
  ETF_SUBSP: 'F',
  IBI_PROTOCOL: 'K',
  TA_REDEEM: 'L',
  ENQUIRY: 'R',
  OSOTHER: 'G',
} as const;

export const GSDT_DIRECTIONCTRL = {
  ADJUST: '1',
  ONLYBUY: '2',
  ONLYSELL: '3',
  RZ: '4',
  CZ: '5',
  Supplement: '6',
  RZMR: '7',
  RQMC: '8',
} as const;

/**
 * An alias, so both names accept the same codes and a change to one is a change to the other.
 */
export const BSFlagCtrlType = GSDT_DIRECTIONCTRL;
export const COMBINATION_TYPE = { COMMON_INSTR: '0', COMBINATION_INSTR: '1' } as const;
/**
 * Counts from zero, unlike PB_GSDT_InstrType: a single stock is "0" here and "1" there.
 */
export const BUSINESS_MODEL = { SINGLE: '0', BASKET: '1', FUTURES: '2', HEDGE: '3' } as const;
export const fundMode = { copy: '0', apportion: '1' } as const;

/**
 * The kind decides how the number beside it is read, as a quantity, money or a ratio, so the two
 * have to be changed together. Case matters: ADJUST_TO_TARGETQTY is a small "w" and
 * ADJUST_TO_MINSTR a capital "K".
 */
export const numTypeConst = {
  NUM_TYPE: '1',
  MONEY_TYPE: '2',
  NETASSET_TYPE: '3',
  AVL_MONEY_RATIO_TYPE: '4',
  AVL_NUM_RATIO_TYPE: '5',
  TARGET_NUM_RATIO_TYPE: '6',
  PLEDGE_NUM_RATIO_TYPE: '7',
  AVL_FINANCE_MONEY_TYPE: '9',
  ADJUST_TO_TARGETQTY: 'w',
  ADJUST_TO_MINSTR: 'K',
} as const;
export const InstrNumType = numTypeConst;

export const direct_const = { add: 'P', reduce: 'M', equally: 'F' } as const;
/**
 * The code for no control is "N"; "0" stands for current and must not be taken as switched off.
 */
export const cash_ctrl_type_const = { current: '0', T1: '1', no: 'N' } as const;
export const avl_ctrl_type_const = cash_ctrl_type_const;

export const pb_post_val = { nil: '0', ia: '1', im: '2', dealer: '3', assessor: '4', oa: '5' } as const;
/**
 * The reverse of pb_post_val, to be kept in step with it: "4" gives assessor. The name for "0" is
 * the text "nil", which is truthy, so compare it by value.
 */
export const post_val_to_const = byCode({ 0: 'nil', 1: 'ia', 2: 'im', 3: 'dealer', 4: 'assessor', 5: 'oa' });
/**
 * The order differs from the codes: assessor comes third here, but its code is "4". Do not derive
 * a code from the position.
 */
export const post = names('nil', 'ia', 'assessor', 'dealer', 'im', 'oa');
export const flowPoint = names('nil', 'instr', 'order', 'instrDispatch');

export const flowType = byCode({
  0: 'FLOWTYPE_DIRECTOR',
  1: 'FLOWTYPE_DIRECTOR_APPROVER',
  2: 'FLOWTYPE_DIRECTOR_TRADER',
  3: 'FLOWTYPE_INSTRUCTOR_APPROVER',
  4: 'FLOWTYPE_INSTRUCTOR_TRADER',
  5: 'FLOWTYPE_DIRECTOR_APPROVER_N_TRADER',
  6: 'FLOWTYPE_DIRECTOR_APPROVER_N_APPROVER',
  7: 'FLOWTYPE_INSTRUCTOR_APPROVER_N_TRADER',
  8: 'FLOWTYPE_INSTRUCTOR_APPROVER_N_APPROVER',
});

/**
 * The reverse of flowType. A new type has to enter both tables, and one of the two lists of first
 * nodes below.
 */
export const flowType_const = {
  FLOWTYPE_DIRECTOR: '0',
  FLOWTYPE_DIRECTOR_APPROVER: '1',
  FLOWTYPE_DIRECTOR_TRADER: '2',
  FLOWTYPE_INSTRUCTOR_APPROVER: '3',
  FLOWTYPE_INSTRUCTOR_TRADER: '4',
  FLOWTYPE_DIRECTOR_APPROVER_N_TRADER: '5',
  FLOWTYPE_DIRECTOR_APPROVER_N_APPROVER: '6',
  FLOWTYPE_INSTRUCTOR_APPROVER_N_TRADER: '7',
  FLOWTYPE_INSTRUCTOR_APPROVER_N_APPROVER: '8',
} as const;

/** Flow types by their first node: an investment manager, an adviser. */
export const firstNodeIMFlowType: readonly string[] = ['0', '1', '2', '5', '6'];

/**
 * Together with firstNodeIMFlowType it covers the codes "0" to "8" once each: the DIRECTOR types
 * are there and the INSTRUCTOR types here. A type left out of both would count as starting with
 * neither post.
 */
export const firstNodeIAFlowType: readonly string[] = ['3', '4', '7', '8'];

export const instrFuncType = names(
  'instr',
  'order',
  'instrDispatch',
  'additionalOrder',
  'discardOrder',
  'stopAutoAddOrder',
  'commonApprove',
);

/** The state of an instruction. The codes of two digits are derived from its workflow. */
export const instr_status_const = {
  valid: '1',
  modifyied: '2',
  canceled: '3',
  confirmRejected: '5',
  dispatchRejected: '6',
  cancelling: 'a',
  aftersingle: 'b',
  ExecReject: '01',
  ApproveReject: '02',
  NotApprove: '03',
  NotExec: '04',
  NotOrder: '05',
  ApproveComplete: '06',
  ExecComplete: '07',
  OrderComplete: '08',
  ExecFail: '09',
  OrderFail: '10',
  settle: '11',
  AllMatch: '12',
} as const;

/**
 * The same object under another name. Its codes must stay text: as numbers, "01" for ExecReject
 * and "1" for valid would both be 1.
 */
export const ex_instr_status_const = instr_status_const;

/**
 * The codes form groups by what is approved: digits up to "5" for the instruction, "6" to "8" for
 * cancelling, "a" to "d" for added orders, "e" to "h" for stopping an algorithm, and capitals for
 * common approval. Case matters, as "f" is AlgoStopOrderNotApprove and "F" is CommonApproveNoneed.
 * In each group, passing and needing no approval are different codes, so a test for one does not
 * cover the other.
 */
export const confirm_status_const = {
  NotApprove: '1',
  NotNeedApprove: '2',
  ApprovePass: '3',
  ApproveReject: '4',
  ApproveWait: '5',
  CancelApprovePass: '6',
  CancelApproveReject: '7',
  CancelNotNeedApprove: '8',
  AddOrderNotApprove: 'a',
  AddOrderApprovePass: 'b',
  AddOrderApproveReject: 'c',
  AddOrderNotNeedApprove: 'd',
  AlgoStopOrderNotNeedApprove: 'e',
  AlgoStopOrderNotApprove: 'f',
  AlgoStopOrderApprovePass: 'g',
  AlgoStopOrderApproveReject: 'h',
  CommonNotApprove: 'N',
  CommonApproveYes: 'Y',
  CommonApproveRefuse: 'R',
  CommonApproveNoneed: 'F',
} as const;

export const current_instr_oper_type_const = {
  Order: '1',
  AddOrder: '2',
  Cancel: '3',
  StopAutoAddOrder: '4',
  algoStop: '5',
  algoReatart: '6',
  algoModify: '7',
} as const;

/**
 * Here "1" means that no distribution is needed, and "2" that it is still to come. A test for "not
 * distributed" by comparing with "3" alone would mix the two.
 */
export const distribute_status_const = {
  noNeed: '1',
  notYet: '2',
  distribute: '3',
  refusalDistribute: '4',
  partsDistribute: '5',
  requestDistribute: '6',
} as const;

export const order_exec_status_const = { notExec: '1', partExec: '2', complete: '3' } as const;
export const last_order_flag_const = { innerOrderFail: '1', wasteOrder: '2' } as const;
export const instr_match_status = { all: '0', incomplete: '1', completely: '2' } as const;
/**
 * Shifted against instr_match_status: "2" is completely there, but partsComplete here, where
 * complete is "3".
 */
export const MatchExcuteStatus = { notComplete: '1', partsComplete: '2', complete: '3' } as const;
export const matchExcuteStatus = MatchExcuteStatus;
export const rtgsStatus = { settled: '1' } as const;

/** Where an instruction comes from: the codes of records, and two marks that only derived lists of sources hold. */
export const instrSource = {
  instr: 'a',
  minstr: 'b',
  futures: 'c',
  hedge: 'd',
  schemestock: 'e',
  ob: 'A',
  fileOrder: 'F',
  t0: 'G',
  T0Multi: 'H',
  multiInstr: 'K',
  instrImport: 'I',
  t0_standard: 'J',
  innertype_fix: 'O',
  universal: 'S',
  condition_order: 'T',
  timer_strategy: 'U',
  strategy: 'V',
  ZX: 'Z',
  algo: 'algo',
  autoOrder: 'autoOrder',
  apiConn: 'C',
  simpleOrder: 'E',
} as const;

/**
 * A subset of instrSource with the same codes under longer names; inssource_alpha is "d", as hedge
 * is there. A code changed in one has to be changed in the other.
 */
export const instr_source_const = {
  inssource_singlestock: 'a',
  inssource_multistock: 'b',
  inssource_futurestock: 'c',
  inssource_alpha: 'd',
  inssource_schemestock: 'e',
  inssource_ob: 'A',
  inssource_file: 'F',
  inssource_instance: 'V',
  inssource_condition_order: 'T',
  inssource_innertype_fix: 'O',
  inssource_timer_strategy: 'U',
  inssource_T0: 'G',
  inssource_ZX: 'Z',
} as const;

/**
 * Not to be mixed up with the source of an instruction: "a" is algo here and an ordinary instr in
 * instrSource.
 */
export const instr_sub_type_const = {
  instr: '1',
  autoAddOrder: '2',
  twap: '3',
  conditionOrder: '9',
  algo: 'a',
  subtypeTimerStrategy: 'b',
} as const;

/**
 * Tells the source of an order, not of its instruction, and reuses letters with other meanings:
 * "c" is cats here and futures in instrSource.
 */
export const orderSource = {
  none: '0',
  normal: '1',
  cancel: '2',
  pre: '3',
  plus: '4',
  autoTrade: '5',
  comb: '6',
  index: '7',
  autoOrder: '8',
  closePos: '9',
  arb: 'a',
  cats: 'c',
  external: 'f',
} as const;

/**
 * Deletion is zero, so a missing action must be caught before it is converted: Number(null) and
 * Number('') both give 0, which reads as MTL_SCHEME_DEL.
 */
export enum SchemeManageAction {
  MTL_SCHEME_DEL = 0,
  MTL_SCHEME_MOD = 1,
  MTL_SCHEME_ADDSTK = 2,
  MTL_SCHEME_MODSTK = 3,
  MTL_SCHEME_DELSTK = 4,
  MTL_SCHEME_STKTRANS = 5,
}

export const SchemeStatus = { Normal: '0', End: '8', Delete: '9' } as const;

/**
 * Approving and executing each have a separate automatic code, such as "3" and "4" for approval,
 * so a filter for all approvals has to take both.
 */
export const basket_monitor_funcConst = {
  BASKET_ADD_START: '0',
  BASKET_ADD_STOP: '1',
  BASKET_ADD_CANCEL: '2',
  BASKET_APPROVE: '3',
  BASKET_AUTO_APPROVE: '4',
  BASKET_EXEC: '5',
  BASKET_AUTO_EXEC: '6',
} as const;

export const TopInfoType = names('base', 'algorithm', 'autoadd');
