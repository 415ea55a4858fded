/*
 * Edits daily times as rows of local state and hands them to exportControl when the save button is
 * pressed. Typing changes a row through put; leaving a row completes its time with wholeTime,
 * stores it and has it checked. What is wrong comes back as afterExportErrMsg, which is read while
 * rendering without a subscription, so the parent has to render anew when exportControl changes.
 */
import { Button, FormRow, Icon, TimeInput } from '@ob/ui';
import { useState } from 'react';
import { timeFault, wholeTime } from '../common/export-settings';
import type { CloseMarketTime } from '../common/live-exports';
import { exportControl } from './export-service';
import { exportConfig } from './export-settings';

interface Row extends CloseMarketTime {
  readonly key: number;
}
const MOST = 6;
/**
 * Rows are numbered here instead of keyed by index: the inputs get only a defaultValue, so after
 * removing the first of three, index keys would leave the old texts in the wrong rows.
 */
let keys = 0;
const rowOf = ({ hh, mm }: Partial<CloseMarketTime> = {}): Row => ({ key: ++keys, hh: hh ?? '', mm: mm ?? '' });

/** The times at which the day's files are written once, under names of their own. */
export function CloseMarketTimes({ disabled }: { disabled: boolean }) {
  const [closeMarketTime, setTimes] = useState<readonly Row[]>(() => {
    const { closeMarketTime: saved = [] } = exportConfig();
    // Nothing saved still gives one empty row, which has no remove button as long as it is alone.
    return saved.length ? saved.map(rowOf) : [rowOf()];
  });
  const { afterExportErrMsg } = exportControl;
  const put = (time: Row, typed: CloseMarketTime) =>
    setTimes((times) => times.map((one) => (one.key === time.key ? { ...one, ...typed } : one)));
  const onblur = (time: Row) => {
    const whole = wholeTime(time);
    put(time, whole);
    exportControl.checkTime(whole);
  };
  return (
    <FormRow label="导出时间" group error={afterExportErrMsg}>
      <span className="times">
        {closeMarketTime.map((time, index) => (
          <span
            key={time.key}
            onBlur={({ currentTarget, relatedTarget }) => {
              // Moving between the parts of one row stays inside the span and doesn't count as
              // leaving. A relatedTarget of null, as when the window loses focus, isn't contained
              // and does count.
              if (!currentTarget.contains(relatedTarget)) onblur(time);
            }}
          >
            <TimeInput
              withoutSeconds
              aria-label={`导出时间${index + 1}`}
              defaultValue={[time.hh, time.mm]}
              invalid={Boolean(afterExportErrMsg && timeFault(time))}
              disabled={disabled}
              timeChange={([hh = '', mm = '']) => put(time, { hh, mm })}
            />
            {closeMarketTime.length > 1 && (
              <button
                type="button"
                className="tm-icon-button"
                aria-label={`删除导出时间${index + 1}`}
                disabled={disabled}
                onClick={() => setTimes(closeMarketTime.filter(({ key }) => key !== time.key))}
              >
                <Icon name="close" />
              </button>
            )}
          </span>
        ))}
        {closeMarketTime.length < MOST && (
          <Button
            size="s"
            icon={<Icon name="plus" />}
            aria-label="增加导出时间"
            disabled={disabled}
            onClick={() => setTimes([...closeMarketTime, rowOf()])}
          />
        )}
        <Button
          size="s"
          kind="main"
          disabled={disabled}
          onClick={() => void exportControl.submitCloseMarketTime(closeMarketTime)}
        >
          保存
        </Button>
      </span>
    </FormRow>
  );
}
