import type { ListPage } from '@ob/trade';
import { ListPanel, Pagination } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { PageNumbers } from '../common/page-numbers';
import './records.css';

const sizes = [30, 50, 100, 200, 300, 1000];

/** A list that is asked for page by page, with its pages below it. */
export const PagedList = observer(function PagedList({ page, pages }: { page: ListPage; pages: PageNumbers }) {
  const go = async (current: number, size?: number) => {
    const before = { current: pages.current, size: pages.size };
    pages.go(current, size);
    // the rows are still those of the page before when its form asks for nothing
    if (!(await page.form?.submit())) pages.go(before.current, before.size);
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
        onChange={(current) => void go(current)}
        onPageSizeChange={(size) => void go(1, size)}
      />
    </div>
  );
});
