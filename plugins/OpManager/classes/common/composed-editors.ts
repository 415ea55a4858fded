/*
 * Holds the form state of two kinds of class built on ClassEditor: one joined from other classes,
 * one picked by ratings. In both, take turns stored rows into that state, unfit gives the message
 * for incomplete input or an empty string, and getFormData adds the parts to what the base class
 * sends. State is replaced and not changed in place, because it is observed by reference. The
 * one-line preview has a single source, used for the open form and for stored rows alike.
 */
import { COMMON_ORG, combMode, combType, ratingCategory, stockClassType, type TradeRow, textOf } from '@ob/trade';
import { action, computed, makeObservable, observableRef } from 'mobx';
import type { ClassRow } from '../../common/risk-base-store';
import { ClassEditor, type ClassEditorHost, modeOf, numbered, type Part, partOf } from './class-editor';
import {
  ALL_AGENCIES,
  ALL_GRADES,
  type Combination,
  comboList,
  type RatingOptions,
  ratingCategories,
  ratingOptionsOf,
} from './class-kinds';

// Classes that are made of classes: joined, without some or with what others have as well, or bonds by their ratings.

export type ComposeList = 'unionList' | 'exceptList';
/**
 * Stands for a row of the form in which nothing is chosen yet. Such rows keep their place on
 * screen, but isFilled drops them before parts are checked, previewed or sent.
 */
const empty: Part = { sno: '', name: '', orgid: '' };
const isFilled = ({ sno }: Part) => Boolean(sno);

export class ComposeClassifyEditor extends ClassEditor {
  unionList: readonly Part[] = [];
  /** Taken away, or what the others have to have as well. */
  exceptList: readonly Part[] = [];
  combination: Combination = comboList[0];

  constructor(host: ClassEditorHost, rowData?: ClassRow) {
    super(host, rowData);
    makeObservable(this, {
      ...{ unionList: observableRef, exceptList: observableRef, combination: observableRef },
      ...{ classifyPreview: computed, addSelect: action, handleRemove: action, choose: action, combine: action },
    });
  }

  addSelect(list: ComposeList): void {
    // A push into the old array would go unnoticed; only the assignment of a new one tells
    // observers.
    this[list] = [...this[list], empty];
  }
  handleRemove(list: ComposeList, index: number): void {
    this[list] = this[list].toSpliced(index, 1);
  }
  choose(list: ComposeList, index: number, part: Part | undefined): void {
    // Clearing a choice leaves an empty row, so the indexes of the other rows hold. An index
    // outside the list throws a RangeError.
    this[list] = this[list].with(index, part ?? empty);
  }
  combine(value: string): void {
    this.combination = combinationOf(value);
  }

  get classifyPreview(): string {
    return previewOf(this.unionList, this.exceptList, this.combination);
  }

  protected take(rows: readonly TradeRow[]): void {
    // A new class starts with one empty row on each side, while a stored one shows just the rows
    // it has.
    this.unionList = this.rowData ? rows.filter(isUnion).map(partOf) : [empty];
    // Whatever isn't a union row lands here, for every combination; the mode set below says
    // whether it is taken away or required.
    this.exceptList = this.rowData ? rows.filter((row) => !isUnion(row)).map(partOf) : [empty];
    this.combine(modeOf(rows));
  }

  protected unfit(): string {
    const union = this.unionList.filter(isFilled);
    const parts = [...union, ...this.exceptList.filter(isFilled)];
    // Both sides count together: one class in each is enough. Two in the second list alone pass
    // this check and are stopped by the next.
    if (parts.length < 2) return '请添加至少2个证券分类';
    if (!union.length) return '请至少添加一个并集证券分类';
    // Classes of the common organisation fit every class; others have to belong to the
    // organisation of this one.
    const foreign = parts.filter(({ orgid }) => orgid !== COMMON_ORG && orgid !== this.org);
    // The Set names each class once. With no foreign class the joined text is empty, and that is
    // returned as "nothing wrong".
    const names = [...new Set(foreign.map(({ name }) => name))].join();
    return names && `${names}分类的所属机构与当前选择的所属机构不一致，请重新选择证券分类`;
  }

