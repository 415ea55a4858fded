// The shared language of pages, workers and servers. Code tables are members of `Constants`, and come one by one from
// './codes'.

export * from './admin-function-ids';
export * from './app-constants';
export * from './base-cache';
export * from './business-props';
export * from './captions';
export * from './constants';
export * from './dispatcher';
export * from './enums';
export * from './events';
export * from './function-ids';
export * from './menus';
export * from './names';
export * from './pbdicts';
export * from './popup-config';
export * from './preference-setting';
export * from './quote-sub-keys';
export * from './sys-params';
export * from './trade-sites';
export * from './trade-types';
