import { IndicatorType, IntradayPanel, type KlineHost, KlinePanel, type Period } from '@ob/charts';
import { removeExtraLayer, useShortcuts } from '@ob/renderer';
import { Button } from '@ob/ui';
import { useRef, useState } from 'react';
import { getIndex, getIndexConf } from '../../indicators/page/preferences';
import { StockIndexMng } from '../../indicators/page/stock-index-mng';
import { StockIndexSet } from '../../indicators/page/stock-index-set';
import './stock-detail.css';

const charts: Readonly<Record<'time' | 'multi' | Period, string>> = {
  time: '分时',
  multi: '五日',
  '1min': '1分',
  '5min': '5分',
  '15min': '15分',
  '30min': '30分',
  '60min': '60分',
  day: '日K',
  week: '周K',
  month: '月K',
};

const kinds = { [IndicatorType.main]: '主图', [IndicatorType.sub]: '副图', [IndicatorType.expert]: '专家' };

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
  const [kind, setKind] = useState<keyof typeof charts>('time');
  const [indexes, setIndexes] = useState<readonly { label: string; type: number }[]>(begun);
  const host = useRef<KlineHost>(undefined);

  useShortcuts({ esc: () => removeExtraLayer(layer) });
  const [offered, setOffered] = useState(getIndex);
  /** The indicator whose settings are open, or all of them. */
  const [asked, setAsked] = useState<{ label: string; type: number } | 'all'>();
  const switchIndex = (label: string, type: number) => {
    const chart = host.current?.chart;
    if (!chart) return;
    const isOn = chart.indexes.some((one) => one.label === label && one.type === type);
    if (type === IndicatorType.main) chart.setInsideIndex(label, isOn);
    else if (type === IndicatorType.expert) chart.setExpIndex(label, isOn);
    else chart.setOutsideIndex(label);
    setIndexes(chart.indexes);
  };
  const isIntraday = kind === 'time' || kind === 'multi';
  return (
    <div className="stock-detail">
      <header>
        <Button onClick={() => removeExtraLayer(layer)}>‹ 返回 Esc</Button>
        <b>{stock.name}</b>
        <span>{stock.code}</span>
        <div className="stock-detail-choices">
          {Object.entries(charts).map(([one, caption]) => (
            <button
              key={one}
              type="button"
              className="stock-detail-choice"
              aria-pressed={one === kind}
              onClick={() => setKind(one as keyof typeof charts)}
            >
              {caption}
            </button>
          ))}
        </div>
      </header>
      {isIntraday ? (
        <IntradayPanel {...stock} type={kind} />
      ) : (
        <KlinePanel
          {...{ ...stock, indexes }}
          indexConf={getIndexConf()}
          callbacks={{ indexSet: setAsked, funcSection: (section) => host.current?.chart?.zoomOutSection(section) }}
          period={kind}
          onReady={(ready) => {
            host.current = ready;
          }}
        />
      )}
      <footer hidden={isIntraday}>
        <div className="stock-detail-indexes">
          {Object.values(IndicatorType).map((type) => (
            <div key={type} className="stock-detail-choices">
              <span>{kinds[type]}</span>
              {offered
                .filter((one) => one.type === type && !one.hide)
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
        </div>
        <Button onClick={() => setAsked('all')}>指标管理</Button>
      </footer>
      {asked === 'all' && <StockIndexMng onSave={() => setOffered(getIndex())} onClose={() => setAsked(undefined)} />}
      {asked && asked !== 'all' && (
        <StockIndexSet
          data={asked}
          onSave={(conf) => host.current?.chart?.setKlineIndexConf(conf, conf)}
          onClose={() => setAsked(undefined)}
        />
      )}
    </div>
  );
}
