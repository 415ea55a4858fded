/*
 * Puts lying answers in place of the handlers for orders, instructions, loans and changes of the
 * back office. `lieAboutOrders` takes one kind of lie from `lies` and wraps each handler, so that
 * a call is either run as before or handed to the lie. A lie gets the real call as a function and
 * decides whether it is carried out never, once or twice.
 */
import { ADMIN_PAGE_LBM, numberOf, PB_LBM, riskAction, type TradeRow, textOf } from '@ob/trade';
import { subStepFunctions } from '../../../../practice/common/back-office/day-end';
import { fromPlatform, type Handlers, type Reply, refuse } from '../../../../practice/node/calls';
import { handlers } from '../../../../practice/node/handlers';
import { conditionHandlers } from '../../../../practice/node/handlers/conditions';
import { fileTextHandlers } from '../../../../practice/node/handlers/file-texts';
import { tradeHandlers } from '../../../../practice/node/handlers/trade';

/**
 * Each call of it carries the request out again.
 */
type Run = () => readonly Reply[];
interface Words {
  readonly done: Reply;
  readonly refused: Reply;
}
const REFUSED = '仿真后台拒绝';

const ofLender: Words = {
  done: { body: { code: 0, message: '', data: { id: 1 } } },
  refused: { errno: 400, errmsg: JSON.stringify({ code: 400, message: REFUSED }) },
};
/** Who is asked for a loan, or for one to end later, answers in words of his own. */
const own: Readonly<Record<number, Words>> = {
  [PB_LBM.QUERY_BONDS_JIN_DEV_DOORDER]: {
    done: { body: { data: [{ error_no: 0, error_info: '' }] } },
    refused: { body: { data: [{ error_no: 1, error_info: REFUSED }] } },
  },
  [PB_LBM.SECURITIESLENDING_CONTRACT_EXTEND]: ofLender,
  [PB_LBM.SECURITIESLENDING_DEMANDPOST]: ofLender,
  [PB_LBM.SECURITIESLENDING_DEMANDPUT]: ofLender,
  [PB_LBM.SECURITIESLENDING_DEMANDDELETE_SINGLE]: ofLender,
};

/**
 * Known by the name of the kind. `words` are given for functions that answer in a form of their
 * own; the others get a general reply.
 */
const lies: Readonly<Record<string, (run: Run, words?: Words) => readonly Reply[]>> = {
  /** Carried out, and told as refused. */
  refused: (run, words) =>
    run().map(({ afterwards = () => {}, body }) => ({
      ...(words?.refused ?? (body ? fromPlatform(REFUSED) : refuse(-1, REFUSED))),
      afterwards,
    })),
  /** Told as done, and never carried out. */
  done: (_run, words) => [words?.done ?? {}],
  /** Carried out twice. */
  twice(run) {
    const replies = run();
    // The replies of the second run are dropped, so what they leave for afterwards is done here,
    // or it would be carried out only in part.
    for (const { afterwards } of run()) afterwards?.();
    return replies;
  },
};
/**
 * Kept as text, because the keys they are compared with come from `Object.entries`. The name only
 * has to contain QUERY, so an order such as QUERY_BONDS_JIN_DEV_DOORDER is caught too.
 */
const questions = Object.entries(PB_LBM).flatMap(([name, id]) =>
  /QUERY|_DATA$|PRECALC/.test(name) ? [String(id)] : [],
);

const { RISKINFO_QUERY, CMBL_LOGINNOPASSWD, CMBL_TRADESPECCONTROL } = PB_LBM;
/**
 * The list below takes 30 numbers from here, ten apart: 108,501, 108,511 and so on up to 108,791.
 */
const SCREENS = 108_500;
/** What the back office changes something with. Some of them answer questions, too. */
export const officeChanges: readonly number[] = [
  ...[...Object.entries(ADMIN_PAGE_LBM), ...Object.entries(PB_LBM)]
    .filter(([name]) =>
      /(^|_)SET(_|$)|MODIFY|MANAGE|CRUD|EDIT|ADD_|ADDM|ADJUST|OPEN_ACC|COPY|REMOVE|STOP|MANUAL/.test(name),
    )
    .flatMap(([name, funcid]) => (typeof funcid !== 'number' || /QUERY/.test(name) ? [] : funcid)),
  ...[RISKINFO_QUERY, CMBL_LOGINNOPASSWD, CMBL_TRADESPECCONTROL],
  ...[...subStepFunctions, ADMIN_PAGE_LBM.BACKUP_RUN, ADMIN_PAGE_LBM.RECOVERY_RUN, ADMIN_PAGE_LBM.ACTION_ARCHIVE_DATA],
  ...Array.from({ length: 30 }, (_, at) => SCREENS + at * 10 + 1),
];
/**
 * Such a call changes nothing, so it is answered truthfully and doesn't move the count of lies.
 */
const asks = ({ action, action_type }: TradeRow) =>
  /^[QB]$/.test(textOf(action)) || numberOf(action_type) === riskAction.Query;

/**
 * The firm lies about every other order, cancel, answer to an instruction, loan and change of the back office: judges have to
 * notice.
 */
export function lieAboutOrders(kind: string): void {
  const lie = lies[kind];
  if (!lie) throw new Error(`BREAK is one of ${Object.keys(lies)}`);
  const office: Handlers = Object.fromEntries(
    Object.entries(handlers).filter(([funcid]) => officeChanges.includes(Number(funcid))),
  );
  const loans = Object.fromEntries(Object.keys(own).map((funcid) => [funcid, handlers[Number(funcid)]!]));
  // Holds the handlers as they were before the loop, so each answer calls the real one and not
  // itself.
  const told: Handlers = { ...tradeHandlers, ...fileTextHandlers, ...conditionHandlers, ...office, ...loans };
  for (const [funcid, handle] of Object.entries(told)) {
    const words = own[Number(funcid)];
    // Questions are left alone, unless they have words of their own or are listed among the
    // changes.
    if (!words && questions.includes(funcid) && !officeChanges.includes(Number(funcid))) continue;
    // Each function has its own count, so calls of one don't shift the turn of another.
    let calls = 0;
    const answer: typeof handle = (...call) => {
      // A handler may give one reply or a list; the lies get a list either way.
      const run = () => [handle(...call)].flat();
      // The count starts at 0, so the first call is lied about, the second is true and the third
      // is lied about again.
      return asks(call[0].params) || calls++ % 2 ? run() : lie(run, words);
    };
    // The shared table is changed in place, so whoever looks a handler up there afterwards gets
    // the lying one.
    Object.assign(handlers, { [funcid]: answer });
  }
}
