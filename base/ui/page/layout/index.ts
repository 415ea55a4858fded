// How a screen shares its place.
export { HGROUP, LayoutGrid, VGROUP, View } from './groups';
export { Mask } from './mask';
export { ResizePanel } from './resize-panel';
export { ScrollWrap } from './scroll-wrap';
export { SizeTracker } from './size-tracker';
export { Tabs, Tabs as OBTabs, type TabsHandle } from './tabs';
export { TitledGridFrame, type TitledGridFrameProps } from './titled-grid-frame';
