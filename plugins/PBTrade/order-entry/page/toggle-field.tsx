/*
 * A button showing the present choice, or a dash when the text is empty; which value follows is
 * left to `onToggle`.
 */
import { Button, type ControlProps } from '@ob/ui';

/** The next of few choices with each click. */
export function ToggleField({
  text,
  onToggle,
  disabled,
  ...field
}: ControlProps<string> & { text?: string; onToggle?(): void }) {
  return (
    <Button
      className="toggle"
      title="点击切换"
      aria-label={`${field['aria-label']} ${text}`}
      {...{ disabled }}
      onClick={onToggle}
    >
      {text || '—'}
    </Button>
  );
}
