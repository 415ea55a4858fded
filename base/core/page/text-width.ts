let pen: CanvasRenderingContext2D | null | undefined;

/** The width of a text in pixels, without putting it on the page. */
export function measureTextWidth(text: string, font = '12px Microsoft YaHei'): number {
  pen ??= document.createElement('canvas').getContext('2d');
  if (!pen) return 0;
  pen.font = font;
  return pen.measureText(text).width;
}