  override getFormData(): TradeRow {
    const { value } = this.combination;
    // One list serves both meanings on screen, so its name in the request depends on the mode:
    // except_list for a difference, inter_list for any other.
    const list = value === combMode.difference ? 'except_list' : 'inter_list';
    // The fields after the spread replace those of the same name from the base class. Codes of one
    // character travel as character numbers, as OWN does: '0' is sent as 48.
    return {
      ...{ ...super.getFormData(), class_type: stockClassType.composite.charCodeAt(0), class_source: OWN },
      risk_compose_classify: {
        ...{ comb_mode: value.charCodeAt(0), union_list: numbered(this.unionList.filter(isFilled)) },
        [list]: numbered(this.exceptList.filter(isFilled)),
      },
    };
  }
}

/** What a class is made of, in one line. Several stand in parentheses. */
function previewOf(unionList: readonly Part[], exceptList: readonly Part[], { symbol }: Combination): string {
  // A and B on one side and C on the other give '( A + B )', then the symbol, then 'C'. If the
  // second side has no names, the symbol is left out too.
  const textOfList = (parts: readonly Part[]) => {
    const names = parts
      .filter(isFilled)
      .map(({ name }) => name)
      .join(' + ');
    return names && parts.length > 1 ? `( ${names} )` : names;
  };
  const [union, except] = [textOfList(unionList), textOfList(exceptList)];
  return except ? `${union} ${symbol} ${except}` : union;
}

const isUnion = (row: TradeRow) => textOf(row['comb_type']) === combType.union;
/**
 * An unknown mode falls back to the first combination, so there is always a symbol to show and a
 * value to send.
 */
const combinationOf = (value: string) => comboList.find((one) => one.value === value) ?? comboList[0];

/** The same of one as the firm tells its members. */
export const compositionOf = (rows: readonly TradeRow[]): string =>
  previewOf(
    rows.filter(isUnion).map(partOf),
    rows.filter((row) => !isUnion(row)).map(partOf),
    combinationOf(modeOf(rows)),
  );

/** Somebody made it, and not the firm. */
const OWN = '0'.charCodeAt(0);

/** Which of the options count: all, these, or all but these. */
export const choiceActions = [
  { value: '0', label: '全部' },
  { value: '1', label: '包含' },
  { value: '2', label: '不包含' },
] as const;

/**
 * With '0' nothing needs to be chosen; with '1' or '2' the list must not be empty, which unfit
 * checks before saving.
 */
export interface Choosing {
  readonly action_type: string;
  /** Numbers of classes. */
  readonly chosen: readonly string[];
}

export interface RatingForm {
  /**
   * Decides which options are offered. It isn't among the fields added to the request, so take
   * works it out again from the stored numbers.
   */
  readonly class_category: string;
  readonly grade_type: string;
  readonly grade_org: Choosing;
  readonly credit_grade: Choosing;
}

/**
 * The starting value of both choices, and the mark against which "all" is recognised further down.
 */
const all: Choosing = { action_type: '0', chosen: [] };

export class RatingClassifyEditor extends ClassEditor {
  formData: RatingForm = { class_category: ratingCategory.bond, grade_type: '', grade_org: all, credit_grade: all };
  private classes: readonly ClassRow[] = [];

  constructor(host: ClassEditorHost, rowData?: ClassRow) {
    super(host, rowData);
    // The private field has to be named in the type argument to be accepted here. It is observable
    // because options is computed from it.
    makeObservable<RatingClassifyEditor, 'classes'>(this, {
      ...{ formData: observableRef, classes: observableRef, options: computed, set: action },
    });
  }

  get isBond(): boolean {
    return this.formData.class_category === ratingCategory.bond;
  }

  /** What bonds, or who issued them, can be rated. */
  get options(): RatingOptions {
    return ratingOptionsOf(this.classes, this.formData.class_category);
  }

