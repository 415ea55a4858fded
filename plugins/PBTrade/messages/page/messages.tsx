/*
 * Shows the notices of the trade cache in three ways: as a list panel, as the detail of one
 * message, or as a plain table of failures. The list reads its rows through one live source and
 * follows the cache's notice changes. Whoever opens a single message or the failures has them
 * marked as read in the cache first, before anything is drawn.
 */
import {
  type ListAction,
  liveSource,
  messageLines,
  messageList,
  PBDicts,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ListPanel, listPages, newList, Popup, showMessageDetail, TextHighlighter } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { createCatalog } from '../../lists/page/filter-host';
import { rowHost } from '../../lists/page/list-host';
import './messages.css';

/**
 * The rows are taken from the cache whenever they are asked for, so no second copy is kept here
 * that could fall behind it.
 */
const source = liveSource({
  all: () => tradeCacheStore.getNotice().values(),
  onChange: (listener) => tradeCacheStore.on<readonly TradeRow[]>(storeEvent.NoticeChange, listener),
});

/**
 * Calls read without keys, where showMessage and showFailures name the messages they mean.
 */
const readAll: ListAction = {
  ...{ id: 'readAllMsg', action: 'read-all', caption: '全部已读', log: ['[MsgQuery]', '[消息-全部已读]'] },
  async run() {
    tradeCacheStore.notices.read();
    return undefined;
  },
};

const found = { color: 'var(--tm-warn)' };

interface MessagesProps {
  place: string;
  toolbar?: Element | null;
  isNarrow?: boolean;
}

/** The user's messages. Each place that shows them has its own choice of them. */
export function Messages({ place, toolbar, isNarrow = false }: MessagesProps) {
  // What the callback builds closes over place and isNarrow. The catalog comes before the list
  // because the remark's drawing reads the search text from it.
  const page = listPages.get(place, () => {
    const catalog = createCatalog({ tabIndex: place });
    const list = {
      ...messageList({ ...rowHost, place, isNarrow, source, actions: [readAll] }),
      open: showMessage,
      drawings: {
        // The column is FN_REMARK, but the text drawn is FN_NOTICE_REMARK. The search is read at
        // each drawing, so the highlight follows what is typed; with an empty search there is
        // none.
        [PBDicts.FN_REMARK](row: TradeRow) {
          const searched = textOf(catalog.search['noticeRemark']);
          return searched ? remarkWith(row, searched) : undefined;
        },
      },
    };
    return newList(list, catalog);
  });
  return <ListPanel page={page} {...(toolbar !== undefined && { toolbar })} />;
}

function remarkWith(row: TradeRow, searched: string) {
  return (
    <span className="message-found">
      <TextHighlighter replaceSrc={searched} replaceStyle={found} showRemarkTitle>
        {textOf(row[PBDicts.FN_NOTICE_REMARK])}
      </TextHighlighter>
    </span>
  );
}

/** One message, which is read by that. */
export function showMessage(row: TradeRow): void {
  tradeCacheStore.notices.read([textOf(row[PBDicts.FN_KID])]);
  showMessageDetail(rowHost, row);
}

/** So many are drawn at once: the list has them all. */
const MOST = 200;

/** What failed together, the latest first: in the list it stands among everything else. */
export function showFailures(rows: readonly TradeRow[]): void {
  // All of them count as read, also those that aren't drawn. Of 250 rows the last 200 are shown,
  // latest first, and the caption tells of the other 50. toReversed makes a copy, so the caller's
  // array keeps its order.
  tradeCacheStore.notices.read(rows.map((row) => textOf(row[PBDicts.FN_KID])));
  const latest = rows.toReversed().slice(0, MOST);
  const rest = rows.length - latest.length;
  Popup.show({
    ...{ title: `失败与未知（${rows.length} 条）`, className: 'MsgQryDetail', style: { width: 680 } },
    ...{ buttons: ['关闭'], onBtnClick: () => true },
    content: (
      <table>
        <tbody>
          {latest.map((row) => {
            // Taken by position: the first, second and fifth line of messageLines, so a change of
            // order there shows wrong columns here. The last eight characters of the time are
            // kept: "20300102 09:30:15" becomes "09:30:15".
            const [time = '', account, , , remark] = messageLines(rowHost, row).map(([, text]) => text);
            return (
              <tr key={textOf(row[PBDicts.FN_KID])}>
                <td>{time.slice(-8)}</td>
                <td>{account}</td>
                <td>{remark}</td>
              </tr>
            );
          })}
        </tbody>
        {rest > 0 && <caption>另有 {rest} 条，见消息列表</caption>}
      </table>
    ),
  });
}

/** Beside whatever the user is doing. */
export function openMessages(): void {
  Popup.show({
    ...{ title: '消息', className: 'messages-popup flush', modal: false, style: { width: 820 }, buttons: [] },
    content: <Messages place="MsgPopup" />,
  });
}
