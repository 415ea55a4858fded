import type { ComponentProps } from 'react';
import { classes } from './classes';

/** What a list is filtered by, side by side above it: `FormRow`s and controls by themselves. */
export function FilterBar({ className, ...rest }: ComponentProps<'div'>) {
  return <div role="search" className={classes('tm-filters', className)} {...rest} />;
}
