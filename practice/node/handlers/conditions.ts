/*
 * Creates, starts, stops, deletes and lists the orders that wait for a price. One handler takes
 * all commands: creating goes through a row of checks in create, and the other commands call the
 * method of the same name on the firm's conditions. The lists cover only the accounts of the user
 * in the session. Progress is found by joining a condition order to the instruction it placed,
 * through instr_sno.
 */
import { parseStkid } from '../../../base/core/common/trade/markets';
import { isRecord, numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { LimitUpFormulaType } from '../../../base/core/common/vocabulary/enums';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { projectIds } from '../../common/seed-projects';
import { type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import { isShut, letter, NO_PASSWORD, NO_RIGHT, NOT_FIRST, orders, traderOf, type UserCall } from './trade';

// Orders that the firm keeps until a price is reached.

const CREATE = 41001;
/**
 * The values are method names on the firm's conditions as well as keys of the messages in done, so
 * the three must stay in step.
 */
const changes = { 41002: 'start', 41003: 'stop', 41004: 'delete' } as const;
const done = { start: '条件单已启动', stop: '条件单已停止', delete: '条件单已删除' } as const;
const ORDINARY = 20001;

export const conditionHandlers: Handlers = {
  [PB_LBM.MANAGE_CONDITION_ORDER](call, firm) {
    const { params, session } = call;
    const info = isRecord(params.strategy_info) ? params.strategy_info : {};
    const command = numberOf(params.cmd);
    if (command === CREATE) return create(call, info, firm);
    const change = (changes as Readonly<Record<number, 'start' | 'stop' | 'delete'>>)[command];
    if (!change) return refuse(-1, `不支持的条件单操作：${command}`);
    const strategy_sno = numberOf(info.strategy_sno);
    const order = firm.conditions.get(strategy_sno);
    // An order that is not found passes this check, and the call below answers for the unknown
    // number. One that exists needs the right to trade on its account.
    if (order && !orders(session, order.projectid)) return refuse(-1, NO_RIGHT);
    // Returns a text when the change is not possible, and nothing to report when it is done.
    const errmsg = firm.conditions[change](strategy_sno);
    return errmsg ? refuse(-1, errmsg) : { errmsg: done[change], sets: [[{ strategy_sno }]] };
  },

  [PB_LBM.QUERY_CONDITION_ORDER_DATA]: ({ session }, { conditions }) => ({
    sets: [conditions.of(new Set(projectIds(session.user.projects)))],
  }),

  /** How far the instructions have got that they placed. */
  [PB_LBM.LIMIT_UP_TRADE_MONITOR_DATA]: ({ session }, { conditions, exchange }) => {
    const placed = new Map([...exchange.instrs.values()].map((instr) => [instr.instrsno, instr]));
    return {
      sets: [
        conditions.of(new Set(projectIds(session.user.projects))).flatMap(({ strategy_sno, instr_sno }) => {
          // A condition order without a matching instruction has no progress and is left out of
          // the reply.
          const instr = placed.get(numberOf(instr_sno));
          if (!instr) return [];
          const { orderqty, matchqty, avg_matchprice: avgmatchprice } = instr;
          // What is pending is derived: 1000 ordered and 300 matched leave 700.
          return [{ strategy_sno, pendingqty: orderqty - matchqty, matchqty, avgmatchprice }];
        }),
      ],
    };
  },

  [PB_LBM.VERIFY_CONDITION_ORDER_DATA]: ({ session }, { pushes }) => ({
    sets: [[{ lastsno: pushes.lastConditionChange(session) }]],
  }),
};

function create({ params, session }: UserCall, info: TradeRow, { conditions, exchange, workflows }: Firm): Reply {
  // These codes pass through letter and overwrite the raw ones from info, so later checks and the
  // stored order must read them from order.
  const codes = ['preinstr_flag', 'instr_type', 'price_mode', 'price_type', 'valid_period', 'offsettype'];
  const order: TradeRow = {
    ...info,
    ...Object.fromEntries(codes.map((code) => [code, letter(info[code])])),
    projectid: numberOf(info.projectid),
  };
  const projectid = numberOf(info.projectid);
  if (!orders(session, projectid)) return refuse(-1, NO_RIGHT);
  if (isShut(session, exchange.accounts.get(projectid))) return refuse(-1, NO_PASSWORD);
  const type = numberOf(info.strategy_type);
  // The in operator looks at keys. A numeric enum also has its values as keys, which is how a
  // plain number can be tested here.
  if (type !== ORDINARY && !(type in LimitUpFormulaType)) return refuse(-1, '不支持的策略类型');
  // A number other than 0 would mean an order that already exists; new ones get theirs from
  // conditions.create.
  if (numberOf(info.strategy_sno)) return refuse(-1, '新条件单不能有策略编号');
  if (!['0', '1'].includes(textOf(order['valid_period']))) return refuse(-1, '有效时长不正确');
  const details = Array.isArray(params.strategy_detail_record_list) ? params.strategy_detail_record_list : [];
  // At least one detail row must name the same security as the strategy. The comparison is strict,
  // so a number does not match a text.
  if (!details.some((row) => isRecord(row) && row['stkid'] === info.stkid)) return refuse(-1, '策略明细与策略不符');
  const bsflag = textOf(info.bsflag);
  // A stkid that cannot be parsed gives an empty market, and the workflow check decides on that.
  const market = parseStkid(textOf(info.stkid))?.market ?? '';
  // Comes last before creating, so a user whom the workflow does not let place this order leaves
  // nothing behind.
  if (!workflows.mayPlace({ projectid, bsflag, market, uid: session.user.uid })) return refuse(-1, NOT_FIRST);
  const { errmsg, strategy_sno } = conditions.create(order, traderOf(session));
  return errmsg ? refuse(-1, errmsg) : { errmsg: '条件单已创建', sets: [[{ strategy_sno }]] };
}
