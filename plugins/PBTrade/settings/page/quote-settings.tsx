/*
 * Shows the keys of the quote screens as a plain list, and lets the user set what these screens
 * begin with. The defaults are copied into React state when the page appears; a change goes into
 * that state and into the preferences.
 */
import { AppDispatcher, Events, host, isWatchingQuotes } from '@ob/renderer';
import { recordsIn, textOf } from '@ob/trade';
import { FormRow, Select, Switch } from '@ob/ui';
import { useState } from 'react';
import { chartKeys, quoteChoices, quoteKeys } from '../common/quote-settings';

/** The keys of the quote screens. They can't be changed. */
export function QuoteShortcuts() {
  // Captions come from the two lists of names, the keys themselves from the preference, looked up
  // by the same names.
  const set = host.prefs.getPref('shortcuts');
  return (
    <dl className="shortcut-list">
      {Object.entries({ ...quoteKeys, ...chartKeys }).map(([name, caption]) => (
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

/** What the quote screens begin with. */
export function QuoteDefaults() {
  // The function itself is passed, so React calls it once for the first value. Later changes made
  // elsewhere don't move this switch while the page is open.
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
            // Group and part have the same name here. The preference keeps the choice, the action
            // below tells it to the running window.
            host.prefs.savePart('isWatchQuote', ['isWatchQuote'], isWatchQuote);
            AppDispatcher.handleViewAction({ type: Events.SetWatchQuote, isWatchQuote });
          }}
        />
      </FormRow>
      {Object.entries(quoteChoices).map(([key, caption]) => (
        <FormRow key={key} label={caption}>
          <Select
            options={optionsOf(values['__stockquoteKline'])}
            value={textOf(values[key])}
            onChange={(value) => {
              // One part is saved, but the state is replaced as a whole: it also holds the list
              // __stockquoteKline, from which all these choices take their options.
              host.prefs.savePart('stockquote', [key], value);
              setValues({ ...values, [key]: value });
            }}
          />
        </FormRow>
      ))}
    </div>
  );
}

/**
 * Turns a stored list of unknown shape into options, with value and caption both made into text.
 */
function optionsOf(list: unknown) {
  const options = recordsIn(list);
  return options.map(({ value, text }) => ({ value: textOf(value), label: textOf(text) }));
}
