/*
 * Shows the state of the connections: one button in the window, and a panel with the sites for
 * quotes, futures and trade. The button draws on shared services for its fault text, and learns
 * from the open panel whether quotes are lost. Each list gets its data differently: quotes arrive
 * as messages from a watched worker, futures through a state event, and trade by reading the pool
 * again every second. Only trade sites can be switched from here.
 */
import { useEffect, useEffectEvent, useReducer, useRef, useState } from 'react';
import type { FuturesQuoteConnectionProxy } from '../../../backend/common/quote/futures-quote-proxy';
import type { QuoteLine } from '../../../backend/common/quote/quote-line';
import type { TradeConnectionPool } from '../../../backend/common/trade-connection-pool';
import { systemClock } from '../../../core/common/clock';
import { isRecord, numberOf, type TradeRow, textOf } from '../../../core/common/trade/row';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { ConnectStatus } from '../../../schema/common/quote/commands';
import { Button } from '../../../ui/page/kit/button';
import { classes } from '../../../ui/page/kit/classes';
import { Floating } from '../../../ui/page/kit/floating';
import { useEvents, useServices } from './services';

/** The lines that the window keeps to the firm. */
export interface Connections {
  /**
   * Each line is narrowed to the members used below, so code here cannot come to depend on the
   * rest of these classes.
   */
  readonly trade: Pick<TradeConnectionPool, 'groups' | 'activeIndex' | 'manualSetConnect' | 'onSiteChange'>;
  readonly quotes: Pick<QuoteLine, 'send' | 'on'>;
  readonly futures: Pick<FuturesQuoteConnectionProxy, 'state' | 'onStateChange'>;
}

/** The data centre in use. A click tells of each connection. */
export function ConnectionItem() {
  const { centreName, isConnected, isAnswering, isSessionOver, onConnectionChange, host } = useServices();
  useEvents(onConnectionChange, host.loginInfo.onTradeLoginChange);
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  // Outlives the panel, so on reopening the last known value shows until the next answer from the
  // quote worker.
  const [areQuotesLost, setQuotesLost] = useState(false);
  // Lets other code close the panel by an action, without a reference to this component.
  useEffect(() => {
    const listening = AppDispatcher.register(({ action }) => {
      if (action.type === 'CLOSE_CONNECTION_PANEL') setOpen(false);
    });
    return () => listening.dispose();
  }, []);
  // Stands after the hooks because the next check may return early, and hooks must run in the same
  // order at every drawing.
  const centre = centreName();
  // without a login nothing connects
  if (!centre || !host.loginInfo.getTradeLoginId()) return null;
  // The order decides which fault is told. A session that is over comes first, even if the line is
  // down too, because reconnecting would not cure it. Whether the site answers is asked only while
  // connected. An empty text means no fault.
  const fault = isSessionOver()
    ? '登录已失效，请重新登录'
    : !isConnected()
      ? '连接中断，正在重连'
      : isAnswering()
        ? ''
        : '连接异常，站点无应答';
  return (
    <>
      <button
        ref={button}
        type="button"
        className="bare connection"
        title="连接状态"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <span className={fault ? 'lost' : undefined} role="status">
          <i className="dot" />
          {centre}
          {fault && ` ${fault}`}
        </span>
        {/* nobody tells of them when the panel is closed */}
        {isOpen && areQuotesLost && <span className="lost">行情中断</span>}
      </button>
      {isOpen && <ConnectionPanel anchor={button.current} onClose={() => setOpen(false)} onQuotes={setQuotesLost} />}
    </>
  );
}

interface PanelProps {
  anchor: HTMLElement | null;
  onClose(): void;
  /** Whether quotes are cut off. */
  onQuotes(areLost: boolean): void;
}

function ConnectionPanel({ anchor, onClose, onQuotes }: PanelProps) {
  const { connections } = useServices();
  const panel = useRef<HTMLElement>(null);
  // The parent passes a new onClose at every drawing. As an effect event it stays current without
  // being a dependency; otherwise the effect would run again each time and pull the focus back to
  // the panel.
  const close = useEffectEvent(onClose);
  useEffect(() => {
    panel.current?.focus();
    const press = ({ target }: Event) => {
      // The anchor counts as the panel's own. If a press on it closed the panel, the click that
      // follows would find it closed and open it again.
      const isOwn = target instanceof Node && (panel.current?.contains(target) || anchor?.contains(target));
      if (!isOwn) close();
    };
    const key = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // Listening on the window while capturing comes before the handlers of elements, so this
      // Escape closes the panel and reaches nothing beneath it.
      event.stopPropagation();
      close();
      anchor?.focus();
    };
    // a press in a plugin's view is heard by nobody here, but takes the focus from the window
    const leave = () => close();
    // Capturing, so that an element which stops the event cannot hide a press outside. The removal
    // below has to pass the same flag to find the listener.
    addEventListener('pointerdown', press, true);
    addEventListener('keydown', key, true);
    addEventListener('blur', leave);
    return () => {
      removeEventListener('keydown', key, true);
      removeEventListener('pointerdown', press, true);
      removeEventListener('blur', leave);
    };
  }, [anchor]);
  return (
    <Floating anchor={anchor} placement="top-end" className="connections">
      <section ref={panel} tabIndex={-1} aria-label="连接状态">
        <h4>云行情</h4>
        <QuoteSites quotes={connections.quotes} onQuotes={onQuotes} />
        <h4>期货行情</h4>
        <FuturesSites futures={connections.futures} />
        <h4>交易</h4>
        <TradeSites trade={connections.trade} />
      </section>
    </Floating>
  );
}

