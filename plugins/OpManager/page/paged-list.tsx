import type { ListPage } from '@ob/trade';
import { ListPanel, Pagination } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { PageNumbers } from '../common/page-numbers';
import './records.css';

const sizes = [30, 50, 100, 200, 300, 1000];

/** A list that is asked for page by page, with its pages below it. */
export const PagedList = observer(function PagedList({ page, pages }: { page: ListPage; pages: PageNumbers }) {
  const go = (current: number, size?: number) => {
    pages.go(current, size);
    void page.form?.submit();
  };
  const count = page.total ?? 0;
  return (
    <div className="paged-list">
      <ListPanel page={page} hasTicks={false} />
      <Pagination
        total={count}
        totalPage={Math.ceil(count / pages.size)}
        defaultCurrent={pages.current}
        currentPageSize={pages.size}
        options={sizes}
        showSizeChanger
        onChange={(current) => go(current)}
        onPageSizeChange={(size) => go(1, size)}
      />
    </div>
  );
});
