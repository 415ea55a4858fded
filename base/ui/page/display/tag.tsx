import { type CSSProperties, type MouseEvent, type ReactNode, useState } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';

/** Colours by what they say. Any other colour is the tag's ground. */
const presets = new Set(['success', 'info', 'warn', 'error', 'disabled', 'buy', 'sell', 'transfer']);

export interface TagProps {
  color?: string;
  icon?: ReactNode;
  closable?: boolean;
  closeIcon?: ReactNode;
  /** The tag stays when the event's default is prevented. */
  onClose?(event: MouseEvent): void;
  onClick?(event: MouseEvent): void;
  onContextMenu?(event: MouseEvent): void;
  onDoubleClick?(event: MouseEvent): void;
  className?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

export function Tag(props: TagProps) {
  const { color, icon, closable = false, closeIcon, onClose, onClick, className, style, children, ...heard } = props;
  const [isClosed, setClosed] = useState(false);
  const isPreset = color !== undefined && presets.has(color);
  if (isClosed) return null;
  const content = (
    <>
      {icon}
      {children}
    </>
  );
  function close(event: MouseEvent): void {
    event.stopPropagation();
    onClose?.(event);
    if (!event.defaultPrevented) setClosed(true);
  }
  return (
    <span
      {...heard}
      className={classes('tm-tag alone', isPreset && color, Boolean(color) && !isPreset && 'filled', className)}
      style={{ ...style, ...(!isPreset && color && { background: color }) }}
    >
      {onClick ? (
        <button type="button" onClick={onClick}>
          {content}
        </button>
      ) : (
        content
      )}
      {closable && (
        <button type="button" aria-label="关闭" onClick={close}>
          {closeIcon ?? <Icon name="close" size={10} />}
        </button>
      )}
    </span>
  );
}
