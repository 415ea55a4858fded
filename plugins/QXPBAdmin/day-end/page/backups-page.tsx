import type { MenuPageProps } from '@ob/renderer';
import { useEffect, useState } from 'react';
import { DataBackupAndRecovery } from '../common/backups';
import { dayEndHost } from './host';
import { BackupPanel } from './step-views';
import './day-end.css';

/** Backups at any time, and the way back to one. */
export default function BackupsPage({ isShown }: MenuPageProps) {
  const [backup] = useState(() => new DataBackupAndRecovery(dayEndHost));
  useEffect(() => {
    if (isShown) void backup.refresh();
  }, [backup, isShown]);
  return (
    <div className="day-end single">
      <BackupPanel
        backup={backup}
        hasLower
        head={
          <header>
            <b>数据备份与恢复</b>
          </header>
        }
      />
    </div>
  );
}
