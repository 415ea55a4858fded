import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { DisposableStore } from '../../../core/common/lifecycle';
import { listen } from './dom';
import { Scrollbar } from './scrollbar';

/** How long the bars stay after the content came to rest. */
const SHOWN_AFTER = 500;

/**
 * The terminal's own scrollbars for a panel whose content is longer or wider than it. The panel fills its parent, which
 * must be positioned: the bars lie on that. Fingers, keys and the browser itself may scroll the panel too.
 */
export function useScrollbars(panel: RefObject<HTMLElement | null>, { vertical = true, horizontal = true } = {}): void {
  const measure = useRef(() => {});

  useEffect(() => {
    const element = panel.current;
    const host = element?.parentElement;
    if (!element || !host) return;
    const owned = new DisposableStore();
    const down = vertical ? owned.add(new Scrollbar(host)) : undefined;
    const along = horizontal ? owned.add(new Scrollbar(host, { horizontal })) : undefined;
    let hiding: ReturnType<typeof setTimeout> | undefined;
    const show = (isVisible: boolean) => {
      down?.setVisible(isVisible);
      along?.setVisible(isVisible);
    };
    element.style.overflow = `${horizontal ? 'auto' : 'hidden'} ${vertical ? 'auto' : 'hidden'}`;
    element.style.scrollbarWidth = 'none';
    measure.current = () => {
      down?.setDimension(element.clientHeight, element.scrollHeight);
      along?.setDimension(element.clientWidth, element.scrollWidth);
    };
    if (down) owned.add(down.on('scroll', (top) => element.scrollTo({ top })));
    if (along) owned.add(along.on('scroll', (left) => element.scrollTo({ left })));
    owned.add(
      listen(element, 'scroll', () => {
        down?.setScroll(element.scrollTop);
        along?.setScroll(element.scrollLeft);
        show(true);
        clearTimeout(hiding);
        hiding = setTimeout(() => show(false), SHOWN_AFTER);
      }),
    );
    const sizes = new ResizeObserver(() => measure.current());
    sizes.observe(element);
    owned.add({ dispose: () => sizes.disconnect() });
    owned.add({ dispose: () => clearTimeout(hiding) });
    return () => owned.dispose();
  }, [panel, vertical, horizontal]);

  // what was rendered may be longer than before
  useLayoutEffect(() => measure.current());
}
