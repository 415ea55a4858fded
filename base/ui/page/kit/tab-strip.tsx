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
import { Icon } from './icons';
import { MenuList } from './menu-list';

export interface Tab<T> {
  id: T;
  label: ReactNode;
  /** What it is called in the list of tabs that don't fit, when its label is no text. */
  name?: string;
}

export interface TabStripProps<T> {
  label: string;
  tabs: readonly Tab<T>[];
  value: T;
  onChange(id: NoInfer<T>): void;
  /** The page of the tab that is open. */
  children?: ReactNode;
}

/** When there are too many tabs for their place, a button at its end lists those out of sight; the wheel leads there too. */
export function TabStrip<T extends string | number>({ label, tabs, value, onChange, children }: TabStripProps<T>) {
  const name = useId();
  const strip = useRef<HTMLDivElement>(null);
  const { isOverfull, unseen } = useOverflow(strip, tabs);
  const [more, setMore] = useState<{ anchor: Element; tabs: readonly Tab<T>[] }>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is to be seen
  useEffect(() => {
    const chosen = strip.current?.querySelector('[aria-selected=true]');
    chosen?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [value, isOverfull]);

  function choose(id: T): void {
    onChange(id);
    document.getElementById(`${name}-${id}`)?.focus();
  }
  function press(event: KeyboardEvent<HTMLElement>): void {
    const at = tabs.findIndex((tab) => tab.id === value);
    const next = { ArrowRight: (at + 1) % tabs.length, ArrowLeft: at - 1, Home: 0, End: -1 }[event.key];
    const tab = next === undefined ? undefined : tabs.at(next);
    if (!tab) return;
    event.preventDefault();
    choose(tab.id);
  }

  return (
    <>
      <div className="tm-tabs">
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
              role="tab"
              id={`${name}-${tab.id}`}
              aria-selected={tab.id === value}
              aria-controls={children ? name : undefined}
              tabIndex={tab.id === value ? 0 : -1}
              onClick={() => onChange(tab.id)}
            >
              {tab.label}
            </button>
          ))}
        </div>
        {isOverfull && (
          <button
            type="button"
            className="tm-icon-button"
            aria-label={`其他${label}`}
            aria-haspopup="menu"
            aria-expanded={Boolean(more)}
            onClick={({ currentTarget }) => setMore({ anchor: currentTarget, tabs: unseen() })}
          >
            <Icon name="more" />
          </button>
        )}
      </div>
      {more && (
        <MenuList
          anchor={more.anchor}
          placement="bottom-end"
          label={`其他${label}`}
          options={more.tabs.map((tab) => ({ title: nameOf(tab), id: tab.id }))}
          onClose={() => setMore(undefined)}
          onPick={({ id }) => {
            setMore(undefined);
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

/** Whether the tabs need more room than there is, and which can't be read at the moment. */
function useOverflow<T extends string | number>(strip: RefObject<HTMLElement | null>, tabs: readonly Tab<T>[]) {
  const [isOverfull, setOverfull] = useState(false);
  const ids = tabs.map(({ id }) => id).join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs take another room
  useLayoutEffect(() => {
    const element = strip.current!;
    const measure = () => {
      // by the room for both, so that the button for the others doesn't come and go
      const room = element.parentElement!.clientWidth;
      setOverfull([...element.children].reduce((width, tab) => width + tab.clientWidth, 0) > room);
    };
    const observer = new ResizeObserver(measure);
    for (const part of [element.parentElement!, ...element.children]) observer.observe(part);
    return () => observer.disconnect();
  }, [strip, ids]);
  return {
    isOverfull,
    unseen: () => {
      const { left, right } = strip.current!.getBoundingClientRect();
      return tabs.filter((_tab, index) => {
        const box = strip.current!.children[index]!.getBoundingClientRect();
        return box.left < left - 1 || box.right > right + 1;
      });
    },
  };
}
