/*
 * Tells the user how the import of a file went, in a popup with a summary and, if any line needs
 * attention, a grid of those lines. The same component serves securities and companies, which
 * differ in their columns and in the grid's name. Lines in errorData are of two sorts: those that
 * failed, and those kept but still to be checked.
 */
import type { GridColumn, TradeRow } from '@ob/trade';
import { extendConfig, Popup, StandardIcon } from '@ob/ui';
import type { ImportResult } from '../common/list-editors';
import { marketName } from './classify-grid';

const failureColumns: readonly GridColumn[] = [
  { title: 'index', label: '行号', dataType: 'number', width: 60, sortable: false },
  { title: 'market', label: '市场', width: 90, sortable: false },
  { title: 'stkcode', label: '证券代码', width: 110, sortable: false },
  { title: 'reason', label: '失败原因', width: 160, sortable: false },
];

/**
 * Derived from the columns above: an empty array drops the market, and the other columns are kept
 * or relabelled. What is left is 行号, 统一社会信用代码 and 说明.
 */
const companyColumns = failureColumns.flatMap((column) => {
  if (column.title === 'market') return [];
  if (column.title === 'reason') return [{ ...column, label: '说明', width: 180 }];
  return [column.title === 'stkcode' ? { ...column, label: '统一社会信用代码', width: 180 } : column];
});

/**
 * Rows carry the market's code; it is turned into a name only for display.
 */
const FailureGrid = extendConfig({
  dataForRow: (row) => ({ ...row, market: marketName(String(row['market'])) }),
  cssClassForCell: () => 'text-left',
})();

/** What became of a file: in whole numbers, and line by line where something was wrong. */
export function ImportResultTips({
  successData,
  errorData,
  isOfSecurities,
}: ImportResult & { isOfSecurities: boolean }) {
  // Kept lines are listed but not counted as failed. With 5 in successData and 3 in errorData, 1
  // of them kept, good is 5 and bad is 2: the text reads 导入成功5条（1条未查到企业，请核对）, 导入失败2条, and the
  // heading counts all 3.
  const doubtful = errorData.filter(({ isKept }) => isKept).length;
  const [good, bad] = [successData.length, errorData.length - doubtful];
  const taken = `导入成功${good}条${doubtful ? `（${doubtful}条未查到企业，请核对）` : ''}`;
  // Nothing good and nothing bad is taken for an empty file. Full success is claimed only when no
  // line failed and none is doubtful.
  const [icon, text] = !good
    ? bad
      ? [StandardIcon.error, '全部导入失败']
      : [StandardIcon.warn, '导入文件为空文件']
    : bad
      ? [StandardIcon.warn, `${taken}, 导入失败${bad}条`]
      : doubtful
        ? [StandardIcon.warn, taken]
        : [StandardIcon.success, '全部导入成功'];
  return (
    <div className="import-result">
      <p>
        {icon}
        {text}
      </p>
      {errorData.length > 0 && (
        <>
          <h3>
            {doubtful ? '待核对明细' : '导入失败明细'} ({errorData.length})
          </h3>
          <FailureGrid
            name={isOfSecurities ? 'OpManagerImportFailures' : 'OpManagerCompanyFailures'}
            headers={isOfSecurities ? failureColumns : companyColumns}
            data={errorData.map((row): TradeRow => ({ ...row, kid: String(row.index) }))}
            flatten
            {...{ keySupport: true }}
          />
        </>
      )}
    </div>
  );
}

export const showImportResult = (result: ImportResult, isOfSecurities: boolean): void =>
  void Popup.show({
    ...{ title: '提示', className: 'Standard', buttons: ['关闭'], force: true },
    content: <ImportResultTips {...result} isOfSecurities={isOfSecurities} />,
    onBtnClick: () => true,
  });
