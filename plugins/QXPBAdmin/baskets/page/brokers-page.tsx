/*
 * Builds the page of brokers from form definitions that are loaded first, and shows it, a loader
 * or a failure with a button to try again. The definitions give the fields and columns; the
 * actions and their fixed parameters are set here.
 */
import { agCacheStore } from '@ob/renderer';
import { ADMIN_PAGE_LBM, PB_LBM } from '@ob/trade';
import { Button, Empty, Loader } from '@ob/ui';
import { useEffect, useState } from 'react';
import type { FormPageConfig } from '../../forms/common/form-config';
import { writtenPage } from '../../forms/common/written-page';
import { UniversalQuery } from '../../forms/page/universal-query';
import { formDefinitionApi } from '../../page/admin-host';

const { EDIT_BROKER, EDIT_BROKER_INFO } = ADMIN_PAGE_LBM;

/** The firm says what there is to know of a broker. */
async function brokersPage(): Promise<FormPageConfig | undefined> {
  // Asked together, as neither depends on the other, and both are needed before the page can be
  // built.
  const [broker, details] = await Promise.all([
    formDefinitionApi.getFormActionInfo(EDIT_BROKER),
    formDefinitionApi.getFormActionInfo(EDIT_BROKER_INFO),
  ]);
  // Only the first table of each definition is used. A definition that didn't come falls back to
  // {}, whose first value is undefined.
  const fields = Object.values(broker?.lbmin ?? {})[0];
  const columns = Object.values(broker?.lbmout ?? {})[0];
  const detailFields = Object.values(details?.lbmin ?? {})[0];
  // One empty list is enough to give up: without columns or fields the page would have nothing to
  // show or to fill in.
  if (!fields?.length || !columns?.length || !detailFields?.length) return undefined;
  // choices of brokers elsewhere are to show it, too
  const done = () => agCacheStore.getCacheConfigData(['@broker'], true);
  const traders = { trader_id: '', trader_id_sz: '' };
  // Shared by adding, changing and removing. The details go to a function of their own but refresh
  // the cached brokers in the same way.
  const edit = { funcid: EDIT_BROKER, done };
  return writtenPage({
    ...{ key: 'Brokers', title: '经纪商', columns, hasExport: true },
    query: { caption: '查询', funcid: PB_LBM.GET_SYS_CACHE_CONFIG, params: { cachename: '@broker' } },
    add: { ...edit, caption: '增加', fields, params: { ...traders, action: 'A' } },
    modify: {
      ...{ ...edit, caption: '修改', params: { ...traders, action: 'U' } },
      fields: fields.map((field) =>
        field.paramname === 'brokerid' ? { ...field, ctrlstyle: 'enabled=false' } : field,
      ),
    },
    remove: { ...edit, caption: '删除', params: { ...traders, action: 'D' } },
    others: [{ caption: '详细信息', funcid: EDIT_BROKER_INFO, fields: detailFields, params: { action: 'U' }, done }],
  });
}

export default function BrokersPage() {
  // Undefined while loading, then either the page or 'failed'.
  const [page, setPage] = useState<FormPageConfig | 'failed'>();
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once more
  useEffect(() => {
    // Belongs to one attempt: an answer that comes after the page was left, or after a new attempt
    // began, is not put into state.
    let isLeft = false;
    void brokersPage().then((made) => isLeft || setPage(made ?? 'failed'));
    return () => {
      isLeft = true;
    };
  }, [attempt]);
  if (!page) return <Loader tip="加载中..." />;
  if (page !== 'failed') return <UniversalQuery config={page} />;
  return (
    <Empty title="页面定义加载失败">
      <Button
        onClick={() => {
          // Brings the loader back at once; without it the failure would stay on screen until the
          // next answer.
          setPage(undefined);
          // The effect depends on this number, so raising it is what loads the definitions again.
          setAttempt(attempt + 1);
        }}
      >
        重试
      </Button>
    </Empty>
  );
}
