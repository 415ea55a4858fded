// The package `@ob/quotes`, as workers of plugins import it: what the quote servers speak. Bytes are made and read by the
// codec of `@ob/workers`.

export * from './blocks';
export * from './commands';
export * from './enums';
export * from './records';
