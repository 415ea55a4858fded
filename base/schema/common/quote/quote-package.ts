// The package `@ob/quotes`, as workers of plugins import it: what the quote servers speak. Bytes are made and read by the
// codec of `@ob/workers`.

export * from '../level2/ama-feed';
export * from '../level2/messages';
export * from '../level2/packets';
export * from './access-body';
export * from './blocks';
export * from './commands';
export * from './enums';
export * from './records';
export * from './trade-enums';
export * from './trade-messages';
