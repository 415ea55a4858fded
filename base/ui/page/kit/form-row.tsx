import { type ReactNode, useId } from 'react';

export interface FormRowProps {
  label: ReactNode;
  /** What is wrong, shown instead of the hint. */
  error?: ReactNode;
  hint?: ReactNode;
  /** Several controls stand here, each with a name of its own. */
  group?: boolean;
  children: ReactNode;
}

/** A caption with what it stands for. */
export function FormRow({ label, error, hint, group, children }: FormRowProps) {
  const name = useId();
  const row = (
    <>
      <span className="caption" id={name}>
        {label}
      </span>
      <span className="control">{children}</span>
      {error ? (
        <span className="note error" role="alert">
          {error}
        </span>
      ) : (
        hint && <span className="note">{hint}</span>
      )}
    </>
  );
  if (!group) return <label className="tm-row">{row}</label>;
  return (
    <div className="tm-row" role="group" aria-labelledby={name}>
      {row}
    </div>
  );
}
