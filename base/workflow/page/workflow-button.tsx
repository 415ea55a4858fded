/*
 * Puts a button into a form that opens and closes the popup of next persons, and works out which
 * products that popup is about. `effectiveScope` fills the gaps in what the form tells; its result
 * decides whether the button is drawn and is worked out again by the open popup.
 */
import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import type { TradeRow } from '../../core/common/trade/row';
import { ALL_BSFLAG, ALL_MARKET } from '../../core/common/trade/workflow';
import { Button } from '../../ui/page/kit/button';
import { screens } from './store';
import type { WorkflowProps } from './workflow';
import { workflowsFor } from './workflow';
import { openedWorkflowPopup, openWorkflowPopup, type WorkflowPopupOptions, WorkflowTips } from './workflow-popup';

export interface WorkflowButtonProps
  extends WorkflowProps,
    Pick<WorkflowPopupOptions, 'tradeType' | 'position' | 'room' | 'isInPopup' | 'isShowTips'> {
  /** A form without products stands for all that the user trades. */
  isUseAllAssets?: boolean;
}

/** The products of a form, or all where it has none. */
export function effectiveScope<P extends WorkflowProps>(props: P, isUseAllAssets = true): P {
  const { getBsflags = () => ALL_BSFLAG, getMarkets = () => ALL_MARKET } = props;
  // Rows that are missing or have no `projectid` don't count, so a form with nothing picked yet
  // has no products.
  const own = (props.getAssets?.() ?? []).filter((asset: TradeRow | undefined) => asset?.['projectid']);
  if (own.length || !isUseAllAssets) return { ...props, getBsflags, getMarkets, getAssets: () => own };
  // `showAll` stands before the spread, so a form that passes its own keeps it.
  return { showAll: true, ...props, getBsflags, getMarkets, getAssets: screens.assets };
}

/** Opens the choice of who handles the form's instructions next. Not there for who has nothing to choose. */
export const WorkflowButton = observer((props: WorkflowButtonProps) => {
  const { isUseAllAssets, isShowTips, disabled, className, ...rest } = props;
  const button = useRef<HTMLSpanElement>(null);
  const [isOpen, setOpen] = useState(false);
  const scope = effectiveScope(rest, isUseAllAssets);
  // Asks about all products traded, not the form's, so the button doesn't come and go while
  // products are picked.
  const isNeeded = workflowsFor({ getAssets: screens.assets, isFirst: rest.isFirst, showAll: true }).length > 0;
  const isExempt = rest.bizType === 'cancel' && !workflowsFor(scope).length;
  if (!isNeeded || isExempt) return null;

  function toggle(): void {
    // `isOpen` isn't set here: the closing popup calls `cb` with false, which is `setOpen`.
    if (isOpen) return openedWorkflowPopup()?.close();
    const now = () => effectiveScope(rest, isUseAllAssets);
    openWorkflowPopup({ ...rest, scope: now, isShowTips, DOM: button.current!, cb: setOpen });
  }
  return (
    <span ref={button} className="workflow-button">
      <Button size="s" disabled={disabled} className={className} aria-expanded={isOpen} onClick={toggle}>
        分发设置
      </Button>
      {isShowTips && !isOpen && <WorkflowTips {...scope} />}
    </span>
  );
});
