export interface MaskOptions {
  className?: string;
  style?: Partial<CSSStyleDeclaration>;
  /** Comes and goes slowly. */
  animated?: boolean;
}

const FADING = 600;
let shown: { element: HTMLElement; animated: boolean } | undefined;

/** One dark sheet over the page, which a click takes away unless `onClick` answers true. */
export const Mask = {
  show({ className = '', style, animated = false }: MaskOptions = {}, onClick?: () => unknown): void {
    Mask.hide();
    const element = document.createElement('div');
    element.className = `Mask tm-sheet ${className}`;
    Object.assign(element.style, style);
    element.addEventListener('click', () => {
      if (shown?.element === element && onClick?.() !== true) Mask.hide();
    });
    document.body.append(element);
    if (animated) element.animate({ opacity: [0, 1] }, FADING);
    shown = { element, animated };
  },
  hide(): void {
    const last = shown;
    shown = undefined;
    if (!last?.animated) return last?.element.remove();
    const fading = last.element.animate({ opacity: [1, 0] }, { duration: FADING, fill: 'forwards' });
    fading.onfinish = () => last.element.remove();
  },
};
