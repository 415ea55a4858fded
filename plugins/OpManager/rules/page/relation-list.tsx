import { riskStatus } from '@ob/trade';
import { Floating } from '@ob/ui';
import { type ReactNode, useEffect, useState } from 'react';
import { genRiskStatus } from '../common/rule-list';

// What belongs to a row: the products of a rule, or the rules of a product. It shows itself to the mouse that stays.

export interface RelatedEntry {
  readonly id: string;
  readonly name: string;
  /** Of a rule. */
  readonly status?: string;
}

interface RelationListProps {
  title: string;
  type: 'risk' | 'prod';
  /** Asked for when it is shown. */
  entries(): readonly RelatedEntry[];
  children: ReactNode;
}

const BEFORE = 300;
/** So that the mouse can get there. */
const AFTER = 150;

export function RelationList({ title, type, entries, children }: RelationListProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOver, setOver] = useState(false);
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setShown(isOver), isOver ? BEFORE : AFTER);
    return () => clearTimeout(timer);
  }, [isOver]);
  const list = isShown ? entries() : [];
  return (
    <span
      ref={setAnchor}
      className="relation"
      onPointerEnter={() => setOver(true)}
      onPointerLeave={() => setOver(false)}
    >
      {children}
      {isShown && (
        <Floating
          anchor={anchor}
          placement="right-start"
          className="relation-list"
          onClick={(e) => e.stopPropagation()}
        >
          <b>{title}</b>
          {!list.length && <p>{type === 'risk' ? '未关联风控条目' : '未关联产品'}</p>}
          <ul>
            {inOrder(list).map(({ id, name, status }) => (
              <li key={id} className="entry">
                <i>{id}</i>
                <span>{name}</span>
                {status !== undefined && (
                  <em className={status === riskStatus.on ? 'on' : ''}>
                    {genRiskStatus({ risk_id: Number(id), status })}
                  </em>
                )}
              </li>
            ))}
          </ul>
        </Floating>
      )}
    </span>
  );
}

/** What is switched on comes first, and of that the latest. */
const inOrder = (list: readonly RelatedEntry[]) =>
  list.toSorted(
    (one, other) => (one.status ?? '').localeCompare(other.status ?? '') || Number(other.id) - Number(one.id),
  );
