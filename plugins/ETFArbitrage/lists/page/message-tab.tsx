/*
 * Lists the messages of the trading window and marks them as read when they are opened. One
 * `NoticeService` feeds the list, the action that reads all and the jump to a single message, so
 * they agree on what is known. The page is kept under `PLACE`.
 */
import { useActions } from '@ob/renderer';
import {
  ActionTypes,
  FilterCatalog,
  type ListAction,
  liveSource,
  messageList,
  PBDicts,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ListPanel, listPages, newList, showMessageDetail, storedChoices, TextHighlighter } from '@ob/ui';
import { useEffect } from 'react';
import { etfChannel } from '../../page/stores';
import { messageFilters } from '../common/filters';
import { NoticeService } from '../common/notice-service';
import { dayHost } from './list-host';

const notices = new NoticeService(etfChannel);
const PLACE = 'etfMsgQry';
const found = { color: 'var(--tm-warn)', fontWeight: 'bold' };

const readAll: ListAction = {
  ...{ id: 'readAllMsg', action: 'read-all', caption: '全部已读', log: ['[ETF套利]', '[消息-全部已读]'] },
  async run() {
    await notices.setReadNotice();
    return undefined;
  },
};

/** One message, which is read by that. */
function showMessage(row: TradeRow): void {
  // The message is shown at once, without waiting for the answer to the mark.
  void notices.setReadNotice(textOf(row[PBDicts.FN_KID]));
  showMessageDetail(dayHost, row);
}

const pageOfMessages = () =>
  listPages.get(PLACE, () => {
    // The catalog is made first because the drawing below reads its current search text each time
    // it runs.
    const catalog = new FilterCatalog(messageFilters, storedChoices({ tabIndex: PLACE }));
    const list = {
      ...messageList({ ...dayHost, place: PLACE, source: liveSource(notices), actions: [readAll] }),
      open: showMessage,
      drawings: {
        [PBDicts.FN_REMARK](row: TradeRow) {
          const searched = textOf(catalog.search['noticeRemark']);
          if (!searched) return undefined;
          return (
            <TextHighlighter replaceSrc={searched} replaceStyle={found} showRemarkTitle>
              {textOf(row[PBDicts.FN_NOTICE_REMARK])}
            </TextHighlighter>
          );
        },
      },
    };
    return newList(list, catalog);
  });

/** What the trading window has told its user. */
export function MessageTab({ toolbar }: { toolbar: Element | null }) {
  // `void` keeps the promise from React, which accepts only a function or undefined from an
  // effect.
  useEffect(() => void notices.getNoticeList(), []);
  useActions(({ type, data }) => {
    if (type !== ActionTypes.NOTICE_SKIP_TO_DETAIL_POSITION) return;
    // A message that isn't known here is looked for once more after the list has been fetched. If
    // it is still missing, nothing opens.
    const row = notices.get(textOf(data));
    if (row) showMessage(row);
    else void notices.getNoticeList().then(() => notices.get(textOf(data)) && showMessage(notices.get(textOf(data))!));
  });
  return <ListPanel page={pageOfMessages()} toolbar={toolbar} />;
}
