/*
 * Draws the section in which the ticked products are compared with an index over a chosen period.
 * Period, ticked products, the product looked at and the index live in the shared `assetDirection`
 * store: the components read it while they render, and their handlers call its methods, so a
 * change comes back as a new render. `AssetTendency` turns the rows of the products and of the
 * index into one trend, from which the legend, the index figure and the chart are all fed.
 * `Report` stands apart from that path, as it takes its account from `CacheStore` by the fund id.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { User } from '../../backend/page/backend';
import { needShowAnalysisEntry, openPostInvestment } from '../../core/common/post-investment';
import { textOf } from '../../core/common/trade/row';
import { PB_MENU } from '../../core/common/vocabulary/menus';
import { host } from '../../host/page/host';
import { CacheStore } from '../../renderer/page/market';
import { Button } from '../../ui/page/kit/button';
import { Checkbox, RadioGroup } from '../../ui/page/kit/checks';
import { Floating } from '../../ui/page/kit/floating';
import { Select } from '../../ui/page/kit/select';
import { toast } from '../../ui/page/kit/toast';
import { SizeTracker } from '../../ui/page/layout/size-tracker';
import { benchmarks } from '../common/asset-direction';
import { periods } from '../common/periods';
import { trendOf } from '../common/trend';
import { assetDirection as direction } from './stores';
import { Change, TrendChart } from './trend-chart';

/**
 * Given by place in `checked`, not by product: when the first of two is unticked, the second moves
 * from green to orange. There are three, so `checked` must hold no more than that for each line to
 * have a colour.
 */
const colours = ['var(--tm-orange01)', 'var(--tm-green01)', 'var(--tm-yellow01)'];
/**
 * Stands among the fund ids as the id of a line, so no product may have it as its own id.
 */
const INDEX = 'index';

/** How the products that the user compares went, against the index that he chose for the one he looks at. */
export const AssetTendency = observer(function AssetTendency() {
  // Read within the render, because that is how the observer learns what to follow; the same reads
  // at the top of the module would never draw anew.
  const { checked, fundid, indexIndex, indexDays, timeType, funds } = direction;
  // `indexIndex` is a place in `benchmarks`, the same that `AssetBenchmarkSelector` hands to
  // `selectIndex`. Another order of that list changes what a kept number means.
  const benchmark = benchmarks[indexIndex]!;
  // Products and index name their day and value fields differently, so each entry says which of
  // its fields to read. Rows that are not there yet are passed as an empty list, and the index
  // goes last.
  const trend = trendOf([
    ...checked.map(({ fundid: id, name }, at) => ({
      ...{ id, name, colour: colours[at]!, rows: direction.daysOf(id)?.rows ?? [] },
      ...{ dayField: 'currdate', valueField: 'total_value' },
    })),
    {
      ...{ id: INDEX, name: benchmark.name, colour: benchmark.colour, rows: indexDays?.rows ?? [] },
      ...{ dayField: 'lastdate', valueField: 'closeprice' },
    },
  ]);
  // Gives undefined for an id without a line, which `Change` accepts.
  const lineOf = (id: string) => trend.lines.find((line) => line.id === id);
  // Holds one text for each failed query, the index among them, and may repeat itself. It is made
  // unique where it is shown: two products that fail with the same text count as two here and are
  // told as one.
  const faults = [...checked.map((fund) => direction.daysOf(fund.fundid)?.fault), indexDays?.fault].filter(Boolean);
  // True while a ticked product has no entry at all. An entry that carries a fault counts as an
  // answer, so a failed query ends the waiting. The index is not looked at, and with nothing
  // ticked this is false.
  const isWaiting = checked.some((fund) => !direction.daysOf(fund.fundid));
  // The legend only chooses which product is looked at; ticks are changed in `Compared`. Without
  // any day the chart gives way to a text: "--" while a product is awaited or there are no
  // products, otherwise that the period has no trend. One day is still drawn, with a note beside
  // the unit.
  return (
    <section className="tm-section overview-trend">
      <header>
        <b>资产走势</b>
        <RadioGroup
          joined
          label="走势区间"
          options={periods}
          value={timeType}
          onChange={(period) => void direction.changeTimeType(period)}
        />
        <span className="gap" />
        <span>产品:</span>
        <Select
          aria-label="产品"
          options={funds.map(({ fundid: value, name: label }) => ({ value, label }))}
          value={fundid || undefined}
          onChange={(next) => direction.selectFund(next)}
        />
        <Report fundid={fundid} />
      </header>
      <div className="trend-legend">
        {checked.map(({ fundid: id, name }, at) => (
          <button
            key={id}
            type="button"
            className="bare"
            aria-pressed={id === fundid}
            title={name}
            onClick={() => direction.selectFund(id)}
          >
            <i style={{ color: colours[at] }} />
            <span>{name}</span>
            <Change line={lineOf(id)} />
          </button>
        ))}
        <Compared />
      </div>
      <div className="trend-unit">
        单位：%
        {trend.days.length === 1 && <span>该区间仅有一个交易日</span>}
        {direction.tips ? <span role="status">{direction.tips}</span> : null}
        {faults.length > 0 && (
          <>
            <span className="fault" title={[...new Set(faults)].join('；')}>
              部分走势查询失败：{[...new Set(faults)].join('；')}
            </span>
            <Button kind="link" onClick={() => void direction.updateAssetDir()}>
              重试
            </Button>
          </>
        )}
        <span className="gap" />
        <AssetBenchmarkSelector />
        <Change line={lineOf(INDEX)} />
      </div>
      <SizeTracker className="trend-place">
        {(size) =>
          trend.days.length ? (
            <TrendChart {...trend} {...size} main={fundid} benchmark={INDEX} />
          ) : (
            <div className="overview-none">{isWaiting || !funds.length ? '--' : '该区间暂无走势'}</div>
          )
        }
      </SizeTracker>
    </section>
  );
});

