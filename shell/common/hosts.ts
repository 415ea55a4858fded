// To a browser every name below "localhost" is this machine. Cookies, storage and processes go by host name: the windows'
// pages have one of the terminal's own, and each view one below it.

export const windowHost = 'ombrel.localhost';

/** Whether pages of this origin are the terminal's, given the origin of its windows. */
export function isOwnOrigin(origin: string, windows: string): boolean {
  const [scheme, host] = windows.split('//');
  return origin === windows || (origin.startsWith(`${scheme}//`) && origin.endsWith(`.${host}`));
}

/** The windows' origin as the address of a view with this name. */
export function viewOrigin(name: string, windows: string): string {
  return windows.replace('//', `//${name}.`);
}
