/*
 * Answers questions about the steps of instructions and the results of risk rules, page by page
 * and newest first. Each answer is a count with a function that gives the rows of a range. Rows of
 * the exchange itself come first; behind them stand rows made up from the instruction records of
 * earlier days. before() ends those records on the day before the exchange's first, so no day is
 * told twice, and found() joins the two parts into one run.
 */
import { div } from '../../base/core/common/decimal';
import type { TradeRow } from '../../base/core/common/trade/row';
import { riskDetailAction } from '../../base/core/common/vocabulary/codes';
import type { DayRecords, RecordsAsked } from './day-records';
import type { Exchange } from './exchange/exchange';
import type { FlowStep } from './exchange/instr-notes';
import type { RuleResult } from './risk/risk-desk';

// What the firm has written down of instructions: who did what with them, and what its risk rules said. Before the firm began
// each was placed and ordered by its product's manager in one go, and passed all rules.

export const logDictionaries: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  opertype: { 1: '下达指令', 2: '审批', 3: '执行委托', 4: '撤销指令' },
  instradetype: { 0: '普通交易', 1: '算法交易' },
  risk_calc_type: { 1: '名单', 2: '比例', 3: '数值' },
  risk_oper_range: { 1: '单账户', 2: '产品' },
};

/**
 * A pass and a refusal are the same operation, opertype 2, and differ in operstatus.
 */
const operations: Readonly<Record<FlowStep['kind'], TradeRow>> = {
  place: { opertype: '1', operstatus: '1', usertype: '2' },
  pass: { opertype: '2', operstatus: '1', usertype: '4' },
  refuse: { opertype: '2', operstatus: '2', usertype: '4' },
  order: { opertype: '3', operstatus: '1', usertype: '3' },
  cancel: { opertype: '4', operstatus: '1', usertype: '2' },
};

export interface LogAsked extends RecordsAsked {
  /** The number or the name of a user, '' for all. */
  readonly user?: string;
}

interface Found {
  /**
   * The range runs from the first row up to, but not including, the last, counted from the newest.
   * Older records are read only when rows() is called, and count is known without them.
   */
  readonly count: number;
  rows(from: number, to: number): readonly TradeRow[];
}

/** What was written down since the firm began, and behind it what it has of the days before. */
function found(own: readonly TradeRow[], before: Found): Found {
  return {
    count: own.length + before.count,
    // With 3 own rows, rows(2, 5) takes the last own one and asks for 0 to 2 of those before. A
    // page wholly among the own rows asks for the empty range 0 to 0.
    rows: (from, to) => [
      ...own.slice(from, to),
      ...before.rows(Math.max(0, from - own.length), Math.max(0, to - own.length)),
    ],
  };
}

const nothing: Found = { count: 0, rows: () => [] };

export class Logs {
  /** The day on which the firm began to write. */
  private readonly begun: number;

  constructor(
    private readonly exchange: Exchange,
    private readonly records: Pick<DayRecords, 'find'>,
  ) {
    this.begun = exchange.moment().date;
  }

  /** Step by step, the newest first. */
  flow({ user = '', ...asked }: LogAsked): Found {
    const ids = new Set(asked.ids);
    // Steps stand oldest first, hence the reversal; it works on the filtered copy and leaves the
    // exchange's list as it is. A user is matched by the whole number or the whole name, not by a
    // part.
    const own = this.exchange.steps
      .filter(({ instr, date }) => ids.has(instr.projectid) && date >= asked.begin && date <= asked.end)
      .filter(({ instr, user: { uid, name } }) => asked.isMeant(instr) && (!user || [String(uid), name].includes(user)))
      .map(stepRow)
      .reverse();
    // Steps of earlier days carry no user, so asking for one leaves them out.
    const before = user ? nothing : this.before(asked);
    return found(own, {
      count: before.count * 2,
      // Each earlier instruction makes two rows, the order before the placing, so a range of rows
      // has to be widened to whole instructions and then cut. Rows 3 to 6 read instructions 1 to
      // 3, which make rows 2 to 5, and the slice from 1 to 4 leaves rows 3, 4 and 5.
      rows: (from, to) =>
        before
          .rows(Math.floor(from / 2), Math.ceil(to / 2))
          .flatMap((row) => [pastStep(row, 'order'), pastStep(row, 'place')])
          .slice(from % 2, (from % 2) + to - from),
    });
  }

