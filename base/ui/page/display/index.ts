// What shows something and takes little: pagers, tags, cards, steps, sums.
export { NetworkStatus, type NetworkStatusProps } from './network-status';
export { Pagination, type PaginationProps } from './pagination';
export { Card, type CardProps, NarrowPanel, type NarrowPanelProps } from './panels';
export { type PriceLevel, PriceLevels, type PriceLevelsProps, priceLook, useSeenLevels } from './price-levels';
export { Rate, RateItem, type RateProps } from './rate';
export { type DataBarItem, ScrollDataBar, type ScrollDataBarProps } from './scroll-data-bar';
export { Step, type StepProps, Steps, type StepsProps } from './steps';
export { Tag, type TagProps } from './tag';
