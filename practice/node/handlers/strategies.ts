/*
 * Serves the limits on strategies, the strategies with their files, and the running instances with
 * theirs. Changes of limits and the list of nodes go through forAdmins, the rest is open to the
 * session's user. Files of strategies and instances sit in one store under keys with a prefix, and
 * both file managers check that the strategy or instance belongs to the user or his organisation
 * before they call manageFiles. Refusals come back from the store as texts or as rows with a
 * message and are turned into replies here.
 */
import { numberOf, recordsIn, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { strategyNodes } from '../../common/strategy-limits';
import { instancePathOf, pathOf } from '../../common/strategy-platform';
import { type Handlers, refuse } from '../calls';
import { forAdmins } from './back-office';

// Users' own strategies: each belongs to an organisation, its instances to who started them.

export const strategyHandlers: Handlers = {
  /** Of one organisation, or in the back office of all. */
  [PB_LBM.CMBL_KELVOSTRATEGYMANAGERPARAMYQUERY]({ params, session }, { strategyLimits }) {
    // Type 'A' needs an administrator; from anybody else it falls to the refusal below, as does
    // any type but 'I'.
    const all = params.query_type === 'A' && session.user.isAdmin;
    if (params.query_type !== 'I' && !all) return refuse(-1, `query_type有误：${params.query_type}`);
    // An empty orgid asks the limits for the rows of all organisations. For 'I' the user's own
    // organisation stands in if none is named.
    return { sets: [strategyLimits.rows(all ? '' : textOf(params.orgid) || session.user.orgid)] };
  },
  [PB_LBM.CMBL_KELVOSTRATEGYMANAGERPARAMMANAGER]: forAdmins(({ params }, { strategyLimits }) => {
    // An empty text means that the change was made. The reply then holds one set without rows.
    const refusal = strategyLimits.change(params);
    return refusal ? refuse(-1, refusal) : { sets: [[]] };
  }),
  [PB_LBM.CMBL_KELVODOCKERNODEQUERY]: forAdmins(() => ({ sets: [strategyNodes] })),

  [PB_LBM.CMBL_KELVOSTRATEGYQUERY]: ({ params, session }, { strategies }) => ({
    sets: [strategies.strategiesOf(session.user.orgid, numberOf(params.strategy_sno))],
  }),

  // The prefix keeps numbers apart: strategy 5 has its files under s5, instance 5 under i5.
  [PB_LBM.CMBL_KELVOSTRATEGYFILEQUERY]: ({ params }, { strategies }) => ({
    sets: [strategies.filesOf(`s${params.strategy_sno}`)],
  }),
  [PB_LBM.CMBL_KELVOSTRATEGYFILELOGQUERY]: ({ params }, { strategies }) => ({
    sets: [strategies.fileLogOf(`s${params.strategy_sno}`)],
  }),
  [PB_LBM.CMBL_KELVOSTRATEGYFILEMANAGER]({ params, session }, { strategies }) {
    const { orgid } = session.user;
    const sno = numberOf(params.strategy_sno);
    // Looks among the strategies of the user's organisation, so one of another organisation does
    // not exist for him. A number that is 0 or missing is looked up as -1.
    if (!strategies.strategiesOf(orgid, sno || -1).length) return refuse(-1, `策略不存在：${sno}`);
    const files = recordsIn(params.kelvo_strategy_file_list);
    // What manageFiles returns goes back as rows, messages included; the instance manager below
    // makes a refusal of them instead.
    return { sets: [strategies.manageFiles(`s${sno}`, pathOf(orgid, sno, ''), params, files)] };
  },

  [PB_LBM.CMBL_KELVOINSTANCEMANAGER]({ params, session }, { strategies }) {
    // A text is the reason for refusing, otherwise it is the single row to return.
    const done = strategies.manage(session.user.uid, session.user.orgid, params);
    return typeof done === 'string' ? refuse(-1, done) : { sets: [done] };
  },
  [PB_LBM.CMBL_KELVOINSTANCEQUERY]: ({ params, session }, { strategies }) => ({
    sets: [strategies.instancesOf(session.user.uid, numberOf(params.strategy_sno), numberOf(params.instance_sno))],
  }),
  [PB_LBM.CMBL_KELVOINSTANCEOPLOGQUERY]: ({ params }, { strategies }) => ({
    sets: [strategies.operationsOf(numberOf(params.instance_sno))],
  }),
  [PB_LBM.CMBL_KELVOINSTANCEFILEQUERY]: ({ params }, { strategies }) => ({
    sets: [strategies.filesOf(`i${params.instance_sno}`)],
  }),
  [PB_LBM.CMBL_KELVOINSTANCEFILEMANAGER]({ params, session }, { strategies }) {
    const sno = numberOf(params.instance_sno);
    const instance = strategies.instances.get(sno);
    // An instance that does not exist has no uid and so fails the same comparison, with the same
    // message as somebody else's.
    if (instance?.uid !== session.user.uid) return refuse(-1, `策略实例不存在：${sno}`);
    const files = recordsIn(params.kelvo_instance_file_list);
    const faults = strategies.manageFiles(`i${sno}`, instancePathOf(session.user.orgid, sno, ''), params, files);
    // The first fault speaks for the request; further ones are not told.
    if (faults[0]) return refuse(-1, textOf(faults[0]['errmsg']));
    if (params.cmd === '4' && params.op_status === '2') {
      // Reached only when the files were handled without a fault, so a failed attempt does not
      // count. From 2 it goes to 3, together with the new description.
      const config_file_times = numberOf(instance['config_file_times']) + 1;
      strategies.change(instance, { config_file_times, instance_description: textOf(params.instance_description) });
    }
    // Success carries no rows.
    return {};
  },
};
