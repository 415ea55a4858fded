import { type ComponentType, type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import type { OpenPopup } from '../../ui/page/popup/popup';
import { screens, WorkflowStore } from './store';
import { type WorkflowProps, workflowsFor } from './workflow';
import { effectiveScope } from './workflow-button';
import { openWorkflowPopup, type WorkflowPopupOptions } from './workflow-popup';

export interface WatchOptions extends WorkflowProps, Pick<WorkflowPopupOptions, 'position' | 'room'> {
  /** The form's `name`. */
  tradeType: string;
}

export interface WatchedFormProps extends WatchOptions {
  /** A form that nobody sees asks for nothing. */
  isShown?: boolean;
  /** The order is on its way: there is nothing more to choose for it. */
  isSending?: boolean;
  children: ReactNode;
}

/** These have no next person to choose while they are filled in. */
const unwatched = new Set(['multi_fund_trade', 'multi_fund_redemption']);
const STOCK_CHOSEN = 50;

/** Shows beside an order form, while it is filled in, who handles the order next. */
export function WorkflowWatch(options: WatchOptions) {
  return <P extends object>(Form: ComponentType<P>): ComponentType<P> =>
    (props) => (
      <WatchedForm {...options}>
        <Form {...props} />
      </WatchedForm>
    );
}

/** The same for a form whose business is known only when it is drawn. */
export function WatchedForm({ children, isShown = true, isSending = false, ...options }: WatchedFormProps) {
  const form = useRef<HTMLSpanElement>(null);
  function open(): OpenPopup | undefined {
    if (!screens.opensItself() || unwatched.has(options.tradeType)) return undefined;
    // a form of the same business may lie over this one
    if (!form.current?.contains(document.activeElement)) return undefined;
    // where it would hide what the order is about the user opens it himself
    if (options.room && !options.room()) return undefined;
    const scope = effectiveScope(options);
    const isNeeded = workflowsFor({ getAssets: screens.assets, showAll: true }).length > 0;
    if (!isNeeded || !workflowsFor(scope).length) return undefined;
    const anchor = form.current!.firstElementChild ?? form.current!;
    return openWorkflowPopup({ ...options, scope: () => effectiveScope(options), DOM: anchor, isReminder: true });
  }
  return (
    <span ref={form} style={{ display: 'contents' }}>
      <FoucsWatchHOC opener={open} formName={options.tradeType} {...{ isShown, isSending }}>
        {children}
      </FoucsWatchHOC>
    </span>
  );
}

interface FocusWatchProps {
  /** Opens what is to be seen while the form is filled in. */
  opener(): OpenPopup | undefined;
  formName: string;
  isShown?: boolean;
  isSending?: boolean;
  children?: ReactNode;
}

/** Hears where the user works, and closes what it has opened when that is somewhere else. */
export function FoucsWatchHOC({ opener, formName, isShown = true, isSending = false, children }: FocusWatchProps) {
  const opened = useRef<OpenPopup>(undefined);
  useEffect(() => {
    if (!isSending) return;
    opened.current?.close();
    opened.current = undefined;
  }, [isSending]);
  const look = useEffectEvent((target: Element | null) => {
    // what is chosen there belongs to what is filled in here
    if (target?.closest('.workflow-popup')) return;
    if (isFilledIn(formName, target)) {
      opened.current = opener() ?? opened.current;
    } else {
      opened.current?.close();
      opened.current = undefined;
    }
  });
  useEffect(() => {
    if (!isShown) return;
    const click = ({ target }: MouseEvent) => look(target as Element | null);
    let timer = 0;
    const chosen = WorkflowStore.onStockChange(() => {
      clearTimeout(timer);
      timer = window.setTimeout(() => look(null), STOCK_CHOSEN);
    });
    document.addEventListener('click', click, true);
    return () => {
      document.removeEventListener('click', click, true);
      chosen.dispose();
      clearTimeout(timer);
      opened.current?.close();
      opened.current = undefined;
    };
  }, [isShown]);
  return children;
}

/** Somebody types in a field of the form: a security's code, or what isn't looked up in a list. */
function isFilledIn(formName: string, target: Element | null): boolean {
  const codeField = target?.closest('.stock-input');
  if (codeField?.closest('form')?.name === formName) return true;
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement) || field.form?.name !== formName) return false;
  const isLookedUp = field.role === 'combobox' && !field.closest('.stock-input');
  return (field.type === 'text' || field.type === 'search') && !isLookedUp;
}
