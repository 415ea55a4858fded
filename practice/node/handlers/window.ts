/*
 * Answers the requests around the main window: calendar events and messages, order split
 * parameters, a list of funds and feedback. Calendar requests pass the user's id on to the shared
 * calendar. Split parameters are checked, flattened and kept as one text in the user's settings,
 * from which the matching query reads them again. Refusals carry a code and a text, but feedback
 * reports its errors inside an ordinary body.
 */
import { textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { rowsToObjects } from '../../../base/schema/common/convert';
import { eventTypeRows, orderSplitRows, splitFault } from '../../common/base-info/lists';
import { type Handlers, refuse, texts } from '../calls';
import { SPLITS, savedSplits } from '../client-settings';

// What stands in the window's frame: the calendar, settings that the firm keeps, what users put aside and have to say.

export const windowHandlers: Handlers = {
  [PB_LBM.INVESTMENTCALENDAR_EVENTTYPE_QUERY]: () => ({ sets: [eventTypeRows] }),
  [PB_LBM.INVESTMENTCALENDAR_EVENTLIST_QUERY]: ({ params, session }, { calendar }) => ({
    sets: [calendar.events(session.user.uid, params)],
  }),
  [PB_LBM.INVESTMENTCALENDAR_EVENT_HANDLE]({ params, session }, { calendar }) {
    const fault = calendar.handle(session.user.uid, params);
    // What handle returns is the text of a refusal, and nothing there means success.
    return fault ? refuse(-1, fault) : {};
  },
  [PB_LBM.INVESTMENTCALENDAR_MESSAGE_QUERY]: ({ params, session }, { calendar }) => ({
    sets: [calendar.messages(session.user.uid, params)],
  }),
  [PB_LBM.INVESTMENTCALENDAR_MESSAGE_REPORT]({ params, session }, { calendar }) {
    if (!textOf(params['msgid'])) return refuse(-1, 'msgid不能为空');
    calendar.markRead(session.user.uid, textOf(params['msgid']));
    return {};
  },

  // The common rows stand in until the user has saved some of his own.
  [PB_LBM.ORDER_SPLIT_PARAMS_QUERY]: ({ session }, { settings }) => ({
    sets: [savedSplits(settings, session.user.uid) ?? orderSplitRows],
  }),
  [PB_LBM.ORDER_SPLIT_PARAMS_SAVE]({ params, session }, { settings }) {
    const rows = rowsToObjects(params['parampk']);
    // The first row with a fault decides the message. With no fault in any row find gives
    // undefined, and the saving goes on.
    const fault = rows.length ? rows.map(splitFault).find(Boolean) : 'parampk不能为空';
    if (fault) return refuse(-1, fault);
    // One row per function becomes one row per parameter, all with the same sno: a row with two
    // values besides sno and subfuncname gives two. A row without a usable sno is numbered from
    // its place, so the third gets 102.
    const kept = rows.flatMap(({ sno, subfuncname, ...values }, index) =>
      Object.entries(values).map(([paramname, paramvalue]) => ({
        ...{ sno: Number(sno) || 100 + index, subfuncname, paramname, paramvalue: textOf(paramvalue) },
      })),
    );
    settings.save(session.user.uid, [{ paramname: SPLITS, paramvalue: JSON.stringify(kept) }]);
    return {};
  },

  // Everybody gets the same three funds and amounts; just the userid differs.
  [PB_LBM.SHOPPING_CART]: ({ session }) => ({
    sets: [
      ['900101', '900205', '900333'].map((fundcode) => ({ userid: session.user.uid, fundcode, amount: 1_000_000 })),
    ],
  }),
  [PB_LBM.MANAGE_FEEDBACK]({ params, session }, { feedback }) {
    const { content } = texts(params['body'], 'content');
    if (!content) return { body: { errorCode: '280332001', errorMsg: 'content不能为空', data: [] } };
    feedback.push({ uid: session.user.uid, content });
    return { body: { errorCode: '0', errorMsg: '', data: [] } };
  },
};
