// The package `@ob/ui`, as plugins import it. What it exports is an interface: nothing may be taken away.

export { numberCompare } from '../common/grid/compare';
export { formatWithDatatype } from '../common/grid/format-value';
export type { GridDescriptor, GridProps, SharedConfig } from '../common/grid/grid-config';
export { GridData } from '../common/grid/row-store';
export { DataType, type GridColumn, type GridRow } from '../common/grid/types';
export { extendConfig } from './grid/extend-config';
export * from './kit';
