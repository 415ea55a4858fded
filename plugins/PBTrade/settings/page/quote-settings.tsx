import { AppDispatcher, Events, host } from '@ob/renderer';
import { isRecord, textOf } from '@ob/trade';
import { FormRow, Select, Switch } from '@ob/ui';
import { useState } from 'react';

const keys = [
  ['back', '关闭'],
  ['my_stock', '看自选股'],
  ['sh_stock', '上证指数'],
  ['sz_stock', '深证成指'],
  ['zoom_cell', '缩放右侧单元'],
  ['index_switch1', '分时、K线切换'],
  ['kline_switch_span', '变换K线分析周期'],
  ['stock_info', '个股基本资料'],
  ['stock_time_span', '变换分时时段'],
  ['index_up', '放大K线或减少连续多日分时'],
  ['index_down', '缩小K线或增加连续多日分时'],
  ['index_left', '向左移(分时、K线光标)'],
  ['index_right', '向右移(分时、K线光标)'],
  ['direct_order', '快速下单'],
  ['add_mystock', '加自选'],
  ['delete_mystock', '删自选'],
  ['index_switch2', '分时、K线切换'],
] as const;

/** The keys of the quote screens. They can't be changed. */
export function QuoteShortcuts() {
  const set = host.prefs.getPref('shortcuts');
  return (
    <dl className="shortcut-list">
      {keys.map(([name, caption]) => (
        <div key={name}>
          <dt>{caption}</dt>
          <dd>
            <kbd>{textOf(set[name])}</kbd>
          </dd>
        </div>
      ))}
    </dl>
  );
}

type Choice = readonly [key: string, caption: string, options: string];
const choices: readonly Choice[] = [
  ['trade_time_index', '交易时段默认看', '__stockquoteKline'],
  ['closed_time_index', '非交易时段默认看', '__stockquoteKline'],
  ['navs_expanded', '导航栏默认', '__display'],
];

const WATCH = 'isWatchQuote';
/** Users who don't want any have the trading screens without live quotes. */
export const isWatchingQuotes = () => host.prefs.getPref(WATCH)[WATCH] !== false;

/** What the quote screens begin with. */
export function QuoteDefaults() {
  const [isWatching, setWatching] = useState(isWatchingQuotes);
  const [values, setValues] = useState(() => host.prefs.getPref('stockquote'));
  return (
    <div className="setting-rows">
      <FormRow label="行情订阅">
        <Switch
          label="行情订阅"
          checked={isWatching}
          onChange={(isWatchQuote) => {
            setWatching(isWatchQuote);
            host.prefs.savePart(WATCH, [WATCH], isWatchQuote);
            AppDispatcher.handleViewAction({ type: Events.SetWatchQuote, isWatchQuote });
          }}
        />
      </FormRow>
      {choices.map(([key, caption, options]) => (
        <FormRow key={key} label={caption}>
          <Select
            options={optionsOf(values[options])}
            value={textOf(values[key])}
            onChange={(value) => {
              host.prefs.savePart('stockquote', [key], value);
              setValues({ ...values, [key]: value });
            }}
          />
        </FormRow>
      ))}
    </div>
  );
}

function optionsOf(list: unknown) {
  const options = Array.isArray(list) ? list.filter(isRecord) : [];
  return options.map(({ value, text }) => ({ value: textOf(value), label: textOf(text) }));
}
