import {
  current_instr_oper_type_const,
  PBDicts as F,
  instr_status_const,
  type instrFuncType,
  isAwaitApprover,
  isAwaitTrader,
  isLastFlow,
  isTraderFlow,
  type TradeRow,
  textOf,
  type UserPosts,
} from '@ob/trade';

// What has to be asked of the firm when a user passes, carries out or refuses an instruction: it follows from the user's
// post, from the way of the instruction and from what is being done with it. A cancel that waits for somebody's yes stays
// a cancel in every cell of these tables.

export type FunctionType = keyof typeof instrFuncType;
type Post = 'assessor' | 'dealer';

const operation = current_instr_oper_type_const;

/** What the last one to say yes asks for, by what is being done. */
const done: Readonly<Record<string, FunctionType>> = {
  [operation.Order]: 'order',
  [operation.AddOrder]: 'additionalOrder',
  [operation.Cancel]: 'discardOrder',
  [operation.StopAutoAddOrder]: 'stopAutoAddOrder',
  [operation.algoStop]: 'commonApprove',
  [operation.algoReatart]: 'commonApprove',
  [operation.algoModify]: 'commonApprove',
};

/** By flow type: who has several people before the end hands the instruction on. */
const steps: Readonly<Record<Post, Readonly<Record<string, 'handsOn' | 'does'>>>> = {
  assessor: { 1: 'does', 3: 'does', 5: 'handsOn', 6: 'handsOn', 7: 'handsOn', 8: 'handsOn' },
  dealer: { 2: 'does', 4: 'does', 5: 'does', 6: 'does', 7: 'does', 8: 'does' },
};

type Posts = Pick<UserPosts, 'isAssessor' | 'isDealer' | 'isOA'>;

/** Who has both posts is a dealer where a dealer's work begins: at the end of a way that ends with one. */
function postOf(instr: TradeRow, { isAssessor, isDealer, isOA }: Posts): Post | undefined {
  if ((isDealer || isOA) && isTraderFlow(instr) && isLastFlow(instr)) return 'dealer';
  return isAssessor || isOA ? 'assessor' : undefined;
}

/** Nothing for what isn't the user's to answer. */
export function functionTypeOf(instr: TradeRow, posts: Posts): FunctionType | undefined {
  const post = postOf(instr, posts);
  const type = done[textOf(instr[F.FN_EX_CURRENT_INSTROPERTYPE])];
  const step = post && steps[post][textOf(instr[F.FN_FLOWTYPE])];
  if (!step || !type) return undefined;
  // at the end nobody is left to hand it to
  return step === 'handsOn' && !isLastFlow(instr) ? 'instrDispatch' : type;
}

export type Classified = Readonly<Record<FunctionType, TradeRow[]>>;

/** The instructions by what has to be asked for. Those that aren't the user's to answer are in none of the lists. */
export function classify(instrs: readonly TradeRow[], posts: Posts, allowed: readonly FunctionType[] = []): Classified {
  const lists: Classified = {
    ...{ instr: [], order: [], instrDispatch: [], additionalOrder: [], discardOrder: [] },
    ...{ stopAutoAddOrder: [], commonApprove: [] },
  };
  for (const instr of instrs) {
    const type = functionTypeOf(instr, posts);
    if (type && (!allowed.length || allowed.includes(type))) lists[type].push(instr);
  }
  return lists;
}

const { NotApprove, NotExec, OrderComplete, OrderFail } = instr_status_const;
const forApprovers = new Set<string>([NotApprove]);
const forDealers = new Set<string>([NotExec, NotApprove, OrderComplete, OrderFail]);

/** Whether the user may pass or carry out the instruction now. */
export function isAllowApprove(instr: TradeRow, posts: Posts, uid: unknown): boolean {
  const state = textOf(instr[F.FN_EX_INSTRSTATUS]);
  const isOwn = textOf(instr[F.FN_DIRECTOPERID]) === textOf(uid);
  return (
    functionTypeOf(instr, posts) !== undefined &&
    (isOwn || isAwaitApprover(instr, uid) || isAwaitTrader(instr, uid)) &&
    (((posts.isAssessor || posts.isOA) && forApprovers.has(state)) ||
      ((posts.isDealer || posts.isOA) && forDealers.has(state)))
  );
}
