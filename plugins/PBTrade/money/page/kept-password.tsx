import { TextField, type TextFieldProps } from '@ob/ui';
import { type RefObject, useLayoutEffect, useRef } from 'react';

interface KeptPasswordProps extends Omit<TextFieldProps, 'onChange'> {
  value: string;
  field: RefObject<HTMLInputElement | null>;
  onType(text: string): void;
}

/**
 * A password that stands here again after a try that failed. What is typed next replaces it: behind a wrong one the right one
 * would be no password, or nothing would be taken of it, and the wrong one would go out once more.
 */
export function KeptPassword({ value, field, onType, ...input }: KeptPasswordProps) {
  const isTyped = useRef(false);
  useLayoutEffect(() => {
    if (value && !isTyped.current && field.current === document.activeElement) field.current?.select();
    isTyped.current = false;
  }, [value, field]);
  return (
    <TextField
      {...{ ...input, ref: field, value, type: 'password', inputMode: 'numeric' }}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => {
        isTyped.current = true;
        onType(target.value);
      }}
    />
  );
}
