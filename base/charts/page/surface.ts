import { type Disposable, DisposableStore } from '../../core/common/lifecycle';
import { zoomOf } from '../../core/page/root';
import type { Place } from './pointer';

/** Colours by their meaning: `ink('up')` is `--tm-up` of the skin that the page wears. */
export type Ink = (name: string) => string;

/** What is drawn on a surface: the picture that stands, the user's lines over it, and what moves above them. */
export interface Drawing {
  /** The surface has another size. */
  resize(width: number, height: number): void;
  picture(context: CanvasRenderingContext2D, ink: Ink): void;
  lines?(context: CanvasRenderingContext2D, ink: Ink): void;
  above(context: CanvasRenderingContext2D, ink: Ink): void;
  /** Other colours: nothing that stands can be used. */
  forget(): void;
}

/** In the order in which they are drawn: what is above stands on the scales that the picture has found. */
const layers = ['picture', 'lines', 'above'] as const;
type Layer = (typeof layers)[number];

/**
 * Canvases in a container, with the titles over them. What is asked to be drawn is drawn once, with the page's next
 * frame; a surface that nobody sees has no size, and is drawn when it gets one.
 */
export class Surface implements Disposable {
  readonly root = document.createElement('div');
  width = 0;
  height = 0;
  private readonly contexts: Readonly<Partial<Record<Layer, CanvasRenderingContext2D>>>;
  private readonly due = new Set<Layer>();
  private frame = 0;
  private readonly owned = new DisposableStore();
  private readonly colors = new Map<string, string>();
  private ratio = 1;

  constructor(
    private readonly container: HTMLElement,
    private readonly drawing: Drawing,
  ) {
    this.root.className = 'chart-surface';
    const picture = this.addCanvas();
    const lines = drawing.lines && { lines: this.addCanvas() };
    this.contexts = { picture, ...lines, above: this.addCanvas() };
    container.append(this.root);
    // tells the first size too, before anything is seen
    const sizes = new ResizeObserver(() => this.measure());
    // which also change on a screen with other pixels
    sizes.observe(container, { box: 'device-pixel-content-box' });
    const skins = new MutationObserver(() => this.changeSkin());
    skins.observe(document.documentElement, { attributeFilter: ['data-theme'] });
    this.owned.add({ dispose: () => sizes.disconnect() });
    this.owned.add({ dispose: () => skins.disconnect() });
  }

  readonly ink: Ink = (name) => {
    const known = this.colors.get(name);
    if (known) return known;
    const color = getComputedStyle(document.documentElement).getPropertyValue(`--tm-${name}`).trim();
    this.colors.set(name, color);
    return color;
  };

  draw(...asked: readonly Layer[]): void {
    for (const layer of asked) this.due.add(layer);
    // they stand on its scales
    if (this.due.has('picture')) this.due.add('lines');
    if (!this.frame && this.width) this.frame = requestAnimationFrame(() => this.drawNow());
  }

  /** Of the container, or another one that it is about to get. */
  measure(width = this.container.clientWidth, height = this.container.clientHeight): void {
    const ratio = devicePixelRatio * zoomOf(this.root);
    if (width === this.width && height === this.height && ratio === this.ratio) return;
    Object.assign(this, { width, height, ratio });
    if (!width || !height) return;
    for (const { canvas } of Object.values(this.contexts)) {
      canvas.width = Math.round(width * ratio);
      canvas.height = Math.round(height * ratio);
      Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
    }
    this.drawing.resize(width, height);
    // an empty canvas must not be seen
    for (const layer of layers) this.due.add(layer);
    this.drawNow();
  }

  /** The window's pixels are those of the user's screen, the surface has its own. */
  fromWindow({ x, y }: Place): Place {
    const { left, top } = this.root.getBoundingClientRect();
    const zoom = zoomOf(this.root);
    return { x: (x - left) / zoom, y: (y - top) / zoom };
  }

  toWindow({ x, y }: Place): Place {
    const { left, top } = this.root.getBoundingClientRect();
    const zoom = zoomOf(this.root);
    return { x: x * zoom + left, y: y * zoom + top };
  }

  changeSkin(): void {
    this.colors.clear();
    this.drawing.forget();
    this.draw('picture', 'above');
  }

  dispose(): void {
    cancelAnimationFrame(this.frame);
    this.owned.dispose();
    this.root.remove();
  }

  private addCanvas(): CanvasRenderingContext2D {
    const canvas = document.createElement('canvas');
    this.root.append(canvas);
    return canvas.getContext('2d')!;
  }

  private drawNow(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
    if (!this.width || !this.height) return;
    const due = layers.filter((layer) => this.due.has(layer));
    this.due.clear();
    for (const layer of due) {
      const context = this.contexts[layer];
      if (!context) continue;
      context.setTransform(this.ratio, 0, 0, this.ratio, 0, 0);
      context.font = `${this.ink('size-s')} ${this.ink('font')}`;
      context.lineWidth = 1;
      if (layer !== 'picture') context.clearRect(0, 0, this.width, this.height);
      this.drawing[layer]?.(context, this.ink);
    }
  }
}

/** Lines of one pixel stand sharp between two. */
export const sharp = (at: number) => Math.round(at) + 0.5;

export interface TitlePart {
  text: string;
  color?: string;
  /** Makes it a button. */
  onPress?: () => void;
  label?: string;
}

/** A title of several texts in their colours. Only those that changed are written. */
export class TitleLine {
  readonly element = document.createElement('div');
  private parts: HTMLElement[] = [];
  private presses: (TitlePart['onPress'] | undefined)[] = [];

  constructor(root: HTMLElement) {
    this.element.className = 'chart-title';
    root.append(this.element);
  }

  place(left: number, top: number, width: number): void {
    Object.assign(this.element.style, { left: `${left}px`, top: `${top}px`, maxWidth: `${width}px` });
  }

  show(parts: readonly TitlePart[]): void {
    for (const [index, { text, color = '', onPress, label = '' }] of parts.entries()) {
      const element = this.partAt(index, onPress !== undefined);
      if (element.textContent !== text) element.textContent = text;
      if (element.dataset['color'] !== color) {
        element.dataset['color'] = color;
        element.style.color = color;
      }
      if (element.title !== label) element.title = label;
      this.presses[index] = onPress;
    }
    for (const left of this.parts.splice(parts.length)) left.remove();
  }

  private partAt(index: number, isButton: boolean): HTMLElement {
    const known = this.parts[index];
    const tag = isButton ? 'BUTTON' : 'SPAN';
    if (known?.tagName === tag) return known;
    const element = document.createElement(tag);
    if (isButton) {
      element.tabIndex = -1;
      element.addEventListener('pointerdown', (event) => {
        event.stopPropagation();
        this.presses[index]?.();
      });
    }
    if (known) known.replaceWith(element);
    else this.element.append(element);
    this.parts[index] = element;
    return element;
  }
}
