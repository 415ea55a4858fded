/*
 * Shows one market list and turns its rows into stocks that can be chosen, opened or moved on and
 * off the user's own list. The list's id, and after that its grid type, decides which component
 * draws it. Each of these components makes its row source in a state initializer, so the source
 * outlives renders, and hands it to QuoteList with the shared handlers. The chosen stock goes up
 * through onChoose, while the whole selection stays here for changes to several stocks at once.
 */
import { AppDispatcher } from '@ob/renderer';
import { isSameStock, openStockDetail, type QuotedStock, systemClock } from '@ob/trade';
import { Button } from '@ob/ui';
import { useEffect, useState } from 'react';
import { changeOwn, moveOwn, type OwnStock, useOwnKey, useOwnStocks } from '../../own/page/own-stocks';
import { ADD_OWN } from '../../search/page/key-wizard';
import { answeredRows } from '../common/answered-rows';
import type { DataProvider } from '../common/data-provider';
import { GridConstants } from '../common/heads';
import { ListedRows } from '../common/listed-rows';
import type { MarketList } from '../common/market-lists';
import type { QuoteRow } from '../common/quote-rows';
import { RankedRows } from '../common/ranked-rows';
import { QuoteList, type QuoteListProps } from './quote-list';
import { askNewStocks, askRanking, watchQuote } from './quote-sources';
import { recentStocks } from './recent-stocks';

export interface MarketListViewProps {
  list: MarketList;
  chosen: QuotedStock | undefined;
  /** Who asked for this list by its key goes on in it. */
  takesKeys: boolean;
  onChoose(stock: QuotedStock): void;
}

const host = { clock: systemClock, watch: watchQuote };
const ranked = (sector: number) => new RankedRows({ ...host, ask: askRanking }, sector);
/**
 * A row may come without some of these fields; they become empty strings, so that a stock has all
 * three.
 */
const stockOf = ({ market = '', code = '', name = '' }: QuoteRow): QuotedStock => ({ market, code, name });

/** One of the market's lists. What is chosen in it can be put on the user's own list, and taken away. */
export function MarketListView({ list, chosen, takesKeys, onChoose }: MarketListViewProps) {
  const own = useOwnStocks();
  // Until the own list is there, no stock counts as own.
  const isOwn = (stock: QuotedStock) => own?.some((one) => isSameStock(one, stock)) ?? false;
  const [marked, setMarked] = useState<readonly QuotedStock[]>([]);
  /** All that are selected, of which one is shown beside the list. */
  const changeAll = (stock: QuotedStock) => {
    // A stock outside the selection is changed alone. Otherwise the selected ones in the same
    // state as it go along: with A, B and C marked and only A and C own, a change of A takes A and
    // C and leaves B as it is.
    const all = marked.some((one) => isSameStock(one, stock)) ? marked : [stock];
    for (const one of all) if (own && isOwn(one) === isOwn(stock)) changeOwn(one, own);
  };
  // The key has something to act on only once the own list is there and a stock is chosen. An
  // empty own list is enough, so the first stock can be added by key.
  useOwnKey(own && chosen && { isOwn: isOwn(chosen), change: () => changeAll(chosen) });
  const common: ListProps = {
    ...{ label: list.title, takesKeys },
    ...(list.gridType && { gridType: list.gridType }),
    onChoose(row, all) {
      setMarked(all.map(stockOf));
      onChoose(stockOf(row));
    },
    onOpen: (row) => openStockDetail(stockOf(row)),
    menuOf: (row) => menuOf(stockOf(row), own),
  };
  // The ids are tested before the grid type. A list that gets past these three must have a sector,
  // because the assertions below check nothing at run time.
  if (list.id === 'own') return <OwnList own={own ?? []} {...common} />;
  if (list.id === 'recent') return <RecentList {...common} />;
  if (list.id === 'ipo') return <NewStocks {...common} />;
  if (list.gridType === 'PlateList') return <Plates {...common} sector={list.sector!} />;
  return <RankedList {...common} sector={list.sector!} />;
}

type ListProps = Omit<QuoteListProps, 'dataProvider' | 'empty'>;

/** What all lists can do. */
const able = { headHeight: 27, resizecolumns: true, mvcolumns: true, multiselect: true } as const;

function menuOf(stock: QuotedStock, own: readonly OwnStock[] | undefined) {
  const open = { title: '查看走势', detail: 'Enter', run: () => openStockDetail(stock) };
  // A change needs the present own list, so without it a row can only be opened.
  if (!own) return [open];
  const isOwn = own.some((one) => isSameStock(one, stock));
  return [open, { title: isOwn ? '删除自选' : '加入自选', run: () => changeOwn(stock, own) }];
}

function RankedList({ sector, ...list }: ListProps & { sector: number }) {
  // The sector is read on the first render only. Another sector needs a new mount, which the keys
  // set by the callers bring about.
  const [source] = useState(() => ranked(sector));
  return <QuoteList {...able} {...list} dataProvider={source} sort empty="该市场没有证券" />;
}

/** The user's own securities, in his order until he sorts them. */
function OwnList({ own, ...list }: ListProps & { own: readonly QuotedStock[] }) {
  const [source] = useState(() => new ListedRows({ ...host, onMove: moveOwn }));
  // The source stays the same when the own list changes; only its stocks are set anew.
  useEffect(() => source.setStocks(own), [source, own]);
  return <QuoteList {...able} {...list} dataProvider={source} sort reorder reloadZxg empty={<AddFirst />} />;
}

const AddFirst = () => (
  <>
    还没有自选股
    <Button size="s" onClick={() => AppDispatcher.handlePluginAction({ type: ADD_OWN })}>
      添加自选
    </Button>
  </>
);

function RecentList(list: ListProps) {
  const [source] = useState(() => new ListedRows(host));
  // Read once per mount: a stock looked at later shows up when the list is opened again.
  useEffect(() => source.setStocks(recentStocks()), [source]);
  return <QuoteList {...able} {...list} dataProvider={source} empty="还没有浏览过证券" />;
}

function NewStocks(list: ListProps) {
  const [source] = useState<DataProvider>(() => answeredRows(askNewStocks));
  const { IPO_MONITOR_HEADS: heads } = GridConstants;
  return <QuoteList {...able} {...list} dataProvider={source} heads={heads} empty="近期没有上市的新股" />;
}

/** Sectors, and the members of the one that is opened. */
function Plates({ sector, ...list }: ListProps & { sector: number }) {
  const [source] = useState(() => ranked(sector));
  const [plate, setPlate] = useState<QuotedStock>();
  if (!plate) {
    // Here opening a row leads to the sector's members. This handler must come after the spread,
    // or the shared one would open the row's detail instead. The members' list keeps the shared
    // one.
    const open = (row: QuoteRow) => setPlate(stockOf(row));
    return <QuoteList {...able} {...list} dataProvider={source} sort onOpen={open} empty="没有板块" />;
  }
  return (
    <section className="plate-members">
      <header>
        <Button size="s" onClick={() => setPlate(undefined)}>
          ‹ {list.label}
        </Button>
        <b>{plate.name}</b>
      </header>
      <RankedList key={plate.code} {...list} gridType="QuoteList" market="sect" sector={Number(plate.code)} />
    </section>
  );
}
