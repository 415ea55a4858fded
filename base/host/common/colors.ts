/** The colours that charts and marks ask for by name, and the skin's colour that each stands for. */
export const paletteColors = {
  default: 'gray17',
  white: 'gray18',
  red: 'red01',
  green: 'green01',
  yellow: 'yellow01',
  orange: 'orange01',
  blue: 'blue01',
  techBlue: 'blue05',
  deepBlue: 'blue02',
  purple: 'purple01',
  grey: 'gray17',
  border: 'gray11',
  bg5: 'gray05',
} as const;
export type PaletteColor = keyof typeof paletteColors;

/** Whether dark text can be read on it. Takes "rgb(r, g, b)". */
export function isLight(color: string): boolean {
  const [red = 0, green = 0, blue = 0] = (color.match(/[\d.]+/g) ?? []).map(Number);
  // in whole thousandths: 192 of each is light
  return 299 * red + 587 * green + 114 * blue >= 192_000;
}
