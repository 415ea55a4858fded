/*
 * Collects a text, a size and a colour in a dialog and hands them over through one callback: the
 * finished values on confirmation, undefined on closing. Until then all three live in the
 * component's state, so the caller hears nothing while the user types.
 */
import type { LineText } from '@ob/charts';
import { LangUtil } from '@ob/trade';
import { Dialog, FormRow, NumberField, TextField } from '@ob/ui';
import { useState } from 'react';
import './drawing.css';

const { Lang } = LangUtil;
const SIZES = { min: 8, max: 72 };

/** Asks what a text on the chart says, and how it looks. */
export function LineTextDialog({ onDone }: { onDone(text: LineText | undefined): void }) {
  const [text, setText] = useState('');
  const [size, setSize] = useState('12');
  // Kept without the "#": the colour input gets it put in front, and slice(1) takes it off again.
  const [color, setColor] = useState('ee2200');
  // The size is kept as text. An emptied field counts as 0, which is below 8, so it can't be
  // confirmed.
  const isSize = Number(size) >= SIZES.min && Number(size) <= SIZES.max;
  return (
    <Dialog
      title="文字"
      width={360}
      confirmText={Lang('Save')}
      canConfirm={text.trim() !== '' && isSize}
      onConfirm={() => onDone({ text: text.trim(), size: Number(size), color })}
      onClose={() => onDone(undefined)}
    >
      <div className="line-text">
        <FormRow label="文字">
          <TextField name="inputtext" maxLength={50} value={text} onChange={(event) => setText(event.target.value)} />
        </FormRow>
        <FormRow label={Lang('Size')}>
          <NumberField name="size" decimals={0} step={1} {...SIZES} value={size} onChange={setSize} />
        </FormRow>
        <FormRow label={Lang('Color_')}>
          <input
            type="color"
            aria-label={Lang('Color_')}
            value={`#${color}`}
            onChange={(event) => setColor(event.target.value.slice(1))}
          />
        </FormRow>
      </div>
    </Dialog>
  );
}
