/*
 * Keeps the list of tags and the one in front, both replaced as a whole when something changes.
 * Tags come in through addNewTag, which prefers one that is already open, and go through closeTag,
 * which also picks the next active one. The active tag is held beside the list, so the methods
 * have to keep the two in step.
 */
import { makeAutoObservable } from 'mobx';

/** One panel of the window. */
export interface EtfTag {
  readonly tagId: string;
  readonly label: string;
  /** The code by which its ETF is traded; '' for a panel without one. */
  readonly value: string;
  readonly market: string | null;
  readonly ofcode: string | null;
}

export type TagEtf = {
  readonly stkcode: string;
  readonly name: string;
  readonly market: string;
  readonly ofcode: string;
};
export type CloseKind = 'all' | 'notCurrent' | 'left' | 'right' | 'current';

/**
 * Names all four fields, so that setEtf without an ETF overwrites everything the former one left
 * in the tag.
 */
const EMPTY = { label: '新套利', value: '', market: null, ofcode: null };

/** The tags of the window's panels. */
export class EtfTagStore {
  tagList: readonly EtfTag[] = [];
  activeTag: EtfTag | undefined = undefined;

  constructor(private readonly newId: () => string) {
    makeAutoObservable<this, 'newId'>(this, { newId: false }, { autoBind: true });
  }

  addNewTag(etf?: TagEtf): void {
    // Code and market have to match together. Without an ETF there is no search, so each such call
    // opens another empty tag.
    const known = etf && this.tagList.find(({ value, market }) => value === etf.stkcode && market === etf.market);
    if (known) {
      this.activeTag = known;
      return;
    }
    const tag = { tagId: this.newId(), ...(etf ? aboutEtf(etf) : EMPTY) };
    this.tagList = [...this.tagList, tag];
    this.activeTag = tag;
  }

  updateTag(tag: EtfTag): void {
    // Takes the object from the list, not the one passed in; an unknown id leaves the active tag
    // as it is.
    this.activeTag = this.tagList.find(({ tagId }) => tagId === tag.tagId) ?? this.activeTag;
  }

  updateTagData(tag: Partial<EtfTag> & Pick<EtfTag, 'tagId'>): void {
    this.tagList = this.tagList.map((one) => (one.tagId === tag.tagId ? { ...one, ...tag } : one));
    // The list gets a new object for the tag, so the active one has to be renewed as well or it
    // would show old data.
    if (this.activeTag?.tagId === tag.tagId) this.activeTag = { ...this.activeTag, ...tag };
  }

  /** Another ETF in the panel of a tag. */
  setEtf(tagId: string, etf: TagEtf | undefined): void {
    this.updateTagData({ tagId, ...(etf ? aboutEtf(etf) : EMPTY) });
  }

  /** False when nothing is left: the last one stays the active tag. */
  closeTag(kind: CloseKind, tag: EtfTag, index: number): boolean {
    const before = this.tagList;
    // 'notCurrent' goes by id, the others by position, so index has to be the place of tag in the
    // present list.
    const left = before.filter((one, at) => {
      if (kind === 'all') return false;
      if (kind === 'notCurrent') return one.tagId === tag.tagId;
      return kind === 'left' ? at >= index : kind === 'right' ? at <= index : at !== index;
    });
    this.tagList = left;
    if (!left.length) return false;
    // For these kinds the given tag remains and comes to the front. Closing a single one moves the
    // front only if it was there: its successor takes the same index, and after the last of five,
    // min(4, 3) gives the new last.
    if (kind !== 'current') this.activeTag = tag;
    else if (before[index]?.tagId === this.activeTag?.tagId) this.activeTag = left[Math.min(index, left.length - 1)];
    return true;
  }
}

const aboutEtf = ({ stkcode, name, market, ofcode }: TagEtf) => ({
  ...{ label: `${stkcode} ${name}`, value: stkcode, market, ofcode },
});
