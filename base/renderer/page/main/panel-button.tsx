import { type KeyboardEvent, type ReactNode, useEffect, useState } from 'react';
import { useActions } from '../../../core/page/use-actions';
import { Floating } from '../../../ui/page/kit/floating';
import { Icon, type IconName } from '../../../ui/page/kit/icons';
import { Badge } from '../../../ui/page/kit/states';

export interface PanelButtonProps {
  icon: IconName;
  title: string;
  className?: string;
  /** How many there are of what needs attention. */
  count?: number;
  onOpen?(): void;
  /** Actions by which others open and close it. */
  toggledBy?: string;
  closedBy?: string;
  children(close: () => void): ReactNode;
}

/** A button of the title bar whose panel closes with Escape, and when something else is pressed. */
export function PanelButton(props: PanelButtonProps) {
  const { icon, title, className, count = 0, onOpen, toggledBy, closedBy, children } = props;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  const toggle = () => {
    if (!isOpen) onOpen?.();
    setOpen(!isOpen);
  };
  useActions(({ type }) => {
    if (type === toggledBy) toggle();
    if (type === closedBy) close();
  });
  useEffect(() => {
    if (!isOpen) return;
    const press = ({ target }: PointerEvent) => {
      if (!anchor?.contains(target as Node)) setOpen(false);
    };
    addEventListener('pointerdown', press, true);
    return () => removeEventListener('pointerdown', press, true);
  }, [isOpen, anchor]);
  const pressKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !isOpen) return;
    // the page below keeps what it shows
    event.preventDefault();
    close();
  };
  return (
    <span className="panel-button" ref={setAnchor} onKeyDown={pressKey}>
      <button type="button" className="bare" title={title} aria-label={title} aria-expanded={isOpen} onClick={toggle}>
        <Badge count={count}>
          <Icon name={icon} size={16} />
        </Badge>
      </button>
      {isOpen && (
        <Floating anchor={anchor} placement="bottom-end" className={className}>
          {children(close)}
        </Floating>
      )}
    </span>
  );
}
