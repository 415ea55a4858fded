/*
 * Draws the plugin bar and turns what is done to it into actions. Each render computes the layout
 * from the items, the heights last measured and the drag in progress, and places the buttons by
 * it; the layout effect measures what then stands in the document, and the new sizes bring a
 * second render. The drag lives in an object that React doesn't watch, so its handlers call draw
 * themselves. A click comes after the press and release of the same pointer and goes to pick,
 * which decides whether it opens the plugin.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useReducer, useRef, useState } from 'react';
import { DisposableStore } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { Events } from '../../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { zoomOf } from '../../../core/page/root';
import { type KeyPress, shortcutUtil, WINDOW_LAYER } from '../../../core/page/shortcuts';
import { useActions } from '../../../core/page/use-actions';
import { pluginIdOf } from '../../../host/common/plugin-registry';
import { isHasPopup } from '../../../ui/page/kit/dialog-keys';
import { Icon } from '../../../ui/page/kit/icons';
import {
  BarDrag,
  type BarItem,
  type BarSizes,
  layoutBar,
  type Point,
  scrollBy,
  scrollState,
  tagOf,
} from '../../common/main/plugin-bar';
import { hasExtraLayer, removeExtraLayer } from './extra-layers';
import { EntryIcon } from './icons';
import { MenuSearch } from './menu-search';
import { useServices } from './services';
import { isHidden, usePluginBar } from './use-plugin-bar';

interface Measured extends BarSizes {
  heights: ReadonlyMap<string, number>;
}
/** Places that open from anywhere in the window, if their plugins are there. */
const keys = { f6: 'MyStock/MyStock', f12: 'StockTrade' };
/**
 * Stands until the first measurement. As one shared object it is never changed: measured makes a
 * new one.
 */
const unmeasured: Measured = { bar: 0, visible: 0, list: 0, heights: new Map() };

/** The plugins as a column at the window's left edge, which can be dragged into another order. */
export function PluginList({ isShown }: { isShown: boolean }) {
  const { host, now } = useServices();
  const { hasLogin, items, current, click, open } = usePluginBar();
  const bar = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [sizes, setSizes] = useState(unmeasured);
  const [scrollTop, setScrollTop] = useState(0);
  const [drag] = useState(() => new BarDrag());
  const [, draw] = useReducer((count: number) => count + 1, 0);

  const layout = layoutBar(items, sizes.heights, drag.dragged);
  const scroll = scrollState(scrollTop, layout.height, sizes);
  // The offset at which the last item ends at the lower edge: 900 px of items in 600 px of room
  // give 300. It is negative when the items need less than the room.
  const end = layout.height - sizes.visible;

  const measure = () => setSizes((known) => measured(known, bar.current, list.current));
  // One string, so that the effect below compares the order by value: a new array with the same
  // ids doesn't measure again.
  const ids = items.map(({ id }) => id).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: other items have other heights
  useLayoutEffect(measure, [ids, scroll.arrows, isShown]);
  const drawn = useRef(hasLogin);
  // Made once, so that all calls share one timer. It keeps the measure of the first render, which
  // still works later because that reaches everything through refs and a state setter.
  const [renderAgain] = useState(() =>
    later(() => {
      // A boolean that hides the clock of the same name from above.
      const now = Boolean(host.loginInfo.getTradeLoginId());
      processLog.debug('[PluginList][reRenderPluginList] loginChanged: ', now !== drawn.current);
      drawn.current = now;
      measure();
      draw();
    }),
  );
  useActions(({ type }) => {
    if (type === Events.WindowResize) {
      processLog.debug('[PluginList][dispatchEvent]resize');
      measure();
    }
    if (type === Events.RenderPluginList) {
      processLog.debug('[PluginList][dispatchEvent]RenderPluginList');
      renderAgain();
    }
  });

  // An effect event, so that the keys stay bound while each press still calls the open of the
  // latest render.
  const openByKey = useEffectEvent((place: string) => {
    // who is asked about an order answers where he has begun it
    if (isHasPopup()) return;
    // Comes before the check for the plugin: a key that was accepted only because an extra layer
    // is there closes that layer, though it has no place to open.
    removeExtraLayer();
    if (!host.menus.isPlugin(pluginIdOf(place))) return;
    void host.menuChange.isAllowed().then((isAllowed) => (isAllowed ? open(place) : undefined));
  });
  useEffect(() => {
    const bound = new DisposableStore();
    for (const [key, place] of Object.entries(keys)) {
      // pages have these keys too: one that chases orders must not lead away from them
      const accepts = ({ defaultPrevented }: KeyPress) =>
        !defaultPrevented && (hasExtraLayer() || host.menus.isPlugin(pluginIdOf(place)));
      const binding = shortcutUtil.bind({ key, layer: WINDOW_LAYER, accepts }, () => openByKey(place));
      if (binding) bound.add(binding);
    }
    return () => bound.dispose();
  }, [host]);

  // Only the main button drags. With the pointer captured, moves and the release still reach this
  // button when the pointer has left it.
  function press(event: React.PointerEvent<HTMLElement>, { id }: BarItem, index: number): void {
    if (event.button !== 0) return;
    drag.press(id, index, layout.tops[index] ?? 0, pointOf(event));
    event.currentTarget.setPointerCapture(event.pointerId);
  }

  function move(event: React.PointerEvent): void {
    const begins = drag.move(pointOf(event));
    // The order as it is drawn goes out when the drag begins, since the MoveTab that follows on
    // release names its items by their index in it.
    if (begins) AppDispatcher.handleViewAction({ type: Events.SetOrder, list: items.map(({ id }) => id) });
    if (drag.dragged) draw();
  }

  function release(event: React.PointerEvent): void {
    const moved = drag.release(pointOf(event), items.length);
    if (moved) AppDispatcher.handleViewAction({ type: Events.MoveTab, oldIdx: moved.from, newIdx: moved.to });
    // Needed also when nothing has moved, because a change inside drag brings no render.
    draw();
  }

  function pick(id: string): void {
    // The browser sends a click after the release of a drag too. The flag swallows that one and is
    // cleared by it, so that the next click opens its plugin again.
    if (drag.preventSwitchTab) drag.preventSwitchTab = false;
    else void click(id);
  }

  return (
    <nav className="plugin-bar" aria-label="插件" hidden={!isShown}>
      {hasLogin && <MenuSearch />}
      <div className="bar-list" ref={bar}>
        <Arrow name="up" height={scroll.arrows} shown={scroll.up} onClick={() => setScrollTop(0)} />
        <div
          className="bar-items"
          ref={list}
          onWheel={(event) => setScrollTop(scrollBy(scrollTop, event.deltaY, layout.height, sizes.visible))}
        >
          <div style={{ height: layout.height, translate: `0 ${-scroll.offset}px` }}>
            {items.map((item, index) => {
              const tag = tagOf(item, now().getTime());
              const isDragged = item.id === drag.dragged?.id;
              return (
                <button
                  key={item.id}
                  type="button"
                  data-id={item.id}
                  data-index={index}
                  hidden={isHidden(item)}
                  aria-current={item.id === current ? 'page' : undefined}
                  className={`bare bar-item AppBar-${item.id}${item.id === current ? ' active' : ''}${isDragged ? ' dragging' : ''}`}
                  style={{ top: layout.tops[index] }}
                  onPointerDown={(event) => press(event, item, index)}
                  onPointerMove={move}
                  onPointerUp={release}
                  onPointerCancel={() => {
                    drag.cancel();
                    draw();
                  }}
                  onClick={() => pick(item.id)}
                >
                  <EntryIcon id={item.id} />
                  {item.title}
                  {tag && <i className="tag">{tag}</i>}
                </button>
              );
            })}
          </div>
        </div>
        <Arrow name="down" height={scroll.arrows} shown={scroll.down} onClick={() => setScrollTop(end)} />
      </div>
    </nav>
  );
}

