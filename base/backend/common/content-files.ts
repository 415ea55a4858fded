import type { StationConfig } from '../../core/common/vocabulary/trade-sites';

// Files that the firm's content server keeps for the login window.

export const CONTENT_FILES = {
  stations: 'get_configs.json',
  notice: 'server_updating.json',
  pictures: 'login_pictures.json',
} as const;

export interface StationFile {
  station_config: StationEntry[];
  station_connection_check: unknown;
  /** PEM, for terminals whose settings have none. Encrypts what a login must not show: see `encryptLoginSecret`. */
  login_public_key: string;
}

/** Sites for the users that one of the lists names; `rule` "*" marks the entry for all others. */
export interface StationEntry extends StationConfig {
  rule: string;
  uid: string[];
  orgid: string[];
  /** Separated by commas. */
  menuid: string;
}

export interface UpdatingNotice {
  serverUpdating: boolean;
  /** YYYYMMDD: the notice is for this day only. */
  serverUpdateDate: string;
  serverUpdatingTips: string;
}

/** Addresses of pictures, for each edition of the terminal. */
export interface LoginPictures {
  professional: string[];
  financial: string[];
}
