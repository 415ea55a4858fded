import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { type Handlers, refuse, texts } from '../calls';

/** What terminals keep at the firm: their settings, and lines for its log. */
export const clientHandlers: Handlers = {
  [PB_LBM.CLIENT_SETTING]({ params, session }, firm) {
    const userid = Number(params.userid);
    if (userid !== -1 && userid !== session.user.uid) return refuse(-1, '不能读写其他用户的设置');
    const list = Array.isArray(params.config_list) ? params.config_list : [];
    const settings = list.map((setting) => texts(setting, 'paramname', 'paramvalue'));
    if (Number(params.action_type) === 1) {
      firm.settings.save(userid, settings);
      return {};
    }
    const found = settings.flatMap(({ paramname }) => {
      const paramvalue = firm.settings.get(userid, paramname);
      return paramvalue === undefined ? [] : [{ paramname, paramvalue }];
    });
    return { sets: [found] };
  },

  [PB_LBM.OB_LOGDETAIL_WRITE]: () => ({}),
};