  /** What each rule said, the newest first. */
  risk(asked: RecordsAsked, { risk_id = 0, action = '' }: { risk_id?: number; action?: string }): Found {
    const ids = new Set(asked.ids);
    const isMeant = (row: TradeRow) =>
      (!risk_id || row['risk_id'] === risk_id) && (!action || row['action'] === action);
    // One check gives a row for each of its results, so the filter by rule and action can only
    // come after the rows are made.
    const own = this.exchange.risk.checks
      .filter(({ line, date }) => ids.has(line.projectid) && date >= asked.begin && date <= asked.end)
      .filter(({ line }) => asked.isMeant({ ...line }))
      .flatMap(({ line, security, user, results, date, time }) =>
        results.map((result): TradeRow => {
          const { projectid, bsflag, qty, amount } = line;
          const known = { projectid, bsflag, market: security.market, stkcode: security.code, stkname: security.name };
          return {
            ...{ ...known, ...ruleRow(result), instrqty: qty, instramt: amount },
            ...{ busidate: date, opertime: time * 1000, username: user.name },
          };
        }),
      )
      .filter(isMeant)
      .reverse();
    // all of them passed
    const isPast = (!risk_id || risk_id === shareRule.risk_id) && (!action || action === riskDetailAction.logRecord);
    const before = isPast ? this.before(asked) : nothing;
    const all = found(own, {
      count: before.count,
      rows: (from, to) =>
        before.rows(from, to).map((row) => {
          // The records hold no result of the rule, so the share is worked out here, from the net
          // assets that the account shows at the time of asking.
          const { projectid, bsflag, market, stkcode, stkname, instrqty, instramt } = row;
          return {
            ...{ projectid, bsflag, market, stkcode, stkname, instrqty, instramt, username: '' },
            ...ruleRow({ ...shareRule, calc_value: this.shareOf(Number(projectid), Number(instramt)) }),
            ...{ busidate: row['directdate'], opertime: Number(row['directtime']) * 1000 },
          };
        }),
    });
    return {
      ...all,
      // Numbers count down to 1 for the oldest row: of 25 rows, a page from 10 begins with 15.
      // They count within what was asked for, so another filter numbers the same row differently.
      rows: (from, to) => all.rows(from, to).map((row, at) => ({ sno: all.count - from - at, ...row })),
    };
  }

  private before(asked: RecordsAsked): Found {
    // On the first of a month this is no real date, such as 20270100, but it still sorts behind
    // 20261231, and comparing is all that it is used for here.
    const end = Math.min(asked.end, this.begun - 1);
    return asked.begin > end ? nothing : this.records.find('instr', { ...asked, end });
  }

  private shareOf(projectid: number, amount: number): string {
    // Net assets that are zero or no number give '' instead of a division by zero. An amount of
    // 50,000 on 1,000,000 gives 5.00%.
    const net = Number(this.exchange.account({ projectid }).assetRow().netasset) || 0;
    return net ? `${(div(amount, net) * 100).toFixed(2)}%` : '';
  }
}

/** Until the firm began one rule alone was written down. */
const shareRule = {
  ...{ risk_id: 2, name: '单笔指令占净资产比例', calc_type: '2', ctrl_value: '20.00%' },
  ...{ action: riskDetailAction.logRecord, summary: '' },
};

const ruleRow = (result: Omit<RuleResult, 'molecular' | 'denominator'>): TradeRow => {
  const { risk_id, name: risk_name, calc_type, calc_value, ctrl_value, action, summary } = result;
  const ranges = { effect_range: '2', oper_range: '1' };
  return { risk_id, risk_name, calc_type, calc_value, ctrl_value, action, summary, ...ranges };
};

const known = (instr: TradeRow): TradeRow => {
  const { projectid, instrsno, bsflag, market, stkcode, flowtype, instrqty, directdate, directtime } = instr;
  // The time gets three more digits: 93000 becomes 93000000. A strategy_id that is missing or 0
  // counts as ordinary trading.
  return {
    ...{ projectid, instrsno, bsflag, market, stkcode, flowtype, instrqty, directdate },
    ...{ directtime: Number(directtime) * 1000, instradetype: Number(instr['strategy_id']) ? '1' : '0' },
    instropertype: '1',
  };
};

const stepRow = ({ instr, user, kind, date, time }: FlowStep): TradeRow => ({
  ...{ ...known(instr), ...operations[kind], operdate: date, opertime: time * 1000, userid: user.uid },
  ...{ username: user.name, remark: kind === 'refuse' ? instr['remark'] : '' },
});

/**
 * The records have one time for an instruction, so its placing and its order both bear that one.
 */
const pastStep = (row: TradeRow, kind: FlowStep['kind']): TradeRow => ({
  ...{ ...known(row), ...operations[kind], operdate: row['directdate'], opertime: Number(row['directtime']) * 1000 },
  ...{ userid: '', username: '', remark: '' },
});
