/*
 * Builds the page on which contents for terminals are queried, added and removed. The form for
 * adding offers the enabled files as choices, so these are loaded first and the page is made from
 * them. Until then a loader stands in its place, and a failed load shows its reason with a button
 * to try again.
 */
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, Loader } from '@ob/ui';
import { useEffect, useMemo } from 'react';
import type { FormPageConfig } from '../../forms/common/form-config';
import { writtenPage } from '../../forms/common/written-page';
import { UniversalQuery } from '../../forms/page/universal-query';
import { fileQuery, materialColumns, materialFields } from '../common/resources';
import { CdnFile } from './cdn-file';
import { useResourceQuery } from './use-resource-query';

/** Any number of them, and none that is switched off. */
const allFiles = { ...fileQuery, status: '1', page_size: 0 };

/** The pictures that terminals show on their home page, and where they lead. */
export function ContentMaterials() {
  const { queryState, getData } = useResourceQuery(CdnFile.queryResourceList, allFiles);
  useEffect(() => void getData(), [getData]);
  const { status, data, errmsg } = queryState;
  // Kept between renders, so that `UniversalQuery` gets the same config until the status or the
  // files change.
  const page = useMemo(() => (status === 'loading' ? undefined : contentPage(data)), [status, data]);
  if (status === 'failed') {
    return (
      <p className="form-box-fault" role="alert">
        文件列表加载失败：{errmsg}
        <Button size="s" onClick={() => void getData()}>
          重试
        </Button>
      </p>
    );
  }
  return page ? <UniversalQuery config={page} /> : <Loader tip="加载中..." />;
}

/**
 * Adding and removing share this function number and differ by `action`, A or D.
 */
const funcid = ADMIN_PAGE_LBM.CONTENT_MANAGE;

function contentPage(files: readonly TradeRow[]): FormPageConfig {
  // `prepare` returns the parameters to go on, or a string that says why not. An empty `jump_link`
  // passes; the test for its beginning is case-sensitive, so one in capitals is refused.
  return writtenPage({
    ...{ key: 'ContentMaterials', title: '运营内容', columns: materialColumns },
    query: { caption: '查询', funcid: ADMIN_PAGE_LBM.CONTENT_QUERY },
    add: {
      ...{ caption: '新增', funcid, fields: materialFields(files), params: { action: 'A' } },
      // it leads to a page of the web, or nowhere
      prepare: (params) =>
        !textOf(params['jump_link']) || /^https?:\/\//.test(textOf(params['jump_link']))
          ? params
          : '跳转链接应以http://或https://开头',
    },
    remove: { caption: '删除', funcid, params: { action: 'D' } },
  });
}
