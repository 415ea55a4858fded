import { agCacheStore, type MenuPageProps } from '@ob/renderer';
import { Constants, processLog, type TradeRow, textOf } from '@ob/trade';
import { Loader } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { useEffect, useState } from 'react';
import { fieldOf } from '../../forms/common/written-field';
import { PackUpTable } from '../../forms/page/pack-up-table';
import { dictionaries } from '../../page/admin-host';
import {
  type AssetOptions,
  AssetQueryStore,
  assetBatch,
  assetColumns,
  assetOptionsOf,
  assetStates,
} from '../common/asset-batch';
import { BatchManager } from './batch-manager';

const tables = ['@org', '@fund', '@asset', '@fundacct', '@fundacctlink'];
const workflows = { flowtypes: Object.values(Constants.flowType_const), usertype: Constants.pb_post_val.im };

/** One for the window: what was found stays while other pages are looked at. */
let queryStore: AssetQueryStore | undefined;
const getInstance = () => {
  queryStore ??= new AssetQueryStore(() => agCacheStore.getAllCacheConfigData()['@asset'] ?? [], workflows);
  return queryStore;
};

async function loadOptions(): Promise<AssetOptions> {
  const begun = performance.now();
  const options = assetOptionsOf(await agCacheStore.getCacheConfigData(tables));
  processLog.info('[AssetBatchManager] options', Math.round(performance.now() - begun));
  return options;
}

const several = { ctrltype: '5' } as const;

/** Settings of many accounts at once. */
export default function AssetBatchManager({ isShown }: MenuPageProps) {
  const [options] = useState(() => observable.box<AssetOptions | undefined>(undefined, { deep: false }));
  const [isReady, setReady] = useState(false);
  const [store] = useState(getInstance);
  useEffect(() => {
    const load = async () => {
      const loaded = await loadOptions();
      runInAction(() => options.set(loaded));
      setReady(true);
    };
    void load();
    // accounts may come and go while the page is there
    const changes = agCacheStore.onChange((names) => names.some((name) => tables.includes(name)) && void load());
    return () => changes.dispose();
  }, [options]);
  if (!isReady) return <Loader tip="加载中..." />;
  return (
    <BatchManager
      batch={assetBatch}
      search={[
        fieldOf('projectids', '资产单元', { ...several, getSelectOptions: () => options.get()?.assetOptions ?? [] }),
        fieldOf('custids', '客户号', { ...several, getSelectOptions: () => options.get()?.custidOptions ?? [] }),
        fieldOf('fundacct', '资金账号', { ...several, dictitem: '@fundacct' }),
      ]}
      columns={[...assetColumns, ...assetStates]}
      {...{ isShown, tables, viewOf }}
      paramsOf={(params) => store.paramsFor(params)}
      onRows={(rows) => store.updateData(rows)}
      more={(chosen) => <PackUpTable headers={assetColumns} dataList={chosen} viewOf={viewOf} />}
    />
  );
}

const named = (table: string, code: unknown) =>
  textOf(code) ? `${textOf(code)}-${dictionaries.getDictSubItemName(table, code)}` : '-';
const yesNo = (value: unknown) => (textOf(value) === '1' ? '是' : '否');

function viewOf(row: TradeRow): TradeRow {
  const { orgid, fundid, projectid, exfundacct, custid, isFreeze, prof_flag } = row;
  const account = dictionaries.entryOf('@fundacct', exfundacct, { keyfield: 'exfundacct' });
  return {
    ...row,
    ...{ orgid: named('@org', orgid), fundid: named('@fund', fundid), projectid: named('@asset', projectid) },
    exfundacct: textOf(exfundacct) ? `${textOf(exfundacct)}-${account?.subitemname ?? ''}` : '-',
    ...{ custid: textOf(custid) || '-', isFreeze: yesNo(isFreeze), prof_flag: yesNo(prof_flag) },
  };
}
