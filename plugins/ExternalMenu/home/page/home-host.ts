/*
 * Ties the favourites store to the firm's service and to error toasts; one instance serves both
 * the home page and the full list.
 */
import { api } from '@ob/renderer';
import { PB_LBM } from '@ob/trade';
import { toast } from '@ob/ui';
import { type AskHome, FavoritesStore } from '../common/function-cards';

export const askHome: AskHome = (interface_id, params) =>
  api.callConnectorAsync({ system_id: PB_LBM.STATIC_RESOURCES_SYSTEM, interface_id, method: 'POST', params });

export const favorites = new FavoritesStore(askHome, (content) => toast({ type: 'error', content }));
