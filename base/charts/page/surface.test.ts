/*
 * Checks that a surface draws its layers in their fixed order, whatever the order of asking, and
 * that overlaid securities get colours apart from those of the indicator lines. Stubs stand in for
 * the browser's globals, so no page is needed.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { indicatorConf } from '../common/indicators';
import { lineInk, overlayInk } from './ink';
import { Surface } from './surface';

afterEach(() => vi.unstubAllGlobals());

it('finds the scales before it draws what stands on them, in whatever order they were asked for', () => {
  const frames: (() => void)[] = [];
  const observer = class {
    observe() {}
  };
  const context = { setTransform() {}, clearRect() {} };
  // The context carries a canvas because `measure` sizes canvases through their contexts.
  const element = () => ({ style: {}, append() {}, getContext: () => ({ ...context, canvas: element() }) });
  vi.stubGlobal('document', { createElement: element, documentElement: {} });
  vi.stubGlobal('ResizeObserver', observer);
  vi.stubGlobal('MutationObserver', observer);
  vi.stubGlobal('getComputedStyle', () => ({ getPropertyValue: () => '' }));
  vi.stubGlobal('devicePixelRatio', 1);
  // `push` returns the new length, which serves as a frame id; the surface reads 0 as no frame
  // pending.
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => frames.push(frame));
  vi.stubGlobal('cancelAnimationFrame', () => {});
  const drawn: string[] = [];
  const drawing = { resize() {}, forget() {}, picture: () => drawn.push('picture'), above: () => drawn.push('above') };
  const surface = new Surface(element() as unknown as HTMLElement, drawing);
  surface.measure(800, 600);
  // `measure` has already drawn at once, so that record is dropped.
  drawn.length = 0;
  // a section that was dragged goes, then the chart shows its bars alone
  surface.draw('above');
  surface.draw('picture', 'above');
  frames.at(-1)!();
  expect(drawn).toEqual(['picture', 'above']);
});

it('gives securities that are laid over the bars colours which no line there begins with', () => {
  // Returns the name itself, so colours are compared by name.
  const ink = (name: string) => name;
  const lines = indicatorConf.filter(({ type }) => type === 0).flatMap(({ line }) => line.map(({ color }) => color));
  const taken = lines.map((color) => lineInk(ink, color));
  // Keeps only the clashes, so a failure shows which colours they are.
  expect([0, 1, 2].map((index) => overlayInk(ink, index)).filter((color) => taken.includes(color))).toEqual([]);
});
