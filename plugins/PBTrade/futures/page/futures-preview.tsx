import { transformExportFileName } from '@ob/renderer';
import { PBDicts as F, ftDirection, getFtBuySellAndDirection, LangUtil, type TradeRow, textOf } from '@ob/trade';
import { ExportButton, extendConfig, type GridColumn, Popup } from '@ob/ui';
import { useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { OrderModel } from '../../order-entry/common/order-model';
import { previewRow } from '../common/futures-preview';
import { FtCodeFilterBox } from './code-filter-box';

const { Lang } = LangUtil;
const column = (title: string, label: string, more: Partial<GridColumn> = {}): GridColumn => ({
  ...{ title, label, sortable: true, ...more },
});

const columns: readonly GridColumn[] = [
  column(F.FN_FUNDNAME_PROJECTNAME, Lang(F.FN_FUNDNAME_PROJECTNAME), { minWidth: 130 }),
  column(F.FN_SCHEMENAME, '组合', { width: 66 }),
  column(F.FN_EX_CONTRACT_ID, '合约代码', { width: 76 }),
  column(F.FN_EX_CONTRACT_NAME, '合约名称', { width: 96 }),
  column(F.FN_MARKET_S, '交易市场', { width: 66 }),
  column(F.FN_BSFLAG_S, '买卖', { width: 50 }),
  column(F.FN_EX_TRADE_FLAG, '开平', { width: 50 }),
  column(F.FN_EX_PRICEMODE_S, '价格类型', { width: 66 }),
  column(F.FN_EX_PRICETYPE_F, '盘口', { width: 80 }),
  column(F.FN_INSTRPRICE, '指令价格', { dataType: 'price', width: 84 }),
  column(F.FN_INSTRQTY, '数量', { dataType: 'number', width: 60 }),
  column(F.FN_PREMARGIN, '预估保证金', { dataType: 'money', width: 96 }),
  column(F.FN_EX_CONTRACT_VAL, '合约价值', { dataType: 'money', width: 96 }),
  column(F.FN_HEDGEFLAG_S, '投机/套保', { width: 70 }),
  column(F.FN_REMARK, '备注', { sortable: false, minWidth: 90 }),
];

const looks: Readonly<Record<string, string>> = {
  [F.FN_EX_CONTRACT_NAME]: 'yellow1 text-left',
  ...{ [F.FN_INSTRPRICE]: 'yellow1 data', [F.FN_INSTRQTY]: 'yellow1 data' },
  ...{ [F.FN_PREMARGIN]: 'white data', [F.FN_EX_CONTRACT_VAL]: 'white data' },
};

const PreviewGrid = extendConfig()({
  cssClassForCell({ label, row }) {
    if (label === F.FN_BSFLAG_S) return `${textOf(row[label]).includes('买入') ? 'red' : 'green'} text-left`;
    if (label === F.FN_EX_TRADE_FLAG) {
      const { direction } = getFtBuySellAndDirection(textOf(row[F.FN_BSFLAG]));
      return `${direction === ftDirection.Open ? 'red' : 'green'} text-left`;
    }
    if (label === F.FN_REMARK) return row[F.FN_REMARK] ? 'red text-left' : 'text-left';
    return looks[label] ?? 'white text-left';
  },
});

/** What the form would send for each account. */
export function FuturesInstrPreview({ datas }: { datas: readonly TradeRow[] }) {
  const [wanted, setWanted] = useState('');
  const rows = datas.map((row) => previewRow(tradeCacheStore, row));
  const shown = rows.filter((row) => textOf(row[F.FN_FUNDNAME_PROJECTNAME]).includes(wanted.trim()));
  const fileName = transformExportFileName({
    ...{ fromPBTrade: true, pageType: 'FuturesInstrPreview', queryType: 'InstrPreview' },
  });
  return (
    <div className="futures-preview">
      <header>
        <FtCodeFilterBox value={wanted} placeholder="产品/账户" onChange={setWanted} />
        <ExportButton className="table-export-button" files={[{ fileName, columns, getData: () => shown }]} />
      </header>
      <PreviewGrid
        name="FuturesInstrPreview"
        className="instrPre"
        headers={columns}
        data={shown}
        empty="填写委托并勾选账户后，在此预览"
        paginationVisible={false}
        {...{ flatten: true, selectable: true, sortable: true, keySupport: true }}
      />
    </div>
  );
}

export function openPreview(order: OrderModel): void {
  Popup.show({
    ...{ title: '指令预览', modal: true, className: 'OB-Popup', style: { width: 1180 } },
    ...{ buttons: [Lang('Save')], onBtnClick: () => true },
    content: <FuturesInstrPreview datas={order.orderData} />,
  });
}
