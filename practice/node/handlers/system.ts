import { textOf } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM as F } from '../../../base/core/common/vocabulary/admin-function-ids';
import { rowsToObjects } from '../../../base/schema/common/convert';
import { type Handlers, type Reply, refuse } from '../calls';
import { forAdmins } from './back-office';

// What administrators keep of the system: parameters, organisations, dictionaries, and when functions may run.

const unless = (fault: string): Reply => (fault ? refuse(-1, fault) : { errmsg: '设置成功' });

export const systemHandlers: Handlers = {
  [F.SYS_PARAM_QUERY]: forAdmins(({ params }, { parameters }) => ({
    sets: parameters.describe(textOf(params['orgid'])),
  })),
  [F.SYS_PARAM_MODIFY]: forAdmins(({ params }, { parameters }) => unless(parameters.change(params))),
  [F.SYS_ORG_INFO]: forAdmins(({ params }, { organisations }) => ({ sets: [organisations.find(params)] })),
  [F.SYS_ORG_MODIFY]: forAdmins(({ params }, { organisations }) => unless(organisations.change(params))),
  [F.QUERY_DICT_INFO]: forAdmins((_call, { dictionaries }) => ({ sets: [dictionaries.describe()] })),
  [F.DICT_MODIFY]: forAdmins(({ params }, { dictionaries }) => unless(dictionaries.change(params))),
  [F.SYS_BUINESS_QUERY]: forAdmins((_call, { businessTimes }) => ({ sets: [businessTimes.rows()] })),
  [F.SYS_BUINESS_MODIFY]: forAdmins(({ params }, { businessTimes }) =>
    unless(businessTimes.change(Number(params['funcid']), rowsToObjects(params['times']))),
  ),
};
