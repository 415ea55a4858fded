/*
 * Connects the administrators' functions for closing the day, archiving, backups and loading
 * securities to the services that do the work. Each handler is wrapped in `forAdmins`, parses its
 * parameters and passes them on, keeping no state of its own. Long work returns its parts through
 * `begun`, short changes report through `noted`, and queries return rows directly.
 */
import { numberOf, textOf } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM as F } from '../../../base/core/common/vocabulary/admin-function-ids';
import { subStepFunctions, type WorkPart } from '../../common/back-office/day-end';
import { type Answered, type Handlers, refuse } from '../calls';
import { type AdminHandler, forAdmins } from './back-office';

// The day's end, its backups, and the loading of securities.

/** Work that has begun answers in parts; else it says why not. */
const begun = (answer: readonly WorkPart[] | string): Answered =>
  typeof answer === 'string' ? refuse(-1, answer) : answer;
/**
 * Here an empty text means success, unlike in `begun`, where a text of whatever content is a
 * refusal. Success is told as one row with `result` '0'.
 */
const noted = (refusal: string): Answered => (refusal ? refuse(-1, refusal) : { sets: [[{ result: '0' }]] });

/**
 * One handler serves all sub-steps: it passes on the `funcid` it was called by, and that alone
 * tells `runSubStep` which work is meant.
 */
const runSubStep: AdminHandler = ({ funcid, params, session }, { dayEnd }) =>
  begun(dayEnd.runSubStep(funcid, numberOf(params['batchno']), numberOf(params['nextdate']), session.user));

/**
 * Entries for the sub-steps are spread in from `subStepFunctions`, so a new one needs no line
 * here. A function id listed after that spread would replace a sub-step with the same id.
 */
export const dayEndHandlers: Handlers = {
  [F.DAY_END_QUERY]: forAdmins((_call, { dayEnd }) => ({ sets: dayEnd.rows() })),
  [F.DAY_END_STEP_DEAL]: forAdmins(({ params, session }, { dayEnd }) =>
    noted(dayEnd.deal(numberOf(params['stepno']), session.user)),
  ),
  [F.DAY_END_SYSTEM_STATE]: forAdmins(({ params }, { dayEnd }) =>
    noted(dayEnd.setSystemState(textOf(params['state']))),
  ),
  [F.DAY_END_SUB_STATUS]: forAdmins(({ params }, { dayEnd }) =>
    noted(dayEnd.setSubStatus(numberOf(params['stepno']), numberOf(params['childkey']), textOf(params['status']))),
  ),
  [F.LIQUIDATION_STEP_SUB_STATUS_QUERY]: forAdmins(({ params }, { dayEnd }) => ({
    sets: [dayEnd.subRows(numberOf(params['stepno']))],
  })),
  ...Object.fromEntries(subStepFunctions.map((funcid) => [funcid, forAdmins(runSubStep)])),
  [F.QUERY_ARCHIVE_DATA]: forAdmins((_call, { dayEnd }) => ({ sets: [dayEnd.archiveRows()] })),
  [F.ACTION_ARCHIVE_DATA]: forAdmins(({ funcid, params, session }, { dayEnd }) =>
    begun(dayEnd.archive(numberOf(params['sno']), numberOf(params['batchno']), session.user, funcid)),
  ),
  [F.BACKUP_QUERY]: forAdmins((_call, { dayEnd }) => ({ sets: [dayEnd.backupRows()] })),
  [F.BACKUP_RUN]: forAdmins(({ funcid, params, session }, { dayEnd }) => {
    // The three fields are parsed here but not checked. A bad value comes back from `backUp` as a
    // text, which `begun` turns into a refusal.
    const asked = { kind: numberOf(params['kind']), path: textOf(params['path']), stepno: numberOf(params['stepno']) };
    return begun(dayEnd.backUp(asked, session.user, funcid));
  }),
  [F.RECOVERY_RUN]: forAdmins(({ funcid, params }, { dayEnd }) =>
    begun(dayEnd.recover(numberOf(params['backupid']), funcid)),
  ),

  [F.SECU_INIT_PATHID_QUERY]: forAdmins((_call, { securityFiles }) => ({ sets: [securityFiles.kinds()] })),
  [F.SECU_INIT_FILE_QUERY]: forAdmins((_call, { securityFiles }) => ({ sets: [securityFiles.rows()] })),
  [F.SECU_INIT_RUN]: forAdmins(({ funcid, params }, { securityFiles }) => begun(securityFiles.load(params, funcid))),
  [F.SECU_INIT_LIST_QUERY]: forAdmins(({ params }, { securityTasks }) => ({ sets: [securityTasks.rows(params)] })),
  [F.SECU_INIT_TASK_CHANGE]: forAdmins(({ params }, { securityTasks }) => noted(securityTasks.change(params))),
  [F.SECU_INIT_TASK_SWITCH]: forAdmins(({ params }, { securityTasks }) =>
    noted(securityTasks.switchAll(textOf(params['stopflag']))),
  ),
};
