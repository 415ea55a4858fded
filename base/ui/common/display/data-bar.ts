/** The widths of a bar, of what stands in it, and of its two arrows together. */
export interface BarWidths {
  bar: number;
  content: number;
  arrows: number;
}

export function needsArrows({ bar, content, arrows }: BarWidths): boolean {
  return content + arrows > bar;
}

/** The content is shifted to the left, down to this. */
export function lowestOffset({ bar, content, arrows }: BarWidths): number {
  return bar - arrows - content;
}

/** Where the content stands after an arrow was pressed. Without a step it moves by what can be seen. */
export function scrollBar(widths: BarWidths, offset: number, to: 'left' | 'right', step?: number): number {
  const seen = widths.bar - widths.arrows;
  const isWhole = offset + 2 * seen <= widths.content;
  const distance = step ?? (isWhole ? seen : widths.content - offset - seen);
  return to === 'right' ? Math.max(lowestOffset(widths), offset - distance) : Math.min(0, offset + distance);
}
