import { indicatorConf } from '@ob/charts';
import { AppDispatcher, CodeList, host, useActions, useTypedInto } from '@ob/renderer';
import { isSameStock, type QuotedStock } from '@ob/trade';
import { Button, classes, Icon, SearchField, type SearchFieldHandle } from '@ob/ui';
import { type ReactNode, useRef, useState } from 'react';
import { useOwnMark, useOwnStocks } from '../../own/page/own-stocks';
import { entriesFor, historyOf, isStock, type KeyEntry, withEntry } from '../common/key-entries';
import './key-wizard.css';

export interface KeyWizardProps {
  /** No indicators are offered. */
  filterZB?: boolean;
  /** Gets what is chosen, instead of its being opened. */
  getNum?(entry: KeyEntry): void;
  /** The security that is seen beside it: an indicator is shown of that. */
  shown?: QuotedStock | undefined;
  /** Nothing can be put on the user's own list here. */
  hideZXIco?: boolean;
  label?: string;
  placeholder?: string;
  maxLength?: number;
}

const HISTORY = 'HistorySearchList';
/** Whatever a security or an indicator can be found by. */
const SEARCHED = /^[a-z\d]$/i;
/** Whoever asks for a security to be added leads to the box. */
export const ADD_OWN = 'ADDMYSTOCK';

interface Offered {
  value: string;
  label: string;
  detail: ReactNode;
  entry: KeyEntry;
}

/** What any of these boxes has opened. */
const kept = () => historyOf(host.storage.getItemPrivate(null, HISTORY));

/** Finds a security or an indicator by a few letters, and opens it. */
export function KeyWizard(props: KeyWizardProps) {
  const {
    filterZB = false,
    getNum,
    shown,
    hideZXIco = false,
    label = '查找证券',
    placeholder = '代码 / 简拼 / 全拼',
    maxLength = 20,
  } = props;
  const [history, setHistory] = useState(kept);
  const own = useOwnStocks();
  const box = useRef<HTMLSpanElement>(null);
  const field = useRef<SearchFieldHandle>(null);
  useActions(({ type }) => {
    if (type === ADD_OWN && box.current?.checkVisibility()) field.current?.focusInput();
  });
  const goTo = () => {
    // below a layer there may be another one
    if (box.current?.checkVisibility({ visibilityProperty: true })) field.current?.focusInput();
  };
  useTypedInto(goTo, !getNum, SEARCHED);
  const keep = (list: readonly KeyEntry[]) => {
    setHistory([...list]);
    host.storage.setItemPrivate(null, HISTORY, { list });
  };
  const offer = (entry: KeyEntry): Offered => ({
    ...{ value: `${entry.market}:${entry.type}:${entry.code}`, label: entry.code, entry },
    detail: (
      <>
        <span className="name">{entry.name}</span>
        <span>{entry.market_zh}</span>
        {!hideZXIco && isStock(entry) && <Star entry={entry} onAdd={() => keep(withEntry(kept(), entry))} />}
      </>
    ),
  });
  const search = async (text: string) =>
    entriesFor(text, await CodeList.find(text), filterZB ? [] : indicatorConf).map(offer);
  const open = ({ entry }: Offered) => {
    if (getNum) return getNum(entry);
    field.current?.leave();
    const { market, code, name, type } = entry;
    if (!isStock(entry)) {
      const indicator = { label: code, zbtype: type, ...(shown && { stock: shown }) };
      return AppDispatcher.handlePluginAction({ type: 'StockQuote:OPEN_STOCK_KLINE_ZB', ...indicator });
    }
    keep(withEntry(kept(), entry));
    const listed = own?.find((one) => isSameStock(one, entry));
    const marks = { star: listed !== undefined, bell: listed?.hasBell ?? false };
    AppDispatcher.handlePluginAction({ type: 'StockQuote:OPEN_STOCK_DETAIL_LAYER', market, code, name, ...marks });
  };
  return (
    <span ref={box} className="key-wizard">
      <SearchField<Offered>
        ref={field}
        aria-label={label}
        {...{ placeholder, maxLength }}
        filterByValue={search}
        onSelect={open}
        // another box may have opened something since
        onFocus={() => setHistory(kept())}
        missing="无此代码，请修改输入项"
        listClass="tm-stocks"
        listWidth={320}
        suggested={getNum ? [] : history.map(offer)}
        suggestedHead={
          <>
            历史搜索记录
            <Button kind="link" onClick={() => keep([])}>
              清空
            </Button>
          </>
        }
        suffix={(typed, clear) =>
          typed ? (
            <button type="button" className="tm-icon-button" aria-label="清除" onClick={clear}>
              <Icon name="close" size={12} />
            </button>
          ) : (
            <Icon name="search" />
          )
        }
      />
    </span>
  );
}

/** Puts a security on the user's own list, or takes it away. The field keeps the focus. */
function Star({ entry, onAdd }: { entry: QuotedStock; onAdd(): void }) {
  const own = useOwnMark(entry);
  if (!own) return null;
  const title = own.isOwn ? '删除自选' : '加入自选';
  return (
    <button
      type="button"
      tabIndex={-1}
      className={classes('key-wizard__addzx', own.isOwn ? 'del' : 'add')}
      {...{ title, 'aria-label': title }}
      onMouseDown={(event) => event.preventDefault()}
      onClick={(event) => {
        // the line around it would open the security
        event.stopPropagation();
        if (!own.isOwn) onAdd();
        own.change();
      }}
    >
      {own.isOwn ? '★' : '☆'}
    </button>
  );
}
