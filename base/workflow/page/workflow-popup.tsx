import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef } from 'react';
import { personText, WorkflowUserStatus } from '../../core/common/trade/workflow';
import { Checkbox, RadioGroup } from '../../ui/page/kit/checks';
import { classes } from '../../ui/page/kit/classes';
import { Icon } from '../../ui/page/kit/icons';
import { ToolTip } from '../../ui/page/kit/tooltip';
import { type OpenPopup, Popup } from '../../ui/page/popup/popup';
import { WorkflowShowMode } from '../common/workflow-view';
import { screens, WorkflowStore, workflowView } from './store';
import { productNames, Workflow, type WorkflowProps, workflowsFor } from './workflow';

export interface WorkflowPopupOptions extends WorkflowProps {
  /** Beside it the popup opens. */
  DOM: Element;
  /** Hears when it opens and when it has gone. */
  cb?(isOpen: boolean): void;
  position?: 'left' | 'right' | 'bottom';
  /** For what the choice is now, where that may change while it is open. */
  scope?(): WorkflowProps;
  /** What it may cover. It stays within, and opens nowhere else. */
  room?: (() => Element | null | undefined) | undefined;
  /** The form's kind of business. The popup opens where it was when it was last closed there. */
  tradeType?: string;
  isInPopup?: boolean;
  isCachePosition?: boolean;
  isShowTips?: boolean;
  /** It came by itself: the user may say that it shall not, and goes on typing. */
  isReminder?: boolean;
}

const WIDTH = 288;
const GAP = 10;
/** So high is one that came by itself, at most. */
const REMINDER = 288;
const places = new Map<string, { x: number; y: number }>();
let current: OpenPopup | undefined;

/** The popup that is open, if one is. */
export function openedWorkflowPopup(): OpenPopup | undefined {
  return current;
}

/** The one popup of the window in which it is chosen who comes next. Who asks while it is open gets that. */
export function openWorkflowPopup(options: WorkflowPopupOptions): OpenPopup {
  const {
    DOM,
    cb,
    tradeType = '',
    isInPopup,
    isCachePosition = true,
    isShowTips = true,
    isReminder,
    room,
    scope,
    ...rest
  } = options;
  const told = () => ({ ...rest, ...scope?.() });
  void WorkflowStore.refreshWorkflowInfo();
  if (current) return current;
  const place = `${tradeType}${isInPopup ? '_popup' : ''}`;
  const own = room?.()?.getBoundingClientRect();
  let leaving: IntersectionObserver | undefined;
  const popup: OpenPopup = Popup.show({
    className: classes('workflow-popup', isReminder && 'reminder', own && 'narrow'),
    modal: false,
    // who types an order isn't to be interrupted: a digit would be lost
    keepsFocus: isReminder,
    ...(own
      ? {
          at: within(own, isReminder),
          style: { width: own.width, maxHeight: isReminder ? Math.min(REMINDER, own.height) : own.height },
        }
      : { at: places.get(place) ?? besides(DOM, options.position) }),
    title: <Following scope={told} draw={(now) => <WorkflowTab {...now} isShowTips={isShowTips} />} />,
    content: (
      <>
        <Following scope={told} draw={(now) => <Workflow {...now} />} />
        {isReminder ? <Reminder scope={told} /> : <FocusChoice />}
      </>
    ),
    popupWillClose() {
      leaving?.disconnect();
      const { left: x, top: y } = popup.popupRef?.getBoundingClientRect() ?? {};
      if (isCachePosition && !own && x !== undefined && y !== undefined) places.set(place, { x, y });
      current = undefined;
      cb?.(false);
    },
  });
  if (popup.isClosed) return popup;
  current = popup;
  // on the next page it would lie over a form that it isn't about
  leaving = new IntersectionObserver(() => DOM.checkVisibility() || popup.close());
  leaving.observe(DOM);
  cb?.(true);
  return popup;
}

function within({ left: x, top, bottom }: DOMRect, isReminder = false): { x: number; y: number } {
  return { x, y: isReminder ? Math.max(top, bottom - REMINDER) : top };
}

function besides(anchor: Element, position: WorkflowPopupOptions['position'] = 'right'): { x: number; y: number } {
  const { left, right, top, bottom } = anchor.getBoundingClientRect();
  if (position === 'left') return { x: left - WIDTH - GAP, y: top + GAP };
  return { x: right, y: (position === 'bottom' ? bottom : top) + GAP };
}

/** The keys begin at the choice, not at the frame around it. */
function FocusChoice() {
  const own = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const choices = [
      ...(own.current?.closest('dialog')?.querySelectorAll<HTMLElement>('.workflow-users :enabled') ?? []),
    ];
    (choices.find((choice) => choice.matches(':checked')) ?? choices[0])?.focus();
  }, []);
  return <span ref={own} hidden />;
}

/** Accounts may be ticked while it is open. */
const Following = observer(({ scope, draw }: { scope(): WorkflowProps; draw(now: WorkflowProps): ReactNode }) =>
  draw(scope()),
);

const Reminder = observer(({ scope }: { scope(): WorkflowProps }) => {
  const isNeeded = workflowsFor(scope()).length > 0;
  useEffect(() => {
    if (!isNeeded) current?.close();
  }, [isNeeded]);
  return (
    <Checkbox
      checked={false}
      className="workflow-silent"
      onChange={() => {
        screens.setOpensItself(false);
        current?.close();
      }}
    >
      填写指令时不再自动弹出
    </Checkbox>
  );
});

/** The head of the distribution settings: by product or by person, and who comes next. */
export const WorkflowTab = observer(({ isShowTips = true, ...scope }: WorkflowProps & { isShowTips?: boolean }) => (
  <span className="workflow-tab">
    分发设置
    {isShowTips && <WorkflowTips {...scope} />}
    <RadioGroup
      joined
      label="显示方式"
      options={[
        { value: WorkflowShowMode.asset, label: '按产品' },
        { value: WorkflowShowMode.user, label: '按用户' },
      ]}
      value={workflowView.showMode}
      onChange={(showMode) => workflowView.change({ showMode })}
    />
  </span>
));

const MOST_TOLD = 8;

/** Says to whom the form's instructions go. Yellow where nobody was chosen, or who was chosen isn't there. */
export const WorkflowTips = observer((scope: WorkflowProps) => {
  const workflows = workflowsFor(scope);
  if (!workflows.length) return null;
  const names = productNames(scope.getAssets?.());
  const lines = workflows.map(({ key, projectid, next, worklist }) => {
    const user = worklist.find(({ userid }) => userid === next) ?? worklist[0]!;
    const isAway = user.status === WorkflowUserStatus.offline;
    const note = [next === undefined && '默认', isAway && '离线'].filter(Boolean).join('、');
    return { key, text: `${names(projectid)}：${personText(user.username, user.userid)}`, note };
  });
  const isWarning = lines.some(({ note }) => note);
  const told = (
    <>
      {lines.slice(0, MOST_TOLD).map(({ key, text, note }) => (
        <div key={key}>
          {text}
          {note && <em>（{note}）</em>}
        </div>
      ))}
      {lines.length > MOST_TOLD && <div>等 {lines.length} 个产品账户</div>}
    </>
  );
  return (
    <ToolTip title={told} placement="bottom-left">
      <span className={isWarning ? 'workflow-tips warn' : 'workflow-tips'} role="img" aria-label="下一节点用户">
        <Icon name={isWarning ? 'warning' : 'info'} size={14} />
      </span>
    </ToolTip>
  );
});
