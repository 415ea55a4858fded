/*
 * Lets the user pick one class from those that the store holds and the caller allows. The offered
 * classes feed both the suggestions and the search, and a choice goes back to the caller as a
 * Part, or as undefined when it is cleared. The component keeps no choice of its own.
 */
import { COMMON_ORG, stockClassType, textOf } from '@ob/trade';
import { Button, SearchField } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ClassRow, isRatingPart } from '../../common/risk-base-store';
import { riskBaseStore } from '../../page/op-host';
import type { Part } from '../common/class-editor';
import { findClasses } from '../common/classify-search';
import { ClassTips } from './classify-grid';

interface ClassifySearchProps {
  /** What is chosen; without a number nothing. */
  value: Part;
  /** Only its classes, and those of all organisations. */
  orgid?: string;
  /** The class that can't be chosen: the one that is edited. */
  defalutSelect?: string | undefined;
  label: string;
  onSelect(part: Part | undefined): void;
  onRemove?(): void;
}

/**
 * The second spread comes later so that a composite class replaces the plain number in detail.
 */
const optionOf = ({ class_sno: value, class_name: label, orgid, class_type }: ClassRow) => ({
  ...{ value, label, orgid, detail: value },
  ...(class_type === stockClassType.composite && { detail: `${value} 组合` }),
});

/** A class of securities, found by parts of its name or by its number. */
export const ClassifySearch = observer(function ClassifySearch(props: ClassifySearchProps) {
  const { value, orgid, defalutSelect, label, onSelect, onRemove } = props;
  // Without orgid the classes of every organisation are offered.
  const isOffered = (row: ClassRow) =>
    !isRatingPart(row) &&
    row.class_sno !== defalutSelect &&
    (!orgid || row.orgid === orgid || row.orgid === COMMON_ORG);
  const classes = riskBaseStore.stockClassify.filter(isOffered);
  // Looked up among the offered classes only: a chosen class that is no longer offered still shows
  // its name, which comes from value, but no tips.
  const tips = textOf(classes.find(({ class_sno }) => class_sno === value.sno)?.['tips']);
  // An empty text matches everything, so find('') suggests all offered classes in order of their
  // numbers.
  const find = (text: string) => findClasses(classes, text).map(optionOf);
  return (
    <span className="classify-search">
      <SearchField
        aria-label={label}
        placeholder="搜索证券分类"
        value={value.sno ? { value: value.sno, label: value.name, orgid: value.orgid, detail: value.sno } : undefined}
        filterByValue={find}
        suggested={find('')}
        onSelect={(one) => onSelect({ sno: one.value, name: one.label, orgid: one.orgid })}
        onClear={() => onSelect(undefined)}
      />
      {tips && <ClassTips tips={tips} />}
      {onRemove && (
        <Button kind="link" className="danger" onClick={onRemove}>
          删除
        </Button>
      )}
    </span>
  );
});
