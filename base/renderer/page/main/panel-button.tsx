import { type KeyboardEvent, type ReactNode, useEffect, useState } from 'react';
import { Floating } from '../../../ui/page/kit/floating';
import { Icon, type IconName } from '../../../ui/page/kit/icons';

export interface PanelButtonProps {
  icon: IconName;
  title: string;
  className?: string;
  onOpen?(): void;
  children(close: () => void): ReactNode;
}

/** A button of the title bar whose panel closes with Escape, and when something else is pressed. */
export function PanelButton({ icon, title, className, onOpen, children }: PanelButtonProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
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
      <button
        type="button"
        className="bare"
        title={title}
        aria-label={title}
        aria-expanded={isOpen}
        onClick={() => {
          if (!isOpen) onOpen?.();
          setOpen(!isOpen);
        }}
      >
        <Icon name={icon} size={16} />
      </button>
      {isOpen && (
        <Floating anchor={anchor} placement="bottom-end" className={className}>
          {children(close)}
        </Floating>
      )}
    </span>
  );
}
