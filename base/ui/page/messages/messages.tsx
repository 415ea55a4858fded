import { type CSSProperties, type PointerEvent, type ReactNode, useEffect, useReducer } from 'react';
import { createRoot } from 'react-dom/client';
import { systemClock } from '../../../core/common/clock';
import { onPressLeft } from '../../../core/common/presses';
import { type Message, type MessageKind, type MessageOptions, MessageStack } from '../../common/messages/message-stack';
import { classes } from '../kit/classes';
import { onTopDialogChange, topDialog } from '../kit/dialog-frame';
import { Icon } from '../kit/icons';

export interface MessageLook {
  id?: string;
  content: ReactNode;
  closable?: boolean | undefined;
  icon?: ReactNode;
  className?: string | undefined;
  style?: CSSProperties | undefined;
  onClick?: (() => void) | undefined;
}

/** All messages of the window, at its upper edge. */
export const messages = new MessageStack<MessageLook>(systemClock);

let home: HTMLElement | undefined;

/** Shows a message there. */
export function showMessage(options: MessageOptions<MessageLook>): Message<MessageLook> {
  if (!home) {
    home = document.createElement('div');
    home.className = 'tm-messages';
    home.popover = 'manual';
    home.role = 'status';
    createRoot(home).render(<MessageList />);
    messages.onChange(({ change }) => change === 'show' && settle());
    onTopDialogChange(settle);
  }
  return messages.show(options);
}

onPressLeft(() =>
  showMessage({
    ...{ kind: 'warning', key: onPressLeft },
    look: { content: '画面刚刚变化，刚才的操作未执行，请核对后再操作' },
  }),
);

/** Above everything that was opened meanwhile, and in the dialog that alone can be used, so that they can be closed. */
function settle(): void {
  if (!home || (!messages.messages.length && home.isConnected)) return;
  const place = topDialog() ?? document.body;
  if (home.parentElement === place) home.hidePopover();
  else place.append(home);
  home.showPopover();
}

function MessageList() {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const listening = messages.onChange(draw);
    // some may have come before
    draw();
    return () => listening.dispose();
  }, []);
  return messages.messages.map((message) => (
    <MessageBlock
      key={message.id}
      kind={message.kind}
      {...message.look}
      onClose={() => messages.close(message)}
      // one that comes under a pointer at rest isn't being read, and lies over what its user wants to click next
      onPointerMove={({ movementX, movementY }) => (movementX || movementY) && messages.hold(message)}
      onPointerLeave={() => messages.hold(undefined)}
    />
  ));
}

interface MessageBlockProps extends MessageLook {
  kind: MessageKind;
  onClose(): void;
  onPointerMove?(event: PointerEvent): void;
  onPointerLeave?(): void;
}

export function MessageBlock(props: MessageBlockProps) {
  const { kind, content, closable = true, icon = <Icon name={kind} />, className, onClose, ...rest } = props;
  return (
    <div className={classes('tm-message', kind, className)} {...rest}>
      {icon}
      <span className="text">{content}</span>
      {closable && (
        <button type="button" className="tm-icon-button" aria-label="关闭" onClick={onClose}>
          <Icon name="close" size={12} />
        </button>
      )}
    </div>
  );
}
