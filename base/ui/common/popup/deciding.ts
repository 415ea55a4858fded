import type { PopupPress, PopupRules } from './popup-state';

type Handler<Content> = PopupRules<Content>['onBtnClick'];

/** The two rules by which an answer closes: that of `Popup`, and that of `Modal`, where only a refusal keeps it open. */
export const onTrue = (answer: unknown): boolean => answer === true;
export const unlessFalse = (answer: unknown): boolean => answer !== false;

/** A popup's handler that goes by one of the rules and does something more when the popup closes. */
export function deciding<Content>(
  handler: Handler<Content>,
  closes: (answer: unknown) => boolean,
  onAccepted: (press: PopupPress, content: Content) => void,
): NonNullable<Handler<Content>> {
  return (press, content) => {
    const decide = (answer: unknown): boolean => {
      const isAccepted = closes(answer);
      if (isAccepted) onAccepted(press, content);
      return isAccepted;
    };
    const answer = handler ? handler(press, content) : true;
    return answer instanceof Promise ? answer.then(decide) : decide(answer);
  };
}
