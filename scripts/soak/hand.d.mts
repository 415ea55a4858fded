/** What the screen says of an order; nothing where it says nothing of that. */
export function verdictIn(text: string): { said: string; text: string | undefined } | undefined;
