import {
  type ChangeEvent,
  type CSSProperties,
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useId,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import type { Secret } from '../../../renderer/common/login/login-services';
import { protectSecrets } from '../../../renderer/page/safe-input';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';
import { TextField } from '../kit/text-field';
import type { InputHandle } from './inputs';

export interface PasswordHandle extends InputHandle {
  getValue(): string;
  /** The secrets of these names as cipher texts. */
  getAll(keys: readonly Secret[]): Promise<string[]>;
  clear(): void;
  isEmpty(): boolean;
}

export interface PasswordInputProps {
  type?: string;
  className?: string;
  useRequired?: boolean;
  placeholder?: string;
  disabled?: boolean;
  /** Tells with each change what is wrong with the text; "" when nothing is. */
  limit?: boolean;
  verifyCbk?(errmsg: string): void;
  onKeyUp?(event: KeyboardEvent<HTMLInputElement>): void;
  onFocus?(event: FocusEvent<HTMLInputElement>): void;
  onEnterPress?(): void;
  onChange?(text: string): void;
  ref?: Ref<PasswordHandle>;
}

/** A password. What is typed stays in the field until somebody asks for it. */
export function PasswordInput(props: PasswordInputProps) {
  const { type = 'password', placeholder = '密码', useRequired, limit, verifyCbk, onEnterPress, ...others } = props;
  const { onChange, ref, ...field } = others;
  const [text, setText] = useState('');
  const input = useRef<HTMLInputElement>(null);
  useImperativeHandle(ref, () => ({
    getValue: () => text,
    getAll: (keys) => protectSecrets(keys, text),
    clear: () => setText(''),
    isEmpty: () => text === '',
    focus: () => input.current?.focus(),
    blur: () => input.current?.blur(),
  }));
  return (
    <TextField
      {...field}
      ref={input}
      name="password"
      autoComplete="off"
      {...{ type, placeholder }}
      required={useRequired}
      value={text}
      onChange={({ target: { value } }) => {
        setText(value);
        if (limit) verifyCbk?.(value ? '' : '密码不能为空');
        onChange?.(value);
      }}
      onKeyDown={(event) => event.key === 'Enter' && !event.repeat && onEnterPress?.()}
    />
  );
}

export interface PopoverBoxProps {
  visible: boolean;
  content: ReactNode;
  /** False shows the warning icon: the content has one of its own otherwise. */
  hasIcon?: boolean;
  styles?: CSSProperties;
  classNames?: string;
  onVisibleChange?(visible: boolean, event: MouseEvent): void;
}

/** A note that any click ends, also one on what it holds. */
export function PopoverBox(props: PopoverBoxProps) {
  const { visible, content, hasIcon = true, styles, classNames, onVisibleChange } = props;
  const box = useRef<HTMLDivElement>(null);
  const tell = useRef(onVisibleChange);
  tell.current = onVisibleChange;
  useEffect(() => {
    if (!visible) return;
    const close = (event: MouseEvent) => event.target !== box.current && tell.current?.(false, event);
    document.addEventListener('click', close, true);
    return () => document.removeEventListener('click', close, true);
  }, [visible]);
  if (!visible) return null;
  return (
    <div ref={box} className={classes('popover-wrapper popup-shadow', classNames)} style={styles}>
      {!hasIcon && (
        <span className="tips-icon">
          <Icon name="warning" />
        </span>
      )}
      {content}
    </div>
  );
}

export interface RollCheckBoxProps {
  checked: boolean;
  onChange(event: ChangeEvent<HTMLInputElement>): void;
  className?: string;
  /** Before the switch. */
  desc?: ReactNode;
  /** Behind it. */
  descRight?: ReactNode;
  dataLabel?: string;
  disabled?: boolean;
  id?: string;
}

/** A check box that looks like a switch. */
export function RollCheckBox(props: RollCheckBoxProps) {
  const { checked, onChange, className, desc, descRight, dataLabel = '', disabled = false, id } = props;
  const ownId = useId();
  return (
    <label className={classes('tm-switch Roll-CheckBox', className)} htmlFor={id ?? ownId}>
      {desc}
      <input
        type="checkbox"
        role="switch"
        className="RollCheckBoxInput"
        id={id ?? ownId}
        data-label={dataLabel}
        {...{ checked, disabled, onChange }}
      />
      {descRight}
    </label>
  );
}
