/** So soon before a press nobody has seen that another price has come below his pointer. In ms. */
const UNSEEN = 150;
/** From the press of the mouse's button to its click. In ms. */
const LONGEST_PRESS = 2000;

/** What a book showed when its user made up his mind: a price that has changed just before his press isn't what he means. */
export class SeenLevels<Level extends { readonly price: number }> {
  private drawn: { readonly levels: readonly Level[]; readonly since: number }[] = [];

  /** From now on the book shows them. */
  draw(levels: readonly Level[], now: number): void {
    this.drawn.push({ levels, since: now });
    while (this.drawn[1] && now - this.drawn[1].since > LONGEST_PRESS) this.drawn.shift();
  }

  /** The level in this place; nothing where no price stood. */
  at(place: number, pressedAt: number): Level | undefined {
    const seen = this.drawn.findLast(({ since }) => since <= pressedAt - UNSEEN) ?? this.drawn[0];
    const level = seen?.levels[place];
    return level?.price ? level : undefined;
  }

  /** The book is another security's. */
  clear(): void {
    this.drawn = [];
  }
}
