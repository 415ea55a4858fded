import type { GridDescriptor, SharedConfig } from '../../common/grid/grid-config';
import { TreeGrid, type TreeGridProps } from './tree-grid';

/**
 * The grids of a plugin: `extendConfig(what they share)(what one kind looks like)` is a component.
 *
 *     const createGrid = extendConfig({ keyDict, sortHandler });
 *     const OrderGrid = createGrid({ dataForRow, cssClassForCell });
 */
export function extendConfig(shared: SharedConfig = {}): (descriptor?: GridDescriptor) => GridClass {
  return (descriptor = {}) => {
    const config = { ...shared, ...descriptor };
    return class extends TreeGrid {
      constructor(props: TreeGridProps) {
        super(props, config);
      }
    };
  };
}

export type GridClass = new (props: TreeGridProps) => TreeGrid;
