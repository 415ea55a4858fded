// Messages of the moment, whichever way a screen shows them.
export {
  MessageApi,
  type MessageApiOptions,
  MessageFC,
  type MessageFCProps,
  MessageNotice,
  NoticeManager,
  Snack,
  SnackMessage,
  Toast,
} from './message-api';
