import { IndicatorType, indicatorConf, type KlineHost, KlinePanel, type Period } from '@ob/charts';
import { removeExtraLayer, useShortcuts } from '@ob/renderer';
import { Button } from '@ob/ui';
import { useRef, useState } from 'react';
import './stock-detail.css';

const periodNames: Readonly<Record<Period, string>> = {
  '1min': '1分',
  '5min': '5分',
  '15min': '15分',
  '30min': '30分',
  '60min': '60分',
  day: '日K',
  week: '周K',
  month: '月K',
};

const begun = [
  { label: 'MA', type: IndicatorType.main },
  { label: 'VOL', type: IndicatorType.sub },
  { label: 'MACD', type: IndicatorType.sub },
];

export interface StockDetailProps {
  market: string;
  code: string;
  name: string;
  /** Of the window's layers. */
  layer: number;
}

/** One security: its chart with all periods and indicators. */
export function StockDetail({ layer, ...stock }: StockDetailProps) {
  const [period, setPeriod] = useState<Period>('day');
  const [indexes, setIndexes] = useState<readonly { label: string; type: number }[]>(begun);
  const host = useRef<KlineHost>(undefined);

  useShortcuts({ esc: () => removeExtraLayer(layer) });
  const switchIndex = (label: string, type: number) => {
    const chart = host.current?.chart;
    if (!chart) return;
    const isOn = chart.indexes.some((one) => one.label === label && one.type === type);
    if (type === IndicatorType.main) chart.setInsideIndex(label, isOn);
    else chart.setOutsideIndex(label);
    setIndexes(chart.indexes);
  };
  return (
    <div className="stock-detail">
      <header>
        <Button onClick={() => removeExtraLayer(layer)}>‹ 返回 Esc</Button>
        <b>{stock.name}</b>
        <span>{stock.code}</span>
        <div className="stock-detail-choices">
          {Object.entries(periodNames).map(([one, caption]) => (
            <button
              key={one}
              type="button"
              className="stock-detail-choice"
              aria-pressed={one === period}
              onClick={() => setPeriod(one as Period)}
            >
              {caption}
            </button>
          ))}
        </div>
      </header>
      <KlinePanel
        {...{ ...stock, period, indexes }}
        onReady={(ready) => {
          host.current = ready;
        }}
      />
      <footer>
        {[IndicatorType.main, IndicatorType.sub].map((type) => (
          <div key={type} className="stock-detail-choices">
            <span>{type === IndicatorType.main ? '主图' : '副图'}</span>
            {indicatorConf
              .filter((one) => one.type === type)
              .map(({ label, name }) => (
                <button
                  key={label}
                  type="button"
                  className="stock-detail-choice"
                  title={name}
                  aria-pressed={indexes.some((one) => one.label === label && one.type === type)}
                  onClick={() => switchIndex(label, type)}
                >
                  {label}
                </button>
              ))}
          </div>
        ))}
      </footer>
    </div>
  );
}
