import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { classes } from './classes';
import { Icon } from './icons';
import { MenuList } from './menu-list';

export interface Tab<T> {
  id: T;
  label: ReactNode;
  /** What it is called in the list of tabs that don't fit, when its label is no text. */
  name?: string;
  icon?: ReactNode;
  /** Weaker, behind the label: how many there are. */
  info?: ReactNode;
  title?: string;
  closable?: boolean;
  className?: string | undefined;
}

export interface TabStripProps<T> {
  label: string;
  tabs: readonly Tab<T>[];
  value: T;
  onChange(id: NoInfer<T>): void;
  /** The cross of a closable tab was pressed, or Delete on it. */
  onClose?(id: NoInfer<T>): void;
  /** Right behind the tabs. */
  more?: ReactNode;
  /** At the end of the bar. */
  tools?: ReactNode;
  className?: string;
  /** The page of the tab that is open. */
  children?: ReactNode;
}

/** When there are too many tabs for their place, a button at its end lists those out of sight; the wheel leads there too. */
export function TabStrip<T extends string | number>(props: TabStripProps<T>) {
  const { label, tabs, value, onChange, onClose, more, tools, className, children } = props;
  const name = useId();
  const strip = useRef<HTMLDivElement>(null);
  const { isOverfull, unseen } = useOverflow(strip, tabs);
  const [rest, setRest] = useState<{ anchor: Element; tabs: readonly Tab<T>[] }>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is to be seen
  useEffect(() => {
    if (!isOverfull) return;
    // with the next picture: at once, the whole page would be laid out for it, and then again for what else has changed
    const picture = requestAnimationFrame(() => {
      const chosen = strip.current?.querySelector('[aria-selected=true]');
      chosen?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    });
    return () => cancelAnimationFrame(picture);
  }, [value, isOverfull]);

  function choose(id: T): void {
    onChange(id);
    document.getElementById(`${name}-${id}`)?.focus();
  }
  function press(event: KeyboardEvent<HTMLElement>): void {
    const at = tabs.findIndex((tab) => tab.id === value);
    const next = { ArrowRight: (at + 1) % tabs.length, ArrowLeft: at - 1, Home: 0, End: -1 }[event.key];
    if (event.key === 'Delete' && tabs[at]?.closable) onClose?.(value);
    const tab = next === undefined ? undefined : tabs.at(next);
    if (!tab) return;
    event.preventDefault();
    choose(tab.id);
  }

  return (
    <>
      <div className={classes('tm-tabs', className)}>
        <div
          ref={strip}
          className="strip"
          role="tablist"
          aria-label={label}
          onKeyDown={press}
          onWheel={({ deltaY }) => strip.current?.scrollBy({ left: deltaY })}
        >
          {tabs.map((tab) => (
            <button
              key={tab.id}
              type="button"
              className={tab.className}
              role="tab"
              id={`${name}-${tab.id}`}
              aria-selected={tab.id === value}
              aria-controls={children ? name : undefined}
              tabIndex={tab.id === value ? 0 : -1}
              title={tab.title}
              onClick={() => onChange(tab.id)}
            >
              {tab.icon}
              {tab.label}
              {tab.info !== undefined && tab.info !== '' && <span className="info">{tab.info}</span>}
              {tab.closable && (
                <span
                  className="cross"
                  title="关闭"
                  onClick={(event) => {
                    event.stopPropagation();
                    onClose?.(tab.id);
                  }}
                >
                  <Icon name="close" size={10} />
                </span>
              )}
            </button>
          ))}
        </div>
        {more}
        {isOverfull && (
          <button
            type="button"
            className="tm-icon-button"
            aria-label={`其他${label}`}
            aria-haspopup="menu"
            aria-expanded={Boolean(rest)}
            onClick={({ currentTarget }) => setRest({ anchor: currentTarget, tabs: unseen() })}
          >
            <Icon name="more" />
          </button>
        )}
        {tools && <div className="tools">{tools}</div>}
      </div>
      {rest && (
        <MenuList
          anchor={rest.anchor}
          placement="bottom-end"
          label={`其他${label}`}
          options={rest.tabs.map((tab) => ({ title: nameOf(tab), id: tab.id }))}
          onClose={() => setRest(undefined)}
          onPick={({ id }) => {
            setRest(undefined);
            choose(id);
          }}
        />
      )}
      {children && (
        <div className="tm-tab-page" role="tabpanel" id={name} aria-labelledby={`${name}-${value}`}>
          {children}
        </div>
      )}
    </>
  );
}

function nameOf({ name, label, id }: Tab<string | number>): string {
  return name ?? (typeof label === 'object' ? String(id) : String(label));
}

function widthOf(parts: Iterable<Element>): number {
  return [...parts].reduce((width, part) => width + part.getBoundingClientRect().width, 0);
}

/** Whether the tabs need more room than there is, and which can't be read at the moment. */
function useOverflow<T extends string | number>(strip: RefObject<HTMLElement | null>, tabs: readonly Tab<T>[]) {
  const [isOverfull, setOverfull] = useState(false);
  const ids = tabs.map(({ id }) => id).join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs take another room
  useLayoutEffect(() => {
    const element = strip.current!;
    const bar = element.parentElement!;
    const measure = () => {
      // by the room for both, so that the button for the others doesn't come and go
      const others = [...bar.children].filter((part) => part !== element && part.ariaHasPopup !== 'menu');
      const room = bar.clientWidth - widthOf(others);
      setOverfull(widthOf(element.children) > room + 1);
    };
    const observer = new ResizeObserver(measure);
    for (const part of [...bar.children, ...element.children, bar]) observer.observe(part);
    return () => observer.disconnect();
  }, [strip, ids]);
  return {
    isOverfull,
    unseen: () => {
      const { left, right, top, bottom } = strip.current!.getBoundingClientRect();
      return tabs.filter((_tab, index) => {
        const box = strip.current!.children[index]!.getBoundingClientRect();
        return box.left < left - 1 || box.right > right + 1 || box.top < top - 1 || box.bottom > bottom + 1;
      });
    },
  };
}
