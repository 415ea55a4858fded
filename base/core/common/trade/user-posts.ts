import { post_val_to_const } from '../vocabulary/codes';

export interface UserPosts {
  /** ia, im, assessor, dealer, oa */
  readonly postList: readonly string[];
  /** The first of them. */
  readonly post: string;
  readonly isIA: boolean;
  readonly isIM: boolean;
  readonly isAssessor: boolean;
  readonly isDealer: boolean;
  readonly isOA: boolean;
  /** Places instructions: an investment adviser or manager. */
  readonly isFirstPoint: boolean;
  /** Approves or trades what others placed. */
  readonly isInstrManager: boolean;
}

/** The posts of a user, whose record lists them by code or by name. */
export function userPostsOf(utype: string): UserPosts {
  const postList = utype.split(',').map((value) => post_val_to_const[value.trim()] ?? value.trim());
  const has = (post: string) => postList.includes(post);
  return {
    postList,
    post: postList[0] || 'nil',
    isIA: has('ia'),
    isIM: has('im'),
    isAssessor: has('assessor'),
    isDealer: has('dealer'),
    isOA: has('oa'),
    isFirstPoint: has('ia') || has('im'),
    isInstrManager: has('dealer') || has('assessor'),
  };
}
