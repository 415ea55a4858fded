import { textOf } from '../../../base/core/common/trade/row';
import { ADMIN_LBM } from '../../../base/core/common/vocabulary/admin-function-ids';
import { describeFunction } from '../../common/back-office/function-fields';
import { type Answered, type Call, type Handlers, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// What only administrators may do.

type AdminCall = Call & { session: Session };
export type AdminHandler = (call: AdminCall, firm: Firm) => Answered;

/** Refuses who has no menu of the back office. What belongs to one menu alone stands in `menus-of-function.ts`. */
export const forAdmins =
  (handle: AdminHandler): AdminHandler =>
  (call, firm) =>
    call.session.user.isAdmin ? handle(call, firm) : refuse(-1, '您没有此功能的权限');

/** How many screens there may be: each has functions of its own. */
const MOST_SCREENS = 30;
const screenFunctions = Array.from({ length: MOST_SCREENS * 10 }, (_, at) => 108_500 + at);

const screens: AdminHandler = ({ funcid, params }, firm) => {
  const { refusal, sets = [] } = firm.screens.call(funcid, params);
  return refusal ? refuse(-1, refusal) : { sets };
};

export const backOfficeHandlers: Handlers = {
  [ADMIN_LBM.QUERY_FORM_DEFINE]: forAdmins(({ params }, { screens }) => {
    const [formid, flag] = [Number(params['formid']), Number(params['flag'])];
    return { sets: (flag && describeFunction(formid)) || screens.describe(formid, flag) };
  }),
  [ADMIN_LBM.EXPORT_CONFIG_QUERY]: forAdmins(({ params }, { screens }) => ({
    sets: screens.importOf(Number(textOf(params['code']))),
  })),
  ...Object.fromEntries(screenFunctions.map((funcid) => [funcid, forAdmins(screens)])),
};
