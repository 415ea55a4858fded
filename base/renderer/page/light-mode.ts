import type { BridgeGlobals } from '../../../shared/page/bridge';
import { readLightMode } from '../common/login/storage';

/** The user has chosen at the login that the terminal is to do with less: lists follow their records in larger steps. */
export const isLightMode = (): boolean => readLightMode((window as unknown as BridgeGlobals).OB.config) === 1;
