/*
 * Gives a component the firm's cached tables and draws it again when one of them changes. The rows
 * stay in `agCacheStore` and are read at each drawing; the hook itself holds only the fault and a
 * counter.
 */
import { agCacheStore } from '@ob/renderer';
import { useCallback, useEffect, useState } from 'react';
import { dictionaries } from '../../page/admin-host';
import type { RelationCaches } from '../common/relations';

const names = ['@fund', '@asset', '@fundacct', '@broker'];

export interface LoadedCaches extends RelationCaches {
  /** Which tables are missing, or older than they were asked for. */
  readonly fault: string;
  /** Reads them again. */
  reload(): Promise<void>;
}

const captions: Readonly<Record<string, string>> = {
  ...{ '@fund': '产品', '@asset': '资产单元', '@fundacct': '资金账号', '@broker': '经纪商' },
};

/** Products and accounts as the firm's tables have them now. */
export function useCaches(): LoadedCaches {
  // The number is never read. Raising it forces a drawing, which then picks up the store's present
  // rows.
  const [, setTurn] = useState(0);
  const [fault, setFault] = useState('');
  const load = useCallback(async (isForced = false) => {
    const loaded = await agCacheStore.getCacheConfigData(names, isForced);
    const missing = names.filter((name) => !loaded[name]).map((name) => captions[name]);
    setFault(missing.length ? `${missing.join('、')}加载失败，显示的可能不是最新内容` : '');
  }, []);
  useEffect(() => {
    let isLeft = false;
    const draw = () => isLeft || setTurn((turn) => turn + 1);
    void load().then(draw);
    const changes = agCacheStore.onChange((changed) => changed.some((name) => names.includes(name)) && draw());
    return () => {
      isLeft = true;
      changes.dispose();
    };
  }, [load]);
  // A table that isn't loaded gives an empty list, so callers can filter without a check.
  const rowsOf = (name: string) => agCacheStore.getAllCacheConfigData()[name] ?? [];
  return {
    ...{ funds: rowsOf('@fund'), assets: rowsOf('@asset'), fundAccounts: rowsOf('@fundacct') },
    ...{ brokers: rowsOf('@broker'), accountTypes: dictionaries.getDict('81234') },
    ...{ fault, reload: () => load(true) },
  };
}