/** The index that the product which is looked at is held against. */
export const AssetBenchmarkSelector = observer(function AssetBenchmarkSelector() {
  // The place in the list is what is chosen and compared, while the name is just the key, so names
  // must differ from one another.
  return (
    <span className="trend-benchmarks">
      <span>基准：</span>
      {benchmarks.map(({ name, colour }, index) => (
        <button
          key={name}
          type="button"
          className="bare"
          style={{ color: index === direction.indexIndex ? colour : undefined }}
          aria-pressed={index === direction.indexIndex}
          onClick={() => direction.selectIndex(index)}
        >
          {name}
        </button>
      ))}
    </span>
  );
});

/** Which of them are compared. */
const Compared = observer(function Compared() {
  // The clicked button is both what the list is fastened to and the sign that it is open;
  // undefined means closed.
  const [anchor, setAnchor] = useState<Element>();
  // React lets blur bubble, so it also comes when focus moves from one child to another. The list
  // closes only if the element that gets the focus is outside the span; with no such element
  // `contains(null)` is false, and it closes too.
  return (
    <span
      onBlur={({ currentTarget, relatedTarget }) => !currentTarget.contains(relatedTarget) && setAnchor(undefined)}
      onKeyDown={(event) => event.key === 'Escape' && setAnchor(undefined)}
    >
      <button
        type="button"
        className="bare"
        aria-expanded={Boolean(anchor)}
        onClick={({ currentTarget }) => setAnchor(anchor ? undefined : currentTarget)}
      >
        对比产品
      </button>
      {anchor && (
        <Floating anchor={anchor} className="trend-compared" tabIndex={-1}>
          <div>
            {direction.funds.map(({ fundid, name, checked }) => (
              <Checkbox key={fundid} checked={checked} onChange={() => direction.toggleFund(fundid)}>
                {name}
              </Checkbox>
            ))}
          </div>
        </Floating>
      )}
    </span>
  );
});

/** Explains how the product did, on a page of the firm's. */
function Report({ fundid }: { fundid: string }) {
  // Compared as text, since the prop is a string and the account's own id need not be. It may find
  // nothing, hence the optional reads below.
  const account = CacheStore.getAllAsset().find((one) => textOf(one.fundid) === fundid);
  if (!needShowAnalysisEntry(account, (menuid) => User.hasMenu(menuid))) return null;
  // Goes out twice, as a parameter and as the end of the report's path: 88 gives
  // `/dynamics/invest-report/88`.
  const custid = textOf(account?.['custid']);
  // `openPostInvestment` is handed its ways to open a tab and to show a notice, so the router and
  // the toast are touched only through these two callbacks.
  const open = () =>
    openPostInvestment(
      PB_MENU.POST_INVESTMENT_TAB,
      PB_MENU.POST_INVESTMENT_ANALSYS,
      { custid, fundname: textOf(account?.fundname), jumpDetailUrl: `/dynamics/invest-report/${custid}` },
      {
        openTab: (pathname, params) =>
          void host.router.navigate({ moduleId: 'POSTINVEST', menuid: PB_MENU.POST_INVESTMENT, pathname, params }),
        notice: ({ content, duration }) => void toast({ content, duration }),
      },
    );
  return (
    <Button size="s" onClick={open}>
      查看投后报告
    </Button>
  );
}
