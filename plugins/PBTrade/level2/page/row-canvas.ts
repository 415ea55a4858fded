import { type Disposable, DisposableStore } from '@ob/trade';

export interface TextPlace {
  readonly x: number;
  /** Of its middle. */
  readonly y: number;
  readonly size?: number;
  readonly color?: string;
  readonly align?: CanvasTextAlign;
}

const USUAL = 16;

/** Colours go by their meaning: "up" is `--tm-up` of the skin that the page wears. */
export class Pen {
  private readonly colors = new Map<string, string>();
  private readonly widths = new Map<string, number>();
  private font = '';

  constructor(readonly context: CanvasRenderingContext2D) {}

  text(text: string, { x, y, size = USUAL, color = 'text', align = 'left' }: TextPlace): void {
    const { context } = this;
    this.setSize(size);
    context.textAlign = align;
    context.fillStyle = this.ink(color);
    context.fillText(text, x, y);
  }

  /** At which a text has room: the usual one, or as much less as it takes. */
  sizeFor(text: string, room: number): number {
    let width = this.widths.get(text);
    if (width === undefined) {
      this.setSize(USUAL);
      width = this.context.measureText(text).width;
      this.widths.set(text, width);
    }
    return width > room ? Math.floor((USUAL * room) / width) : USUAL;
  }

  private setSize(size: number): void {
    const font = `${size}px ${this.ink('font')}`;
    // it is read anew each time that it is set
    if (font !== this.font) this.context.font = this.font = font;
  }

  box(color: string, x: number, y: number, width: number, height: number): void {
    this.context.fillStyle = this.ink(color);
    this.context.fillRect(x, y, width, height);
  }

  ink(name: string): string {
    const known = this.colors.get(name);
    if (known !== undefined) return known;
    const color = getComputedStyle(document.documentElement).getPropertyValue(`--tm-${name}`).trim();
    this.colors.set(name, color);
    return color;
  }

  /** Another skin, or a canvas that begins anew. */
  forget(): void {
    this.colors.clear();
    this.widths.clear();
    this.font = '';
    this.context.textBaseline = 'middle';
  }
}

/** A place in a list of rows. What it shows is drawn within its height, from 0 on. */
export interface CanvasRow {
  readonly height: number;
  /** What it looks like: a row that says the same as before isn't drawn again. */
  readonly look: string;
  paint(pen: Pen, width: number): void;
  /** What stands at its beginning, whatever it says. */
  readonly label?: { readonly width: number; paint(pen: Pen): void };
}

/**
 * Rows of figures that change many times a second, on a canvas as wide as its container. Only what has changed is drawn.
 * One that nobody sees has no size, and draws nothing.
 */
export class RowCanvas implements Disposable {
  private readonly canvas = document.createElement('canvas');
  private readonly pen = new Pen(this.canvas.getContext('2d', { alpha: false })!);
  private drawn: string[] = [];
  private width = 0;
  private height = 0;
  private ratio = 1;
  private readonly owned = new DisposableStore();

  constructor(
    private readonly container: HTMLElement,
    /** All of them, as many as a container of this height has room for. */
    private readonly rows: (height: number) => readonly CanvasRow[],
  ) {
    this.canvas.style.display = 'block';
    container.append(this.canvas);
    const sizes = new ResizeObserver(() => this.measure());
    // also changes on a screen with other pixels
    sizes.observe(container, { box: 'device-pixel-content-box' });
    const skins = new MutationObserver(() => this.forget());
    skins.observe(document.documentElement, { attributeFilter: ['data-theme'] });
    this.owned.add({ dispose: () => sizes.disconnect() });
    this.owned.add({ dispose: () => skins.disconnect() });
    this.measure();
  }

  draw(): void {
    const { pen, width, height, drawn } = this;
    if (!width || !height) return;
    let top = 0;
    const rows = this.rows(height);
    rows.forEach((row, at) => {
      if (drawn[at] !== row.look) {
        this.moveTo(top);
        const { label } = row;
        if (drawn[at] === undefined) {
          pen.box('panel', 0, 0, width + 1, row.height);
          label?.paint(pen);
        } else pen.box('panel', label?.width ?? 0, 0, width + 1, row.height);
        row.paint(pen, width);
        drawn[at] = row.look;
      }
      top += row.height;
    });
    if (drawn.length <= rows.length) return;
    drawn.length = rows.length;
    this.moveTo(top);
    pen.box('panel', 0, 0, width + 1, height - top + 1);
  }

  dispose(): void {
    this.owned.dispose();
    this.canvas.remove();
  }

  private moveTo(top: number): void {
    this.pen.context.setTransform(this.ratio, 0, 0, this.ratio, 0, Math.round(top * this.ratio));
  }

  private measure(): void {
    const { clientWidth: width, clientHeight: height } = this.container;
    const ratio = devicePixelRatio * (this.container.currentCSSZoom || 1);
    if (width === this.width && height === this.height && ratio === this.ratio) return;
    Object.assign(this, { width, height, ratio });
    if (!width || !height) return;
    Object.assign(this.canvas, { width: Math.round(width * ratio), height: Math.round(height * ratio) });
    Object.assign(this.canvas.style, { width: `${width}px`, height: `${height}px` });
    this.forget();
  }

  private forget(): void {
    this.drawn = [];
    this.pen.forget();
    this.moveTo(0);
    this.pen.box('panel', 0, 0, this.width + 1, this.height + 1);
    this.draw();
  }
}
