import { classes, Icon, TextField } from '@ob/ui';
import type { ReactNode } from 'react';
import { type CodeKind, cleanCode } from '../common/code-filter';

type Kinds = { readonly [Kind in CodeKind]?: boolean };

export interface FtCodeFilterBoxProps extends Kinds {
  className?: string;
  name?: string;
  value?: string;
  placeholder?: string;
  disabled?: boolean;
  readOnly?: boolean;
  maxLength?: number;
  /** Decimals of numbers. */
  precision?: number;
  /** On the button. */
  iconVal?: ReactNode;
  onChange?(value: string): void;
  iconClick?(): void;
}

const kinds: readonly CodeKind[] = ['Integer', 'IntegerMinus', 'Float', 'FloatMinus'];

/** What is typed to find a code, or a number. The keys of a form pass it by. */
export function FtCodeFilterBox(props: FtCodeFilterBoxProps) {
  const { className, value = '', precision, iconVal, iconClick, onChange, name, placeholder } = props;
  const { disabled, readOnly, maxLength } = props;
  const kind = kinds.find((one) => props[one]);
  return (
    <TextField
      {...{ name, value, placeholder, disabled, readOnly, maxLength }}
      className={classes('code-filter', className)}
      tabIndex={-1}
      aria-label={placeholder}
      onChange={({ target }) => onChange?.(cleanCode(target.value, kind, precision))}
      suffix={
        <button type="button" className="tm-icon-button" tabIndex={-1} title="查找" onClick={iconClick}>
          {iconVal ?? <Icon name="search" size={12} />}
        </button>
      }
    />
  );
}
