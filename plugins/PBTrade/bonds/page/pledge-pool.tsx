import { CacheStore, vaildNextFlow } from '@ob/renderer';
import {
  bsFlagConst,
  PBDicts as F,
  type KeptAccount,
  type ListAction,
  type LiveRecords,
  liveSource,
  numberOf,
  SYNC_ACCT_DATAFILTER,
  SYS_PARAMS,
  standardBonds,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { ListPanel, ShowMessageBox } from '@ob/ui';
import { useEffect } from 'react';
import { pledgeEditing } from '../../confirm-popups/common/bond-pledge';
import { Config } from '../../confirm-popups/page/config';
import { onDay } from '../../data/page/day-lists';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { rowHost, tradePage } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import { holdings } from '../../query-panels/page/holding-lists';
import { pledgeRequest, releaseRows } from '../../rules/common/pledge-orders';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { orderWithConfirm } from '../../workflow/page/order-with-confirm';
import { PledgeFigures } from '../common/pledge-figures';
import { levelText, pledgePool } from '../common/pledge-pool';

const { pledge } = orderRulesRegistry.bond;
const cache = tradeCacheStore;
/** Milliseconds between two of many that are taken back, where the firm doesn't say. */
const PACE = 150;

const release: ListAction = {
  ...{ id: 'batchPledgeOut', action: 'bond-pledge-out', caption: '批量出库' },
  log: ['[InstrHoldQry.showSaleStkhold]', '[批量出库]'],
  async run(datas) {
    await pledge.load();
    const records = datas
      .map((row) => cache.getStkhold().get(textOf(row[F.FN_KID])))
      .filter((row) => row !== undefined);
    const rows = releaseRows(cache, pledge, records);
    if (!rows.length) {
      ShowMessageBox('批量出库', datas.length ? '所选质押明细没有可出库的数量' : '未选择任何质押明细');
      return [];
    }
    return orderWithConfirm({
      ...{ config: Config.pageConf.PledgeOut, title: '质押库批量出库', caption: '批量出库', rows, disableEnter: true },
      ...pledgeEditing(pledge, (projectid) => cache.asset(projectid)),
      allows: (agreed) =>
        vaildNextFlow(
          agreed.map(({ projectid }) => ({ projectid })),
          bsFlagConst.ZQCZ,
          [...new Set(agreed.map(({ market }) => textOf(market)))].join(),
        ),
      requestOf: pledgeRequest,
      send: (request) => pledge.instrOrderMulti(request),
      pace: numberOf(CacheStore.sysParamValue(SYS_PARAMS.PLEDGEOUT_TIME)) || PACE,
    });
  },
};

const account = (projectid: unknown) => cache.asset(projectid) as KeptAccount | undefined;
const newFigures = () => new PledgeFigures(ask, account);
/** Of the user's accounts: another user's list begins anew. */
let figures = newFigures();

/** Of the accounts that have bonds in pledge. */
function loadFigures(): void {
  const pledging = new Set(
    [...cache.getStkhold().values()].filter((row) => numberOf(row[F.FN_IMPAWN_QTY]) > 0).map((row) => row['projectid']),
  );
  void figures.load([...pledging].flatMap((projectid) => account(projectid) ?? []));
}

/** What is borrowed stands with the standard bonds, and changes what all pledges of their pool say. */
const records: LiveRecords = {
  ...holdings,
  onChange: (listener) =>
    holdings.onChange((changed) => {
      const rows = [...changed] as TradeRow[];
      const pools = rows.filter((row) => standardBonds.has(textOf(row[F.FN_STKCODE])));
      const others = pools.flatMap((pool) =>
        cache.holdingsIn(pool[F.FN_PROJECTID]).filter((row) => row[F.FN_MARKET] === pool[F.FN_MARKET]),
      );
      listener([...new Set<TradeRow>([...rows, ...others])]);
    }),
  note: () => [holdings.note?.(), figures.note].filter(Boolean).join('；'),
  // they come without the counters
  isTrue: () => !holdings.note?.(),
  onNote(listener) {
    const told = [figures.onChange(listener), holdings.onNote?.(listener)];
    return toDisposable(() => {
      for (const one of told) one?.dispose();
    });
  },
};

const describe = () => {
  figures = newFigures();
  loadFigures();
  return pledgePool({
    ...{ ...rowHost, source: liveSource(records), actions: [release] },
    rateOf: (market, stkcode) => pledge.rateOf(market, stkcode),
    standardOf(projectid, market) {
      const asset = cache.asset(projectid);
      return asset && pledge.getStandardHoldInfo(asset, market);
    },
    figuresOf: (row) => figures.of(row),
    levelOf: (market, stkcode) => levelText((cache.bond(market, stkcode) as TradeRow | undefined)?.['appraise']),
  });
};

/** The bonds that accounts have pledged, and how they are taken back. */
export function PledgePool({ toolbar }: { toolbar: Element | null }) {
  const page = tradePage('bond.pledgeRepo', describe);
  useEffect(() => {
    const read = () => pledge.load().then(() => page.reload());
    void read();
    // they count for another sum each day
    const day = onDay(() => {
      loadFigures();
      return read();
    });
    return () => day.dispose();
  }, [page]);
  return (
    <ListPanel
      {...{ page, toolbar }}
      tools={
        <SyncButton
          datafilter={SYNC_ACCT_DATAFILTER.FILTER_STOCKHOLD}
          refreshSource="pledgeRepo"
          onRefresh={loadFigures}
        />
      }
    />
  );
}
