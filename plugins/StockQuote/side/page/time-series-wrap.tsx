import { IntradayPanel } from '@ob/charts';
import { useChartMenu } from '../../detail/page/use-chart-menu';
import { StockMarks } from './stock-marks';
import { useQuote } from './use-quote';

export interface StockTimeSeriesWrapProps {
  market: string;
  code: string;
  name: string;
  /** It stands among orders. */
  isTrade?: boolean;
  /** Without a head: who shows it says what it is. */
  isWidget?: boolean;
}

/** A security's day in little room. */
export function StockTimeSeriesWrap({ market, code, name, isTrade, isWidget }: StockTimeSeriesWrapProps) {
  const { timestyle, listen } = useChartMenu({ stock: { market, code, name }, isDay: true, isTrade });
  if (!code) return null;
  return (
    <>
      {!isWidget && <StockTitle key={`${market}:${code}`} {...{ market, code, name }} />}
      <IntradayPanel {...{ market, code, name, timestyle }} type="little" isSmall onReady={listen} />
    </>
  );
}

function StockTitle({ market, code, name }: Pick<StockTimeSeriesWrapProps, 'market' | 'code' | 'name'>) {
  const { quote } = useQuote(market, code);
  return (
    <header className="stock-title">
      <b className="name">{name || quote?.name || '--'}</b>
      <StockMarks {...{ market, code }} credit={quote?.credit} />
    </header>
  );
}
