/*
 * Fetches the definition of one menu's form and shows it as a single query page or, when it has
 * several form pages, as tabs. The whole state sits in `pages`: undefined while loading, 'failed'
 * after a missing or refused definition, otherwise a list that may be empty. A retry clears it and
 * raises `attempt`, which makes the effect ask again.
 */
import type { MenuPageProps } from '@ob/renderer';
import { Button, Empty, Loader, Tabs } from '@ob/ui';
import { useEffect, useState } from 'react';
import { configHost, getFormCfgInfo } from '../../page/admin-host';
import { type FormPageConfig, genSingleFormPage } from '../common/form-config';
import { UniversalQuery } from './universal-query';

/** The page of a menu that only the firm knows: the form with the menu's number. */
export default function DescribedPage({ menuid }: MenuPageProps) {
  const [pages, setPages] = useState<readonly FormPageConfig[] | 'failed'>();
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once more
  useEffect(() => {
    // Belongs to one run of the effect: an answer that comes after the menu has changed or the
    // page has closed finds it true and is dropped.
    let isLeft = false;
    void getFormCfgInfo(menuid, true).then((config) => {
      if (isLeft) return;
      if (!config || config.errcode) return setPages('failed');
      // A definition without form pages falls back to one page made from its formaction; with
      // neither, the list stays empty.
      const single = config.formaction ? [genSingleFormPage(config, configHost)] : [];
      setPages(config.formpageList.length ? config.formpageList : single);
    });
    return () => {
      isLeft = true;
    };
  }, [menuid, attempt]);
  if (!pages) return <Loader tip="加载中..." />;
  if (pages === 'failed') {
    return (
      <Empty title="页面定义加载失败">
        <Button
          onClick={() => {
            setPages(undefined);
            setAttempt(attempt + 1);
          }}
        >
          重试
        </Button>
      </Empty>
    );
  }
  if (!pages.length) return <Empty title="该页面功能开发中，敬请期待" />;
  const [only] = pages;
  if (pages.length === 1 && only) return <UniversalQuery config={only} />;
  return (
    <Tabs noPersist className="admin-tabs">
      {pages.map((config) => (
        <div
          key={config.key}
          className="universal-tab"
          data-id={config.key}
          data-label={String(config.formpage['caption'] ?? config.pageid)}
        >
          <UniversalQuery config={config} />
        </div>
      ))}
    </Tabs>
  );
}
