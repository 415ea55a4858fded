import type { CSSProperties, MouseEvent, ReactNode } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';

export type StepStatus = 'wait' | 'process' | 'finish' | 'error';

export interface StepProps {
  icon?: ReactNode;
  title?: ReactNode;
  status?: StepStatus;
  disabled?: boolean;
  onClick?(event: MouseEvent): void;
}

export interface StepsProps {
  /** Where one is, from 0. */
  current?: number;
  items?: readonly StepProps[];
  onChange?(index: number): void;
  className?: string;
  style?: CSSProperties;
}

/** What has been done, what is being done and what follows. */
export function Steps({ current = 0, items = [], onChange, className, style }: StepsProps) {
  return (
    <ol className={classes('tm-steps', className)} style={style}>
      {items.map((item, index) => {
        const status = item.status ?? (index < current ? 'finish' : index === current ? 'process' : 'wait');
        const leads = onChange && index !== current;
        const click = (event: MouseEvent) => {
          item.onClick?.(event);
          if (leads) onChange(index);
        };
        return (
          <Step
            // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
            key={index}
            {...item}
            status={status}
            icon={item.icon ?? <StepIcon status={status} number={index + 1} />}
            onClick={leads || item.onClick ? click : undefined}
          />
        );
      })}
    </ol>
  );
}

export function Step({ icon, title, status = 'wait', disabled, onClick }: StepProps) {
  const content = (
    <>
      {icon}
      {title}
    </>
  );
  return (
    <li className={status} aria-current={status === 'process' ? 'step' : undefined}>
      {onClick ? (
        <button type="button" disabled={disabled} onClick={onClick}>
          {content}
        </button>
      ) : (
        <span>{content}</span>
      )}
    </li>
  );
}

function StepIcon({ status, number }: { status: StepStatus; number: number }) {
  const sign = { finish: <Icon name="check" size={12} />, error: <Icon name="close" size={12} /> }[status as string];
  return <i>{sign ?? number}</i>;
}
