/** The geometry of a grid's view, in pixels. It outlives the view. */
export class GridTable {
  scroll = 0;
  hscroll = 0;
  itemHeight = 27;
  headHeight = 27;
  viewportHeight = 0;
  viewportWidth = 0;
  scrollHeight = 0;
  maxScroll = 0;
  maxHscroll = 0;

  /** Rows that fit, a part of one counting. */
  get limit(): number {
    return Math.ceil(this.viewportHeight / this.itemHeight);
  }

  /** The first row on screen. */
  get offset(): number {
    return Math.floor(this.scroll / this.itemHeight);
  }

  /** How far the first row stands above the edge. */
  get shift(): number {
    return Math.floor(this.scroll - this.offset * this.itemHeight);
  }

  /** After a change of the row count or of the view's size. */
  measure(rows: number, height = this.viewportHeight): void {
    this.viewportHeight = height;
    this.scrollHeight = rows * this.itemHeight;
    this.maxScroll = Math.max(0, this.scrollHeight - height);
    this.scrollTo(this.scroll);
  }

  scrollTo(y: number): void {
    this.scroll = Math.min(Math.max(0, y), this.maxScroll);
  }
}
