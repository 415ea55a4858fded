// The package `@ob/common` as pages get it: with what a page knows of its environment.

export * from '../common/common-package';
export * from './env';
