/*
 * Draws the buttons, the state and the fault message of a scan. Status and faults are read from
 * the scan control given to it, while every press goes to onRun, which decides whether a run
 * begins. Nothing is stored here.
 */
import { useEvents } from '@ob/renderer';
import { Button, toast } from '@ob/ui';
import type { ReactNode } from 'react';
import type { FoScanConfig, ScanControl } from '../common/scan-control';
import { RunState } from './run-state';

/**
 * One text for each status of the control; the lookup below relies on the keys being those
 * statuses.
 */
const states = {
  ...{ cease: '未启动自动扫描', starting: '正在启动自动扫描', start: '自动扫描中' },
  stopping: '正在停止自动扫描',
} as const;

export interface ScanLineProps {
  scan: ScanControl;
  /** What is wrong with the settings. */
  fault: string;
  /** Folders may be scanned by themselves. */
  isAutomatic: boolean;
  /** Answers whether it has begun. */
  onRun(handle: FoScanConfig['handle']): boolean;
  children?: ReactNode;
}

/** Starts and ends a scan, and tells whether it runs, or why it doesn't. */
export function ScanLine({ scan, fault, isAutomatic, onRun, children }: ScanLineProps) {
  // The control changes in place, so React sees no new prop; this subscription is what brings a
  // fresh render.
  useEvents(scan.onChange);
  const { status, isRunning } = scan;
  // A fault in the settings hides one of the scan itself, as only one message is shown.
  const told = fault || scan.fault;
  // Held up means started and yet faulty. A fault that remains after stopping is still told below,
  // but the state then reads as off.
  const isHeld = status === 'start' && scan.fault !== '';
  return (
    <>
      <div className="scan">
        {isAutomatic && (
          <Button
            kind={isRunning ? 'danger' : 'main'}
            busy={status === 'starting' || status === 'stopping'}
            onClick={() => onRun(isRunning ? 'cease' : 'start')}
          >
            {isRunning ? '停止扫描' : '启动扫描'}
          </Button>
        )}
        <Button
          disabled={isRunning}
          onClick={() => {
            // The toast waits for a true answer, so settings that were refused don't claim that a
            // scan is under way.
            if (onRun('manual')) toast({ type: 'info', content: '正在扫描，找到的文件显示在列表中' });
          }}
        >
          手动扫描
        </Button>
        <RunState state={isHeld ? 'held' : status === 'start' ? 'on' : 'off'}>
          {isHeld ? '自动扫描受阻' : states[status]}
        </RunState>
        {children}
      </div>
      {told && (
        <p className="fault" role="alert">
          {told}
        </p>
      )}
    </>
  );
}
