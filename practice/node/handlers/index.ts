import type { Handlers, OpenHandlers } from '../calls';
import { clientHandlers } from './client';
import { loginHandlers, openLoginHandlers } from './login';
import { subscriptionHandlers, tradeHandlers } from './trade';

export const openHandlers: OpenHandlers = openLoginHandlers;

export const handlers: Handlers = { ...loginHandlers, ...clientHandlers, ...subscriptionHandlers, ...tradeHandlers };
