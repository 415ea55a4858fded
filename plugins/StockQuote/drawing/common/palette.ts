// The drawing tools as the palette shows them. What each draws is the charts' own.

export interface PaletteGroup {
  /** The key of its title. */
  title: string;
  /**
   * Each id is also a key of toolIcons, and those of the last group are keys of clearings too, so
   * a new one needs its entries there.
   */
  ids: readonly string[];
}

/**
 * The first number of an id is the place of its group, the second its place within the group, both
 * counted from 1: '3-2' is the second of 'Passageway'. Moving an entry therefore breaks this
 * pattern unless the ids change everywhere.
 */
export const paletteGroups: readonly PaletteGroup[] = [
  { title: 'InCommonUse', ids: ['1-1', '1-2', '1-3', '1-4', '1-5', '1-6'] },
  { title: 'Line', ids: ['2-1', '2-2', '2-3'] },
  { title: 'Passageway', ids: ['3-1', '3-2', '3-3'] },
  { title: 'Space-time', ids: ['4-1', '4-2', '4-3', '4-4', '4-5'] },
  { title: 'Shape', ids: ['5-1', '5-2', '5-3', '5-4', '5-5', '5-6', '5-7', '5-8'] },
  { title: 'Clear', ids: ['6-1', '6-2', '6-3'] },
];

/** What the last group does. These are no tools: nobody has them in his hand. */
export const clearings: Readonly<Record<string, string>> = {
  '6-1': '删除选中的画线（Del）',
  '6-2': '清除当前股票在此图上的画线',
  '6-3': '清除所有股票的画线',
};

/**
 * A circle of radius 1.3 around the point, as path data. It starts at the left edge and runs
 * through two half circles, there and back: dot(10, 10) begins at 8.7, reaches 11.3 and returns.
 * The leading M moves the pen without drawing, so it can be put behind any other path.
 */
const dot = (x: number, y: number) => `M${x - 1.3} ${y}a1.3 1.3 0 102.6 0a1.3 1.3 0 10-2.6 0`;

/** Drawn on a square of 20. */
export const toolIcons: Readonly<Record<string, string>> = {
  '1-1': `M2 10h16${dot(10, 10)}`,
  '1-2': `M2 17L18 3${dot(7, 12.6)}${dot(13, 7.4)}`,
  '1-3': 'M3 5h14v10H3z',
  '1-4': 'M3 11L17 4M3 14.5L17 7.5M3 18L17 11',
  '1-5': 'M3 15a7 9 0 0114 0',
  '1-6': 'M4 4h12M10 4v13M7.5 17h5',
  '2-1': `M4 15L18 3${dot(4, 15)}`,
  '2-2': `M4 15L16 5${dot(4, 15)}${dot(16, 5)}`,
  '2-3': 'M4 16L16 4M9 4h7v7',
  '3-1': `M2 10L16 2M3 14L17 6M4 18L18 10${dot(10, 10)}`,
  '3-2': 'M3 12L12 8M3 15L12 11M3 18L12 14M13.5 7.3l4-1.8M13.5 10.3l4-1.8M13.5 13.3l4-1.8',
  '3-3': `M3 14L17 6${dot(6, 8)}${dot(10, 13)}${dot(14, 5)}`,
  '4-1': 'M2 3h16M2 8h16M2 11h16M2 17h16',
  '4-2': 'M2 17h16M2 12h16M2 9h16M2 3h16M5 17l4-5 2 2 5-11',
  '4-3': 'M3 3v14M8 3v14M13 3v14M18 3v14',
  '4-4': 'M6 4.5a1.8 1.8 0 100 3.6 1.8 1.8 0 000-3.6zM14 12a1.8 1.8 0 100 3.6 1.8 1.8 0 000-3.6zM15 4L5 16',
  '4-5': 'M2 3v14M4 3v14M7 3v14M11.5 3v14M18 3v14',
  '5-1': 'M3 17L16 3M3 17l15-8M3 17l15-4',
  '5-2': 'M3 3v14h15M3 17L8 3M3 17L17 4M3 17l15-6',
  '5-3': 'M10 17V4M10 17l6-13M10 17L4 4',
  '5-4': 'M2 16l5-10 4 6 7-9',
  '5-5': 'M2 17l3.5-6 2.5 3 4-8 2.5 4L18 3',
  '5-6': 'M1.5 16l2.5-5 1.5 2L8 6l1.5 3L12 3l2 7 1.5-3 3 9',
  '5-7': 'M2 4l4 12 4-7 4 7 4-12',
  '5-8': 'M1.5 17l3-7 2 3L10 4l3.5 9 2-3 3 7',
  '6-1': 'M3 16L13 4M12 12l5 5M17 12l-5 5',
  '6-2': 'M4 6h12M8 6V4h4v2M5.5 6l.8 11h7.4l.8-11',
  '6-3': 'M4 6h12M8 6V4h4v2M5.5 6l.8 11h7.4l.8-11M8.5 9v5M11.5 9v5',
};
