/*
 * Shows the list of deliveries and adds an action that reports on one security. The action picks a
 * row, gathers the deliveries of the same security from the whole query, and opens the report with
 * them. The list and the action both get their page through `deliveryPage`.
 */
import { errorText, type ListPage, type TradeRow, textOf } from '@ob/trade';
import { ListPanel, MessageApi } from '@ob/ui';
import type { QueryValues } from '../../common/query-form';
import { type QueryHost, queryPage } from '../../page/query-host';
import { deliveries } from '../common/deliveries';
import { deliveryOf } from '../common/win-rate';
import { showWinRateReport } from './win-rate-report';

const READING = 'win-rate-reading';

const describe = (host: QueryHost) =>
  deliveries(host, [
    {
      ...{ id: 'deliveryWinRate', action: 'winRate', caption: '胜率报告', tip: '所选证券在查询结果中的全部交割' },
      ...{ log: ['query', '胜率报告'], takesCurrent: true },
      async run([row]) {
        await report(deliveryPage(), row);
        return undefined;
      },
    },
  ]);

/**
 * `describe` refers back to this function, but inside `run`, so it is called after both constants
 * are set.
 */
const deliveryPage = () => queryPage('deliveries', describe);

/** Of the security of the row with the focus, or of the one that was asked for. */
async function report(page: ListPage, focused: TradeRow | undefined): Promise<void> {
  const isAsked = Boolean((page.asked as Partial<QueryValues> | undefined)?.input_stock);
  // Without a focused row, the first row stands for the security, but only if the query named one;
  // otherwise the rows may be of several securities.
  const row = focused ?? (isAsked ? page.rows.find(() => true) : undefined);
  if (!row) return void MessageApi.show({ type: 'warn', content: '请先选中一条交割流水', onlyShowOne: true });
  const { stock_code, exchange_type } = row;
  // A code alone isn't enough, since the exchange must match too.
  const isMeant = (one: TradeRow) => one['stock_code'] === stock_code && one['exchange_type'] === exchange_type;
  const found: TradeRow[] = [];
  if (page.progress?.hasMore) {
    const content = `正在查询${textOf(stock_code)}的全部交割...`;
    MessageApi.show({ type: 'info', content, autoClose: false, className: READING });
  }
  try {
    // If the page offers no way to read everything, the rows it already holds have to do.
    const all = page.all(isMeant);
    if (all) for await (const rows of all) found.push(...rows);
    else found.push(...page.rows.filter(isMeant));
    showWinRateReport({ Delivers: found.map(deliveryOf), extra: { stkcode: textOf(stock_code) } });
  } catch (error) {
    MessageApi.show({ type: 'error', content: `胜率报告未生成：${errorText(error)}` });
  } finally {
    // Runs after success and failure alike, because the progress message doesn't close by itself.
    MessageApi.destroy(READING);
  }
}

export default function DeliveriesPage() {
  return <ListPanel page={deliveryPage()} hasTicks={false} />;
}
