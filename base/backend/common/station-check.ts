/** Whether the login window's site setting leads to a secure station. None that a user can set counts as one. */
export function isSecureStationConfig(_setting: unknown): boolean {
  return false;
}
