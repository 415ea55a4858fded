// Classes of securities, which risk rules name: lists, classes made of classes, bonds by their ratings, and all that some
// issuers have issued.

/** `class_type`: it travels as the number of its character. */
export const stockClassType = {
  list: '2',
  composite: '3',
  rating: '4',
  issuers: '5',
  /** The firm's own, of which classes by ratings are made: whose rating counts, who gave it, and what it is. */
  ratingKind: '6',
  ratingAgency: '7',
  creditGrade: '8',
} as const;
export type StockClassType = (typeof stockClassType)[keyof typeof stockClassType];

/** `comb_mode` of a class that is made of others: without some, only what others have as well, or by ratings. */
export const combMode = { difference: '1', intersection: '2', rating: '3' } as const;

/** `comb_type` of a member: joined to the others, or standing on the second list. Classes by ratings have lists for grades. */
export const combType = { union: '1', except: '2', inter: '3', in: '4', not: '5' } as const;
export const combLists = {
  union_list: combType.union,
  except_list: combType.except,
  inter_list: combType.inter,
  in_list: combType.in,
  not_list: combType.not,
} as const;
export type CombList = keyof typeof combLists;

/** `class_category` of what classes by ratings are made of: of the bond itself, or of who issued it. */
export const ratingCategory = { bond: '1', main: '2' } as const;

/** Belongs to all organisations, and can't be changed by any. */
export const COMMON_ORG = '@';
export const MOST_CLASS_NAME = 50;
