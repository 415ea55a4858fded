import { Button } from '@ob/ui';
import './records.css';

export interface RowButton {
  readonly label: string;
  readonly run: () => void;
  /** It removes something. */
  readonly isDanger?: boolean;
  readonly disabled?: boolean;
}

/** What can be done with a record, in its row. */
export const rowButtons = (buttons: readonly RowButton[]) => (
  <span className="record-operations">
    {buttons.map(({ label, run, isDanger, disabled }) => (
      <Button key={label} kind="link" className={isDanger ? 'danger' : undefined} disabled={disabled} onClick={run}>
        {label}
      </Button>
    ))}
  </span>
);
