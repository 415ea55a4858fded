// The package `@ob/ui`, as plugins import it: controls, forms and the live grid. What it exports is an interface: nothing may be
// taken away.

export * from './fields';
export * from './form';
export * from './grid';
export * from './kit';
export * from './messages';
export * from './popup';
