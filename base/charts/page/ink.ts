import type { Ink } from './surface';

/** The colours that indicators begin with follow the skin. Others are the user's own choice, and stay. */
const tokens: Readonly<Record<string, string>> = {
  d5d9e3: 'gray17',
  e9c46a: 'yellow01',
  b98aee: 'purple01',
  '599bff': 'blue01',
  '0cc58e': 'green01',
  f55b5b: 'red01',
};

export function lineInk(ink: Ink, color: string): string {
  const token = tokens[color.toLowerCase()];
  return token ? ink(token) : `#${color}`;
}

/** As the page shows it now: "#263042". */
export function lineColor(color: string): string {
  return lineInk((name) => getComputedStyle(document.documentElement).getPropertyValue(`--tm-${name}`).trim(), color);
}

/** Of the securities that are laid over a chart: none that a line over the bars begins with. */
const overlays = ['blue01', 'orange01', 'cyan01'];
export const overlayInk = (ink: Ink, index: number) => ink(overlays[index % overlays.length]!);
