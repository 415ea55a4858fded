import { PB_TOPIC } from '../../../core/common/vocabulary/function-ids';
import type { FromPushSide } from '../envelope';
import type { AnswerMessage, PushHandler } from './agent';
import { convertNumbers } from './answer-numbers';
import type { TopicMessage } from './topic-rows';

/** The administration window gets few pushes, so each message goes by itself and at once. */
export class AdminDataHandler implements PushHandler {
  constructor(private readonly post: (message: FromPushSide) => void) {}

  answer(message: AnswerMessage): void {
    convertNumbers(message);
    this.post({ type: PB_TOPIC.JSON_CALL, payload: message });
  }

  take(message: TopicMessage): boolean {
    if (message.topic !== 'quote.realtime' && message.topic !== 'quote.basis') return false;
    this.pass(message);
    return true;
  }

  pass(message: TopicMessage): void {
    this.post({ type: PB_TOPIC.MSG_PUB, payload: message });
  }

  send(message: TopicMessage): void {
    this.post({ type: PB_TOPIC.FINAL, payload: { topic: message.topic, data: message } });
  }

  hear(): void {}
}
