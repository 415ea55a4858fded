/*
 * Keeps a list of address fields in its own state and reports the addresses when one is typed or
 * removed. The default value is read only for the first render; later changes to it don't reach
 * the fields.
 */
import { Icon, TextField, ToolTip } from '@ob/ui';
import { useRef, useState } from 'react';

interface Props {
  maxNum: number;
  defaultValue?: readonly string[];
  placeholder?: string;
  className?: string;
  /** Gets all addresses, and which of them was typed or taken away. */
  onChange?(addresses: readonly string[], index: number): void;
}

/** Addresses, each in a field of its own. */
export function DynamicInputGroup({ maxNum, defaultValue = [], placeholder, className, onChange }: Props) {
  // A key stays with its field for life. Removing the second of the keys 0, 1, 2 leaves 0 and 2,
  // so React keeps the right inputs and their focus, which indexes wouldn't do.
  const nextKey = useRef(0);
  const fieldOf = (address: string) => ({ key: nextKey.current++, address });
  const [fields, setFields] = useState(() => {
    // Empty addresses go before the cut: with a maxNum of 2, '', a, b, c gives a and b. With none
    // left, one empty field remains to type in.
    const given = defaultValue.filter(Boolean).slice(0, maxNum);
    return (given.length ? given : ['']).map(fieldOf);
  });
  const [isFull, setFull] = useState(false);
  const change = (next: typeof fields, index: number) => {
    setFields(next);
    // After a removal the index is the former place, so it can equal the new length.
    onChange?.(
      next.map(({ address }) => address),
      index,
    );
  };
  function add(): void {
    // At the limit only the tip opens. A new empty field isn't reported until something is typed.
    if (fields.length >= maxNum) return setFull(true);
    setFull(false);
    setFields([...fields, fieldOf('')]);
  }
  return (
    <div className={className}>
      {fields.map(({ key, address }, index) => (
        <div key={key} className="address">
          <TextField
            aria-label={`接收邮箱${index + 1}`}
            placeholder={placeholder}
            value={address}
            autoFocus={index > 0 && !address}
            onChange={({ target }) => change(fields.with(index, { key, address: target.value.trim() }), index)}
          />
          {index === 0 ? (
            <ToolTip
              trigger="click"
              placement="bottom"
              title={`最多填写${maxNum}个邮箱`}
              open={isFull}
              onOpenChange={(isOpen) => !isOpen && setFull(false)}
            >
              <button type="button" className="bare" aria-label="增加邮箱" title="增加邮箱" onClick={add}>
                <Icon name="plus" />
              </button>
            </ToolTip>
          ) : (
            <button
              type="button"
              className="bare"
              aria-label={`删除邮箱${index + 1}`}
              title="删除邮箱"
              onClick={() => change(fields.toSpliced(index, 1), index)}
            >
              <Icon name="close" />
            </button>
          )}
        </div>
      ))}
    </div>
  );
}