interface SiteProps {
  name: string;
  isActive: boolean;
  isOpen: boolean;
  /** It has left the last question unanswered. */
  isSilent?: boolean;
  /** In milliseconds, when it is known. */
  time?: number;
  children?: React.ReactNode;
}

/**
 * A closed site says so whatever its other values are, and silence hides the time. A time of 0 is
 * shown as 0ms, while the default of -1 shows nothing. The children, such as a switch button, give
 * way to the mark for the site in use.
 */
function Site({ name, isActive, isOpen, isSilent = false, time = -1, children }: SiteProps) {
  return (
    <li className={classes(isActive && 'active', (!isOpen || isSilent) && 'lost')}>
      <i />
      <span className="name">{name}</span>
      <span>{isOpen ? (isSilent ? '无应答' : time >= 0 && `${time}ms`) : '未连接'}</span>
      {isActive ? <span>使用中</span> : children}
    </li>
  );
}

/**
 * Milliseconds to wait for the first usable answer before the service counts as not started.
 */
const NO_ANSWER = 2000;

/** The quote worker tells of its sites for as long as this is shown. */
function QuoteSites({ quotes, onQuotes }: Pick<Connections, 'quotes'> & Pick<PanelProps, 'onQuotes'>) {
  // Undefined while asking, 'none' after the wait ran out, otherwise the rows. An answer that
  // comes late still replaces 'none'.
  const [sites, setSites] = useState<readonly TradeRow[] | 'none'>();
  const tell = useEffectEvent(onQuotes);
  useEffect(() => {
    const missing = setTimeout(() => setSites('none'), NO_ANSWER);
    // Registered before anything is sent, so that no answer can come too early to be heard.
    const listening = quotes.on('site-info-response', (answer) => {
      const info = isRecord(answer) ? answer['siteInfo'] : undefined;
      // An answer without a list is ignored and does not stop the timer.
      if (!Array.isArray(info)) return;
      clearTimeout(missing);
      const rows = info.filter(isRecord);
      setSites(rows);
      // An empty list also counts as lost, since no row in it is active.
      tell(!rows.some(({ isActive }) => isActive));
    });
    quotes.send('site-info-request');
    quotes.send('site-info-watch');
    return () => {
      clearTimeout(missing);
      listening.dispose();
      // Ends the watch begun above; the two have to stay paired.
      quotes.send('site-info-unwatch');
    };
  }, [quotes]);
  if (!sites) return <p>正在查询…</p>;
  if (sites === 'none') return <p>行情服务未启动</p>;
  if (!sites.length) return <p>没有行情站点</p>;
  return (
    <ul>
      {sites.map(({ name, time, status, isActive }) => (
        <Site
          key={textOf(name)}
          name={textOf(name)}
          isActive={isActive === true}
          isOpen={numberOf(status) === ConnectStatus.CONNECTED}
          time={numberOf(time)}
        />
      ))}
    </ul>
  );
}

/** Their worker is another one, which not every terminal runs. */
function FuturesSites({ futures }: Pick<Connections, 'futures'>) {
  useEvents(futures.onStateChange);
  // The empty object lets the fields be taken before the state is checked. A missing state and a
  // missing list are told apart below.
  const { active_index, siteInfo } = futures.state ?? {};
  if (!futures.state) return <p>期货行情服务未启用</p>;
  if (!Array.isArray(siteInfo) || !siteInfo.length) return <p>期货行情未连接</p>;
  return (
    <ul>
      {siteInfo.filter(isRecord).map(({ name, isOpen, time }, index) => (
        <Site
          key={textOf(name)}
          name={textOf(name)}
          isActive={index === active_index}
          isOpen={isOpen === true}
          time={numberOf(time)}
        />
      ))}
    </ul>
  );
}

/**
 * Milliseconds between drawings of the trade sites.
 */
const REFRESH = 1000;
/**
 * Longest time in milliseconds that the switch buttons stay busy if no change of site is reported.
 */
const SWITCHING = 5000;

/**
 * Each group is judged by its first link alone. The active one also counts as silent when the
 * connection as a whole stands but does not answer.
 */
function TradeSites({ trade }: Pick<Connections, 'trade'>) {
  const { isConnected, isAnswering } = useServices();
  // The count itself means nothing. Raising it forces a drawing, which reads the links' open state
  // and delay from the pool again.
  const [, draw] = useReducer((count: number) => count + 1, 0);
  /** Until then the change to another site is under way. */
  const [until, setUntil] = useState(0);
  useEffect(() => {
    const timer = setInterval(draw, REFRESH);
    const listening = trade.onSiteChange(() => setUntil(0));
    return () => {
      clearInterval(timer);
      listening.dispose();
    };
  }, [trade]);
  return (
    <ul>
      {trade.groups.map(({ name, links: [main] }, index) => (
        <Site
          key={name}
          name={name}
          isActive={index === trade.activeIndex}
          isOpen={main?.isOpen ?? false}
          isSilent={main?.isSilent || (index === trade.activeIndex && isConnected() && !isAnswering())}
          time={main?.delay}
        >
          {main?.isOpen && (
            <Button
              size="s"
              busy={until > systemClock.passed()}
              onClick={() => {
                // Set before the switch, so a site change reported at once can still clear it.
                // Pressed at 12000, the buttons of all sites are busy until 17000, and the first
                // drawing after that frees them.
                setUntil(systemClock.passed() + SWITCHING);
                trade.manualSetConnect(index);
              }}
            >
              切换
            </Button>
          )}
        </Site>
      ))}
    </ul>
  );
}
