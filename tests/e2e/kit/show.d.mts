/**
 * Builds the page into the folder and answers its file address.
 */
export function buildShow(folder: string): Promise<string>;
