import { formatDataset, getDatasetValue, getKeyValue, getRowValue, hasDataSet } from '../../core/common/dataset';

/** Reads the back end's answers; plugins know it by this name. */
export const PBUtil = { getKeyValue, getRowValue, getDatasetValue, hasDataSet, formatDataset } as const;
