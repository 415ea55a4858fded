/*
 * Lets administrators read and change the system's parameters, organisations, dictionaries,
 * calendars, jobs and service groups, and change users and accounts in batches. The handlers are
 * thin: each passes the request to the part of the firm that owns the data, and `unless` turns the
 * text this returns into a refusal or, if empty, into success. The batch functions at the end take
 * their input from a body and answer through the `told` of this module, in the platform's form.
 * Their users are limited by `seenBy` to the organisations that the asker sees.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM as F } from '../../../base/core/common/vocabulary/admin-function-ids';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { rowsToObjects } from '../../../base/schema/common/convert';
import { changeAccounts, findAccounts } from '../../common/back-office/account-batches';
import type { Staff } from '../../common/back-office/staff';
import { type Employee, userStates } from '../../common/back-office/staff-records';
import { changeUser, findUsers, settingsFault } from '../../common/back-office/user-batches';
import { businessParameterSets } from '../../common/base-info/account-data';
import { fromPlatform, type Handlers, type Reply, refuse } from '../calls';
import { forAdmins } from './back-office';

// What administrators keep of the system: parameters, organisations, dictionaries, and when functions may run.

const unless = (fault: string): Reply => (fault ? refuse(-1, fault) : { errmsg: '设置成功' });

/** The main server system has answers of its own kind. */
const told = (errorMsg: string, data: unknown = []): Reply => fromPlatform(errorMsg, data, '280300001');

/** Of the organisations that somebody sees. */
const seenBy = (by: Employee, staff: Staff): Employee[] => {
  // Collects the numbers once, so that each user needs just one lookup in the set.
  const seen = new Set(staff.organisationsOf(by).map(({ orgid }) => orgid));
  return staff.users.filter(({ orgid }) => seen.has(orgid));
};

/**
 * Every handler but the parameter query is wrapped in forAdmins; that one branches on isAdmin
 * itself, as traders call it too. Nested lists in a request, such as times, datapack or
 * srvgrpinfobp, come in the form of rows and go through rowsToObjects before the owner of the data
 * gets them.
 */
