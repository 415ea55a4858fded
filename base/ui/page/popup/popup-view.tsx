import { observer } from 'mobx-react-lite';
import {
  type ComponentProps,
  type CSSProperties,
  cloneElement,
  isValidElement,
  type ReactElement,
  type ReactNode,
  type Ref,
  type RefObject,
} from 'react';
import type { PopupState } from '../../common/popup/popup-state';
import { Button } from '../kit/button';
import { classes } from '../kit/classes';
import { DialogFrame } from '../kit/dialog-frame';
import { ErrorBoundary } from '../kit/error-boundary';
import { Icon } from '../kit/icons';
import { type PlaceOptions, usePlace } from './use-place';

export interface PopupLooks extends PlaceOptions {
  content?: ReactNode;
  /** Beside the title. */
  header?: ReactNode;
  /** At the left of the buttons. */
  footer?: ReactNode;
  /** What stands around the content. */
  frame?(content: ReactNode): ReactNode;
  /** Nothing else can be used while it is open: so it is unless this is false. */
  modal?: boolean;
  /** One that isn't modal came by itself: the user goes on typing where he was. */
  keepsFocus?: boolean;
  className?: string;
  /** Stands before `className`: what a family of popups shares. */
  defaultClass?: string;
  maskClassName?: string;
  style?: CSSProperties;
  /** A help text. */
  isExplain?: boolean;
  /** Drawn instead of the close box's cross. */
  customClose?: boolean;
  closeTag?: ReactNode;
  /** Fades away when it closes. */
  animated?: boolean;
}

/** What a component that is a popup's content gets besides its own properties. */
export interface PopupContentProps {
  /** Sets a class on the popup, or takes it away. */
  setclass(name: string, isSet: boolean): void;
  setButton: (buttons: PopupState['rules']['buttons']) => void;
  setOkBtnDisabled(isDisabled: boolean): void;
}

export interface PopupViewProps {
  state: PopupState;
  looks: PopupLooks;
  /** Gets the popup's element. */
  box: RefObject<HTMLDialogElement | null>;
  /** Gets the content's component. */
  content: Ref<unknown>;
  given: PopupContentProps;
}

export const PopupView = observer(({ state, looks, box, content, given }: PopupViewProps) => {
  const { modal = true, className, defaultClass, maskClassName, style, isExplain, customClose, closeTag } = looks;
  const { frame = (inner: ReactNode) => inner } = looks;
  const { title, buttons, isHidden, isOkDisabled, busy } = state.look;
  const { closable = true, disableEnter, onBtnClick } = state.rules;
  const place = usePlace(box, looks);
  // beside what the user types in it says no keys: they belong to that, and Enter might order there
  const hasKeys = modal || !looks.keepsFocus;
  const sizes: CSSProperties = { ...style, ...place.style };
  // who gives it a width means that width
  if (sizes.width) sizes.minWidth ??= 0;
  return (
    <div className={classes('TMPDOMRoot', modal && 'Mask', maskClassName)}>
      <DialogFrame
        ref={box}
        isModal={modal}
        isHidden={isHidden}
        keepsFocus={!modal && looks.keepsFocus}
        className={classes('tm-dialog', isExplain ? 'Explain' : 'Popup', defaultClass, className)}
        style={sizes}
        aria-label={typeof title === 'string' ? title : undefined}
      >
        {(title !== undefined || closable) && (
          <header className={classes(place.isDraggable && 'Draggable')} onPointerDown={place.drag}>
            <h2>{title as ReactNode}</h2>
            {looks.header && (
              <div className="beside" onPointerDown={(event) => event.stopPropagation()}>
                {looks.header}
              </div>
            )}
            {closable && (
              <button type="button" className="tm-icon-button Close" aria-label="关闭" onClick={() => state.leave()}>
                {customClose && closeTag ? closeTag : <Icon name="close" />}
              </button>
            )}
          </header>
        )}
        <div className="body">
          <ErrorBoundary name={typeof title === 'string' ? title : 'Popup'}>
            {frame(withGiven(looks.content, given, content))}
          </ErrorBoundary>
        </div>
        {buttons.length > 0 && (
          <footer className={`button-num-${buttons.length}`}>
            {looks.footer}
            <span className="buttons">
              {buttons.map(({ label, disabled, kind }, index) => (
                <Button
                  key={label}
                  kind={kind ?? (index ? 'quiet' : 'main')}
                  className={classes(index === 0 && isOkDisabled && 'okBtnDisabled')}
                  disabled={disabled || (index === 0 && isOkDisabled && !state.rules.forceOkBtnCanClick)}
                  busy={busy.includes(index)}
                  hotkey={
                    hasKeys && (index ? closable && label === '取消' && 'Esc' : onBtnClick && !disableEnter && 'Enter')
                  }
                  onClick={() => state.press(index)}
                >
                  {label}
                </Button>
              ))}
            </span>
          </footer>
        )}
        {looks.resizable && <span className="corner" onPointerDown={place.resize} />}
      </DialogFrame>
    </div>
  );
});

/** Only a component gets them: to an element of the page they would mean nothing. */
function withGiven(content: ReactNode, given: PopupContentProps, own: Ref<unknown>): ReactNode {
  if (!isValidElement(content) || typeof content.type === 'string' || typeof content.type === 'symbol') return content;
  const element = content as ReactElement<ComponentProps<'div'>>;
  const theirs = element.props.ref as Ref<unknown> | undefined;
  const ref = (instance: unknown) => {
    for (const one of [own, theirs]) {
      if (typeof one === 'function') one(instance);
      else if (one) one.current = instance;
    }
  };
  return cloneElement(element, { ...given, ref } as object);
}
