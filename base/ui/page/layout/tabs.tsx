import {
  Children,
  type ComponentType,
  cloneElement,
  isValidElement,
  type ReactElement,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Panel } from '../../../core/page/panel';
import { savedLooks } from '../../common/layout/saved-looks';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';
import { TabStrip } from '../kit/tab-strip';

/** What a child says of its tab. Elements of the page say it with `data-` before the name. */
interface PaneProps {
  id?: string;
  menuid?: string | number;
  label?: ReactNode;
  icon?: ReactNode;
  title?: string;
  closable?: boolean;
  /** Stays mounted while another tab is open, and is told by `visible`. */
  cache?: boolean;
}

export interface TabsHandle {
  getTab(): string;
  setTab(id: string | number, done?: () => void): void;
  /** Nothing has to be measured anew: it happens by itself. */
  resize(): void;
}

export interface TabsProps {
  /** Keeps the tab that was open under this name, unless `noPersist`. */
  id?: string;
  noPersist?: boolean;
  curTab?: string | number;
  /** `curTab` wins over the tab that was kept. */
  forceNavigate?: boolean;
  tabChanged?(id: string): void;
  /** A tab was pressed, also the one that is open. */
  tabClicked?(id: string): void;
  /** A cross was pressed: the caller takes the child away. */
  closeTab?(id: string): void;
  /** Draws a "+" behind the tabs. */
  createTab?(): void;
  createTabTitle?: string;
  /** At the end of the bar, with the children that are marked `data-istools`. */
  toolBtns?: ReactNode | ComponentType;
  custom?: ReactNode;
  /** Labels by id, for children without one. */
  dict?: Readonly<Record<string, ReactNode>>;
  /** What the strip of third menus bears in a page that has one: the tab of such a page joins it. */
  MenuClassname?: string;
  className?: string;
  children?: ReactNode;
  ref?: Ref<TabsHandle>;
}

/** A tab for each child, and the child of the tab that is open. */
export function Tabs(props: TabsProps) {
  const { id, noPersist, curTab, forceNavigate, tabChanged, closeTab, createTab, createTabTitle = '新建' } = props;
  const { tabClicked, toolBtns: Tools, custom, dict, MenuClassname, className, ref } = props;
  const parts = Children.toArray(props.children).filter((child) => isValidElement<PaneProps>(child));
  const tools = parts.filter(isTool);
  const panes = parts.filter((part) => !isTool(part)).map((child, index) => paneOf(child, index, dict));
  const key = id && !noPersist ? `Tabs:${id}` : undefined;
  const given = curTab === undefined ? undefined : String(curTab);

  const [current, setCurrent] = useState(() => {
    const kept = key && !forceNavigate ? savedLooks.get(key) : undefined;
    return panes.some((pane) => pane.id === kept) ? String(kept) : (given ?? panes[0]?.id ?? '0');
  });
  // the caller may open another one
  const [known, setKnown] = useState(given);
  if (known !== given) {
    setKnown(given);
    if (given !== undefined) setCurrent(given);
  }
  const shown = panes.find((pane) => pane.id === current) ?? panes[0];
  const box = useRef<HTMLDivElement>(null);
  const [withMenu, setWithMenu] = useState<readonly string[]>([]);
  useLayoutEffect(() => {
    if (!MenuClassname || !shown || withMenu.includes(shown.id)) return;
    const hasMenu = box.current?.querySelector(`:scope > .Tabs-Content:not([hidden]) .${CSS.escape(MenuClassname)}`);
    if (hasMenu) setWithMenu([...withMenu, shown.id]);
  });

  function open(next: string): void {
    if (next === current) return;
    setCurrent(next);
    if (key) savedLooks.set(key, next);
    tabChanged?.(next);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller hears once that it begins with another tab
  useEffect(() => {
    if (given !== undefined && current !== given) tabChanged?.(current);
    else if (key && forceNavigate) savedLooks.set(key, current);
  }, []);
  useImperativeHandle(ref, () => ({
    getTab: () => shown?.id ?? current,
    setTab(next, done) {
      open(String(next));
      done?.();
    },
    resize() {},
  }));

  return (
    <div ref={box} className={classes('tm-tabs-page', className)}>
      <TabStrip
        label={id ?? '标签'}
        className="Tabs-Bar"
        tabs={panes.map((pane) => ({ ...pane, className: withMenu.includes(pane.id) ? 'has-third-menu' : undefined }))}
        value={shown?.id ?? ''}
        onChange={(next) => {
          tabClicked?.(next);
          open(next);
        }}
        onClose={closeTab}
        tools={
          (Tools || tools.length > 0) && (
            <>
              {typeof Tools === 'function' ? <Tools /> : Tools}
              {tools}
            </>
          )
        }
        more={
          <>
            {createTab && (
              <button type="button" className="tm-icon-button" title={createTabTitle} onClick={createTab}>
                <Icon name="plus" />
              </button>
            )}
            {custom}
          </>
        }
      />
      {panes.map(({ id: pane, child, isCached }) => {
        const isShown = pane === shown?.id;
        if (!isShown && !isCached) return null;
        const content =
          isCached && typeof child.type !== 'string' ? cloneElement(child, { visible: isShown } as object) : child;
        return (
          <Panel key={pane} className="Tabs-Content" role="tabpanel" hidden={!isShown}>
            {content}
          </Panel>
        );
      })}
    </div>
  );
}

function isTool({ props }: ReactElement<PaneProps>): boolean {
  return Boolean((props as Record<string, unknown>)['data-istools']);
}

function paneOf(child: ReactElement<PaneProps>, index: number, dict: TabsProps['dict'] = {}) {
  const props = child.props as PaneProps & Record<`data-${string}`, unknown>;
  const id = String(props['data-key'] ?? props.id ?? props.menuid ?? index);
  return {
    id,
    child,
    label: props.label ?? (props['data-label'] as ReactNode) ?? dict[id] ?? id,
    icon: props.icon ?? (props['data-icon'] as ReactNode),
    info: props['data-info'] as ReactNode,
    title: props.title ?? (props['data-title'] as string | undefined),
    closable: Boolean(props.closable ?? props['data-closable']),
    isCached: Boolean(props.cache ?? props['data-cache']),
  };
}
