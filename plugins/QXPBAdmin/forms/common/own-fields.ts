import { type CtrlStyles, formatLbminCtrlStyles } from './ctrl-styles';
import type { LbminField } from './definitions';

// Fields that a page describes itself, in the firm's words.

export const styledField = (field: LbminField, styles: CtrlStyles = {}): LbminField => {
  const said = { ctrltype: '0', paramtype: 'S', ...field };
  return { ...said, ctrlstyles: { ...formatLbminCtrlStyles({ ...said }), ...styles } };
};

/** From left to right, so many beside each other. */
export const placed = (columns: number) => (field: LbminField, at: number) => ({
  ...{ beginrow: Math.floor(at / columns), begincol: at % columns, ...field },
});
