/*
 * Shows the deliveries of one security in a popup and exports them. The popup's buttons lie
 * outside the grid component, so the grid exposes an export function through its ref, and the
 * button handler calls that. Screen and file use the same rows and columns.
 */
import { systemDict } from '@ob/renderer';
import type { TradeRow } from '@ob/trade';
import { ExportPopup, extendConfig, Popup, PopupRows } from '@ob/ui';
import { type Ref, useImperativeHandle, useMemo } from 'react';
import { deliveryColumns, deliveryRows } from '../common/win-rate';

const FLAGS = '203027';
const texts = ['tradeDate', 'tradeTime', 'businessFlag'];
const Grid = extendConfig()({
  cssClassForCell: ({ label }) => (texts.includes(label) ? 'text-left' : 'text-right'),
});

interface Handle {
  handleExport(): void;
}

export interface WinRateReport {
  readonly Delivers: readonly TradeRow[];
  readonly extra: { readonly stkcode: string };
}

export function WinRateReportGrid({ Delivers, extra, ref }: WinRateReport & { ref?: Ref<Handle> }) {
  // Rows are worked out again when `Delivers` changes, not on each render.
  const rows = useMemo(() => deliveryRows(Delivers, (flag) => systemDict.nameOf(FLAGS, flag)), [Delivers]);
  // With no dependency list the handle is renewed on each render, so an export takes the current
  // rows.
  useImperativeHandle(ref, () => ({
    handleExport: () =>
      ExportPopup.show({
        files: [{ fileName: `${extra.stkcode}_胜率报告`, columns: deliveryColumns, data: rows }],
      }),
  }));
  return (
    <PopupRows count={rows.length}>
      <Grid name="ExportPopup_Grid" headers={deliveryColumns} data={rows} flatten paginationVisible={false} />
    </PopupRows>
  );
}

/** What was dealt in a security, to be read and exported. */
export function showWinRateReport(report: WinRateReport): void {
  Popup.show<Handle>({
    ...{ title: `${report.extra.stkcode} 胜率报告`, style: { width: 800 }, buttons: ['导出', '关闭'] },
    content: <WinRateReportGrid {...report} />,
    // `press` is compared as an index into `buttons`: 1 is 关闭 and returns true, while 导出 exports
    // and returns false.
    onBtnClick(press, grid) {
      if (press === 1) return true;
      grid.handleExport();
      return false;
    },
  });
}
