// Messages of the moment, whichever way a screen shows them.
export {
  MessageApi,
  type MessageApiOptions,
  MessageFC,
  type MessageFCProps,
  MessageNotice,
  NoticeManager,
  Snack,
  Toast,
} from './message-api';