/**
 * It is drawn even when it isn't needed, with data-shown left to the styles. Its height is among
 * the triggers of the measuring effect, since arrows that take room change what the list has.
 */
function Arrow(props: { name: 'up' | 'down'; height: number; shown: boolean; onClick(): void }) {
  const { name, height, shown, onClick } = props;
  return (
    <button
      type="button"
      className="bare bar-arrow"
      style={{ height }}
      data-shown={shown}
      tabIndex={-1}
      onClick={onClick}
    >
      <Icon name={name} size={18} />
    </button>
  );
}

/**
 * Without both elements the known object itself is returned, and React then has nothing to draw.
 * Otherwise the object is new even if its numbers are not; this makes no loop, as the sizes are no
 * trigger of the effect.
 */
function measured(known: Measured, bar: HTMLElement | null, list: HTMLElement | null): Measured {
  if (!bar || !list) return known;
  const drawn = [...list.querySelectorAll<HTMLElement>('[data-id]')];
  // What isn't displayed has an offsetHeight of 0: heights of 40, 40 and 0 sum to 80. While the
  // whole bar is hidden that holds for all items, which is why isShown triggers a new measurement.
  const heights = new Map(drawn.map((item) => [item.dataset['id'] ?? '', item.offsetHeight]));
  const sum = [...heights.values()].reduce((total, height) => total + height, 0);
  const next = { bar: bar.clientHeight, visible: list.clientHeight, list: sum, heights };
  processLog.debug('[PluginList]resized', next.bar, next.visible, next.list);
  return next;
}

/** In the bar's own pixels. */
function pointOf({ clientX, clientY, currentTarget }: React.PointerEvent): Point {
  // At a zoom of 1.25 a clientX of 150 becomes 120.
  const zoom = zoomOf(currentTarget);
  return { x: clientX / zoom, y: clientY / zoom };
}

/** 20 ms after the last time that it was asked for. */
function later(run: () => void): () => void {
  // Each call drops the run that is pending: calls at 0, 10 and 15 ms lead to a single run at
  // about 35 ms.
  let timer: number | undefined;
  return () => {
    clearTimeout(timer);
    timer = window.setTimeout(run, 20);
  };
}
