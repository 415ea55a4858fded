/*
 * Lets administrators list, change and look up workflows; each handler is wrapped in forAdmins.
 * Queries hand the shared workflows, projects and staff to helpers that build the rows. A change
 * is checked and saved by one helper, and the push about it follows only when that helper refused
 * nothing.
 */
import { numberOf, textOf } from '../../../base/core/common/trade/row';
import { ADMIN_LBM } from '../../../base/core/common/vocabulary/admin-function-ids';
import { middleRows, postRows, saveWorkflow, templateRows, workflowRows } from '../../common/back-office/workflow-desk';
import { type Handlers, refuse } from '../calls';
import { forAdmins } from './back-office';

// Ways of instructions, as administrators change them. Terminals that are open hear of it.

export const workflowDeskHandlers: Handlers = {
  [ADMIN_LBM.PRO_WORKFLOW]: forAdmins(({ params }, { workflows, projects }) => {
    const rows = workflowRows(workflows, projects, params);
    const size = numberOf(params['page_size']) || 300;
    // Pages count from 1, and a number below that is taken as the first page: page 3 of 50 starts
    // at index 100.
    const from = (Math.max(1, numberOf(params['current_page'])) - 1) * size;
    // The total is taken from the rows before slicing, so a terminal can tell how many pages there
    // are.
    return { sets: [rows.slice(from, from + size), [{ total: rows.length }]] };
  }),
  [ADMIN_LBM.PRO_WORKFLOW_SETUP]: forAdmins(({ params }, { workflows, projects, pushes, staff }) => {
    const refusal = saveWorkflow({ workflows, projects, users: staff.users }, params);
    if (refusal) return refuse(-1, refusal);
    // The push is handed back as a function and not sent here, so the caller decides when it runs.
    return { afterwards: () => pushes.tellChange('fundworkflow', numberOf(params['projectid'])) };
  }),
  [ADMIN_LBM.PRO_WORKFLOW_SETUP_USER_QUERY]: forAdmins(({ params }, { staff }) => ({
    sets: [postRows(staff.users, textOf(params['actiontype']), textOf(params['orgid']))],
  })),
  [ADMIN_LBM.PRO_WORKFLOW_TEMPLATE_QUERY]: forAdmins(() => ({ sets: [templateRows()] })),
  [ADMIN_LBM.PRO_WORKFLOW_TRANSFER_DATA_QUERY]: forAdmins(({ params }, { workflows }) => ({
    sets: [middleRows(workflows, numberOf(params['projectid']), numberOf(params['sno']))],
  })),
};
