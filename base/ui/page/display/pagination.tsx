import { type CSSProperties, useId, useState } from 'react';
import { GAP, pageItems } from '../../common/display/pages';
import { classes } from '../kit/classes';
import { Select } from '../kit/select';
import { TextField } from '../kit/text-field';

export interface PaginationProps {
  /** How many records there are. */
  total?: number;
  totalPage?: number;
  /** The page that is shown. Whoever gives it moves the pager by giving what `onChange` reported. */
  defaultCurrent?: number;
  /** How many pages are offered at most. */
  collectionSize?: number;
  /** What the box for a page number begins with. */
  currentInputValue?: string;
  /** Sizes of a page. */
  options?: readonly number[];
  showSizeChanger?: boolean;
  currentPageSize?: number;
  /** Seen even when there is only one page. */
  showMore?: boolean;
  disabled?: boolean;
  onChange?(page: number): void;
  onChangeInputValue?(text: string): void;
  onPageSizeChange?(size: number): void;
  className?: string;
  style?: CSSProperties;
}

const sizes = [30, 60, 100, 200, 300, 1000];

/** Leads through the pages of a long list. */
export function Pagination(props: PaginationProps) {
  const { total = 0, totalPage = 0, defaultCurrent, collectionSize = 7, options = sizes, showMore = true } = props;
  const { currentInputValue = '1', showSizeChanger, currentPageSize = options[0] ?? 0, disabled } = props;
  const { onChange, onChangeInputValue, onPageSizeChange, className, style } = props;
  const [own, setOwn] = useState(1);
  const [text, setText] = useState(currentInputValue);
  const box = useId();
  const current = defaultCurrent ?? own;
  if (!(totalPage > 0) || (!showMore && totalPage <= 1)) return null;

  function go(page: number): void {
    if (page === current || !(page >= 1 && page <= totalPage)) return;
    if (text !== String(current)) onChangeInputValue?.(text);
    setOwn(page);
    onChange?.(page);
  }
  return (
    <nav
      className={classes('tm-pages', disabled && 'disabled', className)}
      style={style}
      aria-label="分页"
      inert={disabled}
    >
      <span className="count">
        共{totalPage}页{total > 0 && `/总共 ${total} 条`}
      </span>
      <button type="button" aria-label="上一页" disabled={current <= 1} onClick={() => go(current - 1)}>
        ‹
      </button>
      {pageItems(current, totalPage, collectionSize).map((page, index, all) =>
        page === GAP ? (
          <span key={`after ${all[index - 1]}`} className="gap">
            …
          </span>
        ) : (
          <button
            key={page}
            type="button"
            aria-current={page === current ? 'page' : undefined}
            onClick={() => go(page)}
          >
            {page}
          </button>
        ),
      )}
      <button type="button" aria-label="下一页" disabled={current >= totalPage} onClick={() => go(current + 1)}>
        ›
      </button>
      {showSizeChanger && (
        <Select
          aria-label="每页条数"
          options={options.map((value) => ({ value, label: `${value}条/页` }))}
          value={currentPageSize}
          onChange={(size) => size !== currentPageSize && onPageSizeChange?.(size)}
        />
      )}
      <span className="jump">
        <label htmlFor={box}>跳至</label>
        <TextField
          id={box}
          inputMode="numeric"
          value={text}
          onChange={({ target }) => {
            const digits = target.value.replace(/\D/g, '');
            setText(digits);
            go(Number(digits));
          }}
        />
        页
      </span>
    </nav>
  );
}
