import { PB_TOPIC } from '../../../core/common/vocabulary/function-ids';
import type { FromPushSide } from '../envelope';
import type { AnswerMessage, PushHandler } from './agent';
import { convertNumbers } from './answer-numbers';
import type { TopicMessage } from './topic-rows';
import { asTheyCame } from './trade-handler';

/** The administration window gets few pushes, so each message goes by itself and at once. */
export class AdminDataHandler implements PushHandler {
  constructor(private readonly post: (message: FromPushSide) => void) {}

  answer(message: AnswerMessage): void {
    convertNumbers(message);
    this.post({ type: PB_TOPIC.JSON_CALL, payload: message });
  }

  take(message: TopicMessage): boolean {
    if (!asTheyCame.has(message.topic)) return false;
    this.pass(message);
    return true;
  }

  pass(message: TopicMessage): void {
    this.post({ type: PB_TOPIC.MSG_PUB, payload: message });
  }

  /** Records of what accounts trade are nobody's here. */
  send(message: TopicMessage): void {
    if (message.recvid) return;
    this.post({ type: PB_TOPIC.FINAL, payload: { topic: message.topic, data: message } });
  }

  hear(): void {}
}
