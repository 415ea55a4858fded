/*
 * Draws the two lists of holdings, all of them and those in schemes, behind one pair of radio
 * buttons. Both panels are mounted together and the one that isn't chosen is hidden, so a switch
 * only moves the toolbar and the `hidden` flag. Both read the shared `holdings`, which are told
 * through `useSeen` whether anybody can look at them. `withFunds` adapts each list description
 * before its page is built.
 */
import { CacheStore, Panel } from '@ob/renderer';
import {
  allHoldings,
  FilterCatalog,
  type HoldingFilterKey,
  type HoldingsHost,
  holdingTest,
  isFtMarket,
  type ListDescription,
  marketType,
  PBDicts,
  processLog,
  schemeHoldings,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ListPanel, pageOf, RadioGroup, RefreshBtn, storedChoices } from '@ob/ui';
import { createElement, useState } from 'react';
import { holdingFilters } from '../common/filters';
import { DividendWay } from './dividend-way';
import { holdings, holdingsHost, refreshHoldings } from './list-host';
import { useSeen } from './use-seen';

const { FN_MARKET, FN_DIVIDENDWAY } = PBDicts;

/** Funds over the counter stand here too, with what becomes of their dividends. */
function withFunds(
  list: ListDescription<HoldingFilterKey>,
  host: HoldingsHost,
  isCombine: boolean,
): ListDescription<keyof ReturnType<typeof holdingFilters>> {
  // Rows of a market that `isFtMarket` knows are left out of both lists.
  const filter = (row: TradeRow) => !isFtMarket(textOf(row[FN_MARKET]));
  return {
    ...list,
    filters: isCombine ? ['stFunds', 'stock', 'schemeInputName'] : ['stFunds', 'stock'],
    accepts: holdingTest({ stock: (market, code) => host.stock(market, code), filter }, isCombine),
    columns: [...list.columns, { title: FN_DIVIDENDWAY, label: '分红方式', width: 130, isDrawn: true }],
    drawings: {
      // Only rows of the market CW get the component; for others the drawing gives undefined.
      [FN_DIVIDENDWAY]: (row) =>
        textOf(row[FN_MARKET]) === marketType.CW
          ? // the drawing takes the place of the value in the row itself
            createElement(DividendWay, { row: { ...row } })
          : undefined,
    },
  };
}

/**
 * `value` also ends up in the page's key and the list's name: 'all' gives 'etf-holdings-all' and
 * 'hold.query.etf_arbitrage_all'.
 */
const lists = [
  { value: 'all', label: '总仓', describe: allHoldings },
  { value: 'combine', label: '组合仓', describe: schemeHoldings },
];

interface HoldingTabsProps {
  toolbar: Element | null;
  isOpen: boolean;
  /** Gets what was clicked twice. */
  onOpen(row: TradeRow): void;
}

export function HoldingTabs({ toolbar, isOpen, onOpen }: HoldingTabsProps) {
  const [tab, setTab] = useState('all');
  useSeen(isOpen, (isSeen) => holdings.see(isSeen));
  const choice = (
    <>
      <RadioGroup joined label="持仓" options={lists} value={tab} onChange={setTab} />
      <RefreshBtn
        onClick={() =>
          refreshHoldings().catch((error: unknown) => processLog.error('[ETF套利] prices of holdings', error))
        }
      />
    </>
  );
  return lists.map(({ value, describe }) => {
    const isCombine = value === 'combine';
    const page = pageOf(
      `etf-holdings-${value}`,
      () => {
        const host = holdingsHost(onOpen, isCombine);
        return { ...withFunds(describe(host), host, isCombine), name: `hold.query.etf_arbitrage_${value}` };
      },
      (place) =>
        new FilterCatalog(
          holdingFilters(() => CacheStore.getAllAsset()),
          storedChoices(place),
        ),
    );
    // There is one toolbar element for two mounted panels, so the hidden one gets null.
    return (
      <Panel key={value} className="list-tab" hidden={value !== tab}>
        <ListPanel page={page} toolbar={value === tab ? toolbar : null} tools={choice} />
      </Panel>
    );
  });
}
