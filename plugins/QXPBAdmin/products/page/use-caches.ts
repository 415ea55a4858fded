import { agCacheStore } from '@ob/renderer';
import { useEffect, useState } from 'react';
import { dictionaries } from '../../page/admin-host';
import type { RelationCaches } from '../common/relations';

const names = ['@fund', '@asset', '@fundacct', '@broker'];

/** Products and accounts as the firm's tables have them now. */
export function useCaches(): RelationCaches {
  const [, setTurn] = useState(0);
  useEffect(() => {
    let isLeft = false;
    const draw = () => isLeft || setTurn((turn) => turn + 1);
    void agCacheStore.getCacheConfigData(names).then(draw);
    const changes = agCacheStore.onChange((changed) => changed.some((name) => names.includes(name)) && draw());
    return () => {
      isLeft = true;
      changes.dispose();
    };
  }, []);
  const rowsOf = (name: string) => agCacheStore.getAllCacheConfigData()[name] ?? [];
  return {
    ...{ funds: rowsOf('@fund'), assets: rowsOf('@asset'), fundAccounts: rowsOf('@fundacct') },
    ...{ brokers: rowsOf('@broker'), accountTypes: dictionaries.getDict('81234') },
  };
}
