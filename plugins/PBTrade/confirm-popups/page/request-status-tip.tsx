/*
 * Shows a short line on the state of a request, and takes it away after a time that depends on
 * that state. A text handed in goes before the one from the table, and where neither has any,
 * nothing is drawn.
 */
import { Icon } from '@ob/ui';
import { useEffect, useState } from 'react';
import './confirm-content.css';

export type RequestStatus = 'pending' | 'success' | 'warn' | 'fail' | 'disconnect' | '';
type StatusTexts = Readonly<Partial<Record<RequestStatus, string>>>;

/** What is said of a risk trial. */
export const riskTrialTexts: StatusTexts = {
  pending: '风控试算中...',
  success: '风控试算完成',
  fail: '风控试算超时',
};

const shownFor: Readonly<Partial<Record<RequestStatus, number>>> = { success: 1000 };
const OTHERS = 3000;

export interface RequestStatusTipProps {
  type: RequestStatus;
  /** Instead of the table's text. */
  tips?: string;
  /** It goes by itself after a while. */
  autoHiden?: boolean;
  statusTextMap?: StatusTexts;
}

/** How a request is going that the user waits for. */
export function RequestStatusTip(props: RequestStatusTipProps) {
  const { type, tips, autoHiden = true, statusTextMap = riskTrialTexts } = props;
  // Holds the state whose time is up, not a yes or no: when `type` changes, the new one differs
  // from it and shows at once.
  const [hidden, setHidden] = useState<RequestStatus>();
  useEffect(() => {
    // Without this a success that follows pending within 3000 ms of an earlier, hidden success
    // would stay hidden, as `hidden` would still say success.
    setHidden(undefined);
    const timer = setTimeout(() => setHidden(type), shownFor[type] ?? OTHERS);
    return () => clearTimeout(timer);
  }, [type]);
  const text = tips || statusTextMap[type];
  if (!text || (autoHiden && hidden === type)) return null;
  return (
    <span className="netStatus" role="status">
      <span className="statusContent">
        <StatusIcon type={type} /> {text}{' '}
      </span>
    </span>
  );
}

const icons = { success: 'success', warn: 'warning', fail: 'error', disconnect: 'error' } as const;

function StatusIcon({ type }: { type: RequestStatus }) {
  if (type === '') return null;
  return (
    <span className={`icon ${type}`}>
      {type === 'pending' ? <span className="tm-spinner" /> : <Icon name={icons[type]} size={14} />}
    </span>
  );
}