export const systemHandlers: Handlers = {
  /** Under the same number traders are told what holds for their businesses. */
  [F.SYS_PARAM_QUERY]: ({ params, session }, { parameters }) => ({
    sets: session.user.isAdmin ? parameters.describe(textOf(params['orgid'])) : businessParameterSets,
  }),
  [F.SYS_PARAM_MODIFY]: forAdmins(({ params }, { parameters }) => unless(parameters.change(params))),
  [F.SYS_ORG_INFO]: forAdmins(({ params }, { organisations }) => ({ sets: [organisations.find(params)] })),
  [F.SYS_ORG_MODIFY]: forAdmins(({ params }, { organisations }) => unless(organisations.change(params))),
  [F.QUERY_DICT_INFO]: forAdmins((_call, { dictionaries }) => ({ sets: [dictionaries.describe()] })),
  [F.DICT_MODIFY]: forAdmins(({ params }, { dictionaries }) => unless(dictionaries.change(params))),
  [F.SYS_BUINESS_QUERY]: forAdmins((_call, { businessTimes }) => ({ sets: [businessTimes.rows()] })),
  [F.SYS_BUINESS_MODIFY]: forAdmins(({ params }, { businessTimes }) =>
    unless(businessTimes.change(Number(params['funcid']), rowsToObjects(params['times']))),
  ),

  [F.MARKET_PHYDATE_QUERY]: forAdmins(({ params }, { marketDays }) => ({
    sets: [marketDays.rows(Number(params['begindate']), Number(params['enddate'])), [{ maxphydate: marketDays.last }]],
  })),
  [F.MARKET_PHYDATE_CRUD]: forAdmins(({ params }, { marketDays }) => unless(marketDays.change(params))),
  [F.MARKET_PHYDATE_ADDMUTI]: forAdmins(({ params }, { marketDays }) => unless(marketDays.extend(params))),
  [F.CRON_JOB_QUERY]: forAdmins((_call, { cronJobs }) => ({ sets: [cronJobs.rows()] })),
  [F.CRON_JOB_TIMES_QUERY]: forAdmins(({ params }, { cronJobs }) => ({ sets: [cronJobs.timesOf(params['taskid'])] })),
  [F.CRON_JOB_MODIFY]: forAdmins(({ params }, { cronJobs }) =>
    unless(cronJobs.change(params, rowsToObjects(params['datapack']))),
  ),
  [F.SRV_GROUP_NODE_QUERY]: forAdmins(({ params }, { serviceGroups }) => ({ sets: [serviceGroups.find(params)] })),
  [F.SRV_GROUP_NODE_ENABLED_QUERY]: forAdmins(({ params }, { serviceGroups }) => ({
    sets: [serviceGroups.servicesOf(params)],
  })),
  [F.SRV_GROUP_NODE_CRUD]: forAdmins(({ params }, { serviceGroups }) =>
    unless(serviceGroups.changeNode({ ...params, srvgrpinfobp: rowsToObjects(params['srvgrpinfobp']) })),
  ),
  [F.SRV_GROUP_FUND_QUERY]: forAdmins(({ params }, { serviceGroups }) => ({ sets: [serviceGroups.fundsOf(params)] })),
  [F.SRV_GROUP_FUND_CRUD]: forAdmins(({ params }, { serviceGroups }) => unless(serviceGroups.changeFunds(params))),
  [F.SRV_GROUP_FUND_MODIFY]: forAdmins(({ params }, { serviceGroups }) => unless(serviceGroups.changeFunds(params))),
  [PB_LBM.USER_BATCH_MANAGER_QUERY_INTERFACE]: forAdmins(({ params, session }, { staff }) =>
    told('', findUsers(seenBy(session.user, staff), staff, Object(params['body']))),
  ),
  [PB_LBM.USER_BATCH_MODIFY_INTERFACE]: forAdmins(({ params, session: { user: by } }, { staff, logins }) => {
    // Object() stands in for a missing body, so both fields are then undefined and the checks
    // below deal with them.
    const { userids, settings }: TradeRow = Object(params['body']);
    // The settings are the same for all users, so they are checked once before the loop. A fault
    // in them changes nobody.
    const fault = settingsFault(Object(settings));
    if (fault) return told(fault);
    // Without a list of numbers nobody is changed and the reply is an empty list of results.
    const results = (Array.isArray(userids) ? userids : []).map((userid) => {
      // Number() lets ids match whether they come as text or as numbers. An unknown user and one
      // outside the asker's organisations both end as undefined.
      const user = seenBy(by, staff).find(({ uid }) => uid === Number(userid));
      // Called for an undefined user too, so that each number sent has a result of its own and the
      // loop goes on to the next.
      const result = changeUser(user, Object(settings), by);
      // Must follow changeUser, as it reads the status that is now in force. It therefore also
      // dismisses a user who was not normal before and whose status this batch left alone.
      if (user && user.status !== userStates.normal) logins.dismiss(user);
      // The number goes back as it was sent, so the caller can match the results to its list.
      return { userid, ...result };
    });
    // The message is empty even if single users were not changed; that stands in their own
    // results.
    return told('', results);
  }),
  [PB_LBM.QUERY_ASSET_LIST_INTERFACE]: forAdmins(({ params }, { projects }) =>
    told('', findAccounts(projects, Object(params['body']))),
  ),
  [PB_LBM.ASSET_MODIFY_BATCH_FORM_INTERFACE]: forAdmins(({ params }, { projects, accountChanged }) => {
    // accountChanged is handed on for changeAccounts to use. The outcome is either one refusal for
    // the whole batch or a list of results, told apart by the field it has.
    const done = changeAccounts(projects, Object(params['body']), accountChanged);
    return 'refusal' in done ? told(done.refusal) : told('', done.results);
  }),
};
