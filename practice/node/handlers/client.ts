/*
 * Keeps terminal settings and log lines in the firm's shared state and answers questions about the
 * packaged plugin. Settings are read or saved per user id by one handler, and log lines are
 * appended by one handler and filtered by another. For the plugin, a terminal learns from the menu
 * link which plugin a menu opens, and can then ask for that plugin's description by its id.
 */
import { numberOf, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { PB_MENU } from '../../../base/core/common/vocabulary/menus';
import { rowsToObjects } from '../../../base/schema/common/convert';
import { type Handlers, refuse, texts } from '../calls';
import { PACKAGED_PLUGIN } from '../plugin-package';

/**
 * The number of log lines kept; older ones are dropped on writing.
 */
const MOST_LOGGED = 20_000;

/** What terminals keep at the firm: their settings, and lines for its log. And the plugins that they get from it. */
export const clientHandlers: Handlers = {
  [PB_LBM.CLIENT_SETTING]({ params, session }, firm) {
    const userid = Number(params.userid);
    // Besides the user's own id only -1 is accepted, which names settings that belong to no single
    // user. A missing id becomes NaN, equals neither and is refused.
    if (userid !== -1 && userid !== session.user.uid) return refuse(-1, '不能读写其他用户的设置');
    const list = Array.isArray(params.config_list) ? params.config_list : [];
    const settings = list.map((setting) => texts(setting, 'paramname', 'paramvalue'));
    // Only action type 1 saves; any other value reads.
    if (Number(params.action_type) === 1) {
      firm.settings.save(userid, settings);
      return {};
    }
    // Names without a stored value are left out, so the reply can be shorter than the list asked
    // for. A stored empty text still counts as found.
    const found = settings.flatMap(({ paramname }) => {
      const paramvalue = firm.settings.get(userid, paramname);
      return paramvalue === undefined ? [] : [{ paramname, paramvalue }];
    });
    return { sets: [found] };
  },

  /** What terminals write down of their work, by its kind and the thing that it is about. */
  [PB_LBM.OB_LOGDETAIL_WRITE]({ params }, { clientLog }) {
    clientLog.push(...rowsToObjects(params['parampack']));
    // Cuts from the front, where the oldest lines are: at 20,005 lines the first 5 go. The array
    // is changed in place because the firm holds the same one.
    clientLog.splice(0, Math.max(0, clientLog.length - MOST_LOGGED));
    return {};
  },

  [PB_LBM.OB_LOGDETAIL_QUERY]({ params }, { clientLog }) {
    const { type, id, projectid, querystring } = texts(params, 'type', 'id', 'projectid', 'querystring');
    // Picks the quoted marks out of a condition text: "diy3 = 'abc'" yields abc. If nothing
    // matches, the rows are not filtered by mark.
    const marks = [...querystring.matchAll(/diy3 = '(\w+)'/g)].map(([, mark]) => mark);
    const rows = clientLog.filter(
      (row) =>
        textOf(row['type']) === type &&
        (!id || textOf(row['id']) === id) &&
        (!projectid || textOf(row['projectid']) === projectid) &&
        (!marks.length || marks.includes(textOf(row['diy3']))),
    );
    // A querynum of 0 becomes undefined, which makes slice return every match. Otherwise the
    // earliest matches come first.
    return { sets: [rows.slice(0, numberOf(params['querynum']) || undefined)] };
  },

  [PB_LBM.Q_OB_PLUGIN_MENU_LINK]({ params }) {
    const isLinked = Number(params['menuid']) === PB_MENU.MUTI_INSTR;
    // The configuration travels as JSON text inside the row, so the receiver has to parse it
    // separately.
    const plug_config = JSON.stringify({ bizId: PACKAGED_PLUGIN, query: '', hash: 'orders' });
    return { sets: [isLinked ? [{ menuid: PB_MENU.MUTI_INSTR, plug_id: PACKAGED_PLUGIN, plug_config }] : []] };
  },

  [PB_LBM.Q_OB_PLUGIN_INFO]({ params }, { plugin }) {
    if (params['plug_id'] !== PACKAGED_PLUGIN) return refuse(-1, `没有此插件：${params['plug_id']}`);
    return { sets: [[{ plug_id: PACKAGED_PLUGIN, plugin_version_info: JSON.stringify({ data: plugin }) }]] };
  },
};
