import type { Handlers, OpenHandlers } from '../calls';
import { clientHandlers } from './client';
import { loginHandlers, openLoginHandlers } from './login';

export const openHandlers: OpenHandlers = openLoginHandlers;

export const handlers: Handlers = { ...loginHandlers, ...clientHandlers };
