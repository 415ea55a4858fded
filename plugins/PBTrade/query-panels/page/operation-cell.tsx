/*
 * Draws the buttons in one row of instructions and runs the one that is pressed. operationCell
 * looks up the instructions behind the row, asks the entries of `operations` which of them fit,
 * and hands their names to OperationCell as text. A press finds its entry again by that name. The
 * list goes along all the way, because cancelling and chasing are looked up in its actions.
 */
import { User } from '@ob/renderer';
import { ApproveResult, detailsOf, PBDicts as F, type ListDescription, type TradeRow, textOf } from '@ob/trade';
import { Icon, isOnMovedRow, isStrayClick, startOperation, ToolTip } from '@ob/ui';
import { type MouseEvent, memo } from 'react';
import { instructionsOf } from '../../data/page/use-instructions';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { planCancel } from '../../workflow/common/cancel';
import { answerWithConfirm, passCaption } from '../../workflow/page/approve-instructions';
import { cancelRulesOf } from '../../workflow/page/cancel-instructions';
import { editAlgorithm } from '../../workflow/page/edit-algorithm';
import { actionIn, cancelInstructions, cancellingIn, chaseInstructions } from '../../workflow/page/list-actions';
import {
  algoOperationOf,
  algoOperations,
  canEditAlgorithm,
  operateAlgorithm,
} from '../../workflow/page/operate-algorithms';
import { pledgeKindOf } from '../common/multi-pledged';
import { showPledgedBonds } from './multi-pledged';
import './operation-cell.css';

// What can be done with one instruction, or one basket, in its own row: nothing has to be ticked for it.

const { common } = orderRulesRegistry.instr;

type Actions = Pick<ListDescription, 'actions'>;

interface Operation {
  caption(rows: readonly TradeRow[]): string;
  /** Whether it would do anything now. */
  fits(rows: readonly TradeRow[], list: Actions): boolean;
  /** As the list has it. `isAsked`: also who wants no question sees first what it is about. */
  run(rows: readonly TradeRow[], list: Actions, isAsked: boolean): Promise<unknown>;
}

/**
 * Chasing and cancelling both depend on it, besides what the rows themselves allow.
 */
const isPlacing = () => User.posts().isFirstPoint;
/** One is enough. A basket may have thousands, and is drawn with every push for one of them. */
const anyOf = (fits: (datas: readonly TradeRow[]) => boolean) => (rows: readonly TradeRow[]) =>
  rows.some((row) => fits([row]));
/**
 * Rows are calculated one at a time, and `some` stops at the first that fits: if the third of 1000
 * is waiting, three are calculated.
 */
const isWaiting = anyOf((datas) => common.calcApproveData({ datas }).filterData.length > 0);
const isChasable = anyOf((datas) => common.calcAdditionalData({ datas }).filterData.length > 0);
/**
 * Takes the rules from the list once, then plans row by row until one would be touched. A row that
 * would only be stopped counts as well as one that would be cancelled.
 */
const isCancellable = (rows: readonly TradeRow[], list: Actions) => {
  const rules = cancelRulesOf(cancellingIn(list));
  return anyOf((datas) => {
    const { stopped, cancelled } = planCancel(rules, datas);
    return stopped.length + cancelled.length > 0;
  })(rows);
};

/**
 * The order of the keys is the order of the buttons. `satisfies` checks the entries and still
 * keeps their exact names, which OperationName is made from.
 */
