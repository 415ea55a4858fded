// How soon after something a press can't be meant for what is there now. In ms.

/** No hand presses the same key again so soon: it has bounced. */
export const BOUNCE = 100;
/** Nobody has read what has stood there for less, and decided on it. */
export const READING = 500;
/** The same wish again so soon is a key that bounced, or a hand that trembled. */
export const SAME_PRESS = 600;
