import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '../../ui/page/kit/button';
import { Checkbox } from '../../ui/page/kit/checks';
import { classes } from '../../ui/page/kit/classes';

export interface RefreshBtnProps {
  /** Gets true when nobody has pressed it. */
  onClick(isAutomatic?: boolean): unknown;
  /** Seconds until it can be pressed again. */
  countNum?: number;
  btnText?: string;
  className?: string;
  /** False: not now. */
  onValid?(): boolean;
  /** Names who refreshes. Some may do it by themselves, and go on so when they are opened again. */
  refreshSource?: string;
  getCheckStatus?(isOn: boolean): void;
  isHideCountNum?: boolean;
  /** The next automatic refresh waits for the end of the last one. */
  isSerial?: boolean;
}

const mayRepeat = new Set(['HoldQry', 'AccountMonitor']);
const repeating = new Set<string>();

/** Asks for new rows, and not again at once. */
export function RefreshBtn(props: RefreshBtnProps) {
  const { onClick, countNum = 3, btnText = '刷新', className, onValid, refreshSource = '', getCheckStatus } = props;
  const { isHideCountNum = false, isSerial = false } = props;
  const [left, setLeft] = useState(0);
  const [isAutomatic, setAutomatic] = useState(repeating.has(refreshSource));

  useEffect(() => {
    if (!left) return;
    const timer = setTimeout(() => setLeft(left - 1), 1000);
    return () => clearTimeout(timer);
  }, [left]);

  const refresh = useEffectEvent(async (byItself: boolean) => {
    if (byItself && isSerial) await onClick(true);
    else if (!left && onValid?.() !== false) {
      void onClick();
      setLeft(countNum);
    }
    return (isSerial ? countNum : (left || countNum) + 1) * 1000;
  });
  useEffect(() => {
    if (!isAutomatic) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isOver = false;
    const next = async () => {
      // one that failed is tried again with the next round
      const wait = await refresh(true).catch(() => countNum * 1000);
      if (!isOver) timer = setTimeout(next, wait);
    };
    void next();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [isAutomatic, countNum]);

  const isLocked = left > 0 || isAutomatic;
  return (
    <>
      <Button
        size="s"
        className={classes('refresh-btn', isLocked && 'disabled', className)}
        disabled={isLocked}
        onClick={() => void refresh(false)}
      >
        {left && !isHideCountNum ? `${left}S` : btnText}
      </Button>
      {mayRepeat.has(refreshSource) && (
        <Checkbox
          checked={isAutomatic}
          onChange={(isOn) => {
            if (isOn) repeating.add(refreshSource);
            else repeating.delete(refreshSource);
            getCheckStatus?.(isOn);
            setAutomatic(isOn);
          }}
        >
          自动刷新
        </Checkbox>
      )}
    </>
  );
}
