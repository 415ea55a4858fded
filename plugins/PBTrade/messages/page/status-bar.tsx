import { host, MsgRemindService, useActions } from '@ob/renderer';
import { ActionTypes, PBDicts, storeEvent, type TradeRow, textOf } from '@ob/trade';
import { ErrorBoundary, Icon } from '@ob/ui';
import { type ComponentType, useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { tradeCacheStore } from '../../data/page/trade-data';
import { hasOwnLine } from '../common/reminders';
import { MarqueeRunner } from './marquee';
import './status-bar.css';

const captions = { new: '新消息', hitIPO: '新股申购', hitFutures: '期货消息' } as const;
type Kind = keyof typeof captions;
interface Line {
  readonly msg: string;
  /** The message that it stands for. */
  readonly fnKid: string;
}
type Lines = Readonly<Record<Kind, readonly Line[]>>;

/** A day has thousands of messages: only the last ones run. */
const MOST = 3;
const WATCHER = 'StockQuote:StockWatcher';
const { notices } = tradeCacheStore;
const none: Lines = { new: [], hitIPO: [], hitFutures: [] };

/** What is new, in the window's status bar. */
export function PBTradeStatusBar() {
  const [newest, setLines] = useState(none);
  // what somebody points at stays until he has read it, and opens as he sees it
  const [held, setHeld] = useState<Lines>();
  const lines = held ?? newest;
  const [unread, setUnread] = useState(notices.unread);
  const [isWatching, setWatching] = useState(false);
  useActions(({ type, ...action }) => {
    const kind = textOf(action['msgType']);
    if (type !== ActionTypes.STATUSBAR_SEND_MARQUEE_MSG || !(kind in captions)) return;
    const line = { msg: textOf(action['msg']), fnKid: textOf(action['fnKid']) };
    setLines((before) => withMore(before, kind as Kind, [line]));
  });
  useEffect(() => {
    const listening = [
      tradeCacheStore.on<readonly TradeRow[]>(storeEvent.NoticeChange, (changed) => {
        const isNews = (kid: string) => notices.isNews(kid) && !hasOwnLine(kid);
        const fresh = changed.filter((row) => isNews(textOf(row[PBDicts.FN_KID]))).slice(-MOST);
        setLines((before) => (fresh.length ? withMore(before, 'new', fresh.map(lineOf)) : withoutRead(before)));
      }),
      tradeCacheStore.on<number>(storeEvent.NoticeUnreadNum, setUnread),
    ];
    return () => {
      for (const one of listening) one.dispose();
    };
  }, []);
  const Watcher = host.pluginStore.getImpl(WATCHER) as ComponentType | undefined;
  const kinds = (Object.keys(captions) as Kind[]).filter((kind) => lines[kind].length);
  const latest = lines[kinds[0] ?? 'new'].at(-1);
  return (
    <div className="PBTrade-StautsBar">
      <button type="button" className="messages-button" title="消息" onClick={() => void open()}>
        <Icon name="bell" size={15} />
        消息{unread > 0 && <b>{unread}</b>}
      </button>
      {Watcher && (
        <button
          type="button"
          className="tm-icon-button"
          title={isWatching ? '显示消息' : '显示盯盘'}
          onClick={() => setWatching(!isWatching)}
        >
          <Icon name={isWatching ? 'mail' : 'quote'} size={14} />
        </button>
      )}
      {Watcher && isWatching ? (
        <ErrorBoundary name="StockWatcher">
          <Watcher />
        </ErrorBoundary>
      ) : (
        latest && (
          <MarqueeRunner
            key={latest.fnKid}
            onClick={() => void open(latest.fnKid)}
            onPoint={(isPointed) => setHeld(isPointed ? lines : undefined)}
          >
            {kinds.map((kind) => (
              <span key={kind}>
                【{captions[kind]}】:{lines[kind].map(({ msg }) => msg).join('；')}
              </span>
            ))}
          </MarqueeRunner>
        )
      )}
    </div>
  );
}

function withMore(lines: Lines, kind: Kind, more: readonly Line[]): Lines {
  // what falls due is told in one line, or in none when it is over: the one before it is out of date
  if (kind !== 'new') return { ...lines, [kind]: more.filter(({ msg }) => msg) };
  // one that has changed takes its own place
  const others = lines[kind].filter(({ fnKid }) => !fnKid || !more.some((line) => line.fnKid === fnKid));
  return { ...lines, [kind]: [...others, ...more].slice(-MOST) };
}

function lineOf(row: TradeRow): Line {
  return { msg: textOf(row[PBDicts.FN_NOTICE_REMARK]), fnKid: textOf(row[PBDicts.FN_KID]) };
}

/** What was read is no news. */
function withoutRead(lines: Lines): Lines {
  return { ...lines, new: lines.new.filter(({ fnKid }) => notices.isNews(fnKid)) };
}

/** One message, or the list of all. What it takes is loaded when it is first wanted. */
async function open(kid?: string): Promise<void> {
  const { openMessages, showMessage } = await import('./messages');
  const notice = kid && notices.rows.get(kid);
  if (notice) showMessage(notice);
  else openMessages();
}

/** In the place that the window keeps for it. */
export function offerStatusBar(): void {
  const place = document.getElementById('status-bar');
  if (!place) return;
  const root = createRoot(place);
  root.render(<PBTradeStatusBar />);
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add({ dispose: () => root.unmount() });
  // other pages show them too
  owned.add(
    MsgRemindService.onUpdate((action, kids) => (action === 'setRead' ? notices.read(kids) : notices.silence(kids))),
  );
}