const operations = {
  pass: {
    ...{ caption: passCaption, fits: isWaiting },
    run: (rows, _list, isAsked) => answerWithConfirm(rows, ApproveResult.PASS, isAsked),
  },
  reject: {
    ...{ caption: () => '拒绝', fits: isWaiting },
    run: (rows, _list, isAsked) => answerWithConfirm(rows, ApproveResult.REJECT, isAsked),
  },
  stop: {
    caption: () => '暂停',
    // One answer of algoOperationOf decides both this and `restart`, so the two aren't offered
    // together.
    fits: (rows) => algoOperationOf(rows) === 'stop',
    run: (rows, list, isAsked) => operateAlgorithm(rows, 'stop', cancellingIn(list), isAsked),
  },
  restart: {
    caption: () => '重启',
    fits: (rows) => algoOperationOf(rows) === 'restart',
    run: (rows, list, isAsked) => operateAlgorithm(rows, 'restart', cancellingIn(list), isAsked),
  },
  edit: { caption: () => '改参', fits: canEditAlgorithm, run: async (rows) => editAlgorithm(rows) },
  pledged: {
    caption: () => '质押库',
    // Exactly one row: with none, `row` is undefined, and with two or more, `others` isn't empty.
    // `run` relies on this for its `row!`. A basket with a single member passes.
    fits: ([row, ...others]) => row !== undefined && !others.length && pledgeKindOf(row) !== undefined,
    run: ([row]) => showPledgedBonds(row!, pledgeKindOf(row!)),
  },
  chase: {
    caption: () => '追单',
    fits: (rows) => isPlacing() && isChasable(rows),
    // The list's action gets an array of its own, as the rows here are readonly.
    run: async (rows, list) => actionIn(list, chaseInstructions).run([...rows]),
  },
  cancel: {
    caption: () => '撤单',
    fits: (rows, list) => isPlacing() && isCancellable(rows, list),
    run: async (rows, list, isAsked) => actionIn(list, cancelInstructions).run([...rows], undefined, isAsked),
  },
} satisfies Record<string, Operation>;
type OperationName = keyof typeof operations;
const names = Object.keys(operations) as OperationName[];

/** In a list. Rows that need nothing more have nothing to draw. */
export function operationCell(row: TradeRow, list: Actions): object | undefined {
  // A basket stands for its members, and a row without details for itself: a basket of three gives
  // three kids, a plain instruction one.
  const members = detailsOf(row);
  const kids = (members.length ? members : [row]).map((one) => textOf(one[F.FN_KID]));
  const rows = instructionsOf(kids);
  const offered = names.filter((name) => operations[name].fits(rows, list));
  // The first fault found speaks for all rows. It is enough to draw the cell even when no
  // operation fits, so that it can be read and marked as read.
  const fault = rows.map((one) => algoOperations.faultOf(one)).find(Boolean);
  if (!offered.length && !fault) return undefined;
  // OperationCell splits these texts at blanks again, so neither a kid nor a name of an operation
  // may contain one.
  return <OperationCell kids={kids.join(' ')} offered={offered.join(' ')} {...{ fault, list }} />;
}

interface CellProps {
  /** Texts, so that a push that changes nothing here draws nothing. */
  kids: string;
  /**
   * Names from `operations`, or '' where there is only a fault to show.
   */
  offered: string;
  fault: string | undefined;
  /**
   * Compared by reference, so it has to be the same object from one drawing to the next, or memo
   * has no effect.
   */
  list: Actions;
}

const OperationCell = memo(function OperationCell({ kids, offered, fault, list }: CellProps) {
  // A function, so that a press works on the instructions as they are by then: the cell may not
  // have been drawn again since they changed.
  const rows = () => instructionsOf(kids.split(' '));
  // ''.split(' ') gives [''] and not an empty array, and no operation has the name ''.
  const buttons = (offered ? offered.split(' ') : []) as OperationName[];
  return (
    <span className="operation-cell">
      {fault && (
        <ToolTip title={fault} placement="bottom-right">
          <button
            type="button"
            className="fault"
            tabIndex={-1}
            aria-label={fault}
            onClick={() => algoOperations.markRead(rows())}
          >
            <Icon name="warning" size={14} />
          </button>
        </ToolTip>
      )}
      {buttons.map((name) => {
        const { caption, run } = operations[name];
        // Each step has to agree before the next: a stray click ends it, and so does a refusal by
        // startOperation. isOnMovedRow becomes `isAsked`, so on a row that has moved the user sees
        // first what it is about.
        const press = (event: MouseEvent) =>
          !isStrayClick(event) &&
          startOperation('[InstrOperCell]', `[今日指令-${caption(rows())}]`, event.currentTarget) &&
          void run(rows(), list, isOnMovedRow(event));
        return (
          <button key={name} type="button" tabIndex={-1} onClick={press}>
            {caption(rows())}
          </button>
        );
      })}
    </span>
  );
});
