import { useEffect, useState } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';

export interface NetworkStatusProps {
  tips: string;
  /** Without one there is no sign beside the text. */
  type?: 'success' | 'warn' | 'fail' | 'disconnect' | 'pending' | '';
  /** Goes after `ms`. */
  autoHiden?: boolean;
  ms?: number;
  /** False: nothing is shown. */
  loading?: boolean;
}

const icons = { success: 'success', warn: 'warning', fail: 'error', disconnect: 'error' } as const;

/** What came of a network action, for a moment. */
export function NetworkStatus({ tips, type = '', autoHiden = true, ms = 3000, loading = true }: NetworkStatusProps) {
  const [isShown, setShown] = useState(loading);
  useEffect(() => {
    setShown(loading);
    const timer = setTimeout(() => autoHiden && setShown(false), ms);
    return () => clearTimeout(timer);
  }, [autoHiden, ms, loading]);
  if (!isShown) return null;
  return (
    <span className={classes('tm-network', type)} role="status">
      {type === 'pending' ? <i className="tm-spinner" /> : type && <Icon name={icons[type]} size={14} />}
      {tips}
    </span>
  );
}