  set(changes: Partial<RatingForm>): void {
    // Naming the category that is already set doesn't count as a change and keeps the choices.
    const isOther = changes.class_category && changes.class_category !== this.formData.class_category;
    // Agencies and grades chosen for one category don't carry over to another, so both go back to
    // all.
    this.formData = { ...this.formData, ...changes, ...(isOther && { grade_org: all, credit_grade: all }) };
    // Has to follow the assignment above: options reads the category from formData and would
    // otherwise still offer the types of the old one. This also overrides a grade_type passed
    // along with a new category.
    if (isOther) this.formData = { ...this.formData, grade_type: this.options.types[0]?.value ?? '' };
  }

  protected take(rows: readonly TradeRow[], classes: readonly ClassRow[]): void {
    this.classes = classes;
    const of = (type: string) =>
      rows.filter((row) => textOf(row['comb_type']) === type).map((row) => textOf(row['sub_class_sno']));
    const categories = ratingCategories.map(({ value }) => value);
    const stored = rows.map((row) => textOf(row['sub_class_sno']));
    // A category is recognised when any of its types, agencies or grades is among the stored
    // numbers. The first that fits wins, and bonds are taken when none does.
    const isOf = (category: string) =>
      Object.values(ratingOptionsOf(classes, category)).some((options: RatingOptions['types']) =>
        options.some(({ value }) => stored.includes(value)),
      );
    const class_category = categories.find(isOf) ?? ratingCategory.bond;
    const { types } = ratingOptionsOf(classes, class_category);
    // one that the firm doesn't list any more is asked for again, and not replaced by another one unseen
    const type = this.rowData ? types.find(({ value }) => stored.includes(value)) : types[0];
    // Included numbers go before excluded ones. Nothing included and '7' excluded gives '2' with
    // ['7']; nothing on either side means all.
    const choosing = (wanted: readonly string[], others: readonly string[]): Choosing => {
      if (wanted.length) return { action_type: '1', chosen: wanted };
      return others.length ? { action_type: '2', chosen: others } : all;
    };
    this.formData = {
      class_category,
      grade_type: type?.value ?? '',
      grade_org: choosing(of(combType.union), of(combType.except)),
      credit_grade: choosing(of(combType.in), of(combType.not)),
    };
  }

  protected unfit(): string {
    const { grade_type, grade_org, credit_grade } = this.formData;
    if (!grade_type) return '请选择评级类型';
    // Catches a switch to "these" or "all but these" with nothing picked.
    const isMissing = ({ action_type, chosen }: Choosing) => action_type !== all.action_type && !chosen.length;
    if (isMissing(grade_org)) return '请选择评级机构';
    return isMissing(credit_grade) ? '请选择信用评级' : '';
  }

  override getFormData(): TradeRow {
    const { grade_type, grade_org, credit_grade } = this.formData;
    const { agencies, grades } = this.options;
    // "All" is sent as the number of the option whose label is the given name. Without such an
    // option nothing is added.
    const whole = ({ action_type }: Choosing, options: RatingOptions['types'], name: string) =>
      action_type === all.action_type ? options.filter(({ label }) => label === name).map(({ value }) => value) : [];
    // Filled only for the matching mode, so of each pair of lists at most one has entries.
    const listOf = ({ action_type, chosen }: Choosing, wanted: string) =>
      numbered(action_type === wanted ? chosen.map((sno) => ({ sno })) : []);
    // For type '5', all agencies under '8' and only grade '11', this is ['5', '8'], and '11' goes
    // to in_list. Read back, the missing union and except rows mean all agencies again.
    const inter = [grade_type, ...whole(grade_org, agencies, ALL_AGENCIES), ...whole(credit_grade, grades, ALL_GRADES)];
    return {
      ...{ ...super.getFormData(), class_type: stockClassType.rating, v_creditrating_type: grade_type },
      risk_compose_classify: {
        ...{ comb_mode: combMode.rating.charCodeAt(0), inter_list: numbered(inter.map((sno) => ({ sno }))) },
        ...{ union_list: listOf(grade_org, '1'), except_list: listOf(grade_org, '2') },
        ...{ in_list: listOf(credit_grade, '1'), not_list: listOf(credit_grade, '2') },
      },
    };
  }
}
