import { COMMON_ORG, combMode, ratingCategory, stockClassType, type TradeRow, textOf } from '@ob/trade';
import { type ClassRow, isRatingPart } from '../../common/risk-base-store';

// What kinds of classes there are, and what their forms let users choose from.

export interface Choice {
  readonly value: string;
  readonly label: string;
}

const { list, composite, rating, issuers, ratingKind, ratingAgency, creditGrade } = stockClassType;

/** Those that users make. */
export const ownKinds: readonly Choice[] = [
  { value: list, label: '证券列表' },
  { value: composite, label: '组合分类' },
  { value: rating, label: '评级分类' },
  { value: issuers, label: '发行人分类' },
];
/** The firm's, of which classes by ratings are made. */
const firmKinds: readonly Choice[] = [
  { value: ratingKind, label: '评级类型' },
  { value: ratingAgency, label: '评级机构' },
  { value: creditGrade, label: '信用评级' },
];
export type ListType = 'stock' | 'rating';
export const classifyOptions: Readonly<Record<ListType, readonly Choice[]>> = { stock: ownKinds, rating: firmKinds };

const kindNames = new Map([...ownKinds, ...firmKinds].map(({ value, label }) => [value, label]));
/** '' for one that nobody knows. */
export const kindNameOf = ({ class_type }: TradeRow): string => kindNames.get(textOf(class_type)) ?? '';

/** The two ways to make a class of others. */
export const comboList = [
  { value: combMode.difference, label: '差集（并集中剔除）', symbol: '-' },
  { value: combMode.intersection, label: '交集（并集中同属）', symbol: '&' },
] as const;
export type Combination = (typeof comboList)[number];

export const ratingCategories: readonly Choice[] = [
  { value: ratingCategory.bond, label: '债项' },
  { value: ratingCategory.main, label: '主体' },
];

export const ALL_AGENCIES = '全部评级机构';
export const ALL_GRADES = '全部信用评级';

export interface RatingOptions {
  readonly types: readonly Choice[];
  readonly agencies: readonly Choice[];
  readonly grades: readonly Choice[];
}

/** What a class by ratings is made of: classes of the firm. */
export function ratingOptionsOf(classes: readonly ClassRow[], category: string): RatingOptions {
  const of = (type: string) =>
    classes.flatMap(({ class_type, class_category, class_sno: value, class_name: label }) =>
      class_type === type && textOf(class_category) === category ? [{ value, label }] : [],
    );
  return { types: of(ratingKind), agencies: of(ratingAgency), grades: of(creditGrade) };
}

/** Whether a list shows it. */
export const isOfList = (row: ClassRow, listType: ListType): boolean => isRatingPart(row) === (listType === 'rating');

/** What belongs to all organisations can't be changed by one. */
export const canChange = ({ orgid }: Pick<ClassRow, 'orgid'>): boolean => orgid !== COMMON_ORG;
