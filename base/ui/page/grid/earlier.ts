import type { GridDescriptor, SharedConfig } from '../../common/grid/grid-config';
import { GridData, type GridDataOptions } from '../../common/grid/row-store';
import type { GridRow } from '../../common/grid/types';
import { extendConfig as extend, type GridClass } from './extend-config';
import { Types as now } from './index';
import type { TreeGridProps } from './tree-grid';

// Panels that were written for an earlier form of the grid find it here under the same names. It is the grid of today;
// what belongs to a name is kept apart, so that neither sees what was chosen in the other.

class Data<Row extends GridRow = GridRow> extends GridData<Row> {
  constructor(
    rows?: ConstructorParameters<typeof GridData<Row>>[0],
    options: Pick<GridDataOptions, 'primary' | 'noRenderLazy'> = {},
  ) {
    super(rows, { primary: options.primary, noRenderLazy: options.noRenderLazy });
  }
}

export const Types = { Grid: { ...now.Grid, Data } } as const;

export function extendConfig(shared?: SharedConfig): (descriptor?: GridDescriptor) => GridClass {
  const create = extend(shared);
  return (descriptor) => {
    const Grid = create(descriptor);
    return class extends Grid {
      constructor(props: TreeGridProps) {
        super({ isShowScrollHorizontal: true, ...props, ...(props.name && { name: `earlier:${props.name}` }) });
      }
    };
  };
}
